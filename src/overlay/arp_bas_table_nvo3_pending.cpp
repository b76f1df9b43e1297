#include "overlay/arp_bas_table_nvo3.h"

void ARP_TABLE_AddCtlTblByIfNet(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_AddRdTblByIfNet(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_DelRdTblByIfNet(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_BuildBSuppByTbl(const ARP_TBL_ENTRY *, ARP_BSUPP_NODE *, uint32_t *, ARP_COMP_CB *) {}

void ARP_TABLE_DelBdSuppByTbl(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_LinkSuppTbl2WaitList(ARP_BSUPP_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_RemoveSupp2WaitList(ARP_BSUPP_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_ProcSuppTbl(uintptr_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_ProcHostConflictByUpd(const ARP_TBL_ENTRY *, const ARP_BSUPP_NODE *, ARP_COMP_CB *) {}

void ARP_TABLE_ProcLocBSuppByAdd(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_ProcLocBSuppByUpd(ARP_TBL_ENTRY *, uint32_t, uint32_t, const ARP_BSUPP_NODE *, uint32_t, ARP_COMP_CB *)
{
}

uint32_t ARP_TABLE_RefreshFlowTblByIp(uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_RefreshRdTblByIp(uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_RefreshRdTblNoIf(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_TABLE_RefreshRdAndFlowTbl(uint32_t, uint32_t, ARP_IFNET *, uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_SaveFlowInfo(const ARP_BD_NODE *, const ARP_BSUPP_NODE *, ARP_FLOW_DATA *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_SetTblDataByFlowData(const ARP_FLOW_DATA *, ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}
