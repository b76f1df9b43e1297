#pragma once

#include "cmf.h"

/// One row of a MIB table by its key, and the rows behind a key.
uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_CFG_ProcGetNext(ARP_COMP_CB *ctx, CMF_QUERY *query);
