#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_TBL_ENTRY;

/// Notes an entry change for the peer device. `previousPort` is the port that a moving entry leaves, else 0.
void ARP_DFS_BUFFER_WriteTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t previousPort, uint32_t deleteFlag,
                             ARP_COMP_CB *ctx);
