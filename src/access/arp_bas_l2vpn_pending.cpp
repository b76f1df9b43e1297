#include "access/arp_bas_l2vpn.h"

void ARP_L2VPN_RcvGratisPkt(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_L2VPN_DelByPid(uint32_t, ARP_COMP_CB *)
{
    return 0;
}
