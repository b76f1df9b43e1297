#pragma once

#include "frame/types.h"

/// Starts and ends what the standby board is told of the channels; the end drops pending records only.
void ARP_DFS_Ha_Init(ARP_COMP_CB *ctx);
void ARP_DFS_Ha_Exit(ARP_COMP_CB *ctx);
