#pragma once

// The query of the ARP table: which entries it is for, and the walks that find them page by page.

#include "frame/types.h"

struct CMF_QUERY;

/// Shows the ARP table: all of it, or by type, interface, VLAN, VPN, address or flow.
uint32_t ARP_SH_QRY_ProcGetArpTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
