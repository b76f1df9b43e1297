#include "overlay/arp_bas_vstm.h"

uint32_t ARP_VSTM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_ProcApplyServiceAckMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_ProcSubVniAckMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_ProcHostNoChangeAck(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_ProcVerifyRequestAckMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_VSTM_SetEnableConfigDelete(uint32_t, ARP_COMP_CB *) {}

void ARP_VSTM_StartArpConsumerVerify(ARP_COMP_CB *) {}

void ARP_VSTM_StopArpConsumerVerify(ARP_COMP_CB *) {}
