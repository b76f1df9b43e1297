#include "table/arp_bas_table_valid.h"

uint32_t ARP_TABLE_IsValidTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isInvalid =
        entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID);
    return isInvalid ? 0 : ARP_TABLE_IsValidTableInSmoothAndVerify(entry, ctx);
}

uint32_t ARP_TABLE_IsValidTableInSmoothAndVerify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *)
{
    switch (entry->key.ArpType) {
    case ARP_TBL_TYPE_STATIC:
        return entry->IfIndex != 0 && entry->ifnet;
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        return entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE;
    default:
        return 0;
    }
}
