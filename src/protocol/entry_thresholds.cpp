#include "protocol/entry_thresholds.h"

#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"
#include "frame/arp_bas_timer.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_log.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

/// Part of a maximum. It may be near the end of its range.
uint32_t Percent(uint32_t percent, uint64_t maximum)
{
    return static_cast<uint32_t>(maximum * percent / 100);
}

uint64_t MaxEntries(const ARP_COMP_CB *ctx)
{
    return uint64_t{ctx->table->maxDynamic} + ctx->table->maxStatic;
}

/// All but control entries.
uint32_t Entries(const ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    return table.dynamicCount + table.backupCount + table.staticCount + table.redirectCount;
}

/// True when an alarm that was last raised then may be raised now; `last` becomes now.
bool MayRaise(uint32_t &last)
{
    constexpr uint32_t HOLD_SECONDS = 300;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (last != 0 && (now < last || now - last <= HOLD_SECONDS)) {
        return false;
    }
    last = now;
    return true;
}

}  // namespace

void ARP_PROTOCOL_FUNC_AlarmExceedEntries(ARP_COMP_CB *ctx)
{
    const uint32_t threshold = Percent(80, MaxEntries(ctx));
    if (Entries(ctx) >= threshold && MayRaise(ctx->log->exceedSecond)) {
        ARP_ALARM_ExceedEntries(ctx);
        ARP_ALARM_AddThresholdExceed(threshold, ctx);
    }
}

void ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ARP_COMP_CB *ctx)
{
    if (ctx->log->exceedSecond != 0 && Entries(ctx) <= Percent(70, MaxEntries(ctx))) {
        ctx->log->exceedSecond = 0;
        ARP_ALARM_ExceedEntriesResolved(ctx);
        ARP_ALARM_AddThresholdExceed(Entries(ctx), ctx);
    }
}

void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const uint32_t maximum = ctx->table->maxDynamic;
    if (ARP_TABLE_GetLearntEntryNum(ctx) < maximum) {
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && MayRaise(vr->lastSpecAlarm)) {
        ARP_ALARM_ExceedSpecsEntries(vrId, ctx);
        vr->ExSpecAlarmFlag = 1;
        ctx->vr->entryAlarms = true;
        ARP_HA_RealBackupVrDynEntryExSpecAlarm(vr, ctx);
        ARP_ALARM_AddDynEntryExceed(vrId, maximum, ctx);
    }
}

void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ARP_COMP_CB *ctx)
{
    const uint32_t resumed = Percent(95, ctx->table->maxDynamic);
    if (!ctx->vr->entryAlarms || ARP_TABLE_GetLearntEntryNum(ctx) > resumed) {
        return;
    }
    ctx->vr->entryAlarms = false;
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.ExSpecAlarmFlag == 1) {
            ARP_ALARM_AddDynEntryExceed(vr.vrId, resumed, ctx);
            vr.lastSpecAlarm = 0;
            ARP_ALARM_ExceedSpecsEntriesResolved(vr.vrId, ctx);
            vr.ExSpecAlarmFlag = 0;
            ARP_HA_RealBackupVrDynEntryExSpecAlarm(&vr, ctx);
        }
    }
}

void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_NVO3_BSUPP_GetNum(ctx) < ctx->table->maxDynamic) {
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && MayRaise(vr->lastSuppAlarm)) {
        ARP_ALARM_ExceedSuppEntries(vrId, ctx);
        vr->suppAlarm = 1;
        ctx->vr->hostAlarms = true;
        ARP_HA_RealBackupVrSuppEntryExSpecAlarm(vr, ctx);
    }
}

void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ARP_COMP_CB *ctx)
{
    if (!ctx->vr->hostAlarms || ARP_NVO3_BSUPP_GetNum(ctx) > Percent(95, ctx->table->maxDynamic)) {
        return;
    }
    ctx->vr->hostAlarms = false;
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.suppAlarm == 1) {
            vr.lastSuppAlarm = 0;
            ARP_ALARM_ExceedSuppEntriesResolved(vr.vrId, ctx);
            vr.suppAlarm = 0;
            ARP_HA_RealBackupVrSuppEntryExSpecAlarm(&vr, ctx);
        }
    }
}
