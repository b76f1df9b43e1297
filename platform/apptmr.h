#pragma once

#include "zel.h"

using APPTMR_PROC = void (*)(uint32_t timer, uint32_t word, void *parameter, ARP_COMP_CB *ctx);
uintptr_t APPTMR_CreateLib(uint32_t queue, APPTMR_PROC proc);  // 0 refused, as in all that create
uintptr_t APPTMR_CreateLib2(uint32_t queue, APPTMR_PROC proc, uint32_t memHandle);
uintptr_t APPTMR_CreateInstance(uintptr_t library, const uint32_t parameter[3]);  // 1, 240, 500 or 1, 120, 100
uint32_t APPTMR_CreateOnceTimer(uintptr_t instance, uint32_t milliseconds, uint32_t zero, void *parameter,
                                uint32_t two);
uint32_t APPTMR_CreatePeriodTimer(uintptr_t instance, uint32_t milliseconds, uint32_t zero, void *parameter,
                                  uint32_t two);
uint32_t APPTMR_RefreshTimer(uintptr_t instance, uint32_t timer, uint32_t milliseconds);  // a full new period from now
uint32_t APPTMR_DeleteTimer(uintptr_t instance, uint32_t timer);
void *APPTMR_GetTimerParam(uintptr_t instance, uint32_t timer);     // null when there is no such timer
uint32_t APPTMR_GetRemainTime(uintptr_t instance, uint32_t timer);  // milliseconds
void APPTMR_LibRcvMsg(uintptr_t library, const ZEL_MSG *message, uint32_t zero, ARP_COMP_CB *ctx);  // calls back
void APPTMR_DeleteInstance(uintptr_t instance);
void APPTMR_DeleteLib(uintptr_t library);
