#pragma once

// Addresses whose learnt entries are kept like static ones. Whether an entry ages is decided
// in protocol/probing.

#include "dux.h"
#include "frame/types.h"

/// An address whose learnt entry is kept like a static one.
struct ARP_SEMITBL_NODE {
    DUX_RBT_NODE node;
    uint32_t vrId, ipAddr, vrfIndex;
};

struct ARP_SEMITBL_BLOCK {
    DUX_RBT_TREE nodes;
};

uint32_t ARP_SEMITBL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SEMITBL_DeInit(ARP_COMP_CB *ctx);
ARP_SEMITBL_NODE *ARP_SEMITBL_Find(uint32_t ipAddr, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
void ARP_SEMITBL_Add(uint32_t ipAddr, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
void ARP_SEMITBL_Delete(ARP_SEMITBL_NODE *node, ARP_COMP_CB *ctx);
