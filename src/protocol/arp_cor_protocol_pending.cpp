#include "protocol/arp_cor_protocol.h"

uint32_t ARP_PROTOCOL_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_ProcArpPkt(const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PROTOCOL_PKT_SRV_ProcArpPkt(uint32_t, uint32_t, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_CanProcByPeerProxy(ARP_IFNET *, const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_UpdateShortStaticArp(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_TBL_DATA *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

