/*
 * Empty bodies: both middleware callbacks answer 0 whatever they are given, and both real-time
 * backups send nothing.
 */
#include "backup/arp_bas_svr_ha_bd.h"

uint32_t ARP_HA_BdSuppTlvCmp_(const void *, const void *)
{
    return 0;
}

uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *, const uint8_t *)
{
    return 0;
}

void ARP_HA_RealBackupBdSupp(const ARP_BSUPP_NODE *, uint32_t, ARP_COMP_CB *) {}

void ARP_HA_RealBackupHostChgAlarm(const ARP_HOST_ALARM_NODE *, uint32_t, ARP_COMP_CB *) {}
