#pragma once

#include "cmf.h"
#include "frame/types.h"
uint32_t ARP_Port_Sec_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Port_Sec_DeInit(ARP_COMP_CB *ctx);

/// Configuration of how many users a port may have.
uint32_t ARP_Port_Sec_Cfg_Create(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_Port_Sec_Cfg_Delete(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
