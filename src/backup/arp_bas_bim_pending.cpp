#include "backup/arp_bas_bim.h"

uint32_t ARP_BIM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BIM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BIM_UpdataData(const char *, const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_BIM_DelTable(const ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_BIM_ProcStartWork(ARP_COMP_CB *) {}

void ARP_BIM_ResetSupportFlag(ARP_COMP_CB *) {}

uint32_t ARP_BIM_IsBlackHole(const ARP_COMP_CB *)
{
    return 0;
}
