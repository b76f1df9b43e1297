#include "protocol/arp_cor_constant_send.h"

void ARP_ConstantSend_SetEnable(ARP_VR_NODE *, uint8_t, ARP_COMP_CB *) {}

uint8_t ARP_ConstantSend_IsEnable(const ARP_VR_NODE *)
{
    return 0;
}

void ARP_ConstantSend_Disable(ARP_VR_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_ConstantSend_AddMsgIntoList(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_VR_NODE *)
{
    return ARP_RESULT_FAIL;
}

void ARP_ConstantSend_TimeoutProc(ARP_VR_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_MNT_GetConSendInfo(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_ConstantSend_NextSecond(ARP_VR_NODE *) {}
