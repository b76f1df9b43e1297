/*
 * Gives the tunnel functions bodies that do nothing: the checks answer 0, which reads as no, the
 * adding functions return 0 or null, and the rest leave entry and data untouched. Through these
 * bodies no host gets a control or redirect entry.
 */
#include "table/arp_bas_table_tunnel.h"

uint32_t ARP_TABLE_CanChangeToFlowTable(uint32_t, ARP_IFNET *, const ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsBuildCtrlTable(const ARP_BD_NODE *, const ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsBuildRdTable(const ARP_BD_NODE *, const ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsExistVtepSrc(const ARP_BD_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_CheckAndAddCtlTable(ARP_BD_NODE *, ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_ENTRY *ARP_TABLE_CheckAndAddRdTable(ARP_BD_NODE *, ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_TABLE_ReserveCurrentTnlID(const ARP_TBL_ENTRY *, ARP_TBL_DATA *) {}

void ARP_TABLE_CheckClearComplexType(ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *) {}

void ARP_TABLE_RecoverTbl(ARP_IFNET *, uint32_t, uint32_t, ARP_COMP_CB *) {}
