#include "protocol/arp_cor_protocol_miss.h"

uint32_t ARP_PROTOCOL_PUB_ProcArpMiss(const ARP_MISS_MSG_INFO *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_PROTOCOL_PRI_SetLinkInfoForArpMiss(uint32_t, uint32_t, ARP_LINK_INFO *, ARP_IFNET *, ARP_COMP_CB *) {}
