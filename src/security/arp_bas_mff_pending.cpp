#include "security/arp_bas_mff.h"

uint32_t ARP_MFF_ReceiveArpPkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MFF_Disable(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MFF_ProcPVAdd(uint32_t, uint16_t, ARP_COMP_CB *) {}

void ARP_MFF_ProcPipeOpen(ARP_COMP_CB *) {}

uint32_t ARP_MFF_LoadStaticUser(ARP_USER_DYN_L2_USR *, ARP_VLAN_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MFF_UnLoadStaticUser(ARP_USER_DYN_L2_USR *, ARP_VLAN_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MFF_CanAddSnpUser(const ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MFF_ProcAddSnpUser(ARP_VLAN_NODE *, const ARP_SNP_HOST *, ARP_COMP_CB *) {}

void ARP_MFF_ProcDelSnpUser(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_MFF_ProcUserRenew(ARP_VLAN_NODE *, const ARP_SNP_HOST *, ARP_COMP_CB *) {}
