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

uint32_t ARP_SH_CFG_Create_StaticArp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_StaticArp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_BatchSet_StaticArp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_StaticArpEx(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_StaticArpEx(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArpEx(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_StaticArpV6(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_StaticArpV6(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArpV6(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
