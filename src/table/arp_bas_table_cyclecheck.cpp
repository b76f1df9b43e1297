#include "table/arp_bas_table_cyclecheck.h"

#include "backup/arp_cor_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_if_msg_proc.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_stat_trace.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

constexpr uint32_t START_DELAY = 1800;  // calls
constexpr uint32_t MOST_AT_ONCE = 50;
constexpr uint32_t RESIDUAL_SECONDS = 3600;  // after its expiry an entry is surely forgotten
constexpr uint32_t LAST_PROBE_SECONDS = 5;

bool IsResidual(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC &&
           uint64_t{entry->ExpireTime} + RESIDUAL_SECONDS <= ARP_TIMER_PUB_GetCurSecond();
}

void Note(const char *what, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Cycle check for %s, ip = 0x%x, vrf = %d, arp type = %d", what,
                       entry->key.IpAddr, entry->key.VrfIndex, entry->key.ArpType);
}

/// An entry whose interface went down long ago, without anybody having taken care of it.
bool MissedIfDown(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = entry->ifnet;
    if (!ifnet || (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) || !IsResidual(entry) ||
        ARP_IFNET_IsInterworking(ifnet->ceLocal) || ARP_BIM_IsBlackHole(ctx) ||
        entry->reason == ARP_TBL_REASON_IF_DOWN_RES || entry->reason == ARP_TBL_REASON_IF_DOWN) {
        return false;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "CycleChkPreCheck, ip = 0x%x, vrf = %d, ifindex1 = %d, ifIndex2 = %d, ifStatus = 0x%x",
                       entry->key.IpAddr, entry->key.VrfIndex, entry->IfIndex, ifnet->IfIndex, ifnet->IfStatus);
    return true;
}

void DeleteFast(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    Note("If down, fake table", entry, ctx);
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        return;
    }
    ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_STAT_DEL_IFDNRESDEL, 1, ctx);
    ARP_ENTRY_DeleteOrQueue(entry, ARP_ENTRY_ReasonUnlessQueued(entry, ARP_TBL_REASON_IF_DOWN_RES), ctx);
}

void DeleteSlowly(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry->UnAgeing && entry->AskTimes != 0) {
        return;
    }
    ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_STAT_DEL_IFDNRESDEL, 1, ctx);
    if (entry->UnAgeing) {
        Note("If down, fast del", entry, ctx);
        entry->reason = ARP_TBL_REASON_IF_DOWN_RES;
        ARP_TABLE_ExpireTable(entry, ctx);
        return;
    }
    Note("If down, slowly del", entry, ctx);
    entry->reason = ARP_ENTRY_ReasonUnlessQueued(entry, ARP_TBL_REASON_IF_DOWN_RES);
    ARP_ENTRY_ProbeSoon(entry, LAST_PROBE_SECONDS, ARP_TBL_TIMEOUT_LAST_PROBE, ctx);
}

/// An entry that should have aged long ago.
void ExpireResidual(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isSpecial = !ctx->timer->expireResidual && entry->TimeoutType != ARP_TBL_TIMEOUT_AGING;
    if (entry->ExpireTime == 0 || isSpecial || !IsResidual(entry)) {
        return;
    }
    Note("expire", entry, ctx);
    const uint32_t ifIndex = entry->IfIndex;
    ARP_STAT_Trace_ArpTable(entry, nullptr, ctx);
    ARP_USER_TRACE_AddUsrTrace(entry, ctx);
    if (!ARP_ENTRY_IsIncomplete(entry)) {
        entry->reason = ARP_TBL_REASON_EXPIRE_RES;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    }
    ARP_TABLE_DelArpTable(entry, ctx);
    ARP_ENTRY_CountDeleted(ifIndex, ARP_STAT_DEL_EXPRESDEL, 1, ctx);
}

void Check(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!MissedIfDown(entry, ctx)) {
        ExpireResidual(entry, ctx);
    } else if (ARP_IFNET_LosesEntriesAtOnce(entry->ifnet, ctx)) {
        DeleteFast(entry, ctx);
    } else {
        DeleteSlowly(entry, ctx);
    }
}

}  // namespace

uint32_t ARP_TABLE_ProcCycleChkTimeout(ARP_COMP_CB *ctx, uintptr_t)
{
    ARP_TABLE_BLOCK &block = *ctx->table;
    if (block.cycleDelay < START_DELAY) {
        block.cycleDelay++;
        return ARP_RESULT_OK;
    }
    for (uint32_t checked = 0; checked < MOST_AT_ONCE; checked++) {
        ARP_TBL_ENTRY *entry = ARP_TABLE_GetNextTblByKey(&block.cycleKey, ctx);
        if (!entry) {
            block.cycleKey = {};  // the next call begins anew
            break;
        }
        ARP_TABLE_GetKeyByTbl(entry, &block.cycleKey);
        Check(entry, ctx);
    }
    return ARP_RESULT_OK;
}
