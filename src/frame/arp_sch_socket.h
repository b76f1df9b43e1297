#pragma once

#include "frame/types.h"

/// Registers with the platform's socket adapter.
uint32_t ARP_SCH_SOCK_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SCH_SOCK_DeInit(ARP_COMP_CB *ctx);
