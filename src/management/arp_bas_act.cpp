#include "management/arp_bas_act.h"

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_nat.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_bim.h"
#include "backup/remote_requests.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_core.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/own_packets.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_delete.h"
#include "table/removal_causes.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

constexpr uint32_t EVERY = 0xFFFFFFFF;
constexpr uint32_t NOT_DONE = 1;

// ---- forgetting entries

enum RESET_KIND : uint32_t {
    RESET_DYNAMIC = 1,
    RESET_ALL = 2,
    RESET_INTERFACE = 3,
    RESET_BACKUP = 4,
    RESET_INTERFACE_BACKUP = 5,
    RESET_STATISTICS = 8,
    RESET_FLOW = 9,
    RESET_VRF = 10,
    RESET_PORT = 11,
};

/// Redirect entries without a host that was heard here belong to the overlay and stay.
bool IsResettable(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType != ARP_TBL_TYPE_RD || (entry->key.CplxType & ARP_TBL_CPLX_HEARD) != 0;
}

/// The other device of a pair is asked for what it knows before this one forgets it.
void AskForBackup(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->rbp && ifnet->backupState == ARP_RBP_RECEIVE) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    }
}

void ARP_SH_ACT_ResetDynTable(uint32_t vrId, uint32_t ipAddr, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    if (ipAddr == 0) {
        ARP_TABLE_ResetAllDynTable(vrId, vrfIndex, ctx);
        ARP_TABLE_ResetAllShortStaticTable(vrId, vrfIndex, ctx);
        return;
    }
    const ARP_TBL_KEY key = {ipAddr, vrId, vrfIndex == EVERY ? 0 : vrfIndex};
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx)) {
        ARP_TABLE_ResetArpTable(entry, ctx);
    }
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.VrIndex != key.VrIndex || ifnet.VrfIndex != key.VrfIndex) {
            continue;
        }
        ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDyRdTbl(&ifnet, &key, ctx);
        if (entry && IsResettable(entry)) {
            AskForBackup(&ifnet, ctx);
            ARP_TABLE_ResetArpTable(entry, ctx);
        }
    }
}

void ARP_SH_ACT_ResetArpByIf(uint32_t ifIndex, uint32_t vrId, uint32_t ipAddr, uint32_t flowId, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->VrIndex != vrId) {
        return;
    }
    AskForBackup(ifnet, ctx);
    if (ipAddr == 0) {
        ARP_TABLE_ResetTableByIf(ifnet, flowId, ctx);
        return;
    }
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSDTbl(ifnet, &key, ctx);
    if (!entry) {
        entry = ARP_TABLE_LookupDyRdTbl(ifnet, &key, ctx);
    }
    if (entry && IsResettable(entry) && entry->IfIndex == ifIndex) {
        ARP_TABLE_ResetArpTable(entry, ctx);
    }
}

void ARP_SH_ACT_ResetBackupTblByIfIndex(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->VrIndex != vrId || !ifnet->rbp) {
        return;
    }
    if (const uint32_t count = ifnet->ArpBackupNum) {
        ARP_TABLE_ResetBackupTblByIf(ifnet, ctx);
        ARP_ENTRY_CountDeleted(ifIndex, ARP_STAT_DEL_RESET, count, ctx);
    }
    ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
}

void ARP_SH_ACT_ResetArpByPort(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!port) {
        return;
    }
    const auto vlanOf = [](const ARP_PV &pv) { return pv.key.vlanId; };
    ARP_PV_TREE::Walk(port->pvs, vlanOf, [&](ARP_PV &pv) {
        ARP_TABLE_WalkPV(&pv, [&](ARP_TBL_ENTRY *entry) {
            const uint8_t type = entry->key.ArpType;
            if ((type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_RD) && IsResettable(entry)) {
                ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_RESET, ctx);
            } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
                ARP_ENTRY_Reset(entry, ARP_TBL_REASON_RESET, ctx);
            }
        });
    });
}

void ResetInterworking(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        return;
    }
    if (const uint32_t count = ifnet->ArpDynNum) {
        ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_LOCALCEDEL, count, ctx);
    }
    ARP_TABLE_DelTableByIfnet(ifnet, ARP_TBL_REASON_RESET, ctx);
}

}  // namespace

uint32_t ARP_SH_ACT_ResetArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 124);
    const uint32_t ifIndex = request.U32(0), kind = request.U32(28), ipAddr = request.U32(100),
                   vrfIndex = request.U32(104), vrId = request.U32(108);
    if (kind != RESET_STATISTICS) {
        ARP_BIM_RepeatReset(record, ctx);
    }
    switch (kind) {
    case RESET_DYNAMIC:
    case RESET_VRF:
        ARP_SH_ACT_ResetDynTable(vrId, ipAddr, vrfIndex, ctx);
        return ARP_RESULT_OK;
    case RESET_ALL:
        ARP_SH_ACT_ResetDynTable(vrId, 0, EVERY, ctx);
        return ARP_RESULT_OK;
    case RESET_INTERFACE:
        ARP_SH_ACT_ResetArpByIf(ifIndex, vrId, ipAddr, EVERY, ctx);
        return ARP_RESULT_OK;
    case RESET_BACKUP:
        return ARP_TABLE_ResetAllBackupIbl(vrId, ctx);
    case RESET_INTERFACE_BACKUP:
        ARP_SH_ACT_ResetBackupTblByIfIndex(ifIndex, vrId, ctx);
        return ARP_RESULT_OK;
    case RESET_STATISTICS:
        if (request.U32(116) == 1) {
            ARP_STAT_Pkt_ResetByIf(vrId, ifIndex, ctx);
        } else {
            ARP_SEC_PROTOCOL_PUB_ResetArpStat(vrId, ctx);
        }
        return ARP_RESULT_OK;
    case RESET_FLOW:
        ARP_SH_ACT_ResetArpByIf(ifIndex, vrId, 0, request.U32(120), ctx);
        return ARP_RESULT_OK;
    case RESET_PORT:
        ARP_SH_ACT_ResetArpByPort(ifIndex, ctx);
        return ARP_RESULT_OK;
    default:
        return NOT_DONE;
    }
}

uint32_t ARP_SH_ACT_ResetArpByLocalCe(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 268);
    const uint32_t vrId = request.U32(0), ifIndex = request.U32(4);
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifIndex == 0 ? ifnet.VrIndex == vrId : ifnet.IfIndex == ifIndex) {
            ResetInterworking(&ifnet, ctx);
        }
    }
    return ARP_RESULT_OK;
}

// ---- debugging

uint32_t ARP_SH_ACT_DbgAction(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 120);
    const uint32_t ifIndex = request.U32(0), kinds = request.U8(28), undo = request.U8(29), vlanId = request.U16(30),
                   ipAddr = request.U32(100), filter = request.U32(104), vrId = request.U32(112),
                   bdId = request.U32(116);
    if (vlanId != 0) {
        ARP_Debug_SetDbgByVlan(vlanId, vrId, kinds, undo, ctx);
    } else if (bdId != 0) {
        ARP_Debug_SetDbgByBD(bdId, vrId, kinds, undo, ctx);
    } else if (ifIndex != 0) {
        ARP_Debug_SetDbgByIfIndex(ifIndex, kinds, undo, ipAddr, filter, ctx);
    } else if (filter != 0) {
        ARP_Debug_SetDbgByIp(vrId, ipAddr, kinds, undo, ctx);
    } else {
        ARP_Debug_SetDbgAll(kinds, undo, vrId, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_DbgAll(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    constexpr uint32_t EVERY_KIND = 0xFF;
    if (HostReader(record, 10).U32(0) == 0) {
        ARP_Debug_setDbgAllVr(EVERY_KIND, 1, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_ClosedDbgSwID(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    constexpr uint32_t FIRST_SWITCH = 0x08590001, LAST_SWITCH = 0x08590040;  // the last byte is the kinds
    HostReader request(record, 12);
    const uint32_t switchId = request.U32(0);
    if (request.U32(4) == 0 && switchId >= FIRST_SWITCH && switchId <= LAST_SWITCH) {
        ARP_Debug_setDbgAllVr(switchId & 0xFF, 1, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_PatchActionHandler(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    switch (HostReader(record, 780).U32(0)) {
    case 1:
        return ARP_PAT_WillBePatchedFuncWhenPatchActive(ctx);
    case 2:
        return ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ctx);
    default:
        return NOT_DONE;
    }
}

// ---- counters and records

uint32_t ARP_SH_ACT_ResetArpinfoStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    constexpr uint32_t PACKETS = 1;
    HostReader request(record, 106);
    const uint32_t ifIndex = request.U32(98), vrId = request.U32(102);
    const uint16_t vlanId = request.U16(96);
    if (request.U32(0) != PACKETS) {
        ARP_STAT_DelTbl_Reset(ctx);
    } else if (ifIndex != 0) {
        ARP_STAT_Pkt_ResetByIf(vrId, ifIndex, ctx);
    } else if (vlanId != 0) {
        ARP_STAT_Pkt_ResetByVlan(vlanId, vrId, ctx);
    } else {
        ARP_STAT_Pkt_Reset(ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_ResetSuppInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    switch (HostReader(record, 4).U32(0)) {
    case 1:
        ARP_STAT_SUPP_Reset(&ctx->stat->pktSupps, ctx);
        break;
    case 2:
        ARP_STAT_SUPP_Reset(&ctx->stat->missSupps, ctx);
        break;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_ResetDualPkt(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 76);
    ARP_DUAL_PKT_Reset(request.U32(72), request.U32(0), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_ResetArpSwift(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ARP_STAT_DelSwiftByVr(HostReader(record, 4).U32(0), ctx);
}

uint32_t ARP_SH_ACT_ResetDropStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ARP_STAT_DestroyDropStatByVr(HostReader(record, 4).U32(0), ctx);
}

uint32_t ARP_SH_ACT_ResetArpHistory(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_STAT_DelHistory(HostReader(record, 4).U32(0), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_ResetBDPkgInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 8);
    if (ARP_BD_NODE *bd = ARP_BD_GetBD(request.U32(0), request.U32(4), ctx)) {
        bd->pktStat = {};
    }
    return ARP_RESULT_OK;
}

// ---- sending

uint32_t ARP_SH_ACT_SndDetectPkt(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 86);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(request.U32(0), ctx);
    if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx)) {
        return ARP_RESULT_OK;
    }
    const uint32_t target = request.U32(4);
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex,
                       .aucDstMac = request.Mac(8),  // zero: to everybody
                       .uiVrId = ifnet->VrIndex,
                       .uiFlowId = ARP_NO_FLOW};
    if (ifnet->IfPhyType == ARP_IF_SUB) {
        const uint16_t ceVid = request.U16(14);
        link.usCeVid = ceVid != 0 ? ceVid : ifnet->MinCeVid;
        link.usPeVid = ceVid != 0 ? request.U16(16) : ifnet->MinPeVid;
        link.uiWorkIfIndex = ifnet->MainIfIndex;
    }
    ARP_IF_POLICY policy{.ipAddr = target};
    if (ARP_POLICY_GetPolicyByIPAddr(ifnet, &policy) != 0) {
        ARP_Debug_Error(ifnet->IfIndex, 0, ifnet->VrIndex, "Can not send ARP packet because of no policy ", ctx);
        return ARP_RESULT_OK;
    }
    if (const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(target, &link, ctx)) {
        return result;
    }
    ARP_STRICT_ExpectAnswer(ifnet, target, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_SndGratisPktMangeIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader request(record, 8);
    const uint32_t state = ctx->ifnet->issuState = request.U32(0);
    const uint32_t subState = ctx->ifnet->subIssuState = request.U32(4);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Recieve ISSU state issu=%x, subissu=%x", state, subState);
    if (state != 0 || subState != 0) {
        return ARP_RESULT_OK;
    }
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ARP_IFNET_IsManagement(&ifnet)) {
            ARP_IFNET_WaitSendGratisArp(&ifnet, ctx);
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_ACT_SndNatGra(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ARP_BAS_NAT_SndNatGra(ctx, record);
}
