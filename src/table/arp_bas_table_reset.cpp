/*
 * Takes an entry off its interface and clears what it held from there:
 * ARP_TABLE_ProcResetShortStaticTable releases the interface while IfIndex is still set, then lets
 * ARP_TABLE_ResetShortStaticTable clear the VLANs and the ask count.
 */
#include "table/arp_bas_table_reset.h"

#include "interface/arp_bas_vlink.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_timer.h"

uint32_t ARP_TABLE_ProcResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(entry, ctx);
    ARP_TABLE_ReleaseFromIfAndPV(entry, ctx);
    entry->IfIndex = 0;
    if (entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) {
        entry->WorkIfIndex = 0;
        entry->BridgeID = 0;
        entry->PeVid = 0;
        entry->TblControlFlag &= ~ARP_TBL_CONTROL_MULTIPORT;
    }
    return ARP_TABLE_ResetShortStaticTable(entry, ctx);
}

uint32_t ARP_TABLE_ResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_RemoveTableTimer(entry, ctx);
    // A VLAN fixed by FixFlag stays here, unless the multiport branch above cleared it before.
    if (!(entry->FixFlag & ARP_TBL_FIX_VLAN)) {
        entry->PeVid = 0;
    }
    entry->CeVid = 0;
    entry->AskTimes = 0;
    return ARP_RESULT_OK;
}
