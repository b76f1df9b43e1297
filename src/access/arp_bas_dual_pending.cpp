#include "access/arp_bas_dual.h"

uint32_t ARP_DUAL_PKT_Proc(uint32_t, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *) {}

void ARP_DUAL_BeginSecond(ARP_COMP_CB *) {}
