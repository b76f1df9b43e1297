#pragma once

#include "frame/wire.h"

/// Sets up the empty list of drop statistics by VR.
uint32_t ARP_BAS_FEI_Init(ARP_COMP_CB *ctx);

/// Frees every drop statistic.
uint32_t ARP_BAS_FEI_DeInit(ARP_COMP_CB *ctx);

/// The forwarding engines report dropped packets of snooped ports; fails when an item runs past the message.
uint32_t ARP_BAS_FEI_ProcNotifyEventMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
