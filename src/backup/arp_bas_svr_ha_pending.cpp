/*
 * Answers 0 to both calls and backs nothing up.
 */
#include "backup/arp_bas_svr_ha.h"

uint32_t ARP_HA_IF_GetBackupType(const ARP_IFNET *)
{
    return 0;
}

uint32_t ARP_HA_IF_RealBackup(ARP_IFNET *, uint32_t, uint32_t, const ARP_IF_IPADDR *, ARP_COMP_CB *)
{
    return 0;
}
