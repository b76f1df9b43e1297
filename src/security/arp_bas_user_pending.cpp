#include "security/arp_bas_user.h"

uint32_t ARP_USER_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_USER_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2Usr(uint32_t, uint16_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2UsrByIp(const ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_USER_RELAY_USR *ARP_USER_FindRelayUsr(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_USER_DelRelayUsrByKey(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_USER_RelaySendPktTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

ARP_USER_VLAN_NODE *ARP_USER_FindVlan(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}
