#include "protocol/arp_bas_miss.h"

uint32_t ARP_MISS_Amer_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MISS_Amer_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_MISS_AMER_NODE *ARP_MISS_Amer_LookupNode(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_MISS_Amer_GetMissAmerceTime(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 3;
}

uint32_t ARP_MISS_Amer_GetMissAmerceTimeSpec(ARP_IFNET *, uint32_t *, uint32_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MISS_Amer_DelAmerceNode(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MISS_Amer_DelAmerNodeByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_GetMissAmerInfo(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}
