#pragma once

#include "table/arp_bas_table.h"

/// The stored entry of a key, made when it is missing; null when a limit or memory refuses it.
ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateStaticTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateIfTable(ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// An entry for an interface's own address.
uint32_t ARP_TABLE_AddIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// An incomplete entry for an address that is being resolved; null when refused.
ARP_TBL_ENTRY *ARP_TABLE_AddFakeTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Learns a host. 0 also when a limit refused it.
uint32_t ARP_TABLE_AddBDTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Ties an entry to its interface and port/VLAN, which announces it, and unties it, which withdraws it.
uint32_t ARP_TABLE_LinkToIfnet(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_LinkToPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_LinkToIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ReleaseFromIfnet(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ReleaseFromPV(ARP_TBL_ENTRY *entry, ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ReleaseFromIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ReleaseFromIfAndPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ReleaseFromIf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The same for an entry that is about to be freed: nothing is announced.
uint32_t ARP_TABLE_ReleaseFromIfnetAndPVByDel(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The lists of incomplete entries, oldest first.
uint32_t ARP_TABLE_LinkToFakeList(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ReleaseFromFakeList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The list of entries that the table job deletes or announces.
uint32_t ARP_TABLE_LinkTbl2WaitList(ARP_TBL_ENTRY *entry, uint32_t deleteFlag, ARP_COMP_CB *ctx);
void ARP_TABLE_RemoveTbl2WaitList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The VLAN under which an entry hangs from its port.
uint16_t ARP_TABLE_GetVlanFormLinkToPV(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Count an entry in or out of the component's, and of the interface's, numbers.
void ARP_TABLE_IncArpEntryCnt(uint32_t type, ARP_COMP_CB *ctx);
void ARP_TABLE_DecArpEntryCnt(uint32_t type, ARP_COMP_CB *ctx);
void ARP_TABLE_CalIfArpTblNum(const ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, uint32_t add, ARP_COMP_CB *ctx);
void ARP_TABLE_CalIfArpLimitNum(const ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, uint32_t add, ARP_COMP_CB *ctx);
void ARP_TABLE_MngExIncArpEntryCnt(const ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);
void ARP_TABLE_MngExDecArpEntryCnt(const ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);
