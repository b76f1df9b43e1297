#include "table/arp_bas_table_cyclecheck.h"

uint32_t ARP_TABLE_ProcCycleChkTimeout(ARP_COMP_CB *, uintptr_t)
{
    return 0;
}
