#include "mlag/arp_dfs_sync_data.h"

uint32_t ARP_DFS_CheckIsPeerVifIpAndMac(const ARP_IFNET *, uint32_t, uint32_t, const ARP_MAC &, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DFS_CheckIsPeerVifMac(const ARP_IFNET *, const ARP_MAC &, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DFS_GetPeerVifMac(const ARP_IFNET *, ARP_MAC *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
