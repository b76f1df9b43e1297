#pragma once

// Packets as the platform's pipes deliver them.

#include "frame/types.h"

/// Receives the packets that wait on a pipe, at most ARP_PIPE_BATCH, and shows each to all who want to see it.
void ARP_SH_DISPATCH_PipeDataProc(uint32_t pipe, ARP_COMP_CB *ctx);
