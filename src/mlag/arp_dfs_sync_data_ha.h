#pragma once

// The M-LAG peer's interfaces on the standby board. What changed is noted by interface and part, and sent as it is
// then.

#include "mlag/arp_dfs_sync_data.h"

/// Notes for the standby that these parts of a peer interface changed.
void ARP_DFS_SYNCDATA_HA_RealBackup(const ARP_DFS_PEER_VIF_KEY &key, uint16_t parts, ARP_COMP_CB *ctx);

/// Sends the standby what waits, and everything. False: something still waits.
bool ARP_DFS_SYNCDATA_HA_SendRealUpdate(ARP_COMP_CB *ctx);
bool ARP_DFS_SYNCDATA_HA_SendBatchUpdate(ARP_COMP_CB *ctx);

/// Forgets what waits.
void ARP_DFS_SYNCDATA_HA_Exit(ARP_COMP_CB *ctx);

/// On the standby: what the primary told, and what it didn't name any more when it told all.
void ARP_DFS_SYNCDATA_HA_ProcSyncDataBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_DFS_SYNCDATA_HA_DropGone(ARP_COMP_CB *ctx);
