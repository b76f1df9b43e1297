/*
 * Offers the removal calls of the ARP table with bodies that do nothing: no argument is read, no
 * entry is touched and nothing is kept between calls. They therefore need no order among
 * themselves and accept null pointers. What a caller gets is a constant: nothing at all, 0, a null
 * entry, or ARP_RESULT_FAIL where an entry would have to be found or approved first. After a call
 * the table is exactly as before, so a caller must not take a 0 as proof that an entry has gone.
 */
#include "table/arp_bas_table_delete.h"

// The entry is neither unlinked nor released here, so a pointer to it stays as valid as it was
// before the call.
void ARP_TABLE_FreeTable(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_DelArpTable(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

// The purge code returns this result as its own when it makes room, so the value reaches the
// callers of ARP_TABLE_DelFirstFakeArp.
uint32_t ARP_TABLE_DelArpTableNoFresh(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelStaticTable(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_SetSendFlagByIfAndTbl(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

// The wait list isn't looked at and the job isn't started again from here; entries that wait keep
// waiting.
uint32_t ARP_TABLE_ProcJob(uintptr_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByIfnet(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableUnderIfnetSlowly(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByDelIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByVpnChange(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpPolicyTable(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByDelIfIp(ARP_IFNET *, const ARP_IF_IPADDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByIfnetAndType(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTblByEnDistribut(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableUnderPV(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ChooseDelArpTableModeUnderPV(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableUnderPVSlowly(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableUnderPVFast(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

// A caller that tests the answer as a truth value takes its branch for "no", whatever the PV
// holds.
uint32_t ARP_TABLE_IsFastDelUnderPV(const ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

// Null tells a caller that loops until no entry is left to stop before its first round.
ARP_TBL_ENTRY *ARP_TABLE_GetFirstArpTableUnderPV(const ARP_PV *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TABLE_DelTableUnderPort(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableUnderPortSlowly(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelFakeTableByVlan(uint16_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTblBySubVlan(ARP_VLAN_NODE *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByFlush(ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByL3IfFlush(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableProcForFlush(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTblByDot1q(ARP_IFNET *, uint16_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByVCDown(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByVMac(ARP_IFNET *, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByVrrpIp(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelByEumMsg(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableBySpoofing(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByHostIp(ARP_BD_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByHostInfo(ARP_BD_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpTableByHostInfoNew(ARP_BD_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelArpRDTableByHostInfo(ARP_BD_NODE *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_DelTableBDMemDown(ARP_COMP_CB *) {}

void ARP_TABLE_FlushTableBDMemUp(ARP_COMP_CB *) {}

void ARP_TABLE_DelTableBDMemFlush(ARP_COMP_CB *) {}

uint32_t ARP_TABLE_DelTableBDMemFlushByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelTableByBdBindVlan(ARP_BD_NODE *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_SetDelFlagByType(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_DelTableByDelFlag(ARP_COMP_CB *) {}

uint32_t ARP_TABLE_DelAllStaticTable(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelStaticEntryByPort(uint32_t, uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelStaticEntryByFlowId(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DelBackupTblByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ExpireBackupEntry(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

// Failure stands for "no incomplete entry found". A success would let a caller that needs room
// believe that an entry had been given up.
uint32_t ARP_TABLE_DelFirstFakeArp(ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_DelFirstFakeArpByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

// 0 lets the dynamic entry stay beside the static one; neither of the two is compared.
uint32_t ARP_TABLE_IsNeedDelDyn(const ARP_TBL_ENTRY *, const ARP_TBL_ENTRY *, const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

// ARP_TABLE_DelTableBDMemDown goes on with an entry only on ARP_RESULT_OK, so this answer makes it
// pass over the entry.
uint32_t ARP_TABLE_DelTableBDMemDownChk(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
