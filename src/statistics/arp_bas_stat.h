#pragma once

#include "frame/types.h"

struct ARP_PKT_STAT;

constexpr uint32_t ARP_PKT_STAT_NO_MEMORY = 8;

/// Counts one event in a counter set, or in the component's own with a null set; gives the set that counted.
ARP_PKT_STAT *ARP_STAT_Pkt_Stat(ARP_PKT_STAT *set, uint32_t index, ARP_COMP_CB *ctx);
