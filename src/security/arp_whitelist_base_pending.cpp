#include "security/arp_whitelist_base.h"

uint32_t ARP_Whitelist_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Whitelist_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Whitelist_Tbl_DynNotExpire(ARP_TBL_ENTRY *, const ARP_IF_DETECT_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_Whitelist_CMF_Set(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_Whitelist_CMF_Del(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_WhiteList_CanAdd(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
