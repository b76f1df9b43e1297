#include "interface/arp_bas_ifm.h"

uint32_t ARP_IFM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubCondOK(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsIf(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsPort(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsIfName(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsAdminIf(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsVrrpState(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubsVlan(uint32_t, const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_BatchSubscribeByVlan(uint32_t, uint32_t, const uint16_t *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFM_SubscribeVlanByVr(ARP_VR_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFM_SubscribeByAllVlan(ARP_COMP_CB *) {}

void ARP_IFM_SubscribeByAllIf(ARP_COMP_CB *) {}

void ARP_IFM_SubscribeMainSubSpread(ARP_COMP_CB *) {}

void ARP_IFM_SubscribeAllNodes(ARP_COMP_CB *) {}

void ARP_IFM_DelAllNode(ARP_COMP_CB *) {}

void ARP_IFM_InitSubSndFlag(ARP_COMP_CB *) {}

void ARP_IFM_AddSndNode(uint32_t, const ARP_IFM_KEY *, ARP_COMP_CB *) {}

void ARP_IFM_SetSubSndFlag(const ARP_IFM_KEY *, uint8_t, ARP_COMP_CB *) {}

void ARP_IFNET_SaveBdMemIfIndex(ARP_IFM_BD_CHANGES *, uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_ReleaseBdMemIfIndex(ARP_COMP_CB *) {}

void ARP_SET_VLAN_BIT_MAP_INFO(const ARP_IFM_KEY *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_IFM_GetTimeoutValue(uint32_t, ARP_COMP_CB *)
{
    return 5;
}

uint32_t ARP_PUB_GetCurrTimeoutValue(uint32_t, ARP_COMP_CB *)
{
    return 5;
}
