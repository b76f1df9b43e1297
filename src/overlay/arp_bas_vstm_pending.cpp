#include "overlay/arp_bas_vstm.h"

#include "frame/arp_bas_partner.h"
#include "haf.h"

uint32_t ARP_VSTM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *)
{
    partner->CompStatus = notice->status;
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

void ARP_VSTM_SetEnableConfigCreateBD(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_VSTM_DelSubNode(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_VSTM_UPDATE_VNIUSRSTATISTIC(uint32_t, ARP_BD_NODE *) {}

void ARP_VSTM_ConsumerVerifyStat(ARP_EVPN_VR *, uint32_t) {}
