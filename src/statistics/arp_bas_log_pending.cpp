/*
 * Do-nothing bodies for the log functions: nothing is logged, remembered or timed, and those with
 * a result return 0. They define functions that arp_bas_log.cpp defines too, so one program can
 * hold only one of the two.
 */
#include "statistics/arp_bas_log.h"

uint32_t ARP_LOG_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

// There is nothing to release, because no function here allocates or starts a timer.
uint32_t ARP_LOG_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_EVENTLOG_PktCheck(uint32_t, uint32_t, const ARP_MAC &, uint16_t, uint16_t, uint32_t, ARP_COMP_CB *) {}

void ARP_EVENTLOG_EntryCheck(uint32_t, uint32_t, const ARP_MAC &, uint16_t, uint16_t, uint32_t, ARP_COMP_CB *) {}

void ARP_EVENTLOG_LearnStrictCheck(const ARP_IFNET *, uint32_t, const ARP_MAC &, uint16_t, uint16_t, uint32_t,
                                   ARP_COMP_CB *)
{
}

void ARP_EVENTLOG_SpeedLmt(const ARP_LOG_SPDLMT_REC &, const char *, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_EVENTLOG_ArpVlanSpeedLmt(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_EVENTLOG_MissVlanSpeedLmt(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_EVENTLOG_MacTrace(uint32_t, const ARP_MAC &, const ARP_MAC &, uint16_t, uint32_t, ARP_COMP_CB *) {}

// The text is neither read nor kept, so the caller may reuse its buffer at once.
uint32_t ARP_EVENTLOG_AddRcvErrMsg(uint32_t, uint32_t, uint32_t, const char *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_DIAGLOG_ResendMsgOvertime(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_DIAGLOG_SmthSeqErr(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_DIAGLOG_LinkChg(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_AddVmacEntryLog(const ARP_STAT_HISTORY *, ARP_COMP_CB *) {}

void ARP_RBP_ProcBufferLog(uint32_t, ARP_COMP_CB *) {}

void ARP_LOG_MsgFlowCtrl(uint32_t, uint32_t, ARP_COMP_CB *) {}

// No refusal was noted when it began, so there is no length to tell at its end.
void ARP_LOG_FlowCtrlClearNotify(uint32_t, ARP_COMP_CB *) {}

void ARP_LOG_FlowCtrlListFree(ARP_COMP_CB *) {}

uint32_t ARP_LOG_RecordRcvMbufTime(uint32_t, ARP_COMP_CB *)
{
    return 0;
}
