#pragma once

#include "frame/types.h"

/// Tells every peer device this one's CPU level.
void ARP_DFS_SendCpuLevel(ARP_COMP_CB *ctx);
