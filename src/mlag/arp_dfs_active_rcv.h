#pragma once

// Requests of an M-LAG peer that wants us to act, and its answers to ours.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_DFS_CB;

/// Requests of the M-LAG peer, or with `isAck` our own that it returns. `record` is the whole one.
void ARP_DFS_ActiveRcvMsg(ARP_DFS_CB *dfs, WireReader record, bool isAck, ARP_COMP_CB *ctx);
