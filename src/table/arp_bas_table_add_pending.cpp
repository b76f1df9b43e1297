/*
 * Gives the functions that create, tie, release and queue entries bodies that do nothing. The
 * parameters have no names and are not read, so neither an entry nor a list changes, and no call
 * here leads to another. The functions that return an entry give null, which callers must take as
 * a refusal; the others give 0 or nothing. For ARP_TABLE_AddBDTable the header lets 0 also mean
 * that a limit refused the host, so 0 does not prove that an entry exists.
 */
#include "table/arp_bas_table_add.h"

ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateStaticTable(const ARP_TBL_KEY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateIfTable(ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TABLE_AddIfTable(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_ENTRY *ARP_TABLE_AddFakeTable(const ARP_TBL_KEY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TABLE_AddBDTable(const ARP_TBL_KEY *, ARP_IFNET *, const ARP_TBL_DATA *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_LinkToIfnet(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_LinkToPV(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_LinkToIfnetAndPV(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ReleaseFromIfnet(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ReleaseFromPV(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ReleaseFromIfnetAndPV(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ReleaseFromIfAndPV(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ReleaseFromIfnetAndPVByDel(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_LinkToFakeList(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_ReleaseFromFakeList(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_LinkTbl2WaitList(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_RemoveTbl2WaitList(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}
