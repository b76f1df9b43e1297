#pragma once

// How a stored entry changes: its host is elsewhere, has another MAC, or is known in another way. Packets, peers and
// configuration tell of that. Its time is left to lifetime.

#include "table/arp_bas_table.h"

struct ARP_MAC_UPD_INFO;
struct ARP_PV_KEY;

/// Brings an entry in line with new data: type, place, MAC, tunnel and times. 0 also when the update was refused. The
/// entry may be gone afterwards and another one in its place: look it up again. The second also drops the reply that
/// strict rules kept back for the entry.
uint32_t ARP_TABLE_UpdateBDArp(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, uint32_t targetType,
                               ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_UpdateBDArpEx(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, uint32_t targetType,
                                 ARP_COMP_CB *ctx);

/// The shorter way for a host that was heard and is known as it is. False when the entry needs more than its time.
bool ARP_TABLE_LiveOn(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// True when the data would change the entry. Keeps quickly flapping entries calm.
bool ARP_TABLE_IsNeedUpdate(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, uint32_t targetType, ARP_COMP_CB *ctx);

/// Moves an entry: to the tree of another type, to another interface, to another port/VLAN.
void ARP_TABLE_UpdateBDTableType(ARP_TBL_ENTRY *entry, uint32_t newType, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_UpdateTableWithIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_UpdateTableWithPVKey(ARP_TBL_ENTRY *entry, const ARP_PV_KEY *key, ARP_COMP_CB *ctx);

/// An unbound static entry takes the interface and port that a packet of its host came in on.
void ARP_TABLE_UpdateShortStaticTblWithIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *data,
                                          ARP_COMP_CB *ctx);

/// True when the interface's rules let an entry follow its MAC to where the forwarding engine sees it.
bool ARP_TABLE_CanMacUpdateArp(const ARP_MAC_UPD_INFO *update, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// An entry of the backup peer; fails for an address that no host of the interface can have.
void ARP_TABLE_AddOrUpdateBackupTbl(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, const ARP_TBL_DATA *data,
                                    ARP_COMP_CB *ctx);

/// Apply replies that were kept while strict rules held them back.
uint32_t ARP_TABLE_UpdateBySecPktWhenTimeout(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_UpdateBySecPktWhenCfgDisable(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A learnt entry becomes the static one that was configured for its address, or gives way to it.
void ARP_TABLE_SetStaticByDyn(ARP_TBL_ENTRY *entry, const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx);

/// Who is to hear of a new entry beside the tables, as ARP_BUFFER_FollowersOf.
uint8_t ARP_TABLE_FollowersOfNew(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Tells them of an entry, or of all learnt ones after a MAC change.
void ARP_TABLE_SendToEum(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_FlushToEumForMacChange(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// Puts an entry from the warm-restart store into its tree and counts it, or frees it.
uint32_t ARP_TABLE_AddNodeByType(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
