#pragma once

#include "zel.h"

void SSP_Debug(uint32_t cid, uint32_t switchId, const char *filter, uint32_t messageId, const char *signature, ...);
void SSP_EventLog(uint32_t cid, uint32_t logId, const char *signature, ...);
void SSP_DiagLog(uint32_t cid, uint32_t logId, const char *signature, ...);
void SSP_SubscribeCpuReliOvLoad(uint32_t cid, uint32_t operation);  // 1 subscribe, 2 cancel
void SSP_PatchRestore(uintptr_t library);  // does nothing
