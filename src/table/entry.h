#pragma once

// What holds an entry and what counts it. Everything that ties or unties one goes through here and is noted in the
// entry, so that trees, lists and counters stay in step whatever happens to it. None of this tells anybody. For the
// table's own modules, and for whoever frees what an entry hangs from.

#include "table/arp_bas_table.h"

/// False for a type that no entry can have. Peers tell types too.
bool ARP_ENTRY_IsType(uint32_t type);

/// Puts an entry into the tree of its type, for all but static ones the owner's, and counts it. False when its key is
/// there already, or when there is no such type.
bool ARP_ENTRY_Store(ARP_TBL_ENTRY *entry, ARP_IFNET *owner, ARP_COMP_CB *ctx);
void ARP_ENTRY_TakeOut(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Ties an entry to an interface, and unties it.
bool ARP_ENTRY_TieToIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_ENTRY_UntieFromIf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Hangs an entry from a port/VLAN, static ones first, and takes it off.
void ARP_ENTRY_TieToPV(ARP_TBL_ENTRY *entry, ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_ENTRY_UntieFromPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Hangs an entry from the port/VLAN that its fields name now. ARP_RESULT_FAIL when there is none.
void ARP_ENTRY_FollowPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Notes whether an entry of a bridge domain hangs from its port under the outer VLAN.
void ARP_ENTRY_MarkPortVlan(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Counts an entry in the limits on learnt hosts that it falls under now, and no more in others. Call it after its
/// status or outer VLAN changed.
void ARP_ENTRY_FollowLimits(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Whether a host that is seen in this VLAN or domain still is where its entry has it. Here the bare numbers meet: both
/// are of one interface, which serves VLANs or a domain, never both.
inline bool ARP_ENTRY_IsIn(const ARP_TBL_ENTRY *entry, uint32_t vlanOrDomain)
{
    return entry->BridgeID == vlanOrDomain;
}

/// The entry was changed now.
void ARP_ENTRY_Touch(ARP_TBL_ENTRY *entry);
