#include "frame/arp_if_msg_proc.h"

#include <algorithm>

#include "access/arp_bas_nat.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/interface_addresses.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_dfs_active_base.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/domain_entries.h"
#include "overlay/host_aging.h"
#include "protocol/arp_cor_pkt_send.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/entry_history.h"
#include "statistics/metric_classes.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/removal_causes.h"
#include "table/validity.h"

namespace {

constexpr uint32_t DOWN = 0, UP = 1;
constexpr uint8_t IF_TYPE_ALWAYS_ANNOUNCED = 62, IF_TYPE_ODUK = 94;
constexpr uint32_t ALL_PORTS = 0xFFFFFFFF;

void BackUp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_BASIC, 0, nullptr, ctx);
}

// ---- an interface comes up and goes down

/// Arranges for the gratuitous packets of an interface that came up. False: it sends none.
bool AnnounceSoon(ARP_IFNET *ifnet, bool wasUp, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET_IsManagement(ifnet)) {
        ifnet->GraSendReason = ARP_GRA_CAME_UP;
        if (ctx->ifnet->issuState == 0 && ctx->ifnet->subIssuState == 0) {
            ARP_IFNET_WaitSendGratisArp(ifnet, ctx);
        }
        return true;
    }
    if (ifnet->IfType != IF_TYPE_ALWAYS_ANNOUNCED && (wasUp || ctx->spec->SendGratArp != 1)) {
        return false;
    }
    ifnet->GraSendReason = ARP_GRA_CAME_UP;
    if (ARP_Common_IsHask(ctx)) {
        ARP_IFNET_WaitSendGratisArpForTime(ifnet, 2, ctx);
    } else if (ifnet->IfType == IF_TYPE_ODUK) {
        ARP_IFNET_WaitSendGratisArpForODUK(ifnet, 3, ctx);
    } else {
        ARP_IFNET_WaitSendGratisArpForTime(ifnet, 1, ctx);
    }
    return true;
}

void ARP_MSG_PUB_ProcIfStateUp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool wasUp = ifnet->IfStatus & ARP_IF_PROTOCOL_UP;
    ifnet->IfStatus |= ARP_IF_PROTOCOL_UP;
    ARP_IFNET_DelSpreadIf(ifnet->IfIndex, ctx);
    if (AnnounceSoon(ifnet, wasUp, ctx) || !wasUp) {
        ARP_IFNET_Update_IfGraTimer(ifnet, ctx);
    }
    if (wasUp) {
        return;  // the interface manager tells everything again from time to time
    }
    if (ifnet->IfPhyType == ARP_IF_VBDIF) {
        if (ifnet->CtlTblEn) {
            ARP_TABLE_AddCtlTblByIfNet(ifnet, ctx);
        }
        ARP_TABLE_AddRdTblByIfNet(ifnet, ctx);
        ARP_NVO3_DetectL2LocalBSuppTbl(ifnet, ctx);
    }
    ARP_TABLE_ReSyncIfTblByIfStatus(ifnet, ctx);
    ARP_BAS_NAT_IfnetUp_SendGra(ifnet, ctx);
    ARP_RBP_AddReqNodeByEqualType(ifnet, ctx);
    ARP_DFS_ActiveSndIfReq(ifnet->IfIndex, ctx);
}

void ARP_MSG_PUB_ProcIfStateDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ifnet->IfStatus &= ~ARP_IF_PROTOCOL_UP;
    ARP_PKT_SND_DelIfFromSndQueue(ifnet, ctx);
    ARP_IFNET_ResetSendTimer(ifnet, ctx);
    ARP_IFNET_Update_IfGraTimer(ifnet, ctx);
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal) || ARP_BIM_IsBlackHole(ctx)) {
        return;
    }
    if (ARP_IFNET_LosesEntriesAtOnce(ifnet, ctx)) {
        ARP_TABLE_DelTableByIfnet(ifnet, ARP_TBL_REASON_IF_DOWN, ctx);
    } else {
        ARP_TABLE_DelTableUnderIfnetSlowly(ifnet, ctx);
        ARP_TABLE_ReSyncIfTblByIfStatus(ifnet, ctx);
    }
    ARP_COR_NAT_ProcIfStateOrDel(ifnet->IfIndex, ifnet->VrIndex, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ifnet->rbpRequestTimer, ctx);
    ifnet->rbpRequestPending = 0;
}

void ARP_MSG_PUB_ProcPortPhyStateUp(ARP_IFNET *port, ARP_COMP_CB *ctx)
{
    ARP_IFNET_DelSpreadIf(port->IfIndex, ctx);
    if (port->IfStatus & ARP_IF_LINK_UP) {
        return;
    }
    port->IfStatus |= ARP_IF_LINK_UP;
    ARP_IFNET_SaveBdMemIfIndex(&ctx->ifm->memberUp, port->IfIndex, ctx);
    if (port->pvs.count && ARP_VR_IsTopoDetectEnable(port->VrIndex, ctx)) {
        ARP_TABLE_TimeoutDynArpTableForL2TopoDetect(port, ctx);
    }
}

void ARP_MSG_PUB_ProcPortPhyStateDown(ARP_IFNET *port, ARP_COMP_CB *ctx)
{
    ARP_PKT_SND_DelIfFromSndQueue(port, ctx);
    ARP_IFNET_SaveBdMemIfIndex(&ctx->ifm->memberDown, port->IfIndex, ctx);
    if (!(port->IfStatus & ARP_IF_LINK_UP)) {
        return;
    }
    port->IfStatus &= ~ARP_IF_LINK_UP;
    if (ARP_IFNET_IsInterworking(port->ceLocal)) {
        const uint32_t count = port->ArpStaNum + port->ArpDynNum;
        ARP_TABLE_DelTableByIfnet(port, ARP_TBL_REASON_IF_DOWN, ctx);
        ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_LOCALCEDEL, count, ctx);
        ARP_STAT_DelTbl_IncStat(port->IfIndex, ARP_STAT_DEL_LOCALCEDEL, count, ctx);
    }
}

void ARP_MSG_PUB_ProcIfInfoStateUp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool wasUp = ifnet->IfStatus & ARP_IF_INFO_UP;
    ifnet->IfStatus |= ARP_IF_INFO_UP;
    ARP_IFNET_DelSpreadIf(ifnet->IfIndex, ctx);
    if (!wasUp) {
        ARP_IFNET_Update_IfGraTimer(ifnet, ctx);
        ARP_DFS_ActiveSndIfReq(ifnet->IfIndex, ctx);
    }
}

void ARP_MSG_PUB_ProcIfInfoStateDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool goesDown = ctx->spec->word[ARP_SPEC_UP_BY_INFO];
    ifnet->IfStatus &= ~ARP_IF_INFO_UP;
    if (goesDown) {
        ARP_IFNET_Update_IfGraTimer(ifnet, ctx);
    }
    if (ARP_BIM_IsBlackHole(ctx)) {
        return;
    }
    if (goesDown) {
        ARP_TABLE_DelTableUnderIfnetSlowly(ifnet, ctx);
    }
    ARP_DFS_ActiveDelSndIfReq(ifnet->IfIndex, ctx);
}

// ---- attributes that tell a state

/// Applies the state that an item tells of an interface, and tells the standby when it changed.
uint32_t ChangeState(ARP_IFM_UPDATE_ITEM *item, void (*down)(ARP_IFNET *ifnet, ARP_COMP_CB *ctx),
                     void (*up)(ARP_IFNET *ifnet, ARP_COMP_CB *ctx), ARP_COMP_CB *ctx)
{
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    const uint32_t state = item->value.U32(0);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!item->value || !ifnet || state > UP) {
        return ARP_RESULT_FAIL;
    }
    const uint8_t before = ifnet->IfStatus;
    (state == UP ? up : down)(ifnet, ctx);
    if (ifnet->IfStatus != before) {
        BackUp(ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

void DebugState(const ARP_IFNET *ifnet, const char *state, ARP_COMP_CB *ctx)
{
    if (ARP_Debug_IsDgbOpen(ifnet, nullptr, nullptr, ARP_DEBUG_PROCESS, ifnet->VrIndex, ctx)) {
        const ARP_Text<96> text("Receive Ifm if state msg, msg type IFINFO_IFSTATE_%s, ifindex %d", state,
                                static_cast<int32_t>(ifnet->IfIndex));
        ARP_Debug_Process(ifnet, nullptr, nullptr, 0, "ProcIfState", text.text, ifnet->VrIndex, ctx);
    }
}

uint32_t ARP_MSG_PUB_ProcIfState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    return ChangeState(
        item,
        [](ARP_IFNET *ifnet, ARP_COMP_CB *ctx) {
            DebugState(ifnet, "DOWN", ctx);
            ARP_MSG_PUB_ProcIfStateDown(ifnet, ctx);
        },
        [](ARP_IFNET *ifnet, ARP_COMP_CB *ctx) {
            DebugState(ifnet, "UP", ctx);
            ARP_MSG_PUB_ProcIfStateUp(ifnet, ctx);
        },
        ctx);
}

uint32_t ARP_MSG_PUB_ProcIfInfoState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    return ChangeState(item, ARP_MSG_PUB_ProcIfInfoStateDown, ARP_MSG_PUB_ProcIfInfoStateUp, ctx);
}

uint32_t ARP_MSG_PUB_ProcIfPortLinkState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    return ChangeState(
        item, [](ARP_IFNET *ifnet, ARP_COMP_CB *) { ifnet->IfStatus &= ~ARP_IF_PORT_UP; },
        [](ARP_IFNET *ifnet, ARP_COMP_CB *ctx) {
            ARP_IFNET_DelSpreadIf(ifnet->IfIndex, ctx);
            ifnet->IfStatus |= ARP_IF_PORT_UP;
        },
        ctx);
}

/// The standby gets every message of this kind, also one that changes nothing.
uint32_t ARP_MSG_PUB_ProcPortPhyState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    const uint32_t state = item->value.U32(0);
    ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!item->value || !port) {
        return port ? ARP_RESULT_FAIL : ARP_IFNET_UNKNOWN;
    }
    if (state == UP) {
        ARP_MSG_PUB_ProcPortPhyStateUp(port, ctx);
    } else if (state == DOWN) {
        ARP_MSG_PUB_ProcPortPhyStateDown(port, ctx);
    }
    BackUp(port, ctx);
    return ARP_RESULT_OK;
}

/// Any state but 0 means on.
uint32_t ARP_MSG_PUB_ProcOnOffState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    const uint32_t state = item->value.U32(0);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!item->value || !ifnet) {
        return ARP_RESULT_FAIL;
    }
    const uint8_t before = ifnet->IfStatus;
    if (state != 0) {
        ifnet->IfStatus &= ~ARP_IF_SWITCHED_OFF;
    } else {
        ifnet->IfStatus |= ARP_IF_SWITCHED_OFF;
        ARP_COR_NAT_ProcIfStateOrDel(ifnet->IfIndex, ifnet->VrIndex, ctx);
    }
    if (ifnet->IfStatus != before) {
        ARP_IFNET_Update_IfGraTimer(ifnet, ctx);
        BackUp(ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

/// A member of a bridge domain that ceases to be the designated forwarder has its hosts probed.
uint32_t ARP_MSG_PUB_ProcEvpnDfState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    constexpr uint8_t PRIMARY = 1, NONE = 0, UNKNOWN = 255;
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!ifnet) {
        return ARP_IFNET_UNKNOWN;
    }
    const uint8_t before = ifnet->ActiveMode;
    ifnet->ActiveMode = item->value.U8(0);
    if (before == PRIMARY && (ifnet->ActiveMode == NONE || ifnet->ActiveMode == UNKNOWN)) {
        ARP_IFNET_SaveBdMemIfIndex(&ctx->ifm->dfChange, ifnet->IfIndex, ctx);
    }
    BackUp(ifnet, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcVrrpState(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    constexpr size_t ELEMENT = 4;
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    for (size_t at = 0; at + ELEMENT <= item->value.Length(); at += ELEMENT) {
        if (ARP_LBRG_ENTRY *group = ARP_IFNET_LookUpLbrgNode(ifnet, item->value.U8(at), ctx)) {
            group->state = item->value.U8(at + 1);
        }
    }
    return ARP_RESULT_OK;
}

// ---- name, MAC and port/VLAN

uint32_t ARP_MSG_PUB_ProcIfName(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    if (!ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_KPI_IFNET *kpi = ARP_COR_PM_IsSupported(ctx) ? ARP_KPI_IFNET_GetIfnetByIfKey(item->ifIndex, ctx) : nullptr;
    if (kpi && kpi->ifName[0] == '\0') {
        const size_t length = std::min(item->value.Length(), sizeof kpi->ifName - 1);
        item->value.Copy(0, kpi->ifName, length);
        kpi->ifName[length] = '\0';
        ARP_KPI_IFNET_Register(kpi, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcMacChg(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    const ARP_MAC mac = item->value.Mac(0);
    return item->value ? ARP_IFNET_MacChange(item->ifIndex, &mac, ctx) : ARP_RESULT_FAIL;
}

uint32_t ARP_MSG_PUB_ProcPVMem(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    constexpr size_t MEMBERS_AT = 6;
    if (item->value.Length() == 0) {
        return ARP_RESULT_OK;
    }
    const uint32_t portIfIndex = item->value.U32(0), vrId = item->key.U32(4);
    if (item->value.Length() < MEMBERS_AT || !item->key) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFNET *port = ARP_IFNET_NeedPort(portIfIndex, vrId, ARP_PORT_FOR_VLANS, ctx);
    if (!port) {
        return ARP_RESULT_FAIL;
    }
    for (size_t at = MEMBERS_AT; at + 2 <= item->value.Length(); at += 2) {
        const uint16_t told = item->value.U16(at);  // VLAN, state and whether it is a member
        const ARP_PV_KEY key = {portIfIndex, static_cast<uint16_t>(told >> 4)};
        const ARP_PV_MEMBER member = {.add = static_cast<uint8_t>(told & 1),
                                      .state = static_cast<uint8_t>((told >> 1) & 7),
                                      .vrId = port->VrIndex};
        if (key.vlanId != 0) {
            ARP_PV_ProcPVMsg(&key, &member, ctx);
        }
    }
    ctx->table->FlushProbeNum = 0;
    ARP_HA_IF_RealBackup(port, ARP_HA_IF_PV, ARP_HA_IF_ALL, nullptr, ctx);
    if (port->pvs.count == 0) {
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_VLANS, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- flushes: what was learnt is to be probed

/// The VLAN interface that a VLAN's flush is about; null when there is none or it doesn't concern us.
ARP_IFNET *VlanIfOf(const ARP_IFM_UPDATE_ITEM *item, ARP_VLAN_KEY *vlan, ARP_COMP_CB *ctx)
{
    WireReader key = item->key;
    *vlan = {.vlanId = key.U16(0), .vrId = key.U32(4)};
    if (item->keyType != ARP_IFM_KEY_VLAN || !key || item->value.Length() < 4) {
        return nullptr;
    }
    if (ARP_VR_IsTopoChgDisable(vlan->vrId, ctx)) {
        ARP_Debug_Event(0, vlan->vlanId, vlan->vrId, "ARP discard vlan flush msg because topo change disable.", ctx);
        return nullptr;
    }
    ARP_IFNET *vlanIf = ARP_VLAN_GetVlanIfByVlan(vlan, ctx);
    return vlanIf && ARP_BIM_IsAwaited(vlanIf, ctx) ? nullptr : vlanIf;
}

void FlushPort(const ARP_PV_KEY &key, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_PV *pv = ARP_PV_GetPV(&key, ctx);
    if (!pv) {
        return;
    }
    if (ARP_VR_GetConvergeMode(vrId, ctx) == ARP_CONVERGE_FAST) {
        ARP_TABLE_DelArpTableUnderPV(pv, ctx);
    } else {
        ARP_PV_TimeoutDynArpTable(pv, ARP_TBL_TIMEOUT_FLUSH, ctx);
        ARP_TABLE_DelFakeTableByVlan(key.vlanId, vrId, ctx);
    }
}

uint32_t ARP_MSG_PUB_ProcVlanFlush(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_VLAN_KEY vlan;
    ARP_IFNET *vlanIf = VlanIfOf(item, &vlan, ctx);
    if (!vlanIf) {
        return ARP_RESULT_OK;
    }
    if (item->value.U32(0) != ALL_PORTS) {
        for (size_t at = 0; at + 4 <= item->value.Length(); at += 4) {
            FlushPort({item->value.U32(at), vlan.vlanId}, vlan.vrId, ctx);
        }
    } else if (ARP_VR_GetConvergeMode(vlan.vrId, ctx) == ARP_CONVERGE_FAST) {
        ARP_TABLE_DelTableByFlush(vlanIf, vlan.vlanId, ctx);
    } else {
        ARP_VLAN_TimeoutDynArpTable(&vlan, ARP_TBL_TIMEOUT_FLUSH, ctx);
    }
    ctx->table->FlushProbeNum = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcVlanTrillFlush(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    constexpr uint16_t BY_VLAN = 1, BY_NICKNAME = 2;
    ARP_VLAN_KEY vlan;
    ARP_IFNET *vlanIf = VlanIfOf(item, &vlan, ctx);
    if (!vlanIf) {
        return ARP_RESULT_OK;
    }
    if (item->value.U32(0) == ALL_PORTS) {
        const ARP_TBL_FLUSH_COND condition = {.type = BY_VLAN, .vlanId = vlan.vlanId, .vrId = vlan.vrId};
        ARP_TABLE_IF_FlushByCond(vlanIf, &condition, ctx);
    } else {
        for (size_t at = 0; at + 4 <= item->value.Length(); at += 4) {
            const ARP_TBL_FLUSH_COND condition = {.type = BY_NICKNAME, .nickName = item->value.U32(at)};
            ARP_TABLE_IF_FlushByCond(vlanIf, &condition, ctx);
        }
    }
    ctx->table->FlushProbeNum = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcIfFlush(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "Receive if flush, ifIndex = %u", ifnet->IfIndex);
    if (ARP_VR_IsTopoChgDisable(ifnet->VrIndex, ctx)) {
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "ARP discard if flush msg, because Topo-Change disable. ifIndex = %u", ifnet->IfIndex);
        return ARP_RESULT_OK;
    }
    if (ARP_BIM_IsAwaited(ifnet, ctx)) {
        return ARP_RESULT_OK;
    }
    if (ARP_VR_GetConvergeMode(ifnet->VrIndex, ctx) == ARP_CONVERGE_FAST) {
        ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx);
    } else {
        ARP_TABLE_TimeoutDynArpByL3IfFlush(ifnet, ctx);
    }
    ARP_IFNET_SaveBdMemIfIndex(&ctx->ifm->memberFlush, ifnet->IfIndex, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcAdminIfFlush(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Receive ARP_MSG_PUB_ProcAdminIfFlush");
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (ARP_IFNET_IsManagement(ifnet) && (ifnet->IfStatus & ARP_IF_PROTOCOL_UP)) {
        ifnet->GraSendReason = ARP_GRA_OTHER;
        ARP_IFNET_WaitSendGratisArp(ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- sub-interfaces that go down with their main interface

uint32_t ARP_MSG_PUB_ProcMainSubSpread(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    const size_t length = item->value.Length();
    if (length == 0) {
        return ARP_RESULT_OK;
    }
    if (length < 8) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Spread msg len error. %u", static_cast<uint32_t>(length));
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t state = item->value.U32(0); state != DOWN) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Spread only support down. %u", state);
        return ARP_RESULT_OK;
    }
    if (length % 4 != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Subif number error. %u", static_cast<uint32_t>(length));
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "Spread if num : %u", static_cast<uint32_t>(length / 4 - 1));
    for (size_t at = 4; at < length; at += 4) {
        ARP_IFNET_AddSpreadIf(item->value.U32(at), ctx);
    }
    ARP_COR_JOB_Create(ARP_JOB_SPREAD, 0, ctx);
    return ARP_RESULT_OK;
}

void TakeDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint8_t before = ifnet->IfStatus;
    if (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) {
        ARP_MSG_PUB_ProcIfStateDown(ifnet, ctx);
    }
    if (ifnet->IfStatus & ARP_IF_LINK_UP) {
        ARP_MSG_PUB_ProcPortPhyStateDown(ifnet, ctx);
    }
    if (ifnet->IfStatus & ARP_IF_INFO_UP) {
        ARP_MSG_PUB_ProcIfInfoStateDown(ifnet, ctx);
    }
    ifnet->IfStatus &= ~ARP_IF_PORT_UP;
    if (ifnet->IfStatus != before) {
        BackUp(ifnet, ctx);
    }
}

// ---- hosts behind a member that ceased to be the designated forwarder

void ARP_BDMemDfChgProbeTable(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    constexpr uint16_t REASON = ARP_TBL_REASON_COUNT;  // has no text of its own
    if (entry->DelFlag != 1) {
        entry->reason = REASON;
    }
    if (!ARP_ENTRY_IsIncomplete(entry) && entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
        ARP_ENTRY_ProbeSoon(entry, ifnet->BrdcstProbInterval, ARP_TBL_TIMEOUT_BD_MEMBER_DOWN, ctx);
    }
}

void ARP_ChgArpTblToProbe(const ARP_IFNET *ifnet, const DUX_RBT_TREE &members, ARP_COMP_CB *ctx)
{
    for (ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::First(ifnet->entries); entry;
         entry = ARP_TBL_IF_TREE::Next(ifnet->entries, *entry)) {
        if (ARP_IFM_CHANGED_TREE::Find(members, entry->WorkIfIndex) &&
            ARP_TABLE_DelTableBDMemDownChk(entry, ctx) == ARP_RESULT_OK) {
            ARP_BDMemDfChgProbeTable(ifnet, entry, ctx);
        }
    }
}

constexpr ARP_MSG_PROC<ARP_IFM_ATTR_PROC> g_astArpIfmSubsInfo[] = {
    {ARP_IFM_ATTR_NAME, ARP_MSG_PUB_ProcIfName},
    {ARP_IFM_ATTR_IP, ARP_MSG_PUB_ProcIp},
    {ARP_IFM_ATTR_STATE, ARP_MSG_PUB_ProcIfState},
    {ARP_IFM_ATTR_PORT_STATE, ARP_MSG_PUB_ProcPortPhyState},
    {ARP_IFM_ATTR_PV_MEMBER, ARP_MSG_PUB_ProcPVMem},
    {ARP_IFM_ATTR_VLAN_FLUSH, ARP_MSG_PUB_ProcVlanFlush},
    {ARP_IFM_ATTR_VRRP_IP, ARP_MSG_PUB_ProcVrrpIp},
    {ARP_IFM_ATTR_ADMIN_FLUSH, ARP_MSG_PUB_ProcAdminIfFlush},
    {ARP_IFM_ATTR_VRRP_STATE, ARP_MSG_PUB_ProcVrrpState},
    {ARP_IFM_ATTR_MAC, ARP_MSG_PUB_ProcMacChg},
    {ARP_IFM_ATTR_ON_OFF, ARP_MSG_PUB_ProcOnOffState},
    {ARP_IFM_ATTR_VLAN_TRILL_FLUSH, ARP_MSG_PUB_ProcVlanTrillFlush},
    {ARP_IFM_ATTR_INFO_STATE, ARP_MSG_PUB_ProcIfInfoState},
    {ARP_IFM_ATTR_PORT_LINK, ARP_MSG_PUB_ProcIfPortLinkState},
    {ARP_IFM_ATTR_VRRP_IP_MASK, ARP_MSG_PUB_ProcVrrpIpMask},
    {ARP_IFM_ATTR_SPREAD, ARP_MSG_PUB_ProcMainSubSpread},
    {ARP_IFM_ATTR_IF_FLUSH, ARP_MSG_PUB_ProcIfFlush},
    {ARP_IFM_ATTR_EVPN_DF, ARP_MSG_PUB_ProcEvpnDfState},
};

}  // namespace

bool ARP_IFNET_LosesEntriesAtOnce(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->IfType == IF_TYPE_ODUK) {
        return true;
    }
    if (!ARP_Common_IsSarnel(ctx)) {
        return false;
    }
    const ARP_IFNET *main =
        ifnet->IfPhyType == ARP_IF_SUB ? ARP_IFNET_GetIfByIfIndex(ifnet->MainIfIndex, ctx) : nullptr;
    return ifnet->TblDelMode == 1 || (main && main->TblDelMode == 1);
}

ARP_IFM_ATTR_PROC ARP_MSG_PRI_GetIfmSubsInfoFunc(uint16_t attribute)
{
    return ARP_FindProc(g_astArpIfmSubsInfo, attribute);
}

void ARP_TABLE_ChgArpTblToProbeDfChg(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->dfChange;
    for (const ARP_IFM_CHANGED *bd = ARP_IFM_CHANGED_TREE::First(changes.bds); bd;
         bd = ARP_IFM_CHANGED_TREE::Next(changes.bds, *bd)) {
        if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->id, ctx)) {
            ARP_ChgArpTblToProbe(ifnet, changes.members, ctx);
        }
    }
}

void ARP_IFNET_ProcSpreadJob(uintptr_t, ARP_COMP_CB *ctx)
{
    const ARP_JOB_CLOCK clock;
    while (const uint32_t ifIndex = ARP_IFNET_GetFirstSpreadIf(ctx)) {
        ARP_IFNET_DelSpreadIf(ifIndex, ctx);
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
            TakeDown(ifnet, ctx);
            ARP_Debug_EventText(ifIndex, 0, ifnet->VrIndex, ctx, "Deal spread if : %u", ifIndex);
        }
        if (clock.IsOver()) {
            ARP_COR_JOB_Create(ARP_JOB_SPREAD, 0, ctx);
            return;
        }
    }
}
