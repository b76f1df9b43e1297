#include "statistics/arp_bas_stat.h"

uint32_t ARP_STAT_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_STAT_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_STAT_Pkt_Reset(ARP_COMP_CB *) {}

void ARP_STAT_Pkt_ResetByIf(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_Pkt_ResetByVlan(uint16_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_STAT_Get_VlanInfo(const ARP_IFNET *, ARP_VLAN_NODE **, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_STAT_AddIfRcvArpPkt(const ARP_PKT_HDR *, ARP_IFNET *, ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_STAT_SUCC_SendPkt(uint32_t, ARP_IFNET *, ARP_VLAN_NODE *, const ARP_PKT_HDR *, ARP_COMP_CB *) {}

void ARP_STAT_ErrPkt_Stat(const ARP_PKT_HDR *, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_PKT_SUPP_Stat(const ARP_PKT_HDR *, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_MISS_SUPP_Stat(const ARP_MISS_MSG_INFO *, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_SUPP_Reset(ARP_LIST *, ARP_COMP_CB *) {}

ARP_STAT_FENODE *ARP_STAT_PUB_SearchOrCreateStatByFenode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_STAT_PUB_DeleteStatByFenode(uint32_t, ARP_COMP_CB *) {}
