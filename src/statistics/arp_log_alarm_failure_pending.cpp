#include "statistics/arp_log_alarm_failure.h"

void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *, ARP_COMP_CB *) {}

void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *, uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *) {}
