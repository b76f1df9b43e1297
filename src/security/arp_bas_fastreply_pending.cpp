#include "security/arp_bas_fastreply.h"

uint32_t ARP_FRPLY_ReceiveArpPkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FRPLY_Disable(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FRPLY_RcvArpPkt_WithRole(ARP_VLAN_NODE *, const ARP_PKT_HDR *, ARP_IFNET *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FRPLY_LoadStaticUser(ARP_USER_DYN_L2_USR *, ARP_VLAN_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FRPLY_UnLoadStaticUser(ARP_USER_DYN_L2_USR *, ARP_VLAN_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FRPLY_CanAddSnpUser(const ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_FRPLY_ProcAddSnpUser(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_FRPLY_ProcDelSnpUser(ARP_VLAN_NODE *, ARP_COMP_CB *) {}
