#include "protocol/arp_cor_pkt_send.h"

uint32_t ARP_PKT_SND_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SND_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_PKT_SND_SetAddToQueueFlag(uint8_t, uint32_t, ARP_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_PKT_SND_AddPkt(uint32_t, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SND_TimeOut(ARP_COMP_CB *)
{
    return 0;
}

void ARP_PKT_SND_DelIfFromSndQueue(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_CheckIfHWMCEnableFlag(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_HWMCEnable(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_HWMCEnable(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MNT_SendQueueInfo(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}
