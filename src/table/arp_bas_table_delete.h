#pragma once

// How an entry ends: at once, or by the table job, which announces it and works off many of them in turn. Why entries
// go stands in removal_causes.

#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"

// ---- the ways in which events let entries go. Incomplete ones are deleted at once: nobody was told of them, and they
// keep their reason.

/// One that waits for its deletion already keeps the reason of that, for some events.
inline uint16_t ARP_ENTRY_ReasonUnlessQueued(const ARP_TBL_ENTRY *entry, uint32_t reason)
{
    return entry->DelFlag == 1 ? entry->reason : static_cast<uint16_t>(reason);
}

/// Lets the table job announce the end of an entry and delete it.
void ARP_ENTRY_Queue(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The way of most events with a learnt entry; the second counts it, incomplete ones under their own kind.
void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx);
void ARP_ENTRY_DeleteOrQueue(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_STAT_DEL_IDX kind, ARP_COMP_CB *ctx);

void ARP_ENTRY_DeleteNow(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx);

/// Takes an unbound static entry off the place where it was found.
void ARP_ENTRY_Reset(ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx);

/// What a flush of its VLAN or port does with any entry.
void ARP_ENTRY_Flush(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Counts deletions for the component and an interface.
void ARP_ENTRY_CountDeleted(uint32_t ifIndex, ARP_STAT_DEL_IDX kind, uint32_t count, ARP_COMP_CB *ctx);

/// Makes room: deletes the oldest incomplete entry of the component or interface; fails when there is none.
uint32_t ARP_TABLE_DelFirstFakeArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelFirstFakeArpByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

// ---- the end itself

/// Deletes an entry at once and withdraws it; the first rebuilds the overlay entries that lay under it.
void ARP_TABLE_DelArpTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableNoFresh(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The same for a static entry whose configuration goes.
void ARP_TABLE_DelStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The same, but its memory is left with its key alone: store it anew, or free it.
void ARP_TABLE_EmptyStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Frees an entry without telling anybody, and takes it off all that still holds it.
void ARP_TABLE_FreeTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Who is to be told when an entry leaves the wait list. Call it before ARP_TABLE_LinkTbl2WaitList.
void ARP_TABLE_SetSendFlagByIfAndTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The table job: works off the wait list, 100 ms at a time.
void ARP_TABLE_ProcJob(uintptr_t argument, ARP_COMP_CB *ctx);

/// An interface comes back while entries from its last life still wait for their end: they go now, so that their end
/// isn't taken for that of new ones.
void ARP_TABLE_DelLeftEntries(uint32_t ifIndex, ARP_COMP_CB *ctx);
