#pragma once

// The table is told to the M-LAG peer again and again, since changes can get lost. Three times whole when the devices
// become a pair, then for ever in small steps that wait for the buffer and a calm CPU.

#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_fsm.h"

/// The timer that pushes the whole table to the M-LAG peer, three times at once and then step by step for ever.
void ARP_DFS_StartPeriodSyncTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
void ARP_DFS_StopPeriodSyncTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Logs changes that the M-LAG peer did not acknowledge in time: the first and the last one of a group that was sent
/// together. True when it did; there is one such log in 3 minutes.
bool ARP_DFS_SyncTimeoutDiagLogProc(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_NODE *first, const ARP_DFS_BUFFER_NODE *last,
                                    ARP_COMP_CB *ctx);
