#include "mlag/full_push.h"

#include "context.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "table/arp_bas_table.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

constexpr uint8_t WHOLE = ARP_DFS_PUSH_ALL | ARP_DFS_PUSH_PERIODIC;

bool IsBatchOf(const ARP_DFS_CB *dfs, uint32_t port)
{
    const ARP_MLAG_ENTRY *mlag = port == 0 ? nullptr : ARP_DFS_Mlag_FindEntryByIfIndex(dfs, port);
    return mlag && mlag->BatchBackupStatus == ARP_MLAG_BATCH_RUNNING;
}

/// True for a host behind an M-LAG whose batch runs. Whoever told of one on its port, from now on it is one of ours.
bool TakeIntoBatch(const ARP_DFS_CB *dfs, const ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry)
{
    if (entry->pv && IsBatchOf(dfs, entry->pv->key.ifIndex)) {
        entry->Source &= static_cast<uint8_t>(~ARP_TBL_SOURCE_PEER);
        return true;
    }
    return ifnet.IfPhyType == ARP_IF_VBDIF && IsBatchOf(dfs, entry->uiWorkMainIfIndex);
}

void Push(ARP_DFS_CB *dfs, ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SOON = 5;  // seconds
    const uint8_t kinds = dfs->push.now;
    const bool isHost = entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsIncomplete(entry);
    if (!isHost && entry->key.ArpType != ARP_TBL_TYPE_IF) {
        return;
    }
    const bool isInBatch = (kinds & ARP_DFS_PUSH_BATCHES) && isHost && TakeIntoBatch(dfs, *ifnet, entry);
    if (!isInBatch && !(kinds & WHOLE)) {
        return;
    }
    if ((kinds & ARP_DFS_PUSH_ASK) && ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex) &&
        ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_DFS, ctx)) {
        return;
    }
    dfs->buffer.syncType = isInBatch || (kinds & ARP_DFS_PUSH_ALL) ? ARP_DFS_SYNC_PUSH : ARP_DFS_SYNC_PERIODIC;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
    dfs->buffer.syncType = 0;
}

}  // namespace

void ARP_MLAG_FsmBackupAllTblInfo(ARP_DFS_CB *dfs, uint32_t kinds, ARP_COMP_CB *ctx)
{
    if (kinds & WHOLE) {
        dfs->periodSync.LastFullSyncTime = ARP_TIMER_PUB_GetCurSecond();
    }
    dfs->push.next |= static_cast<uint8_t>(kinds);
    ARP_DFS_StartBackupTimer(dfs, ctx);
}

void ARP_DFS_PUSH_GoOn(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    ARP_DFS_PUSH &push = dfs->push;
    if (push.now == 0) {
        push = {.now = push.next};
    }
    if (push.now == 0) {
        return;
    }
    const ARP_TIMER_HOLD hold(ctx);
    uint32_t left = ARP_DFS_PUSH_AT_ONCE;
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ctx->ifnet->interfaces, push.ifIndex); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        if (ifnet->VrIndex != dfs->VrIndex || !ARP_DFS_CheckDfsSupportIfType(ifnet)) {
            continue;
        }
        const uint32_t firstIp = ifnet->IfIndex == push.ifIndex ? push.ipAddr : 0;
        for (ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::AtOrAfter(ifnet->entries, {.IpAddr = firstIp}); entry;
             entry = ARP_TBL_IF_TREE::Next(ifnet->entries, *entry)) {
            if (left-- == 0) {
                push.ifIndex = ifnet->IfIndex;
                push.ipAddr = entry->key.IpAddr;
                return;
            }
            Push(dfs, ifnet, entry, ctx);
        }
    }
    push.now = 0;
}

bool ARP_DFS_PUSH_IsRunning(const ARP_DFS_CB *dfs)
{
    return dfs->push.now != 0 || dfs->push.next != 0;
}
