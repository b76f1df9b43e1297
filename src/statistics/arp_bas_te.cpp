#include "statistics/arp_bas_te.h"

#include "backup/arp_bas_bim.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_cache.h"
#include "frame/memory.h"
#include "frame/tellers.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_log.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t HAS_ENTRY = 1, NOT_MONITORED = 3;  // why an alarm is cleared

uint32_t ARP_BAS_TE_KeyCmp(const ARP_TE_NODE &nextHop, const ARP_TE_NODE &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(nextHop.vrId, key.vrId), ARP_RBT_CompareValue(nextHop.vrfIndex, key.vrfIndex),
        ARP_RBT_CompareValue(nextHop.ipAddr, key.ipAddr), ARP_RBT_CompareValue(nextHop.ifIndex, key.ifIndex));
}

using NextHops = ARP_RBT<&ARP_TE_NODE::node, ARP_BAS_TE_KeyCmp>;

ARP_TE_NODE *ARP_BAS_TE_Create(const ARP_TE_NODE &record, ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    auto *nextHop = ARP_New<ARP_TE_NODE>(ARP_MEM_MAIN, ctx);
    if (!nextHop) {
        return nullptr;
    }
    *nextHop = record;
    nextHop->node = {};
    nextHop->tellers = {};
    NextHops::Add(vr->teNodes, *nextHop, *nextHop);
    return nextHop;
}

/// False when the platform refused it.
bool Report(uint32_t action, uint32_t cause, const ARP_TE_NODE &nextHop, ARP_COMP_CB *ctx)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    const uint32_t result = ARP_ALARM_Send(action, ctx, cause, 2u, &now, ARP_ALARM_NEXT_HOP_UNKNOWN, 1u, 1u,
                                           "%_ipv4%_T_4%u", nextHop.ipAddr, &nextHop.ifIndex, nextHop.ifIndex);
    ARP_COR_TE_Alarm_Counter(action, result == 0, ctx);
    return result == 0;
}

void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx)
{
    if (!nextHop->isAlarmed && ARP_HA_IsPrimaryState(ctx)) {
        nextHop->isAlarmed = true;
        Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *nextHop, ctx);
    }
}

void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    if (nextHop->isAlarmed) {
        nextHop->isAlarmed = !Report(ARP_ALARM_CLEAR, clearCause, *nextHop, ctx);
    }
}

void ARP_COR_TE_ProcMsgDelWithoutSearch(ARP_TE_NODE *nextHop, ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_ALARM_ArpFailureDel(nextHop, NOT_MONITORED, ctx);
    NextHops::Remove(vr->teNodes, *nextHop);
    ARP_LIST_FreeAll<&ARP_TELLER::link>(nextHop->tellers);
    ARP_Free(nextHop);
}

/// Ends the next hops that nobody tells any more.
template <class IsUntold>
void DeleteUntold(IsUntold isUntold, ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        NextHops::Walk(
            vr.teNodes, [](const ARP_TE_NODE &nextHop) { return nextHop; },
            [&](ARP_TE_NODE &nextHop) {
                if (isUntold(nextHop)) {
                    ARP_COR_TE_ProcMsgDelWithoutSearch(&nextHop, &vr, ctx);
                }
            });
    }
}

bool HasUsableEntry(const ARP_TE_NODE &nextHop, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(nextHop.ifIndex, ctx);
    return ifnet && ARP_TABLE_HasUsableEntry({nextHop.ipAddr, nextHop.vrId, nextHop.vrfIndex}, ifnet, ctx);
}

/// A next hop has an alarm as long as it has no entry.
void Check(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx)
{
    if (ctx->restart->isBringingBack) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Can not alarm because bim resume unfinished.");
    } else if (HasUsableEntry(*nextHop, ctx)) {
        ARP_ALARM_ArpFailureDel(nextHop, HAS_ENTRY, ctx);
    } else {
        ARP_ALARM_ArpFailureAdd(nextHop, ctx);
    }
}

}  // namespace

ARP_TE_NODE *ARP_BAS_TE_Search(const ARP_TE_NODE &key, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(key.vrId, ctx);
    return vr ? NextHops::Find(vr->teNodes, key) : nullptr;
}

void ARP_COR_TE_ProcMsgAdd(const ARP_TE_NODE *record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(record->vrId, ctx);
    if (!vr) {
        return;
    }
    if (ARP_TE_NODE *known = NextHops::Find(vr->teNodes, *record)) {
        static_cast<void>(ARP_TELLER_Add(known->tellers, partner, ctx));  // the refused memory was counted
        return;
    }
    ARP_TE_NODE *nextHop = ARP_BAS_TE_Create(*record, vr, ctx);
    if (!nextHop) {
        return;
    }
    if (!ARP_TELLER_Add(nextHop->tellers, partner, ctx)) {
        ARP_COR_TE_ProcMsgDelWithoutSearch(nextHop, vr, ctx);
        return;
    }
    Check(nextHop, ctx);
}

void ARP_COR_TE_ProcMsgDel(const ARP_TE_NODE *record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_TE_NODE *nextHop = ARP_BAS_TE_Search(*record, ctx);
    if (nextHop && ARP_TELLER_Delete(nextHop->tellers, partner, ctx)) {
        ARP_COR_TE_ProcMsgDelWithoutSearch(nextHop, ARP_VR_GetVrNode(record->vrId, ctx), ctx);
    }
}

void ARP_COR_TE_CheckByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    DeleteUntold([&](ARP_TE_NODE &nextHop) { return ARP_TELLER_Age(nextHop.tellers, partner, ctx); }, ctx);
}

void ARP_COR_TE_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx)
{
    DeleteUntold([&](ARP_TE_NODE &nextHop) { return ARP_TELLER_Forget(nextHop.tellers, pid); }, ctx);
}

void ARP_COR_TE_DeleteAll(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return;
    }
    while (ARP_TE_NODE *nextHop = NextHops::First(vr->teNodes)) {
        ARP_COR_TE_ProcMsgDelWithoutSearch(nextHop, vr, ctx);
    }
}

void ARP_COR_TE_CheckAll(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_TE_NODE &nextHop : ARP_RBT_Each<&ARP_TE_NODE::node>(vr.teNodes)) {
            Check(&nextHop, ctx);
        }
    }
}

void ARP_COR_TE_Alarm_Counter(uint32_t action, uint32_t success, ARP_COMP_CB *ctx)
{
    ARP_TE_BLOCK &counts = *ctx->te;
    if (action == ARP_ALARM_RAISE) {
        ++(success ? counts.raised : counts.raiseFailed);
    } else if (action == ARP_ALARM_CLEAR) {
        ++(success ? counts.cleared : counts.clearFailed);
    }
}

void ARP_COR_TE_Counter(uint32_t itemType, uint32_t pushKind, ARP_COMP_CB *ctx)
{
    constexpr struct {
        uint32_t itemType, pushKind;
        uint32_t ARP_TE_BLOCK::*count;
    } COUNTERS[] = {
        {27, 13, &ARP_TE_BLOCK::batchAdds},
        {28, 13, &ARP_TE_BLOCK::batchDeletes},
        {27, 14, &ARP_TE_BLOCK::realAdds},
        {28, 14, &ARP_TE_BLOCK::realDeletes},
    };
    for (const auto &row : COUNTERS) {
        if (row.itemType == itemType && row.pushKind == pushKind) {
            (ctx->te->*row.count)++;
        }
    }
}

void ARP_BAS_TE_ArpFailureCheck(const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    if (ARP_TE_NODE *nextHop = ARP_BAS_TE_Search(
            {.vrId = change.VrIndex, .vrfIndex = change.VrfIndex, .ipAddr = change.IpAddr, .ifIndex = change.IfIndex},
            ctx)) {
        Check(nextHop, ctx);
    }
}

void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx)
{
    ARP_TE_ForEachAlarm(ctx, [&](ARP_TE_NODE &nextHop) {
        Check(&nextHop, ctx);  // the platform may have refused to clear it
        if (nextHop.isAlarmed) {
            Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, nextHop, ctx);
        }
    });
}

void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx)
{
    ARP_TE_ForEachAlarm(ctx, [](ARP_TE_NODE &nextHop) { nextHop.isAlarmed = false; });
}
