/*
 * Gives the exchange of entries empty bodies: nothing is sent or applied, neither cache nor
 * context is touched, and the functions with a result return 0.
 */
#include "backup/arp_bas_ha.h"

void ARP_HA_BringUpToDate(ARP_COMP_CB *) {}

void ARP_HA_FlushSendArpTree(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_HA_FlushSendTree(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

uint32_t ARP_HA_FlushTbl(ARP_MSG_CACHE *, const ARP_BUFF_TBL *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_ProcBackupMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_ProcNewBackupMsg(const ZEL_MSG *, WireReader, ARP_COMP_CB *)
{
    return 0;
}

void ARP_HA_SendSmthBackupMsg(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_HA_IsSmoothing(const ARP_COMP_CB *)
{
    return 0;
}
