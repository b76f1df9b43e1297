#include "access/arp_bas_pkt_srv.h"

uint32_t ARP_PKT_SRV_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SRV_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SRV_ProcMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SRV_ProcArpPkt(uint32_t, uint32_t, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PKT_SRV_NotifyIpConflict(uint32_t, ARP_COMP_CB *) {}
