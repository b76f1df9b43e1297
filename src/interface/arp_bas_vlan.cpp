/*
 * Keeps the VLANs of each VR in a tree by id, creates them on demand and deletes them once nothing
 * needs them. Features set and clear bits of VlanAttr, which decide together with L2ProxyFlag and
 * bdId whether the interface manager is asked to report the VLAN's ports. Giving something up
 * follows one order: clear the bit or setting, then try to unsubscribe, then check whether the
 * VLAN can go. That last check may free the node, so a node pointer must not be used after it.
 */
#include "interface/arp_bas_vlan.h"

#include "frame/memory.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/dependent_vlans.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/walk.h"

namespace {

constexpr uint32_t VLAN_NULL = 0x110001;
// The sub, super, mux and trusted-port bits are left out: a VLAN with only those keeps its node
// but is not subscribed.
constexpr uint16_t NEEDS_SUBSCRIPTION =
    ARP_VLAN_HAS_IF | ARP_VLAN_FAST_REPLY | ARP_VLAN_INSPECTION | ARP_VLAN_MFF | ARP_VLAN_EVN | ARP_VLAN_BD_BOUND;
// 0 is the state without any subscription; ARP_VLAN_ForgetSubscriptions goes back to it.
enum SUBSCRIPTION : uint8_t { ASKED = 1, IN_FORCE = 2, ENDING = 3, ENDED = 4 };

using Memberships = ARP_LIST_Each<&ARP_PV::vlanLink>;
using SubVlans = ARP_LIST_Each<&ARP_VLAN_NODE::superLink>;

uint16_t IdOf(const ARP_VLAN_NODE &vlan)
{
    return vlan.VlanID;
}

void Subscribe(const ARP_VLAN_NODE &vlan, uint32_t operation, ARP_COMP_CB *ctx)
{
    const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_VLAN, .VlanId = vlan.VlanID, .VsId = vlan.VrId};
    ARP_IFM_SubsVlan(operation, &key, 1, ctx);
}

/// Ends every service of the VLAN and takes it off all that it hangs from.
void Destroy(ARP_VR_NODE *vr, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // Set before anything is released: ARP_VLAN_CheckAndDelVlan turns back on it, so a release
    // that ends in that check can't destroy the node a second time.
    vlan->leaving = true;
    ARP_VLAN_ReleaseAllSubVlan(vlan, ctx);
    ARP_VLAN_DestoryAllPVForVlan(vlan, ctx);
    ARP_INSPECT_Disable(vlan, ctx);
    ARP_MFF_Disable(vlan, ctx);
    ARP_FRPLY_Disable(vlan, ctx);
    ARP_EVN_Disable(vlan, ctx);
    ARP_VLAN_ReleaseSubVlanFromVlan(vlan, ctx);
    // Only now does the VLAN stop being found by its key; the services ended above could still
    // look it up.
    ARP_VLAN_TREE::Remove(vr->vlans, *vlan);
    ARP_MEM_Free(vlan->pktStat);
    ARP_Free(vlan);
}

/// True while a configured host sits behind one of its ports.
bool HasStaticHosts(const ARP_VLAN_NODE &vlan)
{
    for (const ARP_PV &pv : Memberships(vlan.pvs)) {
        if (ARP_PV_HasStaticHosts(pv)) {
            return true;
        }
    }
    return false;
}

/// The VLAN whose layer-3 interface serves this one.
const ARP_VLAN_NODE *Server(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // Null passes through as null, and a VLAN with no super VLAN serves itself. With SuperVlanId
    // 10, VLAN 20 gives the node of VLAN 10, or null if that doesn't exist.
    if (!vlan || vlan->SuperVlanId == 0) {
        return vlan;
    }
    const ARP_VLAN_KEY key = {vlan->SuperVlanId, vlan->VrId};
    return ARP_VLAN_GetVlan(&key, ctx);
}

// Sub-VLANs follow the new interface of this VLAN, but one with an IfIndex of its own keeps its
// bit even when `ifIndex` is 0. `isServed` matters only for that 0, when another VLAN's interface
// may still serve this one.
void SetIf(ARP_VLAN_NODE &vlan, uint32_t ifIndex, bool isServed)
{
    vlan.IfIndex = ifIndex;
    ARP_VLAN_NoteIf(vlan, isServed);
    for (ARP_VLAN_NODE &sub : SubVlans(vlan.subVlans)) {
        ARP_VLAN_NoteIf(sub, ifIndex != 0);
    }
}

// The member pointer picks the field, so the getters share one lookup. An unknown VLAN reads as 0,
// the same as a setting that is off.
uint8_t Setting(uint32_t vrId, uint16_t vlanId, uint8_t ARP_VLAN_NODE::*setting, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, vrId};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan ? vlan->*setting : 0;
}

}  // namespace

ARP_VLAN_NODE *ARP_VLAN_GetVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    // Id 0 is refused here, so callers can look up a SuperVlanId of 0 and simply get null.
    if (!key || key->vlanId == 0 || key->vlanId > ARP_VLAN_MAX) {
        return nullptr;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(key->vrId, ctx);
    return vr ? ARP_VLAN_TREE::Find(vr->vlans, key->vlanId) : nullptr;
}

ARP_VLAN_NODE *ARP_VLAN_SearchOrCreateVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(key, ctx)) {
        return vlan;
    }
    // The null above may mean a bad key as well as an absent VLAN, so the key is tested again
    // before a node is made from it.
    if (!key || key->vlanId == 0 || key->vlanId > ARP_VLAN_MAX) {
        return nullptr;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(key->vrId, ctx);
    ARP_VLAN_NODE *vlan = vr ? ARP_New<ARP_VLAN_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (vlan) {
        vlan->VrId = key->vrId;
        vlan->VlanID = key->vlanId;
        ARP_VLAN_TREE::Add(vr->vlans, *vlan, key->vlanId);
    }
    return vlan;
}

ARP_VLAN_NODE *ARP_VLAN_AddVlanByAttr(const ARP_VLAN_KEY *key, uint16_t attributes, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(key, ctx);
    if (vlan) {
        // The bits go in first, because ARP_VLAN_SubIfm reads them to decide whether to subscribe.
        vlan->VlanAttr |= attributes;
        ARP_VLAN_SubIfm(vlan, ctx);
    }
    return vlan;
}

void ARP_VLAN_DelVlanByAttr(const ARP_VLAN_KEY *key, uint16_t attributes, ARP_COMP_CB *ctx)
{
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(key, ctx)) {
        // Both calls below judge by what is left. From 0x60, taking 0x40 away leaves 0x20, and the
        // VLAN stays subscribed; taking 0x20 away too leaves 0, and it may be unsubscribed and
        // deleted.
        vlan->VlanAttr &= static_cast<uint16_t>(~attributes);
        ARP_VLAN_UnSubIfm(vlan, ctx);
        ARP_VLAN_CheckAndDelVlan(vlan, ctx);
    }
}

void ARP_VLAN_AddVlanIfVlan(const ARP_VLAN_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(key, ctx);
    if (vlan) {
        // False is enough here, as an interface index other than 0 sets the bit by itself.
        SetIf(*vlan, ifIndex, false);
        ARP_VLAN_SubIfm(vlan, ctx);
        ARP_VLAN_SubIfmSubVlanList(vlan, ctx);
    }
}

void ARP_VLAN_DelVlanIfVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(key, ctx);
    if (!vlan) {
        return;
    }
    const ARP_VLAN_KEY superKey = {vlan->SuperVlanId, vlan->VrId};
    const ARP_VLAN_NODE *super = ARP_VLAN_GetVlan(&superKey, ctx);
    // While the super VLAN still has a known interface, this VLAN keeps its bit and with it both
    // its subscription and its node.
    SetIf(*vlan, 0, super && ARP_IFNET_GetIfByIfIndex(super->IfIndex, ctx));
    ARP_VLAN_UnSubIfm(vlan, ctx);
    ARP_VLAN_UnSubIfmSubVlanList(vlan, ctx);
    ARP_VLAN_CheckAndDelVlan(vlan, ctx);
}

void ARP_VLAN_CheckAndDelVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // Port memberships alone don't hold a VLAN; they do so only with static hosts behind them.
    // Sub-VLANs hold their super VLAN even if its own bits are gone.
    const bool used = vlan->VlanAttr != 0 || vlan->ProxyFlag != 0 || vlan->SpfFlag != 0 || vlan->L2ProxyFlag != 0 ||
                      vlan->bdId != 0 || vlan->subVlans.count != 0 || HasStaticHosts(*vlan);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vlan->VrId, ctx);
    if (used || vlan->leaving || !vr) {
        return;
    }
    Destroy(vr, vlan, ctx);
}

void ARP_VLAN_DestoryVlanByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // No test of use here: the VLANs are destroyed even if features still need them, since their
    // VR is going.
    ARP_VLAN_TREE::Walk(vr->vlans, IdOf, [&](ARP_VLAN_NODE &vlan) { Destroy(vr, &vlan, ctx); });
}

void ARP_VLAN_DestoryVlanByVrDown(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // Unlike ARP_VLAN_DestoryVlanByVr this keeps the VLANs and their settings, and clears only the
    // hosts that snooping knows.
    for (ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr->vlans)) {
        ARP_SNP_DeleteHostUnderPort(&vlan, 0, ctx);
    }
}

void ARP_VLAN_DestoryAllPVForVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    for (ARP_PV &pv : Memberships(vlan->pvs)) {
        ARP_PV_Destory(&pv, ctx);
    }
}

uint32_t ARP_VLAN_IterVlanToProc(ARP_VLAN_KEY *cursor, ARP_VLAN_PROC handler, uintptr_t argument1, uintptr_t argument2,
                                 ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        // Resuming works only if the list has the VRs in ascending order of id, since those below
        // the cursor are taken as done.
        if (vr.vrId < cursor->vrId) {
            continue;
        }
        uint16_t vlanId = vr.vrId == cursor->vrId ? cursor->vlanId : uint16_t{0};
        // Each step searches the tree anew by id instead of following the node, so the handler may
        // delete the VLAN it was given. With VLANs 5 and 9 and a refusal of 9, the cursor becomes
        // 9 and the next call starts there.
        while (ARP_VLAN_NODE *vlan = ARP_VLAN_TREE::AtOrAfter(vr.vlans, vlanId)) {
            vlanId = vlan->VlanID;
            if (const uint32_t result = handler(vlan, argument1, argument2, ctx)) {
                *cursor = {vlanId, vr.vrId};
                return result;
            }
            // Can't wrap round: the highest id is 4094, and 4095 finds nothing more.
            vlanId++;
        }
    }
    return 0;
}

void ARP_VLAN_SetSubIfmStatus(const ARP_VLAN_KEY *key, uint8_t status, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(key, ctx);
    if (!vlan) {
        return;
    }
    vlan->SubsStatus = status;
    // The comparison adds 1 or 0, so the counters count requests to start and to end, not
    // confirmations.
    vlan->SubsNum += status == ASKED;
    vlan->UnSubsNum += status == ENDING;
    // The end is confirmed, so no unsubscription is pending any more.
    if (status == ENDED) {
        vlan->unSubflag = 0;
    }
}

void ARP_VLAN_ForgetSubscriptions(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            // The needs of the VLAN stay as they are, so a later ARP_VLAN_SubIfm asks again. The
            // counters run on.
            vlan.SubsStatus = vlan.unSubflag = 0;
        }
    }
}

bool ARP_VLAN_IsNeedSubIfm(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *)
{
    // L2ProxyFlag must be exactly 1 here, while any value but 0 keeps the VLAN from being deleted.
    return (vlan->VlanAttr & NEEDS_SUBSCRIPTION) != 0 || vlan->L2ProxyFlag == 1 || vlan->bdId != 0;
}

void ARP_VLAN_SubIfm(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // A subscription whose end has been asked for doesn't count, so a VLAN needed again in the
    // meantime is asked for anew. One only asked for doesn't count either, and a repeated call
    // repeats the request.
    const bool inForce = vlan->SubsStatus == IN_FORCE && vlan->unSubflag == 0;
    if (!inForce && ARP_VLAN_IsNeedSubIfm(vlan, ctx) && ARP_IFM_SubCondOK(ctx)) {
        vlan->unSubflag = 0;
        Subscribe(*vlan, ARP_IFM_SUBSCRIBE, ctx);
    }
}

void ARP_VLAN_EndMemberships(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    for (const ARP_PV &pv : Memberships(vlan->pvs)) {
        // Copied, because the call below may delete the membership while the key is still needed
        // for the port.
        const ARP_PV_KEY key = pv.key;
        // A port with a role in this VLAN goes in as `add` with state off, so its role outlives
        // the membership; the others are taken out.
        const ARP_PV_MEMBER member = {.add = pv.servType != 0, .state = ARP_PV_OFF, .vrId = vlan->VrId};
        ARP_PV_ProcPVMsg(&key, &member, ctx);
        ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(key.ifIndex, ctx);
        // The port was in its last VLAN, so it is no longer held for VLANs.
        if (port && port->pvs.count == 0) {
            ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_VLANS, ctx);
        }
    }
}

void ARP_VLAN_UnSubIfm(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // Callers may come here after clearing any one need; as long as another remains, nothing
    // changes.
    if (ARP_VLAN_IsNeedSubIfm(vlan, ctx)) {
        return;
    }
    // Memberships end even if no request can be sent below, for no reports are wanted any more.
    ARP_VLAN_EndMemberships(vlan, ctx);
    if (vlan->SubsStatus != 0 && ARP_IFM_SubCondOK(ctx)) {
        vlan->unSubflag = 1;
        Subscribe(*vlan, ARP_IFM_UNSUBSCRIBE, ctx);
    }
}

uint32_t ARP_VLAN_GetSpecTypePortList(const ARP_VLAN_NODE *vlan, uint8_t roles, uint32_t **ports, uint32_t *count,
                                      ARP_COMP_CB *ctx)
{
    *ports = nullptr;
    *count = 0;
    // A role counts whether it was given to the port in this VLAN or to the port as a whole.
    const auto hasRole = [&](const ARP_PV &pv) {
        return ((pv.servType | ARP_IFNET_GetIfServerType(pv.key.ifIndex, ctx)) & roles) != 0;
    };
    // The first pass counts and the second fills by the same test, so the array fits exactly.
    uint32_t found = 0;
    for (const ARP_PV &pv : Memberships(vlan->pvs)) {
        found += hasRole(pv);
    }
    if (found == 0) {
        return 0;
    }
    *ports = static_cast<uint32_t *>(ARP_MEM_Alloc(ARP_MEM_MAIN, found * sizeof(uint32_t), ctx));
    if (!*ports) {
        return ARP_RESULT_FAIL;
    }
    for (const ARP_PV &pv : Memberships(vlan->pvs)) {
        if (hasRole(pv)) {
            (*ports)[(*count)++] = pv.key.ifIndex;
        }
    }
    return 0;
}

ARP_IFNET *ARP_VLAN_GetVlanIfByVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_NODE *server = Server(ARP_VLAN_GetVlan(key, ctx), ctx);
    return server ? ARP_IFNET_GetIfByIfIndex(server->IfIndex, ctx) : nullptr;
}

void ARP_VLAN_TimeoutDynArpTable(const ARP_VLAN_KEY *key, uint32_t mode, ARP_COMP_CB *ctx)
{
    if (!key) {
        return;
    }
    const ARP_IFNET *ifnet = ARP_VLAN_GetVlanIfByVlan(key, ctx);
    if (!ifnet) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // The interface of a super VLAN has entries of several VLANs, so those of the others are
        // passed over. For a sub-VLAN the walk goes over its super VLAN's interface.
        if (entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE && ARP_ENTRY_Vlan(entry) == key->vlanId) {
            ARP_TABLE_TimeoutDynArpTable(entry, mode, ctx);
        }
    });
}

ARP_PKT_STAT *ARP_VLAN_GetPktStat(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    // Made at first use. If memory is short the caller gets null, and the next call tries again.
    if (!vlan->pktStat) {
        const ARP_MEM_HARMLESS harmless(ctx);
        vlan->pktStat = ARP_New<ARP_PKT_STAT>(ARP_MEM_MAIN, ctx);
    }
    return vlan->pktStat;
}

uint32_t ARP_VLAN_GetFirstPortbyVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, vrId};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return 0;
    }
    for (const ARP_PV &pv : Memberships(vlan->pvs)) {
        if (pv.state == ARP_PV_FORWARDING) {
            return pv.key.ifIndex;
        }
    }
    return 0;
}

uint8_t ARP_VLAN_GetProxyType(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    return Setting(vrId, vlanId, &ARP_VLAN_NODE::ProxyFlag, ctx);
}

uint8_t ARP_VLAN_GetSpfFlag(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    return Setting(vrId, vlanId, &ARP_VLAN_NODE::SpfFlag, ctx);
}

uint8_t ARP_VLAN_GetFastReplyFlag(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    return Setting(vrId, vlanId, &ARP_VLAN_NODE::L2ProxyFlag, ctx);
}
