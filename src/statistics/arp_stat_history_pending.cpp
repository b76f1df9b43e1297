#include "statistics/arp_stat_history.h"

void ARP_STAT_CreateTblHistory(const ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_DelHistory(uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_HistoryListFree(ARP_COMP_CB *) {}

uint32_t ARP_STAT_GetHistoryInfo(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

void ARP_STAT_DelTbl_Reset(ARP_COMP_CB *) {}

void ARP_STAT_DelTbl_IncStat(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}
