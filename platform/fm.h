#pragma once

#include "zel.h"

uint32_t FM_Alarm(uint32_t cid, uint32_t action, uint32_t cause, uint32_t severity, const ZEL_SYSTIME *time, uint32_t alarmId,
                  uint32_t number1, uint32_t number2, const char *signature, ...);  // action 1 raise, 2 clear
