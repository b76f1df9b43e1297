#pragma once

// The ARP table as the MIB's tables show it: one row by its key, or the rows behind a key.

#include "cmf.h"

/// One row of a MIB table by its key, and the rows behind a key.
uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_CFG_ProcGetNext(ARP_COMP_CB *ctx, CMF_QUERY *query);
