#pragma once

// Entries that follow the links. A host behind an M-LAG stays reachable when the link here goes down: through the M-LAG
// peer link, where its entry moves. What uses the peer link is asked for anew when the links change.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_DFS_CB;
struct ARP_IFNET;
struct ARP_MLAG_ENTRY;
struct ARP_PV;
struct ARP_TBL_ENTRY;

/// Lets everything on the peer link expire soon; and the same when the pair is no more.
void ARP_MLAG_FsmExpireAllPeerLinkTblInfo(const ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
void ARP_MLAG_FsmDeleteAllBackupInfo(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// The entries behind an M-LAG expire soon, those on its port at once, or move to the peer link when it is due.
void ARP_MLAG_ExpireEntries(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_MLAG_MoveEntries(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx);

/// Moves those on its port now, and gives their number.
uint32_t ARP_MLAG_MovePort(const ARP_DFS_CB *dfs, const ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *ctx);

/// What is due for any M-LAG of the channel (`due`), in one walk for all of them.
void ARP_MLAG_FollowLinks(const ARP_DFS_CB *dfs, uint8_t due, ARP_COMP_CB *ctx);

/// Hands every host behind the chosen M-LAGs to a step that moves and deletes none: behind a port, or told by the M-LAG
/// peer.
void ARP_MLAG_ForEntries(const ARP_DFS_CB *dfs, uint32_t vrId, ARP_COMP_CB *ctx,
                         void (*step)(ARP_TBL_ENTRY *, ARP_COMP_CB *));

/// Gives the hosts behind ports that came to an M-LAG, or left it, its number, but static ones, which have none. Due
/// when a message is done.
void ARP_MLAG_NumberEntries(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// A port came up again: entries that had moved to the peer link expire soon and are learnt anew. The last one is for
/// an M-LAG whose port was up in its VLANs before the DFS component told of it.
void ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(ARP_DFS_CB *dfs, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_MLAG_ExpirePeerLinkARPTblByPvMlag(const ARP_PV *pv, uint32_t newState, ARP_COMP_CB *ctx);
void ARP_MLAG_ExpirePeerLinkARPTblByMlag(const ARP_DFS_CB *dfs, ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *ctx);

/// The walks that these leave to the end of a call: one for each gateway, however many ports came up.
void ARP_MLAG_EndOfCall(ARP_COMP_CB *ctx);

/// A port went down: its entries move to the peer link.
void ARP_MLAG_UpdateARPToPeerlinkByEVC(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_MLAG_UpdateARPToPeerlinkByPV(ARP_PV *pv, uint32_t newState, uint32_t reason, ARP_COMP_CB *ctx);

/// A member leaves its bridge domain, or a VLAN is bound to it no more: the entries behind them move likewise.
void ARP_MLAG_UpdateAllARPToPeerlinkByEVC(const ARP_IFNET *member, ARP_COMP_CB *ctx);
void ARP_MLAG_UpdateAllARPToPeerlinkByBdVlan(const ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx);
