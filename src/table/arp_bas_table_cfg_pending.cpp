#include "table/arp_bas_table_cfg.h"

uint32_t ARP_TABLE_AddInvalidToValidStaticTable(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_AddInvalidStaticTable(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_AddStaticTable(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DeleteAllInValidStaticTable(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupInvalidStaticTable(const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_SH_CFG_DelAndCacheTbl(ARP_IFNET *, ARP_LIST *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_SetStaticTableFlag(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_SetEthTagForStaticArp(const ARP_IFNET *, ARP_TBL_ENTRY *) {}

uint32_t ARP_TABLE_CreatVlanPortAndPV(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_DelBdSuppNode(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *) {}
