#include "forwarding/arp_bas_fei.h"

uint32_t ARP_BAS_FEI_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAS_FEI_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAS_FEI_ProcNotifyEventMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}
