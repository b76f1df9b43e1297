#pragma once

// A slow round through the table for entries that no event took away. Their interface is down, or they should have aged
// long ago.

#include "table/arp_bas_table.h"

/// One step of the search for entries that should have aged long ago.
uint32_t ARP_TABLE_ProcCycleChkTimeout(ARP_COMP_CB *ctx, uintptr_t argument);
