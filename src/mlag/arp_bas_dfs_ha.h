#pragma once

// What the standby board knows of channels and M-LAGs, so that it can take over before it is told anything. Records are
// in host order: both boards run the same software.

#include "frame/tree.h"
#include "frame/wire.h"

struct ARP_DFS_CB;
struct ARP_MLAG_ENTRY;

constexpr uint8_t ARP_DFS_HA_UPDATE = 0, ARP_DFS_HA_DELETE = 1;

/// What the standby board has yet to be told of the channels to M-LAG peers.
struct ARP_DFS_HA_BLOCK {
    DUX_RBT_TREE channels;  // ARP_DFS_HA_NODE
    DUX_RBT_TREE mlags;     // ARP_MLAG_HA_NODE
    DUX_RBT_TREE peerVifs;  // ARP_DFS_SYNCDATA_HA_NODE
};

/// Starts and ends what the standby board is told of the channels; the end drops pending records only.
uint32_t ARP_DFS_Ha_Init(ARP_COMP_CB *ctx);
uint32_t ARP_DFS_Ha_Exit(ARP_COMP_CB *ctx);

/// Reports a channel to the standby at once, and an M-LAG with the next second.
void ARP_DFS_Ha_NotifyDfsState(const ARP_DFS_CB *dfs, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_DFS_Mlag_Ha_Notify(const ARP_MLAG_ENTRY *entry, uint8_t operation, ARP_COMP_CB *ctx);

/// Forgets what waits for the standby about an M-LAG.
void ARP_DFS_Mlag_Ha_DeleteEntry(uint32_t mlagId, uint32_t vrId, ARP_COMP_CB *ctx);

/// Keeps the standby up to date every second.
void ARP_DFS_Ha_StartTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Tell a new standby all. False when no message is to be had: the rest waits.
bool ARP_DFS_Ha_SendBatchUpdate(ARP_COMP_CB *ctx);
bool ARP_DFS_Mlag_Ha_SendBatchUpdate(ARP_COMP_CB *ctx);

/// On the standby: what the primary told.
void ARP_DFS_HA_ProcDFSBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_DFS_HA_ProcMlagBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// And M-LAGs that it didn't name any more when it told all.
void ARP_DFS_Mlag_Ha_DropGone(ARP_COMP_CB *ctx);
