#pragma once

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_DFS_CB;
struct ARP_IFNET;
struct ARP_PV;
struct ARP_TBL_ENTRY;

/// The M-LAG id of a port, or 0.
uint32_t ARP_DFS_GetMlagIdByMlagIfindex(const ARP_DFS_CB *dfs, uint32_t ifIndex);
uint32_t ARP_DFS_GetMlagIdByVrAndMlagIfindex(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// A port came up again: entries that had moved to the peer link expire soon and are learnt anew.
void ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(ARP_DFS_CB *dfs, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_MLAG_ExpirePeerLinkARPTblByPvMlag(ARP_PV *pv, uint32_t newState, ARP_COMP_CB *ctx);
uint32_t ARP_MLAG_CheckPvState(const ARP_PV *pv, uint32_t newState, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A port went down: its entries move to the peer link; 1 when they did.
uint32_t ARP_MLAG_UpdateARPToPeerlinkByEVC(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_MLAG_UpdateARPToPeerlinkByPV(ARP_PV *pv, uint32_t newState, uint32_t flag, ARP_COMP_CB *ctx);

/// A member leaves its bridge domain, or a VLAN is bound to it no more: the entries behind them move likewise.
void ARP_MLAG_UpdateAllARPToPeerlinkByEVC(ARP_IFNET *member, ARP_COMP_CB *ctx);
void ARP_MLAG_UpdateAllARPToPeerlinkByBdVlan(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx);
