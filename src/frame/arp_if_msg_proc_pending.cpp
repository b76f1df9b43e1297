#include "frame/arp_if_msg_proc.h"

ARP_IFM_ATTR_PROC ARP_MSG_PRI_GetIfmSubsInfoFunc(uint16_t)
{
    return nullptr;
}

void ARP_TABLE_ChgArpTblToProbeDfChg(ARP_COMP_CB *) {}

void ARP_IFNET_ProcSpreadJob(uintptr_t, ARP_COMP_CB *) {}

uint32_t ARP_MSG_PRI_GetIpSet(const ARP_IP_SET *, const ARP_IP_SET *, ARP_IP_SET *, ARP_IP_SET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PRI_GetVrrpIpAddSet(const ARP_IF_IPADDR *, uint32_t, const ARP_IF_IPADDR *, uint32_t, ARP_IF_IPADDR *,
                                     uint32_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PRI_GetVrrpIpDelSet(const ARP_IF_IPADDR *, uint32_t, const ARP_IF_IPADDR *, uint32_t, ARP_IF_IPADDR *,
                                     uint32_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ProcIp(ARP_IFM_UPDATE_ITEM *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ProcVrrpIp(ARP_IFM_UPDATE_ITEM *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ProcVrrpIpMask(ARP_IFM_UPDATE_ITEM *, ARP_COMP_CB *)
{
    return 0;
}
