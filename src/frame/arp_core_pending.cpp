#include "frame/arp_core.h"

uint32_t ARP_CORE_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PAT_WillBePatchedFuncWhenPatchActive(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ARP_COMP_CB *)
{
    return 0;
}
