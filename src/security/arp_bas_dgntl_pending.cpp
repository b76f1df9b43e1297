#include "security/arp_bas_dgntl.h"

uint32_t ARP_DGNTL_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DGNTL_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DGNTL_ProcArpReplyPktForSla(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DGNTL_ProcSendPacket(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}
