#pragma once

// What reset commands do to entries, and whose time begins anew when the board's role, the backup or a setting changes.

#include "table/arp_bas_table.h"

struct ARP_VLAN_KEY;
struct ARP_VR_NODE;

/// The reset commands. The VRF and the flow of all ones mean every one.
void ARP_TABLE_ResetArpTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_SetDelFlagByType(uint32_t vrId, uint32_t vrfIndex, uint32_t type, ARP_COMP_CB *ctx);
void ARP_TABLE_ResetAllDynTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ResetAllBackupIbl(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_TABLE_ResetAllShortStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
void ARP_TABLE_ResetTableByIf(ARP_IFNET *ifnet, uint32_t flowId, ARP_COMP_CB *ctx);
void ARP_TABLE_ResetBackupTblByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Takes an unbound static entry off the interface and port that it was found on.
void ARP_TABLE_ProcResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_ResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Gives entries their time anew: all when the board becomes primary, those of an interface after a backup batch or new
/// settings.
void ARP_TABLE_RenewExpireTime(ARP_COMP_CB *ctx);
void ARP_TABLE_RenewBackupEntry(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_FlushArpTblExpireTimeByIfnet(ARP_IFNET *ifnet, uint32_t change, ARP_COMP_CB *ctx);

/// Anti-spoofing ended in a VLAN: its entries age again.
void ARP_TABLE_ResumeTableBySpoofing(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

/// Clears the mark of an entry whose request left the constant-rate list.
void ARP_TABLE_ResetConstantSndFlag(ARP_VR_NODE *vr, ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);
