#pragma once

// The whole table, or what lies behind M-LAGs that begin a batch, goes to the buffer for the M-LAG peer some thousand
// entries at a time, since the device has other work. What changes meanwhile is told as ever. The small steps that
// follow for ever are in repeated_push.

#include "frame/types.h"

struct ARP_DFS_CB;

/// So many entries are pushed in one call.
constexpr uint32_t ARP_DFS_PUSH_AT_ONCE = 5000;

/// What a pass over the table pushes.
enum ARP_DFS_PUSH_KIND : uint8_t {
    ARP_DFS_PUSH_ALL = 0x1,
    ARP_DFS_PUSH_PERIODIC = 0x2,  // all, but whatever the M-LAG peer knows better holds
    ARP_DFS_PUSH_BATCHES = 0x4,   // what lies behind the M-LAGs whose batch runs
    ARP_DFS_PUSH_ASK = 0x8,       // hosts behind the peer link are asked for instead
};

/// Asks for a pass over the table of a VR: ARP_DFS_PUSH_KIND. It follows the one that runs, if any.
void ARP_MLAG_FsmBackupAllTblInfo(ARP_DFS_CB *dfs, uint32_t kinds, ARP_COMP_CB *ctx);

/// Pushes the next part, every 100 ms.
void ARP_DFS_PUSH_GoOn(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// True until the last entry is in the buffer.
bool ARP_DFS_PUSH_IsRunning(const ARP_DFS_CB *dfs);
