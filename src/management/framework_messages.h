#pragma once

// Messages of the configuration framework that the middleware doesn't handle: telemetry, and performance metrics, whose
// configuration, commands and queries go to their library.

#include "frame/types.h"
#include "zel.h"

/// Looks at a message of the configuration framework before the middleware does; sets `handled` for those it consumes.
uint32_t ARP_SH_CFG_ProcCfgMsg(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx);
