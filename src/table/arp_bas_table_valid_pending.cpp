#include "table/arp_bas_table_valid.h"

uint32_t ARP_TABLE_IsFlushToEum(const ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_InvalidTbl(ARP_IFNET *, ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_ValidTbl(ARP_IFNET *, ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_Static_ValidTbl(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_DownLoadArpTable(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_ReSyncIfTblByIfStatus(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_ProcByEthTagChg(ARP_IFNET *, uint16_t, ARP_COMP_CB *) {}

void ARP_TABLE_ReAuthArpTableByVCUP(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_ReAuthIfTblByEnDistribut(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_DealIfTblByVrrpIpAdd(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_IsMultiPTbl(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_UpdateTableAndFlag(ARP_TBL_ENTRY *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_TABLE_SetTblDataByOldTbl(ARP_TBL_DATA *, const ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_NotifyVstmHostNoChange(const ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
