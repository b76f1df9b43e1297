#include "protocol/arp_bas_packet.h"

uint32_t ARP_PKT_PUB_GetMbufInfo(const MBUF *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_DROP_NO_COMMON_INFO;
}

uint32_t ARP_PKT_PUB_GetLinkInfoFromMBuf(const MBUF *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_GetPktFromMBuf(const MBUF *, ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return ARP_DROP_NO_DATA;
}

uint32_t ARP_PKT_PUB_GetPolicyInfoFromMBuf(const MBUF *, ARP_PKT_POLICY_LIST *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PKT_PUB_GetL2VpnInfoFromMBuf(const MBUF *, ARP_LINK_INFO *, uint32_t *, const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

const uint8_t *ARP_PKT_PUB_GetPktExt(ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_PROTOCOL_PRI_TransPktHTON(uint8_t *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_PRI_TransPktNTOH(uint8_t *)
{
    return 0;
}

void ARP_PKT_PUB_BuildReplyPkt(const ARP_PKT_HDR *, ARP_PKT_HDR *, const ARP_MAC &) {}

void ARP_PKT_PUB_BuildRequstPkt(const ARP_PKT_HDR *, ARP_PKT_HDR *, const ARP_MAC &) {}
