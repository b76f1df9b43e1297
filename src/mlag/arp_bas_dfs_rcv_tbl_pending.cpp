#include "mlag/arp_bas_dfs_rcv_tbl.h"

void ARP_DFS_SendCpuLevel(ARP_COMP_CB *) {}
