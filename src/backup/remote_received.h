#pragma once

// Messages with data of the backup peer: its entries, its requests for ours, and its answers to our requests.

#include "frame/types.h"
#include "zel.h"

/// Data of the backup peer.
void ARP_RBP_BackupDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
