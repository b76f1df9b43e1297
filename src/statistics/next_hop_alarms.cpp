#include "statistics/next_hop_alarms.h"

#include <cstring>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_te.h"

namespace {

constexpr uint32_t ARP_FAILURE = 0xd092002;

uint32_t ARP_ALARM_ArpFailure_CmpNodeKey(const ARP_TE_NODE &nextHop, const ARP_TE_NODE &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(nextHop.vrId, key.vrId), ARP_RBT_CompareValue(nextHop.vrfIndex, key.vrfIndex),
        ARP_RBT_CompareValue(nextHop.ipAddr, key.ipAddr), ARP_RBT_CompareValue(nextHop.ifIndex, key.ifIndex));
}

using Failures = ARP_RBT<&ARP_TE_NODE::alarmNode, ARP_ALARM_ArpFailure_CmpNodeKey>;

void Report(uint32_t action, uint32_t cause, const ARP_TE_NODE &nextHop, ARP_COMP_CB *ctx)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    const uint32_t result = FM_Alarm(ctx->CompCid, action, cause, 2, &now, ARP_FAILURE, 1, 1, "%_ipv4%_T_4%u",
                                     nextHop.ipAddr, &nextHop.ifIndex, nextHop.ifIndex);
    ARP_COR_TE_Alarm_Counter(action, result == 0, ctx);
}

void ARP_MNT_PrintArpFailtrueAlarm(ARP_TextWriter &page, const ARP_TE_NODE &nextHop)
{
    page.Add("  ARP Fail (NextHop=%s Interface=%u vsId=%u VPNIndex=%u InstanceId=%u)\r\n",
             ARP_IpText(nextHop.ipAddr).text, nextHop.ifIndex, nextHop.vrId, nextHop.vrfIndex, 0U);
}

/// One alarm, or the first ones when neither VR, VPN nor address is told.
void ARP_MNT_GetArpFailtrueAlarm(ARP_TextWriter &page, const char *const *arguments, const DUX_RBT_TREE &failures)
{
    constexpr uint32_t SHOWN = 20;
    ARP_TE_NODE key{};
    const struct {
        uint32_t (*read)(const char *text, uint32_t *value);
        uint32_t *value;
        const char *name;
    } parameters[] = {
        {DUX_StrToUint32, &key.vrId, "vsid"},
        {DUX_StrToUint32, &key.vrfIndex, "vrfIndex"},
        {DUX_StrToIpAddr, &key.ipAddr, "ipAddr"},
        {DUX_StrToUint32, &key.ifIndex, "ifIndex"},
    };
    for (const auto &[read, value, name] : parameters) {
        if (read(*arguments++, value) != 0) {
            page.Add("Info: Input %s error.\r\n\r\n", name);
            return;
        }
    }
    if (key.vrId != 0 || key.vrfIndex != 0 || key.ipAddr != 0) {
        if (const ARP_TE_NODE *failure = Failures::Find(failures, key)) {
            ARP_MNT_PrintArpFailtrueAlarm(page, *failure);
        }
        return;
    }
    uint32_t count = 0;
    for (const ARP_TE_NODE &failure : ARP_RBT_Each<&ARP_TE_NODE::alarmNode>(failures)) {
        if (count++ == SHOWN) {
            return;
        }
        ARP_MNT_PrintArpFailtrueAlarm(page, failure);
    }
}

}  // namespace

void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx)
{
    if (ARP_HA_IsPrimaryState(ctx) && Failures::Add(ctx->log->failures, *nextHop, *nextHop)) {
        Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *nextHop, ctx);
    }
}

void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    if (nextHop->IsAlarmed()) {
        Report(ARP_ALARM_CLEAR, clearCause, *nextHop, ctx);
        Failures::Remove(ctx->log->failures, *nextHop);
    }
}

void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx)
{
    for (const ARP_TE_NODE &failure : ARP_RBT_Each<&ARP_TE_NODE::alarmNode>(ctx->log->failures)) {
        Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, failure, ctx);
    }
}

void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx)
{
    while (ARP_TE_NODE *nextHop = Failures::First(ctx->log->failures)) {
        Failures::Remove(ctx->log->failures, *nextHop);
    }
}

uint32_t ARP_MNT_GetAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isNextHop = query->uiArgc != 0 && std::strcmp(query->apcArgs[0], "te") == 0;
    if (query->uiArgc != (isNextHop ? 5 : 3)) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data alarm {<te> <vsid> <vrfIndex> "
            "<ipaddr> <ifIndex>} | {<pid> <ipaddr> {swift | ipconf}})\r\n\r\n");
    } else if (isNextHop) {
        ARP_MNT_GetArpFailtrueAlarm(page, query->apcArgs + 1, ctx->log->failures);
    } else {
        return ARP_MNT_ShowSubscriber(page, query, ctx);
    }
    return ARP_RESULT_OK;
}
