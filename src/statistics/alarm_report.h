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

/// A clearing that the platform refuses is tried once more: often nobody is left who could repeat it later.
template <class... Arguments>
uint32_t ARP_ALARM_Send(uint32_t action, ARP_COMP_CB *ctx, Arguments... arguments)
{
    const uint32_t result = FM_Alarm(ctx->CompCid, action, arguments...);
    return result != 0 && action == ARP_ALARM_CLEAR ? FM_Alarm(ctx->CompCid, action, arguments...) : result;
}

/// Raises (cause ARP_ALARM_RAISED) or clears an alarm of the usual severity.
template <class... Arguments>
uint32_t ARP_ALARM_Report(uint32_t action, uint32_t cause, uint32_t alarmId, ARP_COMP_CB *ctx, const char *signature,
                          Arguments... arguments)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    return ARP_ALARM_Send(action, ctx, cause, 2u, &now, alarmId, 0u, 0u, signature, arguments...);
}
