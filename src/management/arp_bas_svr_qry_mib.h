#pragma once

#include "cmf.h"

/// One row of a MIB table by its key, or with operation 10 the rows behind a key.
uint32_t ARP_SH_QRY_GetMibTable(CMF_QUERY *query, uint32_t classId, uint32_t operation, ARP_COMP_CB *ctx);
uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
