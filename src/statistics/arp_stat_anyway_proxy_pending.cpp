#include "statistics/arp_stat_anyway_proxy.h"

void ARP_STAT_AnywayProxy_Stat(const ARP_ANYWAY_PROXY_KEY *, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_AnywayProxyStatFreeByIfIndex(uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_AnywayProxyStat_DeInit(ARP_COMP_CB *) {}
