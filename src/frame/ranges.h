#pragma once

// Ranges of numbers, and whether one of them holds a number. They may overlap, or stand there twice.

#include "dux.h"
#include "frame/types.h"

struct ARP_RANGE {
    DUX_RBT_NODE node;
    uint32_t group;        // a number is looked for in one
    uint32_t first, last;  // both included
};

/// All zero is none. Ranges of about the same length stand together, by their first number.
struct ARP_RANGES {
    DUX_RBT_TREE tree;
    uint64_t lengths;  // one bit a power of two that occurred
};

void ARP_RANGES_Add(ARP_RANGES &ranges, ARP_RANGE &range);
void ARP_RANGES_Remove(ARP_RANGES &ranges, ARP_RANGE &range);

/// The ranges with just these ends, one after the other; null after the last.
ARP_RANGE *ARP_RANGES_Find(const ARP_RANGES &ranges, uint32_t group, uint32_t first, uint32_t last);
ARP_RANGE *ARP_RANGES_NextSame(const ARP_RANGES &ranges, const ARP_RANGE &range);

bool ARP_RANGES_Hold(const ARP_RANGES &ranges, uint32_t group, uint32_t number);
