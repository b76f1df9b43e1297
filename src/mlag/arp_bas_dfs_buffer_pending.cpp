/*
 * Takes an entry change and drops it, so nothing waits or is sent.
 */
#include "mlag/arp_bas_dfs_buffer.h"

void ARP_DFS_BUFFER_WriteTbl(ARP_IFNET *, ARP_TBL_ENTRY *, uint32_t, uint32_t, ARP_COMP_CB *) {}
