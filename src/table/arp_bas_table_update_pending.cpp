#include "table/arp_bas_table_update.h"

uint32_t ARP_TABLE_UpdateBDArp(ARP_TBL_ENTRY *, ARP_IFNET *, const ARP_TBL_DATA *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_UpdateBDArpEx(ARP_TBL_ENTRY *, ARP_IFNET *, const ARP_TBL_DATA *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsNeedUpdate(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsNeedUpdateWithoutSupp(const ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_SetTableEthInfo(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

void ARP_TABLE_SetTempDataInfo(const ARP_TBL_ENTRY *, ARP_TBL_DATA *) {}

void ARP_TABLE_UpdateTableTunnelInfo(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_UpdateBDTableType(ARP_TBL_ENTRY *, uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_UpdateTableWithIf(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_UpdateTableWithPVKey(ARP_TBL_ENTRY *, const ARP_PV_KEY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_UpdateShortStaticTblWithIf(ARP_TBL_ENTRY *, ARP_IFNET *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_CanMacUpdateArp(const ARP_MAC_UPD_INFO *, ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_AddOrUpdateBackupTbl(const ARP_TBL_KEY *, ARP_IFNET *, ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_UpdateBySecPktWhenTimeout(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_TABLE_UpdateBySecPktWhenCfgDisable(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_SetStaticByDyn(ARP_TBL_ENTRY *, const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_SendToEum(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_TABLE_FlushToEumForMacChange(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_SetTblByVrrpInfo(ARP_TBL_ENTRY *, const ARP_IFNET *, uint32_t, const ARP_MAC &) {}

uint32_t ARP_TABLE_AddNodeByType(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_TABLE_GetEncapType(uint8_t)
{
    return 0;
}

uint32_t ARP_TABLE_IsTnlChange(const ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_IsTnlInfoSame(const ARP_TBL_ENTRY *, const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_TABLE_IsTnlInfoSameInTemp(const ARP_TBL_ENTRY *, const ARP_TBL_DATA *)
{
    return 1;
}

uint8_t ARP_TABLE_GET_TNLType(const ARP_TBL_ENTRY *)
{
    return 0;
}

void ARP_TABLE_RemoveTbl2TnlSrvList(ARP_TBL_ENTRY *) {}
