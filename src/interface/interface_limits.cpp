#include "interface/interface_limits.h"

#include "backup/arp_bas_svr_ha.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_dfs_active_base.h"
#include "security/entry_limits.h"
#include "statistics/arp_bas_log.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t NO_MEMORY = 0x30003;

using Limits = ARP_LIST_Each<&ARP_IF_TBL_LIMIT::link>;

uint32_t CompareVlan(const ARP_IF_TBL_LIMIT &limit, const uint16_t &vlanId)
{
    return ARP_RBT_CompareValue(limit.vlanId, vlanId);
}

using LimitTree = ARP_RBT<&ARP_IF_TBL_LIMIT::node, CompareVlan>;

bool IsAlarmListed(uint32_t ifIndex, const ARP_COMP_CB *ctx)
{
    for (const ARP_IF_LIMIT_ALARM &alarm : ARP_LIST_Each<&ARP_IF_LIMIT_ALARM::link>(ctx->log->limitAlarms)) {
        if (alarm.ifIndex == ifIndex) {
            return true;
        }
    }
    return false;
}

ARP_IF_LIMIT_ALARM *ListAlarm(const ARP_IFNET *ifnet, uint32_t limit, uint32_t learnt, uint32_t percent,
                              ARP_COMP_CB *ctx)
{
    auto *alarm = ARP_New<ARP_IF_LIMIT_ALARM>(ARP_MEM_MAIN, ctx);
    if (alarm) {
        alarm->ifIndex = ifnet->IfIndex;
        alarm->limit = limit;
        alarm->learntNum = learnt;
        alarm->percent = percent;
        alarm->vrId = ifnet->VrIndex;
        ARP_LIST_Add(ctx->log->limitAlarms, alarm->link);
    }
    return alarm;
}

void ChangeLimit(const ARP_IFNET *ifnet, ARP_IF_TBL_LIMIT *rule, uint32_t limit, uint32_t percent, ARP_COMP_CB *ctx)
{
    const uint32_t oldLimit = rule->limit;
    rule->limit = limit;
    rule->alarmPercent = percent;
    if (limit != oldLimit && percent != 0) {
        ARP_ALARM_DleArpLimitAlarm(ifnet->IfIndex, ARP_LIMIT_CLEAR_RAISED, ctx);
    }
    if (limit > oldLimit) {
        ARP_DFS_ActiveSndIfReq(ifnet->IfIndex, ctx);  // what did not fit before may come now
    }
}

/// Makes the limits of those VLANs that have none.
uint32_t AddLimits(ARP_IFNET *ifnet, uint32_t limit, uint16_t firstVlan, uint16_t lastVlan, uint32_t percent,
                   ARP_COMP_CB *ctx)
{
    const uint32_t vlans = lastVlan - firstVlan + 1u;
    const ARP_Scratch<uint32_t> learnt(ARP_MEM_MAIN, vlans, ctx);
    if (!learnt) {
        return NO_MEMORY;
    }
    ARP_TABLE_CountLearnt(ifnet, firstVlan, lastVlan, learnt.Get(), ctx);
    for (uint32_t i = 0; i < vlans; i++) {
        const auto vlanId = static_cast<uint16_t>(firstVlan + i);
        if (ARP_IFNET_FindLimit(ifnet, vlanId)) {
            continue;
        }
        auto *rule = ARP_New<ARP_IF_TBL_LIMIT>(ARP_MEM_MAIN, ctx);
        if (!rule) {
            return NO_MEMORY;
        }
        rule->limit = limit;
        rule->vlanId = vlanId;
        rule->learntNum = learnt[i];
        rule->alarmPercent = percent;
        ARP_LIST_Add(ifnet->limits, rule->link);
        LimitTree::Add(ifnet->limitTree, *rule, vlanId);
    }
    return 0;
}

}  // namespace

ARP_IF_TBL_LIMIT *ARP_IFNET_FindLimit(const ARP_IFNET *ifnet, uint16_t vlanId)
{
    return LimitTree::Find(ifnet->limitTree, vlanId);
}

uint32_t ARP_IFNET_SetIfTblLimit(ARP_IFNET *ifnet, uint32_t limit, uint16_t firstVlan, uint16_t lastVlan,
                                 uint32_t percent, ARP_COMP_CB *ctx)
{
    if (firstVlan > lastVlan) {
        return 0;
    }
    const uint32_t vlans = lastVlan - firstVlan + 1u;
    uint32_t known = 0;
    for (ARP_IF_TBL_LIMIT &rule : Limits(ifnet->limits)) {
        if (rule.vlanId >= firstVlan && rule.vlanId <= lastVlan) {
            ChangeLimit(ifnet, &rule, limit, percent, ctx);
            known++;
        }
    }
    const uint32_t result = known < vlans ? AddLimits(ifnet, limit, firstVlan, lastVlan, percent, ctx) : 0;
    ARP_IFNET_ReviewAlarm(ifnet, percent ? ARP_LIMIT_CLEAR_COUNT : ARP_LIMIT_CLEAR_DISABLED, ctx);
    return result;
}

void ARP_IFNET_DelIfTblLimit(ARP_IFNET *ifnet, uint16_t firstVlan, uint16_t lastVlan, ARP_COMP_CB *ctx)
{
    for (ARP_IF_TBL_LIMIT &rule : Limits(ifnet->limits)) {
        if (rule.vlanId < firstVlan || rule.vlanId > lastVlan) {
            continue;
        }
        ARP_DFS_ActiveSndIfReq(ifnet->IfIndex, ctx);
        LimitTree::Remove(ifnet->limitTree, rule);
        ARP_LIST_Free<&ARP_IF_TBL_LIMIT::link>(ifnet->limits, rule);
    }
    ARP_IFNET_ReviewAlarm(ifnet, ARP_LIMIT_CLEAR_DISABLED, ctx);
}

void ARP_IFNET_DelTblLimitAllRule(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    ARP_LIST_FreeAll<&ARP_IF_TBL_LIMIT::link>(ifnet->limits);
    ifnet->limitTree = {};
}

void ARP_IFNET_TouchAlarm(const ARP_IF_TBL_LIMIT &limit, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (IsAlarmListed(ifnet->IfIndex, ctx)) {
        return;
    }
    ARP_IF_LIMIT_ALARM *alarm = ListAlarm(ifnet, limit.limit, limit.learntNum, limit.alarmPercent, ctx);
    if (!alarm) {
        return;
    }
    if (!(ifnet->IfExtFlag & ARP_IF_EXT_LIMIT_ALARM)) {
        ifnet->IfExtFlag |= ARP_IF_EXT_LIMIT_ALARM;
        ARP_HA_IF_RealBackup(ifnet, 0, 0, nullptr, ctx);
    }
    ARP_ALARM_ArpLimitThreshold(alarm, ctx);
}

void ARP_IFNET_ReviewAlarm(ARP_IFNET *ifnet, uint32_t clearReason, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF) {
        return;
    }
    const bool isRaised = IsAlarmListed(ifnet->IfIndex, ctx);
    for (const ARP_IF_TBL_LIMIT &rule : Limits(ifnet->limits)) {
        if (rule.alarmPercent != 0 &&
            rule.learntNum > ARP_SEC_GetArpLimitRecoverValue(rule.alarmPercent, rule.limit) &&
            (isRaised || rule.learntNum >= ARP_SEC_GetArpLimitAlarmValue(rule.alarmPercent, rule.limit, ctx))) {
            ARP_IFNET_TouchAlarm(rule, ifnet, ctx);
            return;
        }
    }
    ARP_ALARM_DleArpLimitAlarm(ifnet->IfIndex, clearReason, ctx);
}

void ARP_IFNET_AddAlarmNode(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_IF_TBL_LIMIT *limit = ARP_SEC_PUB_GetArpLimit(ifnet->IfIndex, 0, ctx);
    if (limit && !IsAlarmListed(ifnet->IfIndex, ctx)) {
        ListAlarm(ifnet, limit->limit, ARP_SEC_GetArpLimitAlarmValue(limit->alarmPercent, limit->limit, ctx),
                  limit->alarmPercent, ctx);
    }
}
