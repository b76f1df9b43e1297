#pragma once

#include "frame/types.h"

/// What the warm-restart store gives back after a restart: whether it can be read, each record, and the end.
void ARP_BIM_IsTableCompatible_Callback(const char *table, uint32_t compatible, ARP_COMP_CB *ctx);
void ARP_BIM_Get_Callback(const uint8_t *record, const char *table, ARP_COMP_CB *ctx);
void ARP_BIM_Resume_Finish(const char *table, ARP_COMP_CB *ctx);
