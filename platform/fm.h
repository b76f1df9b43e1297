#pragma once

#include "zel.h"

/// Raises (action 1) or clears (2) an alarm. Raising a standing one again is normal. For the signature see ssp.h.
uint32_t FM_Alarm(uint32_t cid, uint32_t action, uint32_t cause, uint32_t severity, const ZEL_SYSTIME *time,
                  uint32_t alarmId, uint32_t number1, uint32_t number2, const char *signature, ...);
