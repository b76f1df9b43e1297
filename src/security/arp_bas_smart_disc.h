#pragma once

#include "frame/types.h"
uint32_t ARP_BAS_SMARTDISC_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BAS_SMARTDISC_DeInit(ARP_COMP_CB *ctx);

/// Puts an interface under smart discovery (1) or takes it off.
uint32_t ARP_COR_SMARTDISC_SetIntf(uint32_t vsId, uint32_t ifIndex, uint32_t enable, ARP_COMP_CB *ctx);
