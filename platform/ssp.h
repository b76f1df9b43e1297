#pragma once

// Logs and debug lines. A signature lists the types of the arguments that follow; it is no format for printing. It
// holds for FM_Alarm and ZEL_MaintainLog too:
//
//     %u %x %_ipv4 %_VSID    a uint32_t
//     %hu                    an int
//     %s                     a text
//     %_T_4 %_T_6 %_T_21     the address of so many bytes, read during the call only

#include "zel.h"

void SSP_Debug(uint32_t cid, uint32_t switchId, const char *filter, uint32_t messageId, const char *signature, ...);
void SSP_EventLog(uint32_t cid, uint32_t logId, const char *signature, ...);
void SSP_DiagLog(uint32_t cid, uint32_t logId, const char *signature, ...);

void SSP_SubscribeCpuReliOvLoad(uint32_t cid, uint32_t operation);  // 1 asks for notices of CPU overload, 2 ends them
void SSP_PatchRestore(uintptr_t library);                           // there are no patches
