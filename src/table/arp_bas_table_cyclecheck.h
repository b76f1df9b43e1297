#pragma once

#include "table/arp_bas_table.h"

/// One step of the search for entries that should have aged long ago.
uint32_t ARP_TABLE_ProcCycleChkTimeout(ARP_COMP_CB *ctx, uintptr_t argument);
