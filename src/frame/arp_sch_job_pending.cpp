#include "frame/arp_sch_job.h"

uint32_t ARP_SCH_JOB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SCH_JOB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_JOB_Create(uint32_t, uintptr_t, ARP_COMP_CB *)
{
    return 0;
}
