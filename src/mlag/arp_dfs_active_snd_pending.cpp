#include "mlag/arp_dfs_active_snd.h"

uint32_t ARP_DFS_ActiveSndUpdateForTnl(const ARP_VXLAN_TNL *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DFS_ActiveSndDelForTnl(const ARP_VXLAN_TNL *, ARP_COMP_CB *)
{
    return 0;
}
