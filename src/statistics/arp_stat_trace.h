#pragma once

#include "context.h"

struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// Records where an entry moved to, or that it ended (without data), when it is worth a trace.
void ARP_STAT_Trace_ArpTable(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Releases all traces.
void ARP_STAT_Trace_DeInit(ARP_COMP_CB *ctx);
