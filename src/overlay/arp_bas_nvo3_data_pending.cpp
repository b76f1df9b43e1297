#include "overlay/arp_bas_nvo3_data.h"

uint32_t ARP_BD_SUPP_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BD_SUPP_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_BSUPP_NODE *ARP_NVO3_BSUPP_GetNode(const ARP_BD_NODE *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_NVO3_BSUPP_DelNode(ARP_BD_NODE *, ARP_BSUPP_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_NVO3_BSUPP_IsValidNexthopVtep(const ARP_VR_NODE *, const ARP_BD_NODE *, const ARP_BSUPP_NODE *,
                                           ARP_COMP_CB *)
{
    return 0;
}

ARP_BSUPP_MAC_NODE *ARP_NVO3_RARP_FindHostNode(const ARP_BD_NODE *, const ARP_MAC &)
{
    return nullptr;
}

uint32_t ARP_NVO3_RD_UNTBL_AddNode(ARP_BD_NODE *, const ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_NVO3_VNI_IsExistVtepSrc(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
