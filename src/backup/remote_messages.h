#pragma once

// Messages with data of the peer device: its entries, its requests for ours, and its answers to our requests.

#include "frame/types.h"
#include "zel.h"

/// Data of the peer device.
void ARP_RBP_BackupDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
