/*
 * Answers the overlay calls without keeping any tunnel: lookups give null, checks and setup give
 * 0, and the rest does nothing.
 */
#include "overlay/arp_bas_vxlan.h"

uint32_t ARP_TNL_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TNL_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_TNL_ClearCacheTree(DUX_RBT_TREE *) {}

uint32_t ARP_VXLAN_CheckVxlanVniForPkt(const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_FindVxlanTnl(const ARP_VXLAN_BASE_INFO *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_VXLAN_SpecifyAllocOneResId(uint32_t, ARP_COMP_CB *) {}
