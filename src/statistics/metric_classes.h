#pragma once

// The classes of performance metrics, and which interfaces are measured.

#include "frame/types.h"

/// Registers the metric classes; on every start of work.
void ARP_COR_PM_KPI_init(ARP_COMP_CB *ctx);

/// Lets an interface report metrics under its name, and ends it; 0xFFFFFFFF when refused, or for an empty name.
uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_Register(const char *name, ARP_COMP_CB *ctx);
void ARP_COR_PM_KPI_DYN_INTERFACE_UnRegister(const char *name, ARP_COMP_CB *ctx);
