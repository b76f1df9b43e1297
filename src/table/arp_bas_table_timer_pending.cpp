/*
 * Gives the timer functions bodies that touch no entry and neither start nor stop a timer. Their
 * results are constants: 0 where there is one, except that ARP_TABLE_IS_ExpireTable answers 1 for
 * whatever entry it is given.
 */
#include "table/arp_bas_table_timer.h"

uint32_t ARP_TABLE_UpdateTableTimer(ARP_TBL_ENTRY *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_RemoveTableTimer(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_ResetTimerHandle(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_SwitchTableTimer(ARP_TBL_ENTRY *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_TimeoutDynArpTable(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_TimeoutDynArpByL3IfFlush(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_TimeoutDynArpTableForL2TopoDetect(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ExpireTable(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IS_ExpireTable(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 1;
}
