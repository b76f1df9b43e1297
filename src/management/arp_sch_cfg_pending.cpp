#include "management/arp_sch_cfg.h"

uint32_t ARP_SH_CFG_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_CFG_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_CFG_ProcCfgMsg(const ZEL_MSG *, uint8_t *, ARP_COMP_CB *)
{
    return 0;
}
