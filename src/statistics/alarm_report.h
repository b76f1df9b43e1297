#pragma once

// How an alarm is raised on the platform and cleared again.

#include "context.h"
#include "fm.h"
#include "statistics/alarms.h"

enum ARP_ALARM_ACTION : uint32_t { ARP_ALARM_RAISE = 1, ARP_ALARM_CLEAR = 2 };
constexpr uint32_t ARP_ALARM_RAISED = 255, ARP_ALARM_RESOLVED = 1;  // the cause

inline ZEL_SYSTIME ARP_ALARM_Now()
{
    ZEL_SYSTIME time{};
    ZEL_GMT_SystimeGet(&time);
    return time;
}

/// Raises (cause ARP_ALARM_RAISED) or clears an alarm of the usual severity.
template <class... Arguments>
uint32_t ARP_ALARM_Report(uint32_t action, uint32_t cause, uint32_t alarmId, ARP_COMP_CB *ctx, const char *signature,
                          Arguments... arguments)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    return FM_Alarm(ctx->CompCid, action, cause, 2, &now, alarmId, 0, 0, signature, arguments...);
}
