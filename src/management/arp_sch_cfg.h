#pragma once

// Which configuration, query and action class of management goes to which handler.

#include "frame/wire.h"

/// What a part of a configuration message wants to happen.
enum ARP_CFG_OPERATION : uint16_t {
    ARP_CFG_CREATE = 0,
    ARP_CFG_SET = 1,
    ARP_CFG_DELETE = 2,
    ARP_CFG_INFO = 5,
    ARP_CFG_BATCH_DELETE = 6,
    ARP_CFG_BATCH_SET = 7,
    ARP_CFG_GET = 8,
    ARP_CFG_GET_NEXT = 10,
    ARP_CFG_ACTION = 11,
};

/// Registers the handlers of every configuration, query and action class.
uint32_t ARP_SH_CFG_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SH_CFG_DeInit(ARP_COMP_CB *ctx);

/// Hands a stored record to the create handler of its class.
void ARP_SH_CFG_RestoreRec(uint32_t classId, const uint8_t *record, ARP_COMP_CB *ctx);
