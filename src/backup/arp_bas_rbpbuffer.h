#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_TBL_ENTRY;

/// Notes an entry change for the peer device: operation 0 new or changed, 1 gone.
uint32_t ARP_RBPBUFFER_WriteTbl(ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx);
