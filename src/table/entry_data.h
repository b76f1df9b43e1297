#pragma once

// What an entry holds of its host, beside the data that packets and peers bring.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LIST;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// True when the data would change the entry.
bool ARP_TABLE_IsNeedUpdateWithoutSupp(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Data into entry, entry into data, and the tunnel alone. An entry that is linked keeps its interface.
void ARP_TABLE_SetTableEthInfo(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);
void ARP_TABLE_SetTempDataInfo(const ARP_TBL_ENTRY *entry, ARP_TBL_DATA *data);
void ARP_TABLE_UpdateTableTunnelInfo(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Fills an entry image for a virtual address.
void ARP_TABLE_SetTblByVrrpInfo(ARP_TBL_ENTRY *image, const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC &mac);

/// Tunnels of entries: true when data lead through another one, when two entries have the same, when data tell the
/// same.
uint8_t ARP_TABLE_GetEncapType(uint8_t tunnelType);
bool ARP_TABLE_IsTnlChange(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsTnlInfoSame(const ARP_TBL_ENTRY *entry1, const ARP_TBL_ENTRY *entry2, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsTnlInfoSameInTemp(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data);

/// Puts an entry on the list of a VXLAN tunnel, off the one that it was on; and off any.
void ARP_TABLE_AddTbl2TnlSrvList(ARP_TBL_ENTRY *entry, ARP_LIST *tunnelEntries);
void ARP_TABLE_RemoveTbl2TnlSrvList(ARP_TBL_ENTRY *entry);

/// How much of an entry data are compared with: all; all but the tunnel's id, which control entries choose themselves;
/// only what other devices tell of a domain host, not its place here.
enum ARP_ENTRY_COMPARE { ARP_ENTRY_COMPARE_ALL, ARP_ENTRY_COMPARE_FLOW, ARP_ENTRY_COMPARE_HOST };

bool ARP_ENTRY_Differs(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_ENTRY_COMPARE compare);
