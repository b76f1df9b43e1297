/*
 * Applies configuration records to VLANs, their interfaces, super and mux VLANs, address pools and
 * semi-static hosts. Each handler reads its record at fixed offsets, mostly through a small struct
 * that takes all fields out when it is built, and then calls the VLAN, interface or table
 * functions. Changes to VLAN interfaces, aggregation, pools and mux VLANs are made only where
 * ARP_Partner_IsMainboard holds; elsewhere the handler returns 0, so a skipped record is no
 * failure. Handlers must expect that dropping a setting frees the VLAN node.
 */
#include "interface/arp_bas_vlan_cfg.h"

#include "backup/arp_cor_ha.h"
#include "backup/remote_requests.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_partner.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan_mac.h"
#include "interface/dependent_vlans.h"
#include "interface/interface_state.h"
#include "table/arp_bas_semitbl.h"
#include "table/removal_causes.h"
#include "table/reset.h"

namespace {

// In bytes: 512 times 8 gives 4096 bits, one for each id from 0 to 4095.
constexpr size_t VLAN_BITMAP = 512;

// ---- records of settings, read once

struct VlanIf : HostReader {
    explicit VlanIf(const uint8_t *record) : HostReader(record, 10) {}

    // Fields are filled in order of declaration after the base class is built, so the reader is
    // ready when they use it. The key takes the VLAN id first, though the VR id comes first in the
    // record.
    uint32_t ifIndex = U32(0);
    ARP_VLAN_KEY vlan = {U16(8), U32(4)};
};

/// What most records of a VLAN begin with.
struct VlanRecord : HostReader {
    VlanRecord(const uint8_t *record, size_t length) : HostReader(record, length) {}

    // The VR id takes bytes 0 to 3 and the VLAN id bytes 4 and 5, so fields of the derived records
    // start at 6.
    ARP_VLAN_KEY vlan = {U16(4), U32(0)};
};

struct MultiPortMac : VlanRecord {
    explicit MultiPortMac(const uint8_t *record) : VlanRecord(record, 16) {}

    ARP_MAC mac = Mac(6);
};

struct MuxVlan : VlanRecord {
    explicit MuxVlan(const uint8_t *record) : VlanRecord(record, 12) {}

    // One VR id serves both VLANs: a mux VLAN and its principal are in the same VR.
    ARP_VLAN_KEY principal = {U16(6), U32(0)};
};

struct AddressPool : HostReader {
    explicit AddressPool(const uint8_t *record) : HostReader(record, 20) {}

    // Here the VLAN id comes first and the VR id after the addresses, so VlanRecord can't be the
    // base.
    ARP_VLAN_KEY vlan = {U16(0), U32(12)};
    uint32_t first = U32(4), last = U32(8);
};

struct SemiStaticHost : HostReader {
    explicit SemiStaticHost(const uint8_t *record) : HostReader(record, 16) {}

    uint32_t ipAddr = U32(4), vrId = U32(8), vrfIndex = U32(12);
};

// ---- what they change

/// Anti-spoofing pins the VLAN's entries to their users; without it they age.
void ApplyAntiSpoofing(const ARP_VLAN_KEY &key, bool on, ARP_COMP_CB *ctx)
{
    if (on) {
        ARP_TABLE_DelTableBySpoofing(&key, ctx);
    } else {
        ARP_TABLE_ResumeTableBySpoofing(&key, ctx);
    }
}

bool HasBit(const uint8_t *bitmap, uint32_t vlanId)
{
    // The lowest bit of a byte is the lowest id: VLAN 10 is bit 2 of byte 1.
    return (bitmap[vlanId / 8] >> (vlanId % 8)) & 1;
}

/// Makes these, and no others, the sub-VLANs of a super VLAN; null means none.
uint32_t Aggregate(const ARP_VLAN_KEY &key, const uint8_t *wanted, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *super = ARP_VLAN_AddSuperVlan(&key, ctx);
    if (!super) {
        return ARP_RESULT_FAIL;
    }
    // Differences are collected first and applied afterwards, so the comparison sees the VLANs
    // unchanged. Every id goes into at most one array, so each has room for all of them; together
    // they take about 16 KB of stack.
    uint16_t added[ARP_VLAN_MAX], removed[ARP_VLAN_MAX];
    uint32_t addCount = 0, removeCount = 0;
    for (uint16_t vlanId = 1; vlanId <= ARP_VLAN_MAX; vlanId++) {
        const ARP_VLAN_KEY subKey = {vlanId, key.vrId};
        const ARP_VLAN_NODE *sub = ARP_VLAN_GetVlan(&subKey, ctx);
        // SuperVlanId may also name a mux principal, so the sub-VLAN bit is needed to tell the two
        // apart.
        const bool is = sub && sub->SuperVlanId == key.vlanId && (sub->VlanAttr & ARP_VLAN_SUB);
        // A super VLAN is never its own sub-VLAN, even if its bit is set. With 20 and 30 present
        // and 30 and 40 wanted, 40 is added, 20 removed and 30 left alone.
        const bool shall = wanted && HasBit(wanted, vlanId) && vlanId != key.vlanId;
        if (shall && !is) {
            added[addCount++] = vlanId;
        } else if (is && !shall) {
            removed[removeCount++] = vlanId;
        }
    }
    const uint32_t result = ARP_VLAN_AddSubVlan(super, added, addCount, ctx);
    // Removals go ahead even if adding failed; the result tells only of the adding.
    ARP_VLAN_DelSubVlan(super, removed, removeCount, ctx);
    // Runs after additions as well, so this relies on it sparing a super VLAN that still has
    // sub-VLANs.
    ARP_VLAN_DelSuperVlan(super, ctx);
    return result;
}

/// The interface serves the VLAN no more, which another one may serve by now. 0: whichever does.
void LeaveVlan(const ARP_VLAN_KEY &key, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    // If interface 7 leaves but the VLAN already has interface 8, nothing happens, and the newer
    // one stays in place.
    if (vlan && (ifIndex == 0 || vlan->IfIndex == ifIndex)) {
        ARP_VLAN_DelVlanIfVlan(&key, ctx);
    }
}

/// Engines have the static hosts behind a mux VLAN with the number of the VLAN that their interface serves.
void SetVlan(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    // Asked before and after the change, as moving away from a principal VLAN alters what engines
    // need just as moving to one does.
    const bool wasPrincipal = ARP_IFNET_IsMuxVlanIf(ifnet, ctx);
    ARP_IFNET_SetIfBridgeId(ifnet, vlanId, ctx);
    if (!wasPrincipal && !ARP_IFNET_IsMuxVlanIf(ifnet, ctx)) {
        return;
    }
    for (ARP_TBL_ENTRY &host : ARP_RBT_Each<&ARP_TBL_ENTRY::ifNode>(ifnet->entries.statics)) {
        ARP_ENTRY_Tell(&host, ARP_CHANGE_ADD, ARP_TO_FES, ifnet, ctx);
    }
}

}  // namespace

uint32_t ARP_SH_CFG_Create_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanIf told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (ARP_Partner_IsMainboard(ctx) && ifnet && ifnet->IfPhyType == ARP_IF_VLANIF) {
        // The interface has moved: it leaves its old VLAN before the new one gets it. An old id of
        // 0 finds no VLAN, so a first assignment passes through here too.
        if (ifnet->IfVlanID != told.vlan.vlanId) {
            LeaveVlan({static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex}, told.ifIndex, ctx);
            SetVlan(ifnet, told.vlan.vlanId, ctx);
        }
        ARP_VLAN_AddVlanIfVlan(&told.vlan, told.ifIndex, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanIf told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    // Done before the interface is looked up, so the VLAN loses it even if the interface is
    // already gone.
    LeaveVlan(told.vlan, told.ifIndex, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    // An interface that has moved to another VLAN since keeps its new number.
    if (ifnet && ifnet->IfPhyType == ARP_IF_VLANIF && ifnet->IfVlanID == told.vlan.vlanId) {
        SetVlan(ifnet, 0, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    VlanRecord told(record, 18);
    ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(&told.vlan, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    vlan->ProxyFlag = static_cast<uint8_t>(told.U32(6));
    vlan->SpfFlag = static_cast<uint8_t>(told.U32(10));
    vlan->L2ProxyFlag = static_cast<uint8_t>(told.U32(14));
    // Kept aside because the check below may free the VLAN when all three settings are 0; from
    // there on only the key from the record is used.
    const bool antiSpoofing = vlan->SpfFlag != 0;
    if (vlan->L2ProxyFlag == 1) {
        ARP_VLAN_SubIfm(vlan, ctx);
    } else {
        ARP_VLAN_UnSubIfm(vlan, ctx);
        ARP_VLAN_CheckAndDelVlan(vlan, ctx);
    }
    ApplyAntiSpoofing(told.vlan, antiSpoofing, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Del_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ARP_VLAN_KEY key = VlanRecord(record, 18).vlan;
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    // All three go together, so what remains to hold the VLAN are its attributes, bridge domain,
    // sub-VLANs and static hosts.
    vlan->ProxyFlag = vlan->SpfFlag = vlan->L2ProxyFlag = 0;
    ApplyAntiSpoofing(key, false, ctx);
    ARP_VLAN_UnSubIfm(vlan, ctx);
    ARP_VLAN_CheckAndDelVlan(vlan, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Set_VlanIfMemDelMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 9);
    const uint32_t ifIndex = fields.U32(0);
    const bool on = fields.U8(8) == 1;
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    // Switching on makes an interface that isn't known yet, so the setting is there before the
    // interface is reported. Switching off has nothing to clear on an unknown one.
    ARP_IFNET *ifnet = on ? ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx) : ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet) {
        ifnet->MemIfDelMode = on;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Clear_VlanIfMemDelMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(HostReader(record, 9).U32(0), ctx)) {
        ifnet->MemIfDelMode = 0;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_IfVlanUpdate(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx);
    // The record only prompts a request and changes no setting; without `rbp` there is nothing to
    // ask through.
    if (ARP_HA_IsPrimaryState(ctx) && ifnet && ifnet->rbp) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const MultiPortMac told(record);
    ARP_MAC_AddMultiP(told.vlan.vrId, told.vlan.vlanId, told.mac, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const MultiPortMac told(record);
    ARP_MAC_DelMultiP(told.vlan.vrId, told.vlan.vlanId, told.mac, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Create_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const SemiStaticHost told(record);
    // Looked up first, so a repeated record doesn't add the host twice.
    if (!ARP_SEMITBL_Find(told.ipAddr, told.vrId, told.vrfIndex, ctx)) {
        ARP_SEMITBL_Add(told.ipAddr, told.vrId, told.vrfIndex, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const SemiStaticHost told(record);
    if (ARP_SEMITBL_NODE *node = ARP_SEMITBL_Find(told.ipAddr, told.vrId, told.vrfIndex, ctx)) {
        ARP_SEMITBL_Delete(node, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    VlanRecord told(record, 6 + VLAN_BITMAP);
    // The bitmap follows the 6 bytes of ids, making a record of 518 bytes.
    return ARP_Partner_IsMainboard(ctx) ? Aggregate(told.vlan, told.Bytes(6, VLAN_BITMAP), ctx) : 0;
}

uint32_t ARP_SH_CFG_Delete_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    // No bitmap means that no sub-VLAN is wanted, so all of them are removed; the one in the
    // record isn't read.
    return ARP_Partner_IsMainboard(ctx) ? Aggregate(VlanRecord(record, 6 + VLAN_BITMAP).vlan, nullptr, ctx) : 0;
}

uint32_t ARP_SH_CFG_Create_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const AddressPool told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    // The pool alone marks the VLAN as a sub-VLAN and keeps it alive, even before a super VLAN
    // takes it in.
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(&told.vlan, ARP_VLAN_SUB, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    vlan->IpPoolAddrBeg = told.first;
    vlan->IpPoolAddrEnd = told.last;
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ARP_VLAN_KEY key = AddressPool(record).vlan;
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (vlan) {
        // Cleared while the node is certain to exist, as dropping the attribute below may delete
        // it.
        vlan->IpPoolAddrBeg = vlan->IpPoolAddrEnd = 0;
        // Membership in a super VLAN needs the same bit, so it goes only when neither reason is
        // left.
        if (!ARP_VLAN_IsInSuperVlan(*vlan, ctx)) {
            ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_SUB, ctx);
        }
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const MuxVlan told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    // A VLAN can't be its own principal; such a record fails before anything is created.
    const bool isItself = told.vlan.vlanId == told.principal.vlanId;
    ARP_VLAN_NODE *principal = isItself ? nullptr : ARP_VLAN_AddMuxVlanP(&told.principal, ctx);
    if (!principal) {
        return ARP_RESULT_FAIL;
    }
    ARP_VLAN_AddMuxVlanS(principal, &told.vlan, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const MuxVlan told(record);
    if (ARP_Partner_IsMainboard(ctx)) {
        // The subordinate goes first, so that it no longer hangs from the principal when that one
        // is given up.
        ARP_VLAN_DelMuxVlanS(&told.vlan, ctx);
        ARP_VLAN_DelMuxVlanP(&told.principal, ctx);
    }
    return 0;
}
