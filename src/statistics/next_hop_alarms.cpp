#include "statistics/next_hop_alarms.h"

#include "backup/arp_cor_ha.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_log.h"

namespace {

/// False when the platform refused it.
bool Report(uint32_t action, uint32_t cause, const ARP_TE_NODE &nextHop, ARP_COMP_CB *ctx)
{
    const ZEL_SYSTIME now = ARP_ALARM_Now();
    const uint32_t result = ARP_ALARM_Send(action, ctx, cause, 2u, &now, ARP_ALARM_NEXT_HOP_UNKNOWN, 1u, 1u,
                                           "%_ipv4%_T_4%u", nextHop.ipAddr, &nextHop.ifIndex, nextHop.ifIndex);
    ARP_COR_TE_Alarm_Counter(action, result == 0, ctx);
    return result == 0;
}

}  // namespace

uint32_t ARP_ALARM_ArpFailure_CmpNodeKey(const ARP_TE_NODE &nextHop, const ARP_TE_NODE &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(nextHop.vrId, key.vrId), ARP_RBT_CompareValue(nextHop.vrfIndex, key.vrfIndex),
        ARP_RBT_CompareValue(nextHop.ipAddr, key.ipAddr), ARP_RBT_CompareValue(nextHop.ifIndex, key.ifIndex));
}

void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx)
{
    nextHop->isResolved = false;
    if (ARP_HA_IsPrimaryState(ctx) && ARP_FAILURE_TREE::Add(ctx->log->failures, *nextHop, *nextHop)) {
        Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *nextHop, ctx);
    }
}

void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    if (!nextHop->IsAlarmed()) {
        return;
    }
    const bool isCleared = Report(ARP_ALARM_CLEAR, clearCause, *nextHop, ctx);
    nextHop->isResolved = !isCleared && clearCause == ARP_ALARM_RESOLVED;
    if (!nextHop->isResolved) {
        ARP_FAILURE_TREE::Remove(ctx->log->failures, *nextHop);
    }
}

void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx)
{
    ARP_FAILURE_TREE::Walk(
        ctx->log->failures, [](const ARP_TE_NODE &nextHop) { return nextHop; },
        [&](ARP_TE_NODE &nextHop) {
            if (nextHop.isResolved) {
                ARP_ALARM_ArpFailureDel(&nextHop, ARP_ALARM_RESOLVED, ctx);
            } else {
                Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, nextHop, ctx);
            }
        });
}

void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx)
{
    while (ARP_TE_NODE *nextHop = ARP_FAILURE_TREE::First(ctx->log->failures)) {
        ARP_FAILURE_TREE::Remove(ctx->log->failures, *nextHop);
    }
}
