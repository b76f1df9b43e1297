#include "statistics/arp_log_alarm_mac.h"

uint32_t ARP_ALARM_MacConflict(const ARP_MAC_CONFLICT_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_MacConflictResolved(const ARP_MAC_CONFLICT_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_MacIpConflict(const ARP_MAC_IP_CONFLICT_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_MacIpConflictResolved(const ARP_MAC_IP_CONFLICT_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_MacMismatchAdd(const ARP_TBL_ENTRY *, const ARP_MAC &, ARP_COMP_CB *)
{
    return 0;
}

void ARP_ALARM_MacMismatchDel(const ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_ALARM_MacMismatchForStaticModify(const ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_ALARM_MacConflictTimeout(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_MacIpConflictTimeout(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_MacMismatchTimeout(uint32_t, ARP_COMP_CB *) {}
