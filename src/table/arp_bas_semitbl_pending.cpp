#include "table/arp_bas_semitbl.h"

uint32_t ARP_SEMITBL_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEMITBL_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_SEMITBL_NODE *ARP_SEMITBL_Find(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_SEMITBL_NODE *ARP_SEMITBL_Add(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_SEMITBL_Delete(ARP_SEMITBL_NODE *, ARP_COMP_CB *) {}
