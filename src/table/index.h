#pragma once

// Finds the few entries of an address at once, on whatever interface and of whatever type. For the table's own modules;
// the trees keep the order.

#include "table/arp_bas_table.h"

/// The first entry of an address in its VR and VRF, in no order, and the next one of the same address.
ARP_TBL_ENTRY *ARP_INDEX_First(const ARP_TBL_KEY &key, const ARP_COMP_CB *ctx);
inline ARP_TBL_ENTRY *ARP_INDEX_Next(const ARP_TBL_ENTRY *entry)
{
    return entry->sharesAddress ? entry->indexNext : nullptr;
}

/// Fetches the entries of several addresses at once. Worth it only for a table that is too large for fast memory.
void ARP_INDEX_Fetch(const ARP_TBL_KEY *keys, uint32_t count, const ARP_COMP_CB *ctx);

void ARP_INDEX_Add(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_INDEX_Remove(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Gives the memory of an empty index back.
void ARP_INDEX_Release(ARP_COMP_CB *ctx);

/// What an owner keeps under a key, its type included; null as the owner stands for static entries.
ARP_TBL_ENTRY *ARP_INDEX_Find(const ARP_TBL_KEY &key, const ARP_IFNET *owner, const ARP_COMP_CB *ctx);
