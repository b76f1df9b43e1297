/*
 * Answers questions about the ARP table with constants: lookups and walks find no entry, counts
 * are 0, and the limits are fixed numbers. The setters drop their value, so a getter gives the
 * same answer before and after them. No shared state is read or written, so the calls depend
 * neither on initialisation nor on each other.
 */
#include "table/arp_bas_table.h"

#include "table/arp_table_walk.h"

uint32_t ARP_TABLE_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_WaitCb_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_WaitCb_DeInit(ARP_COMP_CB *)
{
    return 0;
}

// Gives one text for all codes. It is a string literal: the caller must neither change nor free
// it.
const char *ARP_TABLE_GetReasonName(uint32_t)
{
    return "Other";
}

// Null is the ordinary answer for a miss, here and in the lookups below, so callers have to test
// it before they use the entry.
ARP_TBL_ENTRY *ARP_TABLE_LookupTable(const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupStaticTable(const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupDTable(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupDyRdTbl(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupSBDOTbl(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupSDTbl(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupBDOTbl(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIf(const ARP_TBL_KEY *, const ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIfNew(const ARP_TBL_KEY *, const ARP_IFNET *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutType(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutTypeByIp(const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

// The interface pointer behind the second argument isn't written. A caller should set it
// beforehand and read it only after an entry was returned.
ARP_TBL_ENTRY *ARP_TABLE_LookupDTblByIp(const ARP_TBL_KEY *, ARP_IFNET **, ARP_COMP_CB *)
{
    return nullptr;
}

// The resume key keeps what the caller put into it, even though the result is 0.
uint32_t ARP_TABLE_GetKeyByTbl(const ARP_TBL_ENTRY *, ARP_TBL_RESUME_KEY *)
{
    return 0;
}

// Null ends a walk that is resumed by key at its first step.
ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByKey(const ARP_TBL_RESUME_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByNode(const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TABLE_GetCurLearnNum(const ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetFakeArpByIf(const ARP_IFNET *)
{
    return 0;
}

uint32_t ARP_TABLE_IF_FlushByCond(ARP_IFNET *, const ARP_TBL_FLUSH_COND *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetDynEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetStaticEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetBackupEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetRemoteEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetRedirectEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_GetMngDynEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_Get_TotalNum(const ARP_COMP_CB *)
{
    return 0;
}

// 131072 is 128 * 1024. ARP_TABLE_SetMaxDynEntryNum doesn't alter it.
uint32_t ARP_TABLE_GetMaxDynEntryNum(const ARP_COMP_CB *)
{
    return 131072;
}

uint32_t ARP_TABLE_GetMaxComponentEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

// Stays at 80 whatever was passed to ARP_TABLE_SetExpirePercent.
uint32_t ARP_TABLE_GetExpirePercent(const ARP_COMP_CB *)
{
    return 80;
}

void ARP_TABLE_SetMaxDynEntryNum(uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_SetMaxStaEntryNum(uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_SetMaxComponentEntryNum(uint32_t, ARP_COMP_CB *) {}

void ARP_TABLE_SetExpirePercent(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_GetLearntEntryNum(const ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_ENTRY *ARP_TABLE_FindPlace(const ARP_TBL_PLACE &, ARP_COMP_CB *)
{
    return nullptr;
}
