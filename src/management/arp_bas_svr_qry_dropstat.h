#pragma once

#include "cmf.h"

/// Shows the packets that were dropped, by reason.
uint32_t ARP_SH_QRY_GetDropStat(ARP_COMP_CB *ctx, CMF_QUERY *query);
