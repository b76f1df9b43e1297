/*
 * Takes channel messages and flow control news without acting; the sync action reports 0.
 */
#include "mlag/arp_bas_dfs_common.h"

void ARP_DFS_ProcMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_DFS_FlowCtlEnd(uint32_t, ARP_COMP_CB *) {}

void ARP_DFS_FlowCtrlRelease(ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}

uint32_t ARP_SH_ACT_DfsSync(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
