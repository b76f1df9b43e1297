#include "statistics/arp_bas_usertrace.h"

uint32_t ARP_USER_TRACE_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_USER_TRACE_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_USER_TRACE_GetUsrTraceNum(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_USER_TRACE_AddUsrTrace(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_USER_TRACE_SetLinkInfoByUsrTrace(uint32_t, uint32_t, ARP_LINK_INFO *, const ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_USER_TRACE_DeleteUserTraceByKey(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_USER_TRACE_DelUsrTraceByIf(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_USER_TRACE_DelRandUserTrace(ARP_COMP_CB *)
{
    return 0;
}

void ARP_USER_TRACE_DelAllUserTrace(ARP_COMP_CB *) {}
