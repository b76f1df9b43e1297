/*
 * Ends or resets ARP entries when an event strikes them, either at once or through the wait list
 * of the table job. The reason is written into an entry before it is queued, recorded in the
 * history or reset, so that those steps find it there. A flush picks between these ways by the
 * type of the entry.
 */
#include "table/arp_table_removal.h"

#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry.h"
#include "table/reset.h"

void ARP_ENTRY_Queue(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
    ARP_TABLE_LinkTbl2WaitList(entry, 1, ctx);
}

void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    // The return keeps an entry that was just deleted off the wait list.
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        return;
    }
    entry->reason = static_cast<uint16_t>(reason);
    ARP_ENTRY_Queue(entry, ctx);
}

void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_STAT_DEL_IDX kind, ARP_COMP_CB *ctx)
{
    // Counting comes first because the interface and the incomplete state are read from the entry,
    // which the next call may delete.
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
    // An entry that fits neither test, such as a static one that is not unbound, stays as it is.
    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
        ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_VLAN_FLUSH, ctx);
    } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
        ARP_ENTRY_Reset(entry, ARP_TBL_REASON_VLAN_FLUSH, ctx);
    }
}

// Only books numbers and touches no entry, so one call can stand for many deletions of the same
// kind.
void ARP_ENTRY_CountDeleted(uint32_t ifIndex, ARP_STAT_DEL_IDX kind, uint32_t count, ARP_COMP_CB *ctx)
{
    ARP_STAT_DelTbl_Stat(kind, count, ctx);
    ARP_STAT_DelTbl_IncStat(ifIndex, kind, count, ctx);
}
