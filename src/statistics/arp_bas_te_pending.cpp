#include "statistics/arp_bas_te.h"

uint32_t ARP_COR_TE_ProcMsgAdd(const ARP_TE_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_TE_ProcMsgDel(const ARP_TE_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_TE_DeleteAll(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_COR_TE_Counter(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_BAS_TE_AddTable_ArpFailureCheck(const ARP_BUFF_TBL *, ARP_COMP_CB *) {}

void ARP_BAS_TE_DelTable_ArpFailureCheck(const ARP_BUFF_TBL *, ARP_COMP_CB *) {}
