#include "protocol/arp_bas_mbuf.h"

MBUF *ARP_MBUF_CreateMbuf(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_MBUF_DestoryMbuf(MBUF *) {}

uint32_t ARP_MBUF_CopyArpPkt(uint32_t, MBUF *, const ARP_PKT_HDR *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MBUF_SetProtoType(MBUF *) {}

void ARP_MBUF_SetDirectionType(MBUF *) {}

void ARP_MBUF_SetPktPriority(MBUF *) {}

void ARP_MBUF_SetSendIf(MBUF *, uint32_t) {}

void ARP_MBUF_SetVrId(MBUF *, uint32_t) {}

uint32_t ARP_MBUF_SetCommonInfo(MBUF *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MBUF_SendPkt(MBUF *, uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_MBUF_CreateLinkInfo(MBUF *, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_MBUF_BuildLinkInfo(const ARP_PKT_HDR *, ARP_LINK_INFO *, MBUF *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MBUF_BuildFwdLinkInfo(MBUF *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildSNPTag2LinkInfo(MBUF *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildBrasLinkInfo(const ARP_LINK_INFO *, MBUF *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildFwdOE(const ARP_LINK_INFO *, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildOQLinkInfo(const ARP_LINK_INFO *, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildODLinkInfo(const ARP_LINK_INFO *, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

MBUF *ARP_MBUF_CreateCombinedPktMbuf(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_MBUF_BuildCombinePktCopyList(uint32_t, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_MBUF_BuildCombinePktCopyArp(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_MBUF_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_MBUF_BuildPktSndInfo(MBUF *, uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
