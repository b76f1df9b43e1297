#include "mlag/arp_bas_dfs_common.h"

void ARP_DFS_ProcMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_DFS_FlowCtlEnd(uint32_t, ARP_COMP_CB *) {}

void ARP_DFS_FlowCtrlRelease(ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}
