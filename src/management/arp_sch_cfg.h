#pragma once

#include "frame/wire.h"

/// Registers the handlers of every configuration, query and action class.
uint32_t ARP_SH_CFG_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SH_CFG_DeInit(ARP_COMP_CB *ctx);

/// Looks at a message of the configuration framework before the middleware does; sets `handled` for those it consumes.
uint32_t ARP_SH_CFG_ProcCfgMsg(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx);

/// Hands a stored record to the create handler of its class.
void ARP_SH_CFG_RestoreRec(uint32_t classId, const uint8_t *record, ARP_COMP_CB *ctx);
