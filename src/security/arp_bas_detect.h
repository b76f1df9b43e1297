#pragma once

#include "cmf.h"
#include "frame/types.h"

struct ARP_TBL_ENTRY;
uint32_t ARP_Detect_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Detect_DeInit(ARP_COMP_CB *ctx);

/// A monitored next hop lost (1) or regained (0) its entry.
void ARP_DETECT_SetDetectFlag(ARP_TBL_ENTRY *entry, uint32_t flag, ARP_COMP_CB *ctx);

/// Configuration of the next hops that are kept resolved.
uint32_t ARP_SH_CFG_Create_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
