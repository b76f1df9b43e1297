/*
 * Raises, repeats and clears the alarms of full tables, of interface limits, of failing backup and
 * of claimed addresses. Small helpers build the arguments once for both raising and clearing, so
 * the two differ in action and cause. ARP_ALARM_Timeout drives the repetition: it reads the time
 * once and hands it to the checks that compare times, including those for MAC conflicts and
 * mismatches. State lives in the log block and in the VR nodes; the functions that raise a VR's
 * alarm don't set its flag, which the repeating and clearing functions read.
 */
#include "statistics/limit_alarms.h"

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "ssp.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_te.h"
#include "statistics/logs.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t REPEAT_SECONDS = 300;  // a lasting alarm is raised again
// Counted in calls of ARP_ALARM_Timeout, not in seconds.
constexpr uint32_t REPEAT_TICKS = 5;

/// Why the alarm of an interface's limit ends: text and code, by ARP_LIMIT_ALARM_CLEAR.
constexpr struct {
    // Entry 0 goes with an alarm being raised, which has no reason to end. Reasons 3 and 4 differ
    // in text but share code 3.
    const char *text;
    uint32_t code;
} g_apLimitAlarmReason[] = {
    {"", 0},
    {"Reduce the number of learned ARP entries to the specified range", 1},
    {"Disable the alarm function", 2},
    {"Increase the maximum number of ARP entries that an interface can learn", 3},
    {"Turn off the alarm function for time out", 3},
};

void ExceedEntries(uint32_t action, uint32_t cause, uint32_t percent, ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    // The percentage affects just the threshold that is reported; whether it was crossed is for
    // the caller to decide. With room for 1000 dynamic and 200 static entries, 80 percent reports
    // 960. Multiplying before dividing keeps the precision.
    ARP_ALARM_Report(action, cause, ARP_ALARM_TABLE_FULL, ctx, "%u%s%u%u%u", ctx->spec->slot, ctx->spec->slotName,
                     (table.maxDynamic + table.maxStatic) * percent / 100,
                     table.dynamicCount + table.backupCount + table.redirectCount, table.staticCount);
}

void ExceedSpecs(uint32_t action, uint32_t cause, uint32_t vrId, ARP_COMP_CB *ctx)
{
    // The limit and the number learnt are those of the whole table; the VR merely says for whom
    // the alarm is.
    ARP_ALARM_Report(action, cause, ARP_ALARM_LEARNT_FULL, ctx, "%u%s%u%u%_VSID", ctx->spec->slot, ctx->spec->slotName,
                     ctx->table->maxDynamic, ARP_TABLE_GetLearntEntryNum(ctx), vrId);
}

void ExceedSupp(uint32_t action, uint32_t cause, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_ALARM_Report(action, cause, ARP_ALARM_DOMAIN_HOSTS_FULL, ctx, "%u%s%u%u%_VSID", ctx->spec->slot,
                     ctx->spec->slotName, ctx->table->maxDynamic, ARP_NVO3_BSUPP_GetNum(ctx), vrId);
}

/// True when a lasting alarm is to be raised again; from then on its time counts anew.
bool IsRepeatDue(uint32_t &lastSecond, uint32_t now)
{
    // Exactly 300 seconds is not yet due: with calls 60 seconds apart, the fifth is too early and
    // the sixth, at 360, repeats. The unsigned difference stays right when the clock wraps around.
    // Since success renews the time, callers must test their other conditions first.
    if (now - lastSecond <= REPEAT_SECONDS) {
        return false;
    }
    lastSecond = now;
    return true;
}

void RepeatExceedEntries(uint32_t now, ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    uint32_t &last = ctx->log->exceedSecond;
    // A time of 0 means that there is nothing to repeat. The mark is 70 percent, the one reported
    // on clearing, so an alarm raised at 80 keeps repeating in between: with room for 1200
    // entries, from 841 on.
    if (last != 0 &&
        table.dynamicCount + table.backupCount + table.staticCount > (table.maxDynamic + table.maxStatic) * 70 / 100 &&
        IsRepeatDue(last, now)) {
        ARP_ALARM_ExceedEntries(ctx);
    }
}

void RepeatExceedSpecs(uint32_t now, ARP_COMP_CB *ctx)
{
    // The number is common to the VRs, so one check spares the walk through them.
    if (ARP_TABLE_GetLearntEntryNum(ctx) <= ctx->table->maxDynamic * 95 / 100) {
        return;
    }
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.ExSpecAlarmFlag == 1 && IsRepeatDue(vr.lastSpecAlarm, now)) {
            ARP_ALARM_ExceedSpecsEntries(vr.vrId, ctx);
            // Follows the renewal of lastSpecAlarm in IsRepeatDue, so the VR handed to backup
            // already has the new time.
            ARP_HA_RealBackupVrDynEntryExSpecAlarm(&vr, ctx);
        }
    }
}

void RepeatExceedSupp(uint32_t now, ARP_COMP_CB *ctx)
{
    if (ARP_NVO3_BSUPP_GetNum(ctx) <= ctx->table->maxDynamic * 95 / 100) {
        return;
    }
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.suppAlarm == 1 && IsRepeatDue(vr.lastSuppAlarm, now)) {
            ARP_ALARM_ExceedSuppEntries(vr.vrId, ctx);
            ARP_HA_RealBackupVrSuppEntryExSpecAlarm(&vr, ctx);
        }
    }
}

using LimitAlarms = ARP_LIST_Each<&ARP_IF_LIMIT_ALARM::link>;

// Searches the list from its start and returns null when the interface has no alarm.
ARP_IF_LIMIT_ALARM *FindLimitAlarm(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    for (ARP_IF_LIMIT_ALARM &alarm : LimitAlarms(ctx->log->limitAlarms)) {
        if (alarm.ifIndex == ifIndex) {
            return &alarm;
        }
    }
    return nullptr;
}

void LimitAlarm(uint32_t action, uint32_t cause, const ARP_IF_LIMIT_ALARM &alarm, ARP_COMP_CB *ctx)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    // The reason indexes the table unchecked, so callers must pass 0 to 4.
    const auto &reason = g_apLimitAlarmReason[alarm.clearReason];
    ARP_ALARM_Send(action, ctx, cause, 4u, &now, ARP_ALARM_INTERFACE_FULL, reason.code, 0u, "%_T_4%u%u%s%_VSID",
                   &alarm.ifIndex, alarm.limit, alarm.learntNum, reason.text, alarm.vrId);
}

void ARP_ALARM_ArpLimitThresholdResolved(const ARP_IF_LIMIT_ALARM &alarm, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    // Written before the reason is checked, so an unexpected one leaves a trace too. Adding it to
    // '0' gives a single character, such as '4' for a timeout.
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Arp Limit alarm resolve, Vr=%u, ifIndex=%u LimitNumber=%u reason=%c.",
                       alarm.vrId, alarm.ifIndex, alarm.learntNum, '0' + alarm.clearReason);
    // Besides choosing what is cleared, this keeps the index in LimitAlarm inside the table.
    if (alarm.clearReason >= ARP_LIMIT_CLEAR_COUNT && alarm.clearReason <= ARP_LIMIT_CLEAR_TIMEOUT) {
        LimitAlarm(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, alarm, ctx);
    }
}

}  // namespace

void ARP_ALARM_ExceedEntries(ARP_COMP_CB *ctx)
{
    ExceedEntries(ARP_ALARM_RAISE, ARP_ALARM_RAISED, 80, ctx);
}

void ARP_ALARM_ExceedEntriesResolved(ARP_COMP_CB *ctx)
{
    ExceedEntries(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, 70, ctx);
}

void ARP_ALARM_ExceedSpecsEntries(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ExceedSpecs(ARP_ALARM_RAISE, ARP_ALARM_RAISED, vrId, ctx);
}

void ARP_ALARM_ExceedSpecsEntriesResolved(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    // The flag must still be 1 here: a caller that resets it first gets no clearing alarm.
    if (vr && vr->ExSpecAlarmFlag == 1) {
        ExceedSpecs(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, vrId, ctx);
    }
}

void ARP_ALARM_ExceedSuppEntries(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ExceedSupp(ARP_ALARM_RAISE, ARP_ALARM_RAISED, vrId, ctx);
}

void ARP_ALARM_ExceedSuppEntriesResolved(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && vr->suppAlarm == 1) {
        ExceedSupp(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, vrId, ctx);
    }
}

void ARP_ALARM_BatchFail(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_ALARM_Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, ARP_ALARM_BACKUP_FAILS, ctx, "%_T_4", &ifIndex);
}

void ARP_ALARM_BatchFailResv(uint32_t ifIndex, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    ARP_ALARM_Report(ARP_ALARM_CLEAR, clearCause, ARP_ALARM_BACKUP_FAILS, ctx, "%_T_4", &ifIndex);
}

void ARP_ALARM_ArpLimitThreshold(ARP_IF_LIMIT_ALARM *alarm, ARP_COMP_CB *ctx)
{
    // Drops the reason of an earlier ending, so that LimitAlarm sends the empty text and code 0.
    // This happens on a board that isn't primary too.
    alarm->clearReason = 0;
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Arp Limit alarm, Vr=%u, ifIndex=%u LimitNumber=%u.", alarm->vrId,
                       alarm->ifIndex, alarm->learntNum);
    LimitAlarm(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *alarm, ctx);
}

void ARP_ALARM_DleArpLimitAlarm(uint32_t ifIndex, uint32_t clearReason, ARP_COMP_CB *ctx)
{
    ARP_IF_LIMIT_ALARM *alarm = FindLimitAlarm(ifIndex, ctx);
    if (!alarm) {
        return;
    }
    // Must come first, since the clearing alarm takes its text and code from the record.
    alarm->clearReason = static_cast<uint8_t>(clearReason);
    ARP_ALARM_ArpLimitThresholdResolved(*alarm, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    // The interface may be gone already, and the record must go all the same. Backup is needed
    // just when the flag really changes.
    if (ifnet && (ifnet->IfExtFlag & ARP_IF_EXT_LIMIT_ALARM)) {
        ifnet->IfExtFlag &= ~ARP_IF_EXT_LIMIT_ALARM;
        ARP_HA_IF_RealBackup(ifnet, 0, 0, nullptr, ctx);
    }
    // Comes last because the steps before still read the record. It also runs on a board that
    // isn't primary, where no clearing alarm was sent.
    ARP_LIST_Free<&ARP_IF_LIMIT_ALARM::link>(ctx->log->limitAlarms, *alarm);
}

void ARP_ALARM_ArpConfilct(uint32_t ipAddr, uint32_t ifIndex, uint32_t vrId, const ARP_MAC &mac, uint16_t peVid,
                           uint16_t ceVid, ARP_COMP_CB *ctx)
{
    // A claim goes to three places: debugging, the alarm and the event log. Its end is reported as
    // an alarm alone.
    ARP_Debug_EventText(ifIndex, 0, vrId, ctx, "IP conflict. IfIndex = %u, SrcIp = %s, SrcMac = " ARP_MAC_FORMAT,
                        ifIndex, ARP_IpText(ipAddr).text, ARP_MAC_BYTES(mac));
    ARP_ALARM_Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, ARP_ALARM_ADDRESS_CLAIMED, ctx, "%_T_4%_ipv4%_T_6%u%u%_VSID",
                     &ifIndex, ipAddr, &mac, uint32_t{peVid}, uint32_t{ceVid}, vrId);
    // Here %_T_4 and %_T_6 go with pointers and %u with values, so format and arguments must
    // change together.
    SSP_EventLog(ctx->CompCid, ARP_LOG_ADDRESS_CLAIMED, "%_T_4%_ipv4%_T_6%u%u%_VSID", &ifIndex, ipAddr, &mac,
                 uint32_t{peVid}, uint32_t{ceVid}, vrId);
}

void ARP_ALARM_ArpConfilctResolved(uint32_t ipAddr, uint32_t ifIndex, uint32_t vrId, const ARP_MAC &mac, uint16_t peVid,
                                   uint16_t ceVid, ARP_COMP_CB *ctx)
{
    ARP_ALARM_Report(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, ARP_ALARM_ADDRESS_CLAIMED, ctx, "%_T_4%_ipv4%_T_6%u%u%_VSID",
                     &ifIndex, ipAddr, &mac, uint32_t{peVid}, uint32_t{ceVid}, vrId);
}

void ARP_ALARM_Timeout(ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    // Counts on every board, primary or not; the limit alarms check the state themselves when
    // their turn comes, at ticks 5, 10 and so on.
    ctx->log->tickNum++;
    ARP_ALARM_ConflictTimeout(ARP_CONFLICT_MAC_IP, now, ctx);
    ARP_ALARM_MacMismatchTimeout(now, ctx);
    RepeatExceedEntries(now, ctx);
    ARP_ALARM_ArpFailureTimeout(ctx);
    RepeatExceedSpecs(now, ctx);
    RepeatExceedSupp(now, ctx);
    ARP_ALARM_ConflictTimeout(ARP_CONFLICT_MAC, now, ctx);
    if (ctx->log->tickNum % REPEAT_TICKS == 0) {
        for (ARP_IF_LIMIT_ALARM &alarm : LimitAlarms(ctx->log->limitAlarms)) {
            ARP_ALARM_ArpLimitThreshold(&alarm, ctx);
        }
    }
}
