#include "security/arp_bas_inspect.h"

uint32_t ARP_DAI_CheckArpPkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DAI_BD_CheckArpPkt(ARP_BD_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_DAI_BD_SendArpPkt(ARP_BD_NODE *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_EAI_CheckSndPktFromVlanif(ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EAI_ReceiveArpPkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_INSPECT_ForwardPkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_INSPECT_Disable(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}
