#include "fm.h"

#include "ssp_board.h"

uint32_t FM_Alarm(uint32_t cid, uint32_t action, uint32_t cause, uint32_t severity, const ZEL_SYSTIME *time,
                  uint32_t alarmId, uint32_t number1, uint32_t number2, const char *signature, ...)
{
    if (board::Refused("FM_Alarm", alarmId)) {
        return 1;
    }
    va_list arguments;
    va_start(arguments, signature);
    board::Here().Part<board::Journal>().Write(
        {.kind = action == 2 ? board::Report::ALARM_CLEARED : board::Report::ALARM,
         .id = alarmId,
         .signature = signature,
         .cause = cause,
         .severity = severity,
         .numbers = {number1, number2},
         .time = *time},
        arguments);
    va_end(arguments);
    return 0;
}
