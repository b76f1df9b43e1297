/*
 * Entry points that leave their arguments alone and return 0.
 */
#include "diagnostics/arp_bas_innerdata.h"

uint32_t ARP_MNT_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_GetInnerData(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
