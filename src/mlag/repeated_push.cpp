#include "mlag/repeated_push.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "mlag/full_push.h"
#include "ssp.h"
#include "statistics/logs.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t PERIOD = 5, FULL_SYNC_SPACING = 60, DELAY = 300, LOG_SPACING = 180;  // seconds
constexpr uint8_t FULL_SYNCS = 3, MOST_DELAYS = 3;
constexpr uint32_t CALM_CPU = 50;  // percent

#define Debug(dfs, tag, ctx, ...) ARP_Debug_ProcessVrText(nullptr, (dfs)->VrIndex, 0, tag, ctx, __VA_ARGS__)

bool HasPassed(uint32_t then, uint32_t now, uint32_t seconds)
{
    return then == 0 || ARP_COMMON_TimeCmp(then, now, seconds) != 0;
}

void ARP_DFS_FullSyncProc(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr char TAG[] = "DFS_FullSync";
    if (dfs->buffer.Tree.count >= ARP_DFS_GetBackupRateLimit(dfs, ctx)) {
        Debug(dfs, TAG, ctx, "The number(%u) of table which waiting to send is bigger than the backupRateLmt",
              dfs->buffer.Tree.count);
        return;
    }
    if (!HasPassed(dfs->periodSync.LastFullSyncTime, dfs->SecNow, FULL_SYNC_SPACING)) {
        Debug(dfs, TAG, ctx, "The time-interval between two full-backup is lower than %u(s)", FULL_SYNC_SPACING);
        return;
    }
    dfs->buffer.RateFlag = 1;
    ARP_MLAG_FsmBackupAllTblInfo(dfs, ARP_DFS_PUSH_PERIODIC, ctx);
    dfs->periodSync.FullSyncTimes++;
}

/// A busy CPU puts a pass off, but not for ever.
bool ARP_DFS_PeriodSyncStartNextRound(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr char TAG[] = "DFS_PeriodDelaySync";
    ARP_DFS_PERIOD_SYNC &sync = dfs->periodSync;
    if (!HasPassed(sync.DelaySyncStartTime, dfs->SecNow, DELAY)) {
        Debug(dfs, TAG, ctx, "The time-interval between delay-backup is lower than %u(s)", DELAY);
        return false;
    }
    if (ctx->cpu->Usage > CALM_CPU && sync.DelaySyncTimes < MOST_DELAYS) {
        sync.DelaySyncTimes++;
        sync.DelaySyncStartTime = dfs->SecNow;
        Debug(dfs, TAG, ctx, "The delay-backup times is %u", sync.DelaySyncTimes);
        return false;
    }
    sync.DelaySyncTimes = 0;
    sync.DelaySyncStartTime = 0;
    return true;
}

/// What one step may push: as much as goes into a message and may be sent in a second.
struct Budget {
    size_t used, longest;
    uint32_t left;

    bool Take(size_t length)
    {
        if (left == 0 || used + length > longest) {
            return false;
        }
        used += length;
        left--;
        return true;
    }
};

bool ARP_DFS_PeriodSyncTblConditonCheck(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    return !ARP_ENTRY_IsIncomplete(entry) && (type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_IF) &&
           entry->DelFlag != 1 && entry->AskTimes == 0 &&
           (entry->WorkIfIndex == 0 || entry->WorkIfIndex != dfs->pair.PeerLinkIfIndex) &&
           ARP_DFS_VxlanTblNeedBackup(entry, ctx);
}

/// Pushes the entries behind the last one that was pushed. False when the budget ends before them.
bool ARP_DFS_PeriodSyncPushIfTblBuffer(ARP_DFS_CB *dfs, ARP_IFNET *ifnet, Budget &budget, ARP_COMP_CB *ctx)
{
    ARP_DFS_PERIOD_SYNC &sync = dfs->periodSync;
    const ARP_TBL_KEY last = {
        .IpAddr = sync.ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex, .ArpType = sync.type};
    for (ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::After(ifnet->entries, last); entry;
         entry = ARP_TBL_IF_TREE::Next(ifnet->entries, *entry)) {
        if (!ARP_DFS_PeriodSyncTblConditonCheck(dfs, entry, ctx)) {
            continue;
        }
        ARP_DFS_TUNNEL tunnel{};
        ARP_DFS_BuildBufferTnlInfo(&tunnel, entry);
        if (!budget.Take(ARP_DFS_ADD_LENGTH + ARP_DFS_GetBufferExtLen(tunnel.type))) {
            Debug(dfs, "DFS_PeriodSyncPush", ctx,
                  "The sync breakpoint, ifIndex = %u, ipAddr = 0x%x, arpType=%u, curTime(s.ms) = %u.%u", ifnet->IfIndex,
                  sync.ipAddr, sync.type, dfs->SecNow, dfs->MilliSecNow);
            return false;
        }
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
        sync.currentSent++;
        sync.ipAddr = entry->key.IpAddr;
        sync.type = entry->key.ArpType;
    }
    return true;
}

void ARP_DFS_PeriodSyncPushTblToBuffer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    ARP_DFS_PERIOD_SYNC &sync = dfs->periodSync;
    Budget budget = {ARP_DFS_DATA_HEAD, ARP_DFS_GetMaxMsgLen(dfs), ARP_DFS_GetBackupRateLimit(dfs, ctx)};
    Debug(dfs, "DFS_PeriodSyncPush", ctx, "The token of sync is sndLimit = %u, mtu = %zu", budget.left, budget.longest);
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ctx->ifnet->interfaces, sync.ifIndex); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        if (ifnet->VrIndex != dfs->VrIndex || !ARP_DFS_CheckDfsSupportIfType(ifnet)) {
            continue;
        }
        if (ifnet->IfIndex != sync.ifIndex) {
            sync.ifIndex = ifnet->IfIndex;
            sync.ipAddr = 0;
            sync.type = ARP_TBL_TYPE_DYNAMIC;
        }
        if (!ARP_DFS_PeriodSyncPushIfTblBuffer(dfs, ifnet, budget, ctx)) {
            return;
        }
    }
    sync.lastSent = sync.currentSent;
    sync.currentSent = 0;
    sync.PeriodSyncTimes++;
    sync.ifIndex = sync.ipAddr = 0;
    sync.type = 0;
}

void ARP_DFS_PeriodSyncProc(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr char TAG[] = "DFS_PeriodSync";
    if (dfs->buffer.Tree.count != 0) {
        Debug(dfs, TAG, ctx, "The number of table which waiting to send is %u, delay to period sync",
              dfs->buffer.Tree.count);
        return;
    }
    if (dfs->periodSync.ifIndex == 0 && !ARP_DFS_PeriodSyncStartNextRound(dfs, ctx)) {
        Debug(dfs, TAG, ctx, "Delay to start next round period sync");
        return;
    }
    dfs->buffer.syncType |= ARP_DFS_SYNC_PERIODIC;
    ARP_DFS_PeriodSyncPushTblToBuffer(dfs, ctx);
    dfs->buffer.syncType &= static_cast<uint8_t>(~ARP_DFS_SYNC_PERIODIC);
}

void ARP_DFS_PeriodSyncTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = reinterpret_cast<ARP_DFS_CB *>(argument);
    DUX_SecondNow(&dfs->SecNow, &dfs->MilliSecNow);
    if (dfs->pair.Status != 1) {
        ARP_DFS_StopPeriodSyncTimer(dfs, ctx);
    } else if (!ARP_DFS_CheckDfsIsAvailable(dfs->VrIndex, ctx)) {
        Debug(dfs, "DFS_PeriodBackup", ctx, "Dfs status isn't available");
    } else if (dfs->periodSync.FullSyncTimes < FULL_SYNCS) {
        ARP_DFS_FullSyncProc(dfs, ctx);
    } else {
        ARP_DFS_PeriodSyncProc(dfs, ctx);
    }
}

void ARP_DFS_SyncTimeoutWriteDiagLog(const ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_NODE *node, ARP_COMP_CB *ctx)
{
    SSP_DiagLog(ctx->CompCid, ARP_LOG_NOT_ACKNOWLEDGED, "%_T_4%_ipv4%_T_6%u%u%u%u%s%_VSID", &node->key.IfIndex,
                node->key.IpAddr, &node->mac, uint32_t{node->PeVid}, uint32_t{node->CeVid}, node->MlagId, node->BdId,
                node->OpType == ARP_DFS_OP_ADD ? "UPDATE" : "DELETE", dfs->VrIndex);
}

}  // namespace

void ARP_DFS_StartPeriodSyncTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    if (dfs->pair.Status == 1 && !dfs->periodSync.PeriodSyncTimer) {
        ARP_TIMER_PUB_SetTimer(PERIOD, ARP_DFS_PeriodSyncTimeout, reinterpret_cast<uintptr_t>(dfs), 0,
                               ARP_TIMER_PERIODIC, &dfs->periodSync.PeriodSyncTimer, ctx);
    }
}

void ARP_DFS_StopPeriodSyncTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&dfs->periodSync.PeriodSyncTimer, ctx);
    dfs->periodSync = {};
}

bool ARP_DFS_SyncTimeoutDiagLogProc(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_NODE *first, const ARP_DFS_BUFFER_NODE *last,
                                    ARP_COMP_CB *ctx)
{
    if (!HasPassed(dfs->buffer.lastDiagLogTime, dfs->SecNow, LOG_SPACING)) {
        Debug(dfs, "DFS_SyncTimeoutLog", ctx, "The time-interval between two write-log is lower than %u(s), %u-%u",
              LOG_SPACING, dfs->buffer.lastDiagLogTime, dfs->SecNow);
        return false;
    }
    ARP_DFS_SyncTimeoutWriteDiagLog(dfs, first, ctx);
    if (last != first) {
        ARP_DFS_SyncTimeoutWriteDiagLog(dfs, last, ctx);
    }
    dfs->buffer.lastDiagLogTime = dfs->SecNow;
    return true;
}
