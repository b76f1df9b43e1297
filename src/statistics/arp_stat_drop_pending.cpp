#include "statistics/arp_stat_drop.h"

void ARP_STAT_PKT_DROP_Stat(const ARP_PKT_HDR *, const ARP_IFNET *, uint32_t, uint8_t, ARP_COMP_CB *) {}

void ARP_STAT_DestroyDropStatByVr(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_STAT_DROP_Init(ARP_COMP_CB *)
{
    return 0;
}

void ARP_STAT_DROP_DeInit(ARP_COMP_CB *) {}

void ARP_STAT_PKT_DROP_HA_DeCode(WireReader, ARP_STAT_DROP_NODE *) {}
