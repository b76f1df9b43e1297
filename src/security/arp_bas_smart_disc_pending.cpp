#include "security/arp_bas_smart_disc.h"

uint32_t ARP_BAS_SMARTDISC_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAS_SMARTDISC_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_SMARTDISC_SetIntf(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_SMARTDISC_DeleteGlobal(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_COR_SMARTDISC_DeleteIntf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_COR_SMARTDISC_SetPara(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
