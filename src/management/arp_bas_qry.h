#pragma once

#include <cstddef>

#include "cmf.h"
#include "frame/types.h"

/// Where the value of one condition of a query goes.
struct ARP_QRY_CONDITION {
    uint8_t field;
    void *value;
    uint32_t width;
};

/// Copies the values of a query's conditions to where the list wants them. What the query doesn't tell, and what is
/// wider than its place, leaves the place as it is.
uint32_t ARP_SH_QRY_DecodeCondition(const CMF_ATOM *condition, uint32_t count, const ARP_QRY_CONDITION *list);

/// Shows the ARP table: all of it, or by type, interface, VLAN, VPN, address or flow.
uint32_t ARP_SH_QRY_ProcGetArpTable(ARP_COMP_CB *ctx, CMF_QUERY *query);
