#include "statistics/arp_stat_trace.h"

void ARP_STAT_Trace_ArpTable(const ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

void ARP_STAT_Trace_DeInit(ARP_COMP_CB *) {}
