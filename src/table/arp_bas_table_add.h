#pragma once

// How entries come into the table, and onto interfaces, ports and the wait list. They are learnt, being resolved, or
// for own addresses. Configured ones come from arp_bas_table_cfg; what changes an entry afterwards is in
// arp_bas_table_update.

#include "table/arp_bas_table.h"

/// False when the table is full for another entry of this type on the interface, which is reported. `room`:
/// ARP_SEC_ROOM.
bool ARP_TABLE_HasRoom(uint32_t room, uint32_t type, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The stored entry of a key, made when it is missing; null when a limit or memory refuses it.
ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateStaticTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateIfTable(ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// An entry for an interface's own address.
uint32_t ARP_TABLE_AddIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The same, unless there is one.
uint32_t ARP_TABLE_NeedIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The entry of an address that is being resolved, made when it is missing; null when refused. A resolved one that is
/// there already stays as it is.
ARP_TBL_ENTRY *ARP_TABLE_AddFakeTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Learns a host. 0 also when a limit refused it.
uint32_t ARP_TABLE_AddBDTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Tie an entry to an interface, which announces it, and hang it from its port/VLAN. One that is tied already is
/// announced again.
void ARP_TABLE_LinkToIfnet(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_LinkToPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_LinkToIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Untie an entry from the interface and port/VLAN that hold it, which withdraws it.
void ARP_TABLE_ReleaseFromIfnet(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_ReleaseFromPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_ReleaseFromIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The same for an entry whose end the caller announces: nobody is told.
void ARP_TABLE_ReleaseFromIfnetAndPVByDel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The lists of incomplete entries, oldest first.
void ARP_TABLE_LinkToFakeList(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ReleaseFromFakeList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The list of entries that the table job deletes or announces.
void ARP_TABLE_LinkTbl2WaitList(ARP_TBL_ENTRY *entry, uint32_t deleteFlag, ARP_COMP_CB *ctx);
void ARP_TABLE_RemoveTbl2WaitList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
