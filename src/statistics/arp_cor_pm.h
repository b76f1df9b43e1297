#pragma once

#include "context.h"

struct ARP_PM_BLOCK {
    uintptr_t library;  // the metric library's instance; 0: none
};

uint32_t ARP_COR_PM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_COR_PM_DeInit(ARP_COMP_CB *ctx);

/// Hands the records of a timer message that are the metric library's to it.
void ARP_COR_PM_TimeOut(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Registers the metric classes; on every start of work.
uint32_t ARP_COR_PM_KPI_init(ARP_COMP_CB *ctx);

/// Registers an interface under its name; 0xFFFFFFFF for an empty one.
uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_Register(uint32_t vrId, uint32_t classId, const char *name, ARP_COMP_CB *ctx);

/// 1 while the metric library is there and takes metrics.
uint32_t ARP_COR_PM_IsSupported(const ARP_COMP_CB *ctx);
