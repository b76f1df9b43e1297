#include "protocol/arp_bas_msg_snd.h"

uint32_t ARP_SH_TRANS_PUB_SendArpPacket(const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_SH_TRANS_PUB_SendBrasArpPacket(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_SH_TRANS_PUB_CheckPktSendFail(ARP_COMP_CB *)
{
    return 0;
}

void ARP_PACKET_Build(ARP_PKT_HDR *, uint16_t, uint32_t, uint32_t, const ARP_MAC &, const ARP_MAC &) {}

void ARP_SH_TRANS_PUB_DebugPipeInfo(const ARP_LINK_INFO *, const ARP_PKT_HDR *, ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_SH_TRANS_PUB_DebugMbufInfo(const ARP_LINK_INFO *, const ARP_PKT_HDR *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_SH_TRANS_PUB_ReplyAckMsg(const ZEL_MSG *, const uint8_t *, ARP_COMP_CB *)
{
    return ARP_ACK_NO_MESSAGE;
}

uint32_t ARP_SH_TRANS_PUB_ReplyAckMsg_n(const ARP_ACK_DEST *, ARP_COMP_CB *)
{
    return ARP_ACK_NO_MESSAGE;
}
