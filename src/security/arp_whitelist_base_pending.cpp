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
