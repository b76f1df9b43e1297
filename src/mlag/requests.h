#pragma once

// Short records that the M-LAG peer must acknowledge: this device's CPU level, and requests for its whole table.

#include "mlag/arp_bas_dfs_fsm.h"

/// Tells every M-LAG peer this one's CPU level, and one.
void ARP_DFS_SendCpuLevel(ARP_COMP_CB *ctx);
void ARP_DFS_SendCpuLevelMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Every second: what the M-LAG peer has not acknowledged is sent again.
void ARP_DFS_CheckCpuLevelAck(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
void ARP_DFS_RequestSynTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Something that the M-LAG peer told found no memory: its table is asked for again within a minute, or when there is
/// some.
void ARP_DFS_AskAgain(ARP_DFS_CB *dfs);
