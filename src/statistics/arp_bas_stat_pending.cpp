#include "statistics/arp_bas_stat.h"

ARP_PKT_STAT *ARP_STAT_Pkt_Stat(ARP_PKT_STAT *set, uint32_t, ARP_COMP_CB *)
{
    return set;
}
