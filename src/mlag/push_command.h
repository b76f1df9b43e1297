#pragma once

// The command that sends chosen entries to the M-LAG peer.

#include "frame/types.h"
#include "zel.h"

/// Sends one entry to the M-LAG peer on command.
uint32_t ARP_SH_ACT_DfsSync(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
