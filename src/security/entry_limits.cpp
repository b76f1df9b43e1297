#include "security/entry_limits.h"

#include "backup/arp_bas_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_limits.h"
#include "security/arp_whitelist_base.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t ALLOW = 0, REFUSE = 1;
constexpr uint32_t EXTRA = 16;  // entries of management interfaces above the maximum

uint32_t LearntOn(const ARP_IFNET *ifnet)
{
    return ifnet->ArpDynNum + ifnet->ArpBackupNum + ifnet->ArpControlNum + ifnet->ArpRedirectNum;
}

uint32_t Total(const ARP_COMP_CB *ctx)
{
    return ARP_TABLE_GetStaticEntryNum(ctx) + ARP_TABLE_GetLearntEntryNum(ctx);
}

bool IsComponentFull(const ARP_COMP_CB *ctx)
{
    const uint32_t maximum = ARP_TABLE_GetMaxComponentEntryNum(ctx);
    return maximum != 0 && Total(ctx) >= maximum;
}

/// The component's oldest incomplete entry gives way, but first the interface's own.
uint32_t MakeRoom(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isMade = room != ARP_SEC_KEEP_INCOMPLETE && ARP_TABLE_DelFirstFakeArp(ifnet, ctx) == ARP_RESULT_OK;
    return isMade ? ALLOW : REFUSE;
}

uint32_t ARP_SEC_PUB_CheckArpDynamicEntrySpec(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool hasRoom = ARP_TABLE_GetLearntEntryNum(ctx) < ARP_TABLE_GetMaxDynEntryNum(ctx);
    return hasRoom ? ALLOW : MakeRoom(room, ifnet, ctx);
}

/// Whether one rule lets another host be learnt.
uint32_t ARP_SEC_PUB_CheckArpLimit(uint32_t vrId, uint32_t ifIndex, uint16_t vlanId, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IF_TBL_LIMIT *rule = ARP_SEC_PUB_GetArpLimit(ifIndex, vlanId, ctx);
    if (!rule || rule->learntNum < rule->limit || (vlanId == 0 && ARP_WhiteList_CanAdd(ipAddr, ifIndex, ctx))) {
        return ALLOW;
    }
    ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_NO_ROOM, ctx);
    return REFUSE;
}

}  // namespace

uint32_t ARP_SEC_PUB_CheckArpSpec(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return REFUSE;
    }
    if (LearntOn(ifnet) >= ARP_COMMON_GetIfDefaultMaxNum(0, ctx) &&
        (room == ARP_SEC_KEEP_INCOMPLETE || ARP_TABLE_DelFirstFakeArpByIf(ifnet, ctx) != ARP_RESULT_OK)) {
        return REFUSE;
    }
    if (ARP_SEC_PUB_CheckArpDynamicEntrySpec(room, ifnet, ctx) != ALLOW ||
        ARP_SEC_PUB_CheckArpComponentEntrySpec(room, ifnet, ctx) != ALLOW ||
        ARP_VR_CheckSpec(ifnet->VrIndex, ctx) != ARP_RESULT_OK) {
        return REFUSE;
    }
    // Places of aged hosts are remembered only where entries leave room.
    const uint32_t traces = ARP_USER_TRACE_GetUsrTraceNum(ctx);
    if (traces != 0 && ARP_TABLE_GetLearntEntryNum(ctx) + traces >= ARP_TABLE_GetMaxDynEntryNum(ctx)) {
        ARP_USER_TRACE_DelRandUserTrace(ctx);
    }
    return ALLOW;
}

uint32_t ARP_SEC_PUB_CheckArpComponentEntrySpec(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return IsComponentFull(ctx) ? MakeRoom(room, ifnet, ctx) : ALLOW;
}

uint32_t ARP_SEC_PUB_CheckArpSpecForMngIf(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx)
{
    if (!ifnet || ctx->restart->SupportFlag == ARP_BIM_SUPPORTED || type != ARP_TBL_TYPE_DYNAMIC ||
        !ARP_IFNET_IsManagement(ifnet) || LearntOn(ifnet) >= ARP_COMMON_GetIfDefaultMaxNum(0, ctx) ||
        IsComponentFull(ctx)) {
        return REFUSE;
    }
    const uint32_t learnt = ARP_TABLE_GetLearntEntryNum(ctx), maximum = ARP_TABLE_GetMaxDynEntryNum(ctx);
    if (learnt < maximum) {
        constexpr char WRONG[] = "Dynamic entry count is wrong, ifIndex=%u, curCount=%u";
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, WRONG, ifnet->IfIndex, learnt);
        if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, WRONG, ifnet->IfIndex, learnt);
        }
        return REFUSE;
    }
    if (learnt < maximum + EXTRA) {
        return ALLOW;
    }
    ARP_Debug_ErrorText(
        ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
        "Drop ARP packet because Mng-If ARP table number exceed the ex-spec(16), ifIndex=%u, exCount=%u",
        ifnet->IfIndex, ARP_TABLE_GetMngDynEntryNum(ctx));
    return REFUSE;
}

ARP_IF_TBL_LIMIT *ARP_SEC_PUB_GetArpLimit(uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet ? ARP_IFNET_FindLimit(ifnet, vlanId) : nullptr;
}

uint32_t ARP_SEC_PROTOCOL_PUB_CheckArpLimit(const ARP_TBL_DATA *newData, uint32_t ipAddr, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx)
{
    const auto refuses = [&](uint32_t ifIndex, uint16_t vlanId) {
        return ARP_SEC_PUB_CheckArpLimit(ifnet->VrIndex, ifIndex, vlanId, ipAddr, ctx) == REFUSE;
    };
    if (refuses(ifnet->IfIndex, 0) ||
        (ifnet->IfPhyType == ARP_IF_VLANIF && refuses(newData->WorkIfIndex, ARP_DATA_Vlan(newData))) ||
        (newData->PeVid != 0 && refuses(ifnet->IfIndex, newData->PeVid))) {
        ARP_PADS_AddDiagInfo(ifnet->IfIndex, ipAddr, newData->WorkIfIndex, ARP_DIAG_LIMIT, ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

void ARP_SEC_PUB_CalLimitLearnNum(uint32_t add, uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    ARP_IF_TBL_LIMIT *rule = ARP_SEC_PUB_GetArpLimit(ifIndex, vlanId, ctx);
    if (!rule || (!add && rule->learntNum == 0)) {
        return;
    }
    rule->learntNum += add ? 1 : -1;
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet->IfPhyType != ARP_IF_VBDIF || rule->alarmPercent == 0) {
        return;
    }
    if (add && rule->learntNum == ARP_SEC_GetArpLimitAlarmValue(rule->alarmPercent, rule->limit, ctx)) {
        ARP_IFNET_TouchAlarm(*rule, ifnet, ctx);
    } else if (!add && (ifnet->IfExtFlag & ARP_IF_EXT_LIMIT_ALARM) &&
               rule->learntNum == ARP_SEC_GetArpLimitRecoverValue(rule->alarmPercent, rule->limit)) {
        ARP_IFNET_ReviewAlarm(ifnet, ARP_LIMIT_CLEAR_COUNT, ctx);
    }
}

uint32_t ARP_SEC_PUB_UpdateBDTbl_CheckLimit(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx)
{
    const uint32_t ipAddr = entry->key.IpAddr;
    if (ARP_ENTRY_IsIncomplete(entry)) {  // counts from now on
        if (ARP_VR_CheckSpec(ifnet->VrIndex, ctx) != ARP_RESULT_OK) {
            ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_NO_ROOM, ctx);
            return REFUSE;
        }
        return ARP_SEC_PROTOCOL_PUB_CheckArpLimit(newData, ipAddr, ifnet, ctx) == ARP_RESULT_OK ? ALLOW : REFUSE;
    }
    const uint16_t vlanId = ARP_DATA_Vlan(newData);
    const bool movesPort = newData->WorkIfIndex != entry->WorkIfIndex || vlanId != ARP_ENTRY_Vlan(entry);
    if (ifnet->IfPhyType == ARP_IF_VLANIF && movesPort &&
        ARP_SEC_PUB_CheckArpLimit(ifnet->VrIndex, newData->WorkIfIndex, vlanId, ipAddr, ctx) == REFUSE) {
        return REFUSE;
    }
    const bool movesVlan = newData->PeVid != 0 && newData->PeVid != entry->PeVid;
    return movesVlan ? ARP_SEC_PUB_CheckArpLimit(ifnet->VrIndex, ifnet->IfIndex, newData->PeVid, ipAddr, ctx) : ALLOW;
}

uint32_t ARP_SEC_GetArpLimitAlarmValue(uint32_t percent, uint32_t limit, ARP_COMP_CB *)
{
    return percent ? static_cast<uint32_t>((uint64_t{limit} * percent + 99) / 100) : limit;
}

uint32_t ARP_SEC_GetArpLimitRecoverValue(uint32_t percent, uint32_t limit)
{
    return percent > 5 ? static_cast<uint32_t>(uint64_t{limit} * (percent - 5) / 100) : 0;
}
