#pragma once

// Whether entries may be announced, and who hears of them again when their interface or its addresses change. A static
// host whose address isn't in a network of its interface, or is the interface's own, stays in the table and isn't used.

#include "table/arp_bas_table.h"

struct ARP_IF_POLICY;

/// True when an entry may be announced; the second lets invalid static ones pass.
bool ARP_TABLE_IsValidTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsValidTableInSmoothAndVerify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// True when user management takes the interface's own entries.
bool ARP_TABLE_IsFlushToEum(const ARP_IFNET *ifnet, uint32_t force, ARP_COMP_CB *ctx);

/// Static entries follow the addresses of their interface.
void ARP_TABLE_InvalidTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx);
void ARP_TABLE_ValidTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx);
void ARP_TABLE_Static_ValidTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Something else gave an address up: user management and the host-route service hear of the entry that still has it.
void ARP_TABLE_DownLoadArpTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Entries are announced again when their interface's state, tag, circuits or gateway role changed.
void ARP_TABLE_ReSyncIfTblByIfStatus(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ProcByEthTagChg(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
void ARP_TABLE_ReAuthArpTableByVCUP(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ReAuthIfTblByEnDistribut(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DealIfTblByVrrpIpAdd(ARP_IFNET *ifnet, uint32_t change, ARP_COMP_CB *ctx);

/// Binds an unbound static entry to a MAC with several ports; true when it did.
bool ARP_TABLE_IsMultiPTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
constexpr uint32_t ARP_TBL_SEVERAL_PORTS = 0xFFFFFFFF;  // its WorkIfIndex then

constexpr uint32_t ARP_TBL_HEARD_BIT = 2;  // ARP_TBL_CPLX_HEARD, as the next function counts the bits

/// Clears one bit of a domain host's entry and updates it.
uint32_t ARP_TABLE_UpdateTableAndFlag(ARP_TBL_ENTRY *entry, uint32_t bit, uint32_t newType, ARP_COMP_CB *ctx);
void ARP_TABLE_SetTblDataByOldTbl(ARP_TBL_DATA *data, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Tells user management and the host-route service that a host of a bridge domain is still here: that of an entry, or
/// a virtual address on its interface.
void ARP_TABLE_NotifyVstmHostNoChange(ARP_TBL_ENTRY *entry, const ARP_IF_POLICY *virtualAddress, ARP_COMP_CB *ctx);
