#include "interface/arp_bas_vlan_cfg.h"

#include "backup/arp_cor_ha.h"
#include "backup/remote_requests.h"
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

constexpr size_t VLAN_BITMAP = 512;

/// {VR, VLAN} at the beginning of a record.
ARP_VLAN_KEY VlanOf(HostReader &record)
{
    return {record.U16(4), record.U32(0)};
}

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
    return (bitmap[vlanId / 8] >> (vlanId % 8)) & 1;
}

/// Makes these, and no others, the sub-VLANs of a super VLAN; null means none.
uint32_t Aggregate(const ARP_VLAN_KEY &key, const uint8_t *wanted, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *super = ARP_VLAN_AddSuperVlan(&key, ctx);
    if (!super) {
        return ARP_RESULT_FAIL;
    }
    uint16_t added[ARP_VLAN_MAX], removed[ARP_VLAN_MAX];
    uint32_t addCount = 0, removeCount = 0;
    for (uint16_t vlanId = 1; vlanId <= ARP_VLAN_MAX; vlanId++) {
        const ARP_VLAN_KEY subKey = {vlanId, key.vrId};
        const ARP_VLAN_NODE *sub = ARP_VLAN_GetVlan(&subKey, ctx);
        const bool is = sub && sub->SuperVlanId == key.vlanId && (sub->VlanAttr & ARP_VLAN_SUB);
        const bool shall = wanted && HasBit(wanted, vlanId) && vlanId != key.vlanId;
        if (shall && !is) {
            added[addCount++] = vlanId;
        } else if (is && !shall) {
            removed[removeCount++] = vlanId;
        }
    }
    const uint32_t result = ARP_VLAN_AddSubVlan(super, added, addCount, ctx);
    ARP_VLAN_DelSubVlan(super, removed, removeCount, ctx);
    ARP_VLAN_DelSuperVlan(super, ctx);
    return result;
}

/// The interface serves the VLAN no more that it served.
void LeaveVlan(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (vlan && vlan->IfIndex == ifnet->IfIndex) {
        ARP_VLAN_DelVlanIfVlan(&key, ctx);
    }
}

}  // namespace

uint32_t ARP_SH_CFG_Create_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 10);
    const uint32_t ifIndex = fields.U32(0);
    const ARP_VLAN_KEY key = {fields.U16(8), fields.U32(4)};
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ARP_Partner_IsMainboard(ctx) && ifnet && ifnet->IfPhyType == ARP_IF_VLANIF) {
        if (ifnet->IfVlanID != key.vlanId) {
            LeaveVlan(ifnet, ctx);
        }
        ARP_IFNET_SetIfBridgeId(ifnet, key.vlanId, ctx);
        ARP_VLAN_AddVlanIfVlan(&key, ifIndex, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 10);
    const ARP_VLAN_KEY key = {fields.U16(8), fields.U32(4)};
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_VLAN_DelVlanIfVlan(&key, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx);
    if (ifnet && ifnet->IfPhyType == ARP_IF_VLANIF && ifnet->IfVlanID == key.vlanId) {
        ARP_IFNET_SetIfBridgeId(ifnet, 0, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 18);
    const ARP_VLAN_KEY key = VlanOf(fields);
    ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(&key, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    vlan->ProxyFlag = static_cast<uint8_t>(fields.U32(6));
    vlan->SpfFlag = static_cast<uint8_t>(fields.U32(10));
    vlan->L2ProxyFlag = static_cast<uint8_t>(fields.U32(14));
    const bool antiSpoofing = vlan->SpfFlag != 0;
    if (vlan->L2ProxyFlag == 1) {
        ARP_VLAN_SubIfm(vlan, ctx);
    } else {
        ARP_VLAN_UnSubIfm(vlan, ctx);
        ARP_VLAN_CheckAndDelVlan(vlan, ctx);
    }
    ApplyAntiSpoofing(key, antiSpoofing, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Del_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 18);
    const ARP_VLAN_KEY key = VlanOf(fields);
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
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
    if (ARP_HA_IsPrimaryState(ctx) && ifnet && ifnet->rbp) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    const ARP_VLAN_KEY key = VlanOf(fields);
    ARP_MAC_AddMultiP(key.vrId, key.vlanId, fields.Mac(6), ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    const ARP_VLAN_KEY key = VlanOf(fields);
    ARP_MAC_DelMultiP(key.vrId, key.vlanId, fields.Mac(6), ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Create_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    const uint32_t ipAddr = fields.U32(4), vrId = fields.U32(8), vrfIndex = fields.U32(12);
    if (!ARP_SEMITBL_Find(ipAddr, vrId, vrfIndex, ctx)) {
        ARP_SEMITBL_Add(ipAddr, vrId, vrfIndex, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    if (ARP_SEMITBL_NODE *node = ARP_SEMITBL_Find(fields.U32(4), fields.U32(8), fields.U32(12), ctx)) {
        ARP_SEMITBL_Delete(node, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 6 + VLAN_BITMAP);
    return ARP_Partner_IsMainboard(ctx) ? Aggregate(VlanOf(fields), fields.Bytes(6, VLAN_BITMAP), ctx) : 0;
}

uint32_t ARP_SH_CFG_Delete_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 6 + VLAN_BITMAP);
    return ARP_Partner_IsMainboard(ctx) ? Aggregate(VlanOf(fields), nullptr, ctx) : 0;
}

uint32_t ARP_SH_CFG_Create_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    const ARP_VLAN_KEY key = {fields.U16(0), fields.U32(12)};
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(&key, ARP_VLAN_SUB, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    vlan->IpPoolAddrBeg = fields.U32(4);
    vlan->IpPoolAddrEnd = fields.U32(8);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    const ARP_VLAN_KEY key = {fields.U16(0), fields.U32(12)};
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (vlan) {
        vlan->IpPoolAddrBeg = vlan->IpPoolAddrEnd = 0;
        if (!ARP_VLAN_IsInSuperVlan(*vlan, ctx)) {
            ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_SUB, ctx);
        }
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    const ARP_VLAN_KEY subordinate = VlanOf(fields), principalKey = {fields.U16(6), fields.U32(0)};
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    const bool isItself = subordinate.vlanId == principalKey.vlanId;
    ARP_VLAN_NODE *principal = isItself ? nullptr : ARP_VLAN_AddMuxVlanP(&principalKey, ctx);
    if (!principal) {
        return ARP_RESULT_FAIL;
    }
    ARP_VLAN_AddMuxVlanS(principal, &subordinate, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    const ARP_VLAN_KEY subordinate = VlanOf(fields), principal = {fields.U16(6), fields.U32(0)};
    if (ARP_Partner_IsMainboard(ctx)) {
        ARP_VLAN_DelMuxVlanS(&subordinate, ctx);
        ARP_VLAN_DelMuxVlanP(&principal, ctx);
    }
    return 0;
}
