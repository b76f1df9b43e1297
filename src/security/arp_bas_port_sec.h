#pragma once

#include "frame/types.h"
uint32_t ARP_Port_Sec_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Port_Sec_DeInit(ARP_COMP_CB *ctx);
