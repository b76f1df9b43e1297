#pragma once

// Performance metrics as the metric library collects them. They are counted in arp_bas_kpi.

#include "context.h"

/// The metric classes: running totals of the component, and what the board and its interfaces counted since the last
/// collection.
constexpr uint32_t ARP_PM_CLASS_TOTALS = 6900, ARP_PM_CLASS_DYNAMIC = 551;

struct ARP_PM_BLOCK {
    uintptr_t library;  // the metric library's instance; 0: none
};

uint32_t ARP_COR_PM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_COR_PM_DeInit(ARP_COMP_CB *ctx);

/// Hands the records of a timer message that are the metric library's to it.
void ARP_COR_PM_TimeOut(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// 1 while the metric library is there and takes metrics.
uint32_t ARP_COR_PM_IsSupported(const ARP_COMP_CB *ctx);
