/*
 * Gives the reset and renewal functions bodies that do nothing: they ignore their arguments,
 * change no entry and return 0 or null where they return anything. A caller can't tell from the
 * result whether an entry was concerned, and can't count on a reset having taken place.
 */
#include "table/arp_bas_table_reset.h"

uint32_t ARP_TABLE_ResetArpTable(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ResetAllDynTable(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ResetAllBackupIbl(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ResetAllShortStaticTable(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ResetTableByIf(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TABLE_ResetBackupTblByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TABLE_RenewExpireTime(ARP_COMP_CB *) {}

void ARP_TABLE_RenewBackupEntry(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_TABLE_FlushArpTblExpireTimeByIfnet(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TABLE_ResumeTableBySpoofing(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_ENTRY *ARP_TABLE_ResetConstantSndFlag(ARP_VR_NODE *, ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}
