#include "mlag/arp_dfs_active_base.h"

uint32_t ARP_DFS_ActiveSndIfReq(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_DFS_ActiveDelSndIfReq(uint32_t, ARP_COMP_CB *) {}
