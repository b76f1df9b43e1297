#include "statistics/arp_cor_pm.h"

uint32_t ARP_COR_PM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_COR_PM_TimeOut(const ZEL_MSG *, ARP_COMP_CB *) {}

uint32_t ARP_COR_PM_KPI_init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_Register(const char *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_UnRegister(const char *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_IsSupported(const ARP_COMP_CB *)
{
    return 0;
}
