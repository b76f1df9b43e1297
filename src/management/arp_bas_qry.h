#pragma once

#include "cmf.h"
#include "frame/types.h"

/// Where the value of one condition of a query goes.
struct ARP_QRY_CONDITION {
    uint8_t field;
    void *value;
    uint32_t width;
};

/// Copies the values of a query's conditions to where the list wants them; other conditions are passed over.
uint32_t ARP_SH_QRY_DecodeCondition(const CMF_ATOM *condition, uint32_t count, const ARP_QRY_CONDITION *list);
