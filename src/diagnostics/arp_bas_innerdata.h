#pragma once

#include "cmf.h"
#include "context.h"

/// The display commands for the component's inner data.
uint32_t ARP_MNT_Init(ARP_COMP_CB *ctx);
uint32_t ARP_MNT_DeInit(ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetInnerData(ARP_COMP_CB *ctx, CMF_QUERY *query);
