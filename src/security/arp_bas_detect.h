#pragma once

#include "frame/types.h"

struct ARP_TBL_ENTRY;
uint32_t ARP_Detect_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Detect_DeInit(ARP_COMP_CB *ctx);

/// A monitored next hop lost (1) or regained (0) its entry.
void ARP_DETECT_SetDetectFlag(ARP_TBL_ENTRY *entry, uint32_t flag, ARP_COMP_CB *ctx);
