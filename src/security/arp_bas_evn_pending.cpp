#include "security/arp_bas_evn.h"

uint32_t ARP_EVN_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVN_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVN_Disable(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_BAS_DestroyEvnByVr(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_EVN_ReceiveArpPkt(ARP_VLAN_NODE *, ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVN_CanAddSnpUser(const ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_EVN_ProcAddSnpUser(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_EVN_ProcDelSnpUser(ARP_VLAN_NODE *, ARP_COMP_CB *) {}
