#pragma once

// The entries of remote hosts in bridge domains, which lead through a tunnel. The tunnels themselves are in
// overlay/arp_bas_table_vxlan.

#include "table/arp_bas_table.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;

/// True when a learnt address must be kept as a control entry, since it is a remote host of the interface's bridge
/// domain.
bool ARP_TABLE_CanChangeToFlowTable(uint32_t ipAddr, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Whether a host can have a control or redirect entry, and its making.
bool ARP_TABLE_IsBuildCtrlTable(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsBuildRdTable(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsExistVtepSrc(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_CheckAndAddCtlTable(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);
void ARP_TABLE_CheckAndAddRdTable(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// What a redirect entry towards a remote host holds.
void ARP_TABLE_SetTblDataByRdHost(ARP_TBL_DATA *data, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host,
                                  ARP_COMP_CB *ctx);

/// Keeps the entry's tunnel id when the data tell of the same tunnel.
void ARP_TABLE_ReserveCurrentTnlID(const ARP_TBL_ENTRY *entry, ARP_TBL_DATA *data);
void ARP_TABLE_CheckClearComplexType(ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// A host of a bridge domain isn't announced any more. Its control entry goes; so does its entry that leads to another
/// device, unless it was heard here. The third asks for it a last time, the last is for one of a kind that goes.
void ARP_TABLE_DelArpTableByHostIp(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableByHostInfoNew(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpRDTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, uint32_t hostKind, ARP_COMP_CB *ctx);

/// Rebuilds the overlay entries of an address after one of them was freed.
void ARP_TABLE_RecoverTbl(ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t type, ARP_COMP_CB *ctx);
