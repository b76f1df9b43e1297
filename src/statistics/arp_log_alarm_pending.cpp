#include "statistics/arp_log_alarm.h"

void ARP_ALARM_ExceedEntries(ARP_COMP_CB *) {}

void ARP_ALARM_ExceedEntriesResolved(ARP_COMP_CB *) {}

void ARP_ALARM_ExceedSpecsEntries(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ExceedSpecsEntriesResolved(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ExceedSuppEntries(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ExceedSuppEntriesResolved(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_BatchFail(uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_BatchFailResv(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_ALARM_ArpLimitThreshold(ARP_IF_LIMIT_ALARM *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_ALARM_DleArpLimitAlarm(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_CancelARPLimitAlarm(const ARP_LIMIT_SETTING &, uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ArpLimtParamChange(const ARP_LIMIT_SETTING &, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_ArpConfilct(uint32_t, uint32_t, uint32_t, const ARP_MAC &, uint16_t, uint16_t, ARP_COMP_CB *) {}

void ARP_ALARM_ArpConfilctResolved(uint32_t, uint32_t, uint32_t, const ARP_MAC &, uint16_t, uint16_t, ARP_COMP_CB *) {}

void ARP_ALARM_Timeout(ARP_COMP_CB *) {}
