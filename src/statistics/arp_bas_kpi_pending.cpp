/*
 * Do-nothing bodies for the interface metrics: no record is made, nothing is counted, and the
 * context is never touched. Lookups give null and the other calls with a result give 0.
 */
#include "statistics/arp_bas_kpi.h"

uint32_t ARP_KPI_IFNET_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_KPI_IFNET_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_KPI_IFNET *ARP_KPI_IFNET_AddNode(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_KPI_IFNET_DelNode(uint32_t, uint32_t, ARP_COMP_CB *) {}

ARP_KPI_IFNET *ARP_KPI_IFNET_GetIfnetByIfKey(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

// Null tells the caller that there are no deletion counters to write to.
uint32_t *ARP_KPI_IFNET_GetTblDelStat(ARP_KPI_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_KPI_TABLE_IncArpEntryCnt(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_KPI_TABLE_CalIfArpTblNum(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_STAT_ReqPkt_DropStat(uint32_t, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}
