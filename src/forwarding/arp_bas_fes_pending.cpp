#include "forwarding/arp_bas_fes.h"

uint32_t ARP_FES_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFESStatusChange(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesSubMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesUnsubMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesSmoothReqMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesSmoothStartAckMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesSmoothEndAckMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcFesSeqErrMsg(HostReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcServiceNotifyMsg(const ZEL_MSG *, ARP_PARTNER_ITEM *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_FES_SaveMsgTransNo(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_FES_IsSmoothing(uint32_t, ARP_COMP_CB *)
{
    return 0;
}
