#include "statistics/arp_bas_alarm.h"

uint32_t ARP_ALARM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Alarm_ReqSrv(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Alarm_UnReqSrv(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_RcvAckMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_ALARM_DelByPid(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_ALARM_AddSwiftInfo(const ARP_STAT_SWIFT_NODE *, ARP_COMP_CB *) {}

void ARP_ALARM_AddIpConflict(const ARP_IP_CONFLICT_NODE *, uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_AddDynEntryExceed(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_ALARM_AddThresholdExceed(uint32_t, ARP_COMP_CB *) {}
