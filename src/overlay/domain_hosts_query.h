#pragma once

// The users of bridge domains, as management shows them.

#include "frame/types.h"

struct CMF_QUERY;

/// Shows the users of a bridge domain.
uint32_t ARP_BD_CFG_ProcGetBdUser(ARP_COMP_CB *ctx, CMF_QUERY *query);
