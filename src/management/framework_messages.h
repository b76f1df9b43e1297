#pragma once

// Telemetry and performance metrics, as the configuration framework tells of them. The middleware handles all its other
// messages; the configuration, commands and queries of metrics go to their library.

#include "frame/types.h"
#include "zel.h"

/// Looks at a message of the configuration framework before the middleware does; sets `handled` for those it consumes.
void ARP_SH_CFG_ProcCfgMsg(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx);
