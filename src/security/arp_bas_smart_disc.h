#pragma once

#include "cmf.h"
#include "frame/types.h"
uint32_t ARP_BAS_SMARTDISC_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BAS_SMARTDISC_DeInit(ARP_COMP_CB *ctx);

/// Puts an interface under smart discovery (1) or takes it off.
uint32_t ARP_COR_SMARTDISC_SetIntf(uint32_t vsId, uint32_t ifIndex, uint32_t enable, ARP_COMP_CB *ctx);

/// The configuration of a VR, or of an interface, went: so does its smart discovery.
uint32_t ARP_COR_SMARTDISC_DeleteGlobal(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_COR_SMARTDISC_DeleteIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// How often a VR looks for hosts, and how many it asks at a time.
uint32_t ARP_COR_SMARTDISC_SetPara(uint32_t vsId, uint32_t interval, uint32_t count, ARP_COMP_CB *ctx);
