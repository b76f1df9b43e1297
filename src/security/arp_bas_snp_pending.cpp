#include "security/arp_bas_snp.h"

uint32_t ARP_SNP_BCastTag2Pkt(ARP_VLAN_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SNP_BroadCastArpPkt(uint32_t, ARP_VLAN_NODE *, const ARP_PKT_HDR *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SNP_DeleteHost(ARP_SNP_HOST *, ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SNP_Disable(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

ARP_SNP_MAC_NODE *ARP_SNP_MAC_FindHost(const ARP_SNP_VLAN_DATA *, const ARP_MAC &)
{
    return nullptr;
}

uint32_t ARP_SNP_ProcPVDelete(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}
