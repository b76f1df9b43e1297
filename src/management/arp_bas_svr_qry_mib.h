#pragma once

#include "cmf.h"

/// The two MIB tables: one row by its key, and the row behind a key.
uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_CFG_ProcGetNext(ARP_COMP_CB *ctx, CMF_QUERY *query);
