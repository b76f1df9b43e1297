#include "table/arp_bas_table_delete.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/gateway_users.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/entry_thresholds.h"
#include "security/arp_bas_sec_table.h"
#include "statistics/entry_history.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_vr.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/reset.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

constexpr uint32_t ENTRY_MISSING = 0x10001;

/// An entry leaves all that it belongs to.
void TakeApart(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->BridgeType == ARP_LINK_KIND_BD) {
        ARP_NVO3_ClearDfsHostConflictAlarm(entry->key.VrIndex, ARP_ENTRY_Domain(entry), entry->key.IpAddr, ctx);
    }
    ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
    ARP_TABLE_ReleaseFromFakeList(entry, ctx);
    ARP_TABLE_RemoveTableTimer(entry, ctx);
    if (entry->owner) {
        ARP_SEC_ReplyPkt_SearchAndDelete(entry->owner->IfIndex, entry->key.IpAddr, ctx);
    }
    ARP_ENTRY_UntieFromPV(entry, ctx);
    ARP_ENTRY_UntieFromIf(entry, ctx);
    ARP_ENTRY_TakeOut(entry, ctx);
    ARP_ENTRY_UntieFromTunnel(entry, ctx);
    ARP_TABLE_RemoveTbl2TnlSrvList(entry);
    ctx->table->freedTotal++;
}

/// Fewer entries: the alarms of too many may end. That of a static host's other MAC ends with it.
void FreeAndReview(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_ALARM_MacMismatchDel(entry, ctx);
    }
    ARP_TABLE_FreeTable(entry, ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ctx);
}

void Withdraw(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_ProcTblDel(entry->ifnet, entry, ctx);
    }
    ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
}

/// Makes the entry of a domain host lead to the device that still announces it; false when none does.
bool Redirect(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = entry->key;
    const ARP_IFNET *owner = entry->owner;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    entry->DelFlag = 0;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_MLAG_PEER, entry->ifnet, ctx);
    if (ARP_TABLE_UpdateTableAndFlag(entry, ARP_TBL_HEARD_BIT, ARP_TBL_TYPE_RD, ctx) == ARP_RESULT_OK ||
        !ARP_TABLE_LookupTableByIfNew(&key, owner)) {
        return true;
    }
    entry->DelFlag = 1;
    return false;
}

/// Hosts that another device still announces keep an entry, which leads there.
bool StaysForRemote(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = entry->ifnet;
    if (!ifnet || !(ifnet->IfStatus & ARP_IF_PROTOCOL_UP) || entry->reason == ARP_TBL_REASON_DEL_IP) {
        return false;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && (entry->key.CplxType & ARP_TBL_CPLX_SUPP_HOST)) {
        return Redirect(entry, ctx);
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_RD && (entry->key.CplxType & ARP_TBL_CPLX_HEARD)) {
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
        entry->DelFlag = 0;
        entry->key.CplxType &= ~ARP_TBL_CPLX_HEARD;
        ARP_TABLE_RemoveTableTimer(entry, ctx);
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY | ARP_TO_USERS, entry->ifnet, ctx);
        return true;
    }
    return false;
}

void Announce(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TBL_CACHE_DispatchToSendCache(entry, ctx);
    entry->DelFlag = 0;
    entry->SendFlag &= ~ARP_TO_ALL;
}

void DeleteQueued(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = entry->ifnet;
    const ARP_TBL_KEY key = entry->key;
    if (ifnet) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_PEERS, ifnet, ctx);
    }
    ARP_TBL_CACHE_DispatchToSendCache(entry, ctx);
    if (key.ArpType != ARP_TBL_TYPE_IF) {
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    }
    ARP_TABLE_ReleaseFromIfnetAndPVByDel(entry, ctx);
    FreeAndReview(entry, ctx);
    if (ifnet) {
        ARP_TABLE_RecoverTbl(ifnet, key.IpAddr, key.ArpType, ctx);
    }
}

/// What goes with a configured entry, and who is told.
void EndConfigured(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID) {
        entry->FlushFilterFlag = ARP_TO_ALL & ~ARP_TO_FES;  // nobody else ever heard of it
    }
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(entry->key.VrIndex, ctx)) {
        const ARP_HOST_ALARM_KEY key = {entry->key.VrIndex, ARP_ENTRY_Domain(entry), entry->key.IpAddr};
        ARP_NVO3_DelChgAlarmNode(vr, &key, ctx);
    }
    entry->reason = ARP_TBL_REASON_CFG;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
}

}  // namespace

void ARP_TABLE_FreeTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    TakeApart(entry, ctx);
    ARP_Free(entry->tunnel);
    ARP_Free(entry);
    ctx->table->freedEntries++;
}

void ARP_TABLE_DelArpTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    ARP_IFNET *ifnet = entry->ifnet;
    const ARP_TBL_KEY key = entry->key;
    if (ifnet) {
        Withdraw(entry, ctx);
    }
    FreeAndReview(entry, ctx);
    ARP_TABLE_RefreshRdAndFlowTbl(key.ArpType, key.IpAddr, ifnet, key.VrIndex, key.VrfIndex, ctx);
}

uint32_t ARP_TABLE_DelArpTableNoFresh(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return ENTRY_MISSING;
    }
    if (entry->ifnet) {
        Withdraw(entry, ctx);
    } else {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_FES, nullptr, ctx);
    }
    FreeAndReview(entry, ctx);
    return ARP_RESULT_OK;
}

void ARP_TABLE_DelStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry) {
        EndConfigured(entry, ctx);
        ARP_TABLE_DelArpTable(entry, ctx);
    }
}

void ARP_TABLE_EmptyStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    EndConfigured(entry, ctx);
    ARP_IFNET *ifnet = entry->ifnet;
    const ARP_TBL_KEY key = entry->key;
    if (ifnet) {
        Withdraw(entry, ctx);
    }
    TakeApart(entry, ctx);
    ARP_TBL_TNL_INFO *tunnel = entry->tunnel;
    const uint8_t encapsulation = entry->Encaptype;
    *entry = {};
    entry->key = key;
    entry->Encaptype = encapsulation;
    entry->tunnel = tunnel;
    if (tunnel) {
        *tunnel = {};
    }
    ARP_TABLE_RefreshRdAndFlowTbl(key.ArpType, key.IpAddr, ifnet, key.VrIndex, key.VrfIndex, ctx);
}

void ARP_TABLE_SetSendFlagByIfAndTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (ARP_ENTRY_IsIncomplete(entry)) {
        return;
    }
    const ARP_IFNET *ifnet = entry->ifnet;
    const bool isDeleted = entry->DelFlag == 1;
    entry->SendFlag |= ARP_TO_TELEMETRY;
    if (entry->key.ArpType == ARP_TBL_TYPE_IF) {
        const bool isDistributed = ifnet && ifnet->DistriEnable == 1;
        if (entry->BridgeType == ARP_LINK_KIND_BD && (isDeleted || !isDistributed)) {
            entry->SendFlag |= ARP_TO_USERS;
        }
    } else if (!(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID) || isDeleted) {
        entry->SendFlag |= ARP_TO_TABLES;
        if (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED) {
            entry->TblControlFlag &= ~ARP_TBL_CONTROL_DETECTED;
            entry->SendFlag |= ARP_TO_ALL;
        }
        if (ifnet) {
            entry->SendFlag |= ifnet->AuthFlag == ARP_IF_AUTH_HOSTS ? ARP_TO_EUM : 0;
            entry->SendFlag |= ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_TO_VSTM : 0;
        }
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_TABLE_SetSendFlag Flag=%u", entry->SendFlag);
    }
}

void ARP_TABLE_DelLeftEntries(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (!ctx->table->leftEntries) {
        return;
    }
    ctx->table->leftEntries = false;
    const ARP_LIST &waiting = ctx->table->waitList;
    for (uint32_t left = waiting.count; left > 0; left--) {
        ARP_TBL_ENTRY *entry = ARP_LIST_First<&ARP_TBL_ENTRY::waitLink>(waiting);
        if (!entry) {
            break;
        }
        ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
        if (entry->DelFlag == 1 && !entry->ifnet && entry->IfIndex == ifIndex) {
            DeleteQueued(entry, ctx);
        } else {
            ARP_LIST_Add(ctx->table->waitList, entry->waitLink);
            ctx->table->leftEntries |= entry->DelFlag == 1 && !entry->ifnet;
        }
    }
}

void ARP_TABLE_ProcJob(uintptr_t, ARP_COMP_CB *ctx)
{
    const ARP_LIST &waiting = ctx->table->waitList;
    const ARP_JOB_CLOCK clock;
    for (uint32_t left = waiting.count; left > 0; left--) {
        ARP_TBL_ENTRY *entry = ARP_LIST_First<&ARP_TBL_ENTRY::waitLink>(waiting);
        if (!entry) {
            break;  // what came before took the others along
        }
        ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
        if (entry->DelFlag != 1) {
            Announce(entry, ctx);
        } else if (!StaysForRemote(entry, ctx)) {
            DeleteQueued(entry, ctx);
        }
        if (clock.IsOver()) {
            break;
        }
    }
    if (waiting.count != 0) {
        ARP_COR_JOB_Create(ARP_JOB_TABLE, 0, ctx);
    }
}

// ---- the ways in which events let entries go

void ARP_ENTRY_Queue(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
    ARP_TABLE_LinkTbl2WaitList(entry, 1, ctx);
}

void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        return;
    }
    entry->reason = static_cast<uint16_t>(reason);
    ARP_ENTRY_Queue(entry, ctx);
}

void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_STAT_DEL_IDX kind, ARP_COMP_CB *ctx)
{
    ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_ENTRY_IsIncomplete(entry) ? ARP_STAT_DEL_FAKEDEL : kind, 1, ctx);
    ARP_ENTRY_DeleteOrQueue(entry, reason, ctx);
}

void ARP_ENTRY_DeleteNow(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (!ARP_ENTRY_IsIncomplete(entry)) {
        entry->reason = static_cast<uint16_t>(reason);
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    }
    ARP_TABLE_DelArpTableNoFresh(entry, ctx);
}

void ARP_ENTRY_Reset(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    entry->reason = static_cast<uint16_t>(reason);
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    ARP_TABLE_ProcResetShortStaticTable(entry, ctx);
}

void ARP_ENTRY_Flush(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
        ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_VLAN_FLUSH, ctx);
    } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
        ARP_ENTRY_Reset(entry, ARP_TBL_REASON_VLAN_FLUSH, ctx);
    }
}

void ARP_ENTRY_CountDeleted(uint32_t ifIndex, ARP_STAT_DEL_IDX kind, uint32_t count, ARP_COMP_CB *ctx)
{
    ARP_STAT_DelTbl_Stat(kind, count, ctx);
    ARP_STAT_DelTbl_IncStat(ifIndex, kind, count, ctx);
}

uint32_t ARP_TABLE_DelFirstFakeArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet && ARP_TABLE_DelFirstFakeArpByIf(ifnet, ctx) == ARP_RESULT_OK) {
        return ARP_RESULT_OK;
    }
    ARP_TBL_ENTRY *oldest = ARP_LIST_First<&ARP_TBL_ENTRY::fakeLink>(ctx->table->fakeEntries);
    return oldest ? ARP_TABLE_DelArpTableNoFresh(oldest, ctx) : ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_DelFirstFakeArpByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *oldest = ARP_LIST_First<&ARP_TBL_ENTRY::ifFakeLink>(ifnet->fakeEntries);
    return oldest ? ARP_TABLE_DelArpTableNoFresh(oldest, ctx) : ARP_RESULT_FAIL;
}
