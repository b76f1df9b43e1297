#pragma once

// Queries of counters, numbers of entries and their limits.

#include "frame/types.h"

struct CMF_QUERY;

/// Queries of counters and limits.
uint32_t ARP_SH_QRY_ProcGetArpStatistics(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpTblLimit(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpTblCount(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpStatInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetIfStat(ARP_COMP_CB *ctx, CMF_QUERY *query);
