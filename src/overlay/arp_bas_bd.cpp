/*
 * Keeps each VR's tree of bridge domains in step with configuration records and layer-3
 * interfaces. A handler reads its record through one of the reader structs, finds or makes the
 * node, and changes its attribute bits and settings. Helpers then derive the rest from those bits:
 * whether the engines hold a session, which members and VLANs are still needed, and whether the
 * node may stay at all. That last check can free the node, so nothing may touch the pointer after
 * it. Most handlers return 0 without doing anything when this isn't the mainboard.
 */
#include "overlay/arp_bas_bd.h"

#include <utility>

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "management/restore.h"
#include "management/setting_classes.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/domain_members.h"
#include "overlay/host_aging.h"
#include "overlay/move_alarms.h"
#include "overlay/vni_subscriptions.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_sec_suppresser.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_vr.h"
#include "table/walk.h"

namespace {

// Switches in the records count as on only with exactly this value; any other value reads as off.
constexpr uint32_t ON = 1;
// Both the reader and the database query use it, so the stride through stored records matches the
// layout: the last field is four bytes at offset 27, which ends at 31.
constexpr uint16_t SETTINGS_LENGTH = 31;

// Gives the tree walk the key of a node. The walks in this code use it where their callback may
// free the node it is handed.
uint32_t IdOf(const ARP_BD_NODE &bd)
{
    return bd.BdId;
}

// Clears as well as sets, so a later record that switches something off leaves no old bit behind.
void SetBits(uint32_t &bits, uint32_t mask, bool on)
{
    bits = on ? bits | mask : bits & ~mask;
}

// ---- records of settings, read once

struct Nve : HostReader {
    explicit Nve(const uint8_t *record) : HostReader(record, 75)
    {
        // The body runs after the member initialisers, so the address overwrites the zeros of
        // ipv6. It takes offsets 22 to 37, right behind mode.
        Copy(22, ipv6, sizeof ipv6);
    }

    // The initialisers can read the record because the base class is constructed before the
    // members.
    uint32_t ifIndex = U32(0), vrId = U32(4), ipv4 = U32(8), mode = U32(18);
    uint8_t ipv6[16] = {};
};

/// What a bridge domain does for its hosts.
struct Domain : HostReader {
    explicit Domain(const uint8_t *record) : HostReader(record, SETTINGS_LENGTH) {}

    // The VR comes first here; DomainVni and the record of ARP_BD_CFG_Delete_Bd have the domain
    // first.
    uint32_t vrId = U32(0), bdId = U32(4);
    // The first three switches take four bytes each and discard only one, which puts the fields
    // behind it at odd offsets.
    bool proxy = U32(8) == ON, suppress = U32(12) == ON, gatewayProxy = U32(16) == ON, discard = U8(20) == ON;
    uint32_t inspection = U32(21);
    uint16_t checks = U16(25);
    uint32_t rate = U32(27);
};

// The domain precedes the VR. A record with a split group is ignored by both of its handlers.
struct DomainVni : HostReader {
    explicit DomainVni(const uint8_t *record) : HostReader(record, 22) {}

    uint32_t bdId = U32(0), vrId = U32(4), vni = U32(8);
    uint8_t splitGroup = U8(17);
    uint32_t source = U32(18);
};

// ---- what the forwarding engines and others learn of a bridge domain

/// The engines bring up the ARP packets of a bridge domain while anybody here wants them.
void ARP_BD_DownLoadBDFlag(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_Debug_ErrorText(0, 0, bd->VrId, ctx, "ARP_BD_DownLoadBDFlag. DAIEN = 0x%x", bd->uiDaiEnable);
    // The mask 0xBE leaves out the interface bit and the gateway proxy bit. With inspection off,
    // BdAttr 0x41 gives 0 and 0x05 gives 1.
    const uint32_t wanted = (bd->BdAttr & ARP_BD_ANY_OVERLAY) != 0 || bd->uiDaiEnable == ON;
    // uiFlag holds what was dispatched last, so callers may call this after every change and a
    // message goes out only when the answer differs.
    if (wanted != bd->uiFlag) {
        const ARP_SESSION_KEY session{.kind = ARP_SESSION_BD, .VrId = bd->VrId, .BdId = bd->BdId};
        ARP_SESSION_CACHE_Dispatch(&session, wanted ? ARP_BUFF_ADD : ARP_BUFF_DELETE, ctx);
        bd->uiFlag = wanted;
    }
}

/// Without layer-2 proxy in any bridge domain there can't be too many of its hosts.
void ARP_BD_ResumeSuppExAlarm(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (!vr->suppAlarm) {
        return;
    }
    // One domain with the proxy bit is enough to keep the alarm. A caller has to clear the bit of
    // its own domain, or take it out of the tree, before it calls.
    for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
        if (bd.BdAttr & ARP_BD_L2_PROXY) {
            return;
        }
    }
    ARP_ALARM_ExceedSuppEntriesResolved(vr->vrId, ctx);
    vr->suppAlarm = 0;
}

// ---- the bridge domain's life

/// What isn't used by any of the bridge domain's settings is forgotten.
void DropUnused(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    // Members are needed for an interface or for layer-2 proxy, VLANs and hosts for suppression
    // and discarding too. With BdAttr 0x10, 0x10 & 0x5 is 0 and the members go, but 0x10 & 0x95 is
    // 0x10 and the VLANs and hosts stay.
    if (!(bd->BdAttr & ARP_BD_USES_MEMBERS)) {
        ARP_BD_DelAllBDMember(bd->VrId, bd->BdId, ctx);
    }
    if (!(bd->BdAttr & ARP_BD_ENABLED)) {
        ARP_BD_DelAllBDVlan(bd->VrId, bd->BdId, ctx);
        ARP_NVO3_BSUPP_DelAllbyBd(bd, ctx);
    }
}

/// The gateway of a bridge domain goes, or will serve another one. Its hosts are withdrawn as they were told: with the
/// domain and its VNI.
void ReleaseGateway(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx)) {
        // The entries leave first, while the interface is still tied to the domain that they have
        // to be withdrawn from.
        ARP_TABLE_LeaveBd(gateway, ctx);
        ARP_IFNET_SetIfBridgeId(gateway, 0, ctx);
        if (gateway->CollectHostFlag == 1) {
            ARP_P_LinkTable2VstmCache(gateway, ARP_CHANGE_ADD, ctx);  // what stays is in no domain
        }
    }
    // Done also when the interface is no longer found, so the domain never keeps the index of one
    // that is gone.
    bd->ifIndex = 0;
    bd->BdAttr &= ~ARP_BD_HAS_IF;
}

// Takes down everything that hangs on the domain and frees it; bd is invalid afterwards. The rate
// limit isn't given back here: ARP_BD_CFG_Delete_Bd does that before it calls.
void ARP_BD_DeleteBD(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    // Kept aside because the alarm check at the end needs the VR after bd is freed.
    ARP_VR_NODE *vr = bd->vr;
    // With both at 0 the next call finds that nobody wants the packets and takes back a session
    // that the engines hold.
    bd->BdAttr = bd->uiDaiEnable = 0;
    ARP_BD_DownLoadBDFlag(bd, ctx);
    ReleaseGateway(bd, ctx);
    ARP_NVO3_BSUPP_Retire(bd, ctx);
    // Only after the gateway is released, since its hosts are withdrawn with the VNI.
    ARP_NVO3_VNI_Delete(bd, ctx);
    ARP_BD_DelAllBDMember(bd->VrId, bd->BdId, ctx);
    ARP_BD_DelAllBDVlan(bd->VrId, bd->BdId, ctx);
    ARP_BD_DelChgAlarmByBD(bd, ctx);
    ARP_BD_TREE::Remove(vr->bds, *bd);
    ARP_Free(bd);
    ARP_BD_ResumeSuppExAlarm(vr, ctx);
}

/// Deletes a bridge domain that nothing keeps. What the VR switched on for all of them keeps only one that is
/// configured.
void ARP_BD_CFG_CheckAndDelete_Bd(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    // An expiry time of 900 seconds is the default and counts as no setting.
    const bool hasSettings = bd->uiRateLmt || bd->uiDaiEnable || bd->uiCheckType || bd->collectHostEnable ||
                             bd->uiExpireTime != ARP_BD_EXPIRE_TIME;
    // For a domain without settings of its own the VR's two bits, 0xA together, are masked out.
    // BdAttr 0x0A alone therefore keeps a configured domain and lets an unconfigured one go.
    const uint32_t ofVr = bd->isConfigured ? 0 : ARP_BD_REQUESTS | ARP_BD_RECORDED;
    if (!(bd->BdAttr & ~ofVr) && !bd->VniId && !hasSettings && !ARP_Common_IsForEVPN(ctx)) {
        ARP_BD_DeleteBD(bd, ctx);
    }
}

/// A bridge domain whose settings say nothing may be there for the VR's switches alone: it comes and goes with them.
void BringBackConfigured(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // Restricts the query to the settings of this VR, whose id is compared with field 1.
    ARP_DB_KEY key = {.field = 1, .length = sizeof vr->vrId};
    std::memcpy(key.value, &vr->vrId, sizeof vr->vrId);
    const ARP_DB_QUERY query = {ARP_SETTING_DOMAIN, SETTINGS_LENGTH, 1, &key};
    uint32_t count = 0;
    uint8_t *records = ARP_COMMON_GetRecFromDB(&query, &count, ctx);
    for (uint32_t i = 0; i < count; i++) {
        // Records lie one behind the other, so the third begins at byte 62. The whole block
        // belongs to this function, which frees it at the end.
        const uint8_t *record = records + size_t{i} * SETTINGS_LENGTH;
        // Domains that exist have their settings already; only those that were deleted are built
        // again from what is stored.
        if (!ARP_BD_GetBD(vr->vrId, Domain(record).bdId, ctx)) {
            ARP_BD_CFG_Create_BDConfig(ctx, record, nullptr);
        }
    }
    ARP_MEM_Free(records);
}

// Brings the VR's two switches into all its domains. They must be stored in bdSwitch before the
// call.
void ARP_BD_ReloadL2Proxy(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    const bool requests = vr->bdSwitch[0] == ON, recorded = vr->bdSwitch[1] == ON;
    ARP_BD_TREE::Walk(vr->bds, IdOf, [&](ARP_BD_NODE &bd) {
        SetBits(bd.BdAttr, ARP_BD_REQUESTS, requests);
        SetBits(bd.BdAttr, ARP_BD_RECORDED, recorded);
        ARP_BD_DownLoadBDFlag(&bd, ctx);
        // An unconfigured domain is never kept by these bits, so losing them can't make it
        // superfluous and it needs no check.
        if (bd.isConfigured) {
            ARP_BD_CFG_CheckAndDelete_Bd(&bd, ctx);
        }
    });
    // After the walk, so that the domains made here aren't visited by it. They take the VR's bits
    // when they are created.
    if (requests || recorded) {
        BringBackConfigured(vr, ctx);
    }
}

// Sets the packet limit of the domain in the suppressor, where 0 stands for no limit, and skips
// the call when nothing changes.
void SetRateLimit(ARP_BD_NODE *bd, uint32_t limit, ARP_COMP_CB *ctx)
{
    if (limit == bd->uiRateLmt) {
        return;
    }
    ARP_SEC_SUPP_RULE rule{.suppFor = ARP_SUPP_FOR_PACKETS, .suppBy = ARP_SUPP_BY_BD, .vrId = bd->VrId};
    std::memcpy(rule.key, &bd->BdId, sizeof bd->BdId);
    const bool holds = ARP_SEC_SUPP_SetSuppValBySpecifyKey(&rule, limit, ctx) == ARP_RESULT_OK;
    // A limit that the suppressor didn't take is remembered as 0, so the same record tried again
    // isn't mistaken for one already in force.
    bd->uiRateLmt = holds ? limit : 0;
}

// ---- the VR's own tunnel ends

constexpr uint32_t OTHER_MODE = 1;  // an interface that doesn't end the VR's tunnels
// Passed to SetSource to clear the IPv6 end.
constexpr uint8_t NO_ADDRESS[16] = {};
constexpr uint8_t NVE_VR_FIELD = 1;

/// The VR's tunnel ends as its interface has them now; only the interface that set one takes it back.
void SetSource(ARP_VR_NODE *vr, const Nve &nve, const uint8_t *ipv6, uint32_t ipv4, ARP_COMP_CB *ctx)
{
    // The old ends are kept for the comparison below, because the domains are gone through only if
    // an end really changed.
    const uint32_t previousIpv4 = vr->VtepIP;
    uint8_t previousIpv6[sizeof vr->VtepIPv6];
    std::memcpy(previousIpv6, vr->VtepIPv6, sizeof previousIpv6);
    const bool isOwner = vr->nveIfIndex == nve.ifIndex;
    // A missing address says something only when it comes from the owner. If interface 7 owns the
    // ends and interface 9 brings just an IPv6 address, the IPv4 end stays, the IPv6 end is
    // replaced and 9 becomes the owner.
    if (ipv4 != 0 || isOwner) {
        vr->VtepIP = ipv4;
    }
    const bool hasIpv6 = ARP_VTEP_IsSet(ipv6);
    if (hasIpv6 || isOwner) {
        std::memcpy(vr->VtepIPv6, ipv6, sizeof vr->VtepIPv6);
    }
    if (ipv4 != 0 || hasIpv6) {
        vr->nveIfIndex = nve.ifIndex;
    }
    if (vr->VtepIP != previousIpv4 || std::memcmp(vr->VtepIPv6, previousIpv6, sizeof previousIpv6) != 0) {
        for (ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
            ARP_TABLE_FollowSource(&bd, ctx);
        }
    }
}

}  // namespace

// ---- finding, making and deleting

ARP_BD_NODE *ARP_BD_GetBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    // The VR is only looked up, never made, so an unknown VR gives null just like an unknown
    // domain.
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr ? ARP_BD_TREE::Find(vr->bds, bdId) : nullptr;
}

// A new domain starts with the VR's switches, its host version and the default expiry time. Null
// means that the VR or the node couldn't be had.
ARP_BD_NODE *ARP_BD_SearchOrCreateBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (ARP_BD_NODE *bd = vr ? ARP_BD_TREE::Find(vr->bds, bdId) : nullptr) {
        return bd;
    }
    auto *bd = vr ? ARP_New<ARP_BD_NODE>(ARP_MEM_BD, ctx) : nullptr;
    if (!bd) {
        return nullptr;
    }
    bd->VrId = vrId;
    bd->BdId = bdId;
    bd->vr = vr;
    bd->uiExpireTime = ARP_BD_EXPIRE_TIME;
    // The same version as the VR's other domains have, which a batch from the service raises for
    // all of them together.
    bd->uiVerNo = vr->vstm.VerNo;
    SetBits(bd->BdAttr, ARP_BD_REQUESTS, vr->bdSwitch[0] == ON);
    SetBits(bd->BdAttr, ARP_BD_RECORDED, vr->bdSwitch[1] == ON);
    ARP_BD_TREE::Add(vr->bds, *bd, bdId);
    // Either switch of the VR is within ARP_BD_ANY_OVERLAY, so a domain can need its session from
    // the first moment.
    ARP_BD_DownLoadBDFlag(bd, ctx);
    return bd;
}

// The callback frees the node it is given, so this has to be a walk by id and not a plain
// iteration.
void ARP_BD_DelByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_BD_TREE::Walk(vr->bds, IdOf, [&](ARP_BD_NODE &bd) { ARP_BD_DeleteBD(&bd, ctx); });
}

// The VNI's node holds only the id of its domain, hence a second lookup in the same VR. Null when
// either is unknown.
ARP_BD_NODE *ARP_BD_GetBdByVniKey(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VNI_NODE *vni = ARP_NVO3_VNI_GetNode(key, ctx);
    return vni ? ARP_BD_GetBD(key->vrId, vni->bdId, ctx) : nullptr;
}

ARP_BD_NODE *ARP_BD_GetBDFromLink(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    // Id 0 stands for no domain, even on a link of the right kind.
    const bool isBd = link->ucBridgeType == ARP_LINK_KIND_BD && link->uiVlanOrBdId != 0;
    return isBd ? ARP_BD_GetBD(link->uiVrId, link->uiVlanOrBdId, ctx) : nullptr;
}

uint32_t ARP_BD_GetBdIdByVlanId(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, vrId};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan ? vlan->bdId : 0;
}

// Gives 0 both for an unknown domain and for one without a VNI; a caller can't tell them apart.
uint32_t ARP_BD_GetVniIdByBd(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    return bd ? bd->VniId : 0;
}

uint32_t ARP_BD_GetLocalVtepIPv4(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (!bd) {
        return 0;
    }
    const ARP_VNI_KEY key = {bd->VrId, bd->VniId};
    const ARP_VNI_NODE *vni = ARP_NVO3_VNI_GetNode(&key, ctx);
    // A source set for the VNI itself goes before the VR's common tunnel end, which serves when
    // the VNI has none or isn't known.
    return vni && vni->sourceVtep != 0 ? vni->sourceVtep : bd->vr->VtepIP;
}

bool ARP_Check_IsPortVlan(uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_PV_KEY key = {ifIndex, vlanId};
    return ARP_PV_GetPV(&key, ctx) != nullptr;
}

// ---- its layer-3 interface

void ARP_BD_SetBdIf(uint32_t bdId, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The old domain is found through IfVlanID, so the interface must be taken off before it gets
    // its new id.
    if (ifnet->IfVlanID != bdId) {
        ARP_BD_DelBdIf(ctx, ifnet);
    }
    ARP_IFNET_SetIfBridgeId(ifnet, bdId, ctx);
    ARP_BD_NODE *bd = ARP_BD_SearchOrCreateBD(ifnet->VrIndex, bdId, ctx);
    if (!bd) {
        return;
    }
    // From here on the domain counts as having a gateway, which alone keeps it, its members and
    // its VLANs.
    bd->ifIndex = ifnet->IfIndex;
    bd->BdAttr |= ARP_BD_HAS_IF;
    if (ifnet->CtlTblEn) {
        ARP_TABLE_AddCtlTblByIfNet(ifnet, ctx);
    }
    ARP_TABLE_AddRdTblByIfNet(ifnet, ctx);
    constexpr uint8_t ALL_BUT_STANDBY = ARP_TO_ALL & ~ARP_TO_STANDBY;
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Static entries that name no domain take on this one and are told again. Entries with a
        // domain, and those of other types, stay as they are.
        if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && ARP_ENTRY_Domain(entry) == 0) {
            entry->BridgeID = bdId;
            entry->BridgeType = ARP_LINK_KIND_BD;
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ALL_BUT_STANDBY, ifnet, ctx);
        }
    });
}

void ARP_BD_DelBdIf(ARP_COMP_CB *ctx, ARP_IFNET *ifnet)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    // The domain may have another gateway by now, which mustn't be released for this interface.
    if (!bd || bd->ifIndex != ifnet->IfIndex) {
        return;
    }
    ReleaseGateway(bd, ctx);
    ARP_BD_DelChgAlarmByBD(bd, ctx);
    // ReleaseGateway has cleared the interface bit, so members and VLANs that only the gateway
    // needed go now. The check after it may free bd.
    DropUnused(bd, ctx);
    ARP_BD_CFG_CheckAndDelete_Bd(bd, ctx);
}

// ---- configuration

uint32_t ARP_BD_CFG_Create_GlbConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(fields.U32(0), ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    // Stored as they come; comparing them with ON is left to the code that uses them.
    vr->bdSwitch[0] = fields.U8(4);
    vr->bdSwitch[1] = fields.U8(8);
    vr->snpLimit = fields.U32(16);
    ARP_BD_ReloadL2Proxy(vr, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Delete_GlbConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(fields.U32(0), ctx)) {
        vr->bdSwitch[0] = vr->bdSwitch[1] = 0;
        // The limit goes back to 1024, and the switches to off, before the reload reads them.
        vr->snpLimit = 1024;
        ARP_BD_ReloadL2Proxy(vr, ctx);
    }
    return 0;
}

// Applies a whole settings record, so a switch that is off in it is switched off here. The record
// may come from management or from BringBackConfigured, which passes no message.
uint32_t ARP_BD_CFG_Create_BDConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Domain told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_BD_NODE *bd = ARP_BD_SearchOrCreateBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        return ARP_RESULT_FAIL;
    }
    // Set before the check at the end, where it decides whether the VR's bits may keep the domain.
    bd->isConfigured = true;
    bd->uiDaiEnable = told.inspection;
    bd->uiCheckType = told.checks;
    SetRateLimit(bd, told.rate, ctx);

    // Read before the bits change: only a proxy that was on has hosts to delete and an alarm to
    // resolve.
    const bool hadProxy = bd->BdAttr & ARP_BD_L2_PROXY;
    SetBits(bd->BdAttr, ARP_BD_L2_PROXY, told.proxy);
    SetBits(bd->BdAttr, ARP_BD_SUPPRESS, told.suppress);
    SetBits(bd->BdAttr, ARP_BD_DISCARD, told.discard);
    SetBits(bd->BdAttr, ARP_BD_GATEWAY_PROXY, told.gatewayProxy);
    if (told.proxy) {
        ARP_BD_GetBdMemDataAndSubIf(told.vrId, told.bdId, ctx);
    } else if (hadProxy) {
        ARP_BD_ResumeSuppExAlarm(bd->vr, ctx);
        ARP_NVO3_DeleteL2LocalBSuppTbl(bd, ctx);
    }
    // Gateway proxy alone doesn't count here; it needs no VLANs and asks for no hosts from the
    // service.
    const bool isEnabled = told.proxy || told.suppress || told.discard;
    if (isEnabled) {
        ARP_BD_GetBdBindVlanAndSubPV(told.vrId, told.bdId, ctx);
    }
    DropUnused(bd, ctx);
    ARP_BD_DownLoadBDFlag(bd, ctx);
    ARP_BD_CFG_CheckAndDelete_Bd(bd, ctx);
    // The check may have freed the node, so it is looked up again by the ids from the record.
    if (ARP_BD_GetBD(told.vrId, told.bdId, ctx)) {
        ARP_VSTM_SetEnableConfigCreateBD(told.vrId, told.bdId, isEnabled, ctx);
    } else {
        ARP_VSTM_SetEnableConfigDelete(told.vrId, ctx);
    }
    return 0;
}

uint32_t ARP_BD_CFG_Delete_BDConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Domain told(record);
    ARP_BD_NODE *bd = ARP_Partner_IsMainboard(ctx) ? ARP_BD_GetBD(told.vrId, told.bdId, ctx) : nullptr;
    if (!bd) {
        return 0;
    }
    bd->isConfigured = false;
    bd->uiDaiEnable = bd->uiCheckType = 0;
    SetRateLimit(bd, 0, ctx);
    // Leaves the interface bit and the VR's two bits: 0x97 becomes 0x03. The steps below depend on
    // the cleared bits.
    bd->BdAttr &= ~ARP_BD_SETTINGS;
    ARP_NVO3_DeleteL2LocalBSuppTbl(bd, ctx);
    DropUnused(bd, ctx);
    ARP_BD_ResumeSuppExAlarm(bd->vr, ctx);
    ARP_BD_DownLoadBDFlag(bd, ctx);
    ARP_BD_CFG_CheckAndDelete_Bd(bd, ctx);
    // Takes the VR's id from the record, since bd may be gone.
    ARP_VSTM_SetEnableConfigDelete(told.vrId, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDL2Proxy(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 13);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_BD_NODE *bd = ARP_BD_SearchOrCreateBD(fields.U32(0), fields.U32(4), ctx);
    if (!bd) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t expireTime = fields.U32(8);
    // Stores the new time and compares the old one in one step. The timers of the hosts are
    // touched only if the time changed.
    if (std::exchange(bd->uiExpireTime, expireTime) != expireTime) {
        for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
            ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, &host, ctx);
        }
    }
    bd->collectHostEnable = fields.U8(12);
    // Turned on, the hosts that are already there are queued for telling; with any other value
    // they are withdrawn.
    if (bd->collectHostEnable == ON) {
        ARP_LinkL2BdSuppTbl2VstmCache(bd, ctx);
    } else {
        ARP_P_VSTM_NotifyVstmDelete(bd, ctx);
    }
    // A record with 900 seconds and no collecting leaves nothing to keep, so a domain made just
    // for it goes again.
    ARP_BD_CFG_CheckAndDelete_Bd(bd, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Delete_Bd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 8);
    const uint32_t bdId = fields.U32(0), vrId = fields.U32(4);
    ARP_BD_NODE *bd = ARP_Partner_IsMainboard(ctx) ? ARP_BD_GetBD(vrId, bdId, ctx) : nullptr;
    if (!bd) {
        return 0;
    }
    // Before the deletion, while the node still knows its VNI.
    if (bd->VniId != 0) {
        ARP_VSTM_ForgetVni(vrId, bd->VniId, ctx);
    }
    SetRateLimit(bd, 0, ctx);
    ARP_BD_DeleteBD(bd, ctx);
    ARP_VSTM_SetEnableConfigDelete(vrId, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDVni(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const DomainVni told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    if (told.splitGroup != 0) {
        ARP_Debug_EventText(0, told.bdId, told.vrId, ctx, "ARP_BD_CFG_Create_BDVni. ucSplitGroupId=%u",
                            told.splitGroup);
        return 0;
    }
    ARP_BD_NODE *bd = ARP_BD_SearchOrCreateBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        return ARP_RESULT_FAIL;
    }
    // A repeated record doesn't touch the VNI, but its source is still brought up to date below.
    if (told.vni != bd->VniId) {
        if (told.vni == 0) {
            ARP_NVO3_VNI_Delete(bd, ctx);
        } else if (ARP_NVO3_VNI_Add(bd, told.vni, ctx) != 0) {
            return ARP_RESULT_FAIL;
        }
        if (bd->BdAttr & ARP_BD_ENABLED) {
            ARP_EVPN_VSTM_SendSubMsgByVrId(told.vrId, ARP_EVPN_SUBSCRIBE, ctx);  // for the hosts behind it
        }
    }
    ARP_NVO3_VNI_SourceUpdate(told.vrId, told.vni, told.source, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Delete_BDVni(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const DomainVni told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    if (told.splitGroup != 0) {
        ARP_Debug_EventText(0, told.bdId, told.vrId, ctx, "ARP_BD_CFG_Delete_BDVni. ucSplitGroupId=%u",
                            told.splitGroup);
        return 0;
    }
    if (ARP_BD_NODE *bd = ARP_BD_GetBD(told.vrId, told.bdId, ctx)) {
        ARP_NVO3_VNI_Delete(bd, ctx);
        if (bd->BdAttr & ARP_BD_ENABLED) {
            ARP_EVPN_VSTM_SendSubMsgByVrId(told.vrId, ARP_EVPN_SUBSCRIBE, ctx);  // for those that are told by domain
        }
        // Comes last because it may free bd. Without its VNI the domain may have nothing left that
        // keeps it.
        ARP_BD_CFG_CheckAndDelete_Bd(bd, ctx);
    }
    return 0;
}

uint32_t ARP_BD_CFG_Create_NveEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    const Nve nve(record);
    if (nve.ipv4 == 0 && !ARP_VTEP_IsSet(nve.ipv6)) {
        return ARP_BD_CFG_Delete_NveEntry(ctx, record, message);  // it has no address any more
    }
    if (nve.mode == OTHER_MODE || !ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(nve.vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    SetSource(vr, nve, nve.ipv6, nve.ipv4, ctx);
    return 0;
}

uint32_t ARP_BD_CFG_Delete_NveEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Nve nve(record);
    ARP_VR_NODE *vr =
        nve.mode != OTHER_MODE && ARP_Partner_IsMainboard(ctx) ? ARP_VR_GetVrNode(nve.vrId, ctx) : nullptr;
    const bool hasSource = vr && (vr->VtepIP != 0 || ARP_VTEP_IsSet(vr->VtepIPv6));
    if (hasSource && vr->nveIfIndex == nve.ifIndex) {
        SetSource(vr, nve, NO_ADDRESS, 0, ctx);
        // Only after SetSource, which recognises the owner by this index and would otherwise leave
        // the ends in place. It has to be 0 before the restore, so that another interface can
        // become the owner.
        vr->nveIfIndex = 0;
        ARP_SH_CFG_RestoreByField(ARP_SETTING_TUNNEL_SOURCE, NVE_VR_FIELD, nve.vrId, ctx);  // another one may be left
    }
    return 0;
}
