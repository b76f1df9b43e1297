#include "access/arp_bras_user.h"

uint32_t ARP_BRAS_ProcArpPkt(const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
