#include "security/arp_bas_evncfg.h"

uint32_t ARP_EVN_CFG_Create_VlanList(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_EVN_CFG_Delete_VlanList(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_EVN_CFG_Create_CacheInfo(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_EVN_CFG_Delete_CacheInfo(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_EVN_CFG_ProcGetCacheInfo(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

uint32_t ARP_EVN_CFG_ResetEvnUser(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
