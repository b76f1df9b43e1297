/*
 * Gives fixed answers: no entry leads through a tunnel, and no tunnel is queued.
 */
#include "overlay/arp_bas_vxlan_fes.h"

uint32_t ARP_VXLAN_GetTnlIdByArpCacheData(const ARP_BUFF_TBL *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VXLAN_FES_FlushVxlanTnlToCache(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

uint32_t ARP_VXLAN_isNoVxlanTnl(const ARP_COMP_CB *)
{
    return 1;
}
