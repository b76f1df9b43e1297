/*
 * Empty bodies: starting and ending the standby's records does nothing here.
 */
#include "mlag/arp_bas_dfs_ha.h"

void ARP_DFS_Ha_Init(ARP_COMP_CB *) {}

void ARP_DFS_Ha_Exit(ARP_COMP_CB *) {}
