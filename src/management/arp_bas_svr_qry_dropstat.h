#pragma once

// The query of the packets that were dropped between two hosts.

#include "frame/types.h"

struct CMF_QUERY;

/// Packets that were dropped between two hosts.
uint32_t ARP_SH_QRY_GetDropStat(ARP_COMP_CB *ctx, CMF_QUERY *query);
