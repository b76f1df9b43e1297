#pragma once

// The ways in which events let entries go. Incomplete ones are deleted at once: nobody was told of them, and they keep
// their reason.

#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"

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
