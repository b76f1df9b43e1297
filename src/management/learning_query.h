#pragma once

// The query that finds out why an address isn't learnt. Its first page starts the diagnosis, all others show how far
// that has come: management asks on until it ends it.

#include "frame/types.h"

struct CMF_QUERY;

/// Why isn't an address learnt? The first page starts the diagnosis.
uint32_t ARP_SH_QRY_ProcGetArpPadsDiag(ARP_COMP_CB *ctx, CMF_QUERY *query);
