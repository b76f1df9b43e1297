#include "diagnostics/show_statistics.h"

#include <cstring>
#include <iterator>
#include <numeric>

#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "frame/text.h"
#include "frame/tree.h"
#include "frame/arp_bas_partner.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_te.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/notices.h"
#include "table/arp_bas_vr.h"

namespace {

void ShowNotice(ARP_TextWriter &page, uint32_t type, const ARP_NOTICE &notice)
{
    WireReader value = notice.value.Read();
    if (type == ARP_ALARM_SWIFT) {
        ARP_MNT_AddColumn(page, 14,
                          {{"ipAddr", value.U32(24)},
                           {"vrId", value.U32(16)},
                           {"vrfId", value.U32(20)},
                           {"oldIf", value.U32(0)},
                           {"newIf", value.U32(4)},
                           {"oldFlow", value.U32(8)},
                           {"newFlow", value.U32(12)},
                           {"transNo", notice.number}});
        return;
    }
    ARP_MNT_AddColumn(page, 14,
                      {{"ipAddr", value.U32(4)},
                       {"flowId", value.U32(8)},
                       {"portIf", value.U32(0)},
                       {"vlanId", value.U16(18)},
                       {"state", notice.isAcknowledged ? 2u : 1u},
                       {"rcvScnd", notice.createSecond},
                       {"logSnd", notice.ackSecond},
                       {"tansNo", notice.number}});
    ARP_MNT_AddColumn(page, 14, "MacAddr", value.Mac(12));
}

/// The notices that a subscriber was sent about an address: "<pid> <ipaddr> swift" or "ipconf".
uint32_t ARP_MNT_ShowSubscriber(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t pid = 0, ipAddr = 0;
    if (DUX_StrToUint32(query->apcArgs[0], &pid) != 0) {
        page.Add("Info: Input pid error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (!ARP_Partner_GetItemByPid(pid, ctx)) {
        page.Add("Info: The partner does not exist.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToIpAddr(query->apcArgs[1], &ipAddr) != 0) {
        page.Add("Info: Input ipAddr error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const bool isSwift = std::strcmp(query->apcArgs[2], "swift") == 0;
    if (!isSwift && std::strcmp(query->apcArgs[2], "ipconf") != 0) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data alarm <pid> <ipaddr> {swift | "
            "ipconf})\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const uint32_t type = isSwift ? ARP_ALARM_SWIFT : ARP_ALARM_IP_CONFLICT;
    const ARP_ALARM_TYPE_NODE *subscription = ARP_ALARM_SearchNode(ARP_ALARM_SearchPidNode(pid, ctx), type);
    if (!subscription) {
        page.Add("Info: The partner does not reg alarm srv.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_MNT_AddColumn(
        page, 14,
        {{"nodeCnt", subscription->notices.count}, {"timerId", static_cast<uint32_t>(subscription->remindTimer)}});
    uint32_t index = query->uiIndex;
    for (const ARP_NOTICE &notice : ARP_LIST_Each<&ARP_NOTICE::link>(subscription->notices)) {
        if (notice.value.Read().U32(isSwift ? 24 : 4) == ipAddr && index-- == 0) {
            ShowNotice(page, type, notice);
            query->uiEnd = 0;
            return ARP_RESULT_OK;
        }
    }
    if (query->uiIndex == 0) {
        page.Add("Info: No data.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

void ARP_MNT_PrintArpFailtrueAlarm(ARP_TextWriter &page, const ARP_TE_NODE &nextHop)
{
    page.Add("  ARP Fail (NextHop=%s Interface=%u vsId=%u VPNIndex=%u InstanceId=%u)\r\n",
             ARP_IpText(nextHop.ipAddr).text, nextHop.ifIndex, nextHop.vrId, nextHop.vrfIndex, 0U);
}

/// One alarm, or the first ones when neither VR, VPN nor address is told.
void ARP_MNT_GetArpFailtrueAlarm(ARP_TextWriter &page, const char *const *arguments, ARP_COMP_CB *ctx)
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
        const ARP_TE_NODE *nextHop = ARP_BAS_TE_Search(key, ctx);
        if (nextHop && nextHop->isAlarmed) {
            ARP_MNT_PrintArpFailtrueAlarm(page, *nextHop);
        }
        return;
    }
    uint32_t count = 0;
    ARP_TE_ForEachAlarm(ctx, [&](const ARP_TE_NODE &nextHop) {
        if (count++ < SHOWN) {
            ARP_MNT_PrintArpFailtrueAlarm(page, nextHop);
        }
    });
}

}  // namespace

uint32_t ARP_MNT_GetKpiInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_KPI_BLOCK &block = *ctx->kpi;
    const auto &[physicalMax, vlanifMax, vbdifMax, trunkMax, veMax] = block.maxNum;
    const auto &[physical, vlanif, vbdif, trunk, ve] = block.num;
    if (query->uiArgc > 1) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data kpi-info [kpi-interface])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiArgc == 0) {
        page.Add("  PhyIfKpiLmt = 0x%x, PhyIfKpiCount = 0x%x \r\n", physicalMax, physical)
            .Add("  VlanIfKpiLmt = 0x%x, VlanIfKpiCount = 0x%x \r\n", vlanifMax, vlanif)
            .Add("  VbdIfKpiLmt = 0x%x, VbdIfKpiCount = 0x%x  \r\n", vbdifMax, vbdif)
            .Add("  TrunkIfKpiLmt = 0x%x, TrunkIfKpiCount = 0x%x \r\n", trunkMax, trunk)
            .Add("  GlobalVEKpiLmt = 0x%x, GlobalVEKpiCount = 0x%x \r\n", veMax, ve)
            .Add("  \r\n");
        return ARP_RESULT_OK;
    }
    if (std::strcmp(query->apcArgs[0], "kpi-interface") != 0) {
        page.Add("Info: Pls input correct para.(For example: display arp inner-data kpi-info kpi-interface)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiIndex == 0) {
        page.Add("  List of registered KPI interfaces(total %u): \r\n",
                 std::accumulate(std::begin(block.num), std::end(block.num), 0u));
    }
    const ARP_KPI_IFNET *ifnet = RecordAt<&ARP_KPI_IFNET::node>(block.ifnets, query->uiIndex);
    if (!ifnet) {
        page.Add("  \r\n");
        return ARP_RESULT_OK;
    }
    if (ifnet->ifName[0] != '\0') {
        page.Add("  %s (%u) \r\n", ifnet->ifName, ifnet->ifIndex);
    } else {
        page.Add("  unsubscribe-ifname (%u)\r\n", ifnet->ifIndex);
    }
    query->uiEnd = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetTeInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SHOWN = 20;
    uint32_t numbers[2] = {0, 1};  // the VR, and the next hop to begin with
    if (query->uiArgc > std::size(numbers)) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data te [ <vsid> <startpos> ])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    for (uint32_t i = 0; i < query->uiArgc; i++) {
        if (DUX_StrToUint32(query->apcArgs[i], &numbers[i]) != 0) {
            page.Add("Info: Input vsid error.\r\n\r\n");
            return ARP_RESULT_OK;
        }
    }
    const auto [vrId, start] = numbers;
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: The VS does not exist.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_TE_BLOCK &counts = *ctx->te;
    uint32_t alarms = 0;
    ARP_TE_ForEachAlarm(ctx, [&](const ARP_TE_NODE &) { alarms++; });
    page.Add("  Total Alarm Num = %u  VrId = %u Te Node Num = %u\r\n", alarms, vrId, vr->teNodes.count)
        .Add("  Batch Te [Add=%u  Del=%u] Real Te [Add=%u  Del=%u]\r\n", counts.batchAdds, counts.batchDeletes,
             counts.realAdds, counts.realDeletes)
        .Add("  Alarm Success [Add=%u  Del=%u] Alarm Fail [Add=%u  Del=%u]\r\n", counts.raised, counts.cleared,
             counts.raiseFailed, counts.clearFailed);
    const uint32_t first = start == 0 ? 1 : start;
    uint32_t position = 0;
    for (const ARP_TE_NODE &nextHop : ARP_RBT_Each<&ARP_TE_NODE::node>(vr->teNodes)) {
        if (++position < first) {
            continue;
        }
        if (position - first >= SHOWN) {
            break;
        }
        const ARP_Text<160> line("  ARP Te Info (NextHop=%s Interface=%u VPNIndex=%u InstanceId=%u AlarmStatus=%u)\r\n",
                                 ARP_IpText(nextHop.ipAddr).text, nextHop.ifIndex, nextHop.vrfIndex, nextHop.instanceId,
                                 uint32_t{nextHop.isAlarmed});
        if (std::strlen(line.text) > page.Room()) {
            break;  // so one sees where to go on
        }
        page.Add("%s", line.text);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetSwiftInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_SWIFT_KEY key;
    if (!ARP_MNT_ReadNumbers(page, query, "swift <ipAddr> <vrId> <vrfId>",
                             {{&key.ipAddr, "ipAddr", true}, {&key.vrId, "vrId"}, {&key.vrfIndex, "vrfId"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_STAT_SWIFT_NODE *swift = ARP_SWIFT_TREE::Find(ctx->swift->tree, key);
    if (!swift) {
        page.Add("Info: No data.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_SWIFT_MOVE &first = swift->first, &last = swift->last;
    ARP_MNT_AddColumn(page, 14,
                      {{"totalCnt", ctx->swift->nodes.count},
                       {"ipAddr", key.ipAddr},
                       {"vrId", key.vrId},
                       {"vrfId", key.vrfIndex},
                       {"vlanId", swift->peVid},
                       {"swiftCnt", swift->moveNum},
                       {"fstOldIf", first.oldIfIndex},
                       {"fstNewIf", first.newIfIndex},
                       {"fstOldFlow", first.oldFlowId},
                       {"fstNewFlow", first.newFlowId},
                       {"lastOldIf", last.oldIfIndex},
                       {"lastNewIf", last.newIfIndex},
                       {"lastOldFlow", last.oldFlowId},
                       {"lastNewFlow", last.newFlowId}});
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetUsrTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_USER_TRACE_KEY key;
    if (!ARP_MNT_ReadNumbers(page, query, "usrtrace-info <ipaddr> <ifindex>",
                             {{&key.ipAddr, "ipaddr", true}, {&key.ifIndex, "ifindex"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_USER_TRACE *trace = ARP_USER_TRACE_TREE::Find(ctx->userTrace->tree, key);
    if (!trace) {
        page.Add("Info: No data.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_MNT_AddColumn(page, 10,
                      {{"IpAddr", trace->ipAddr},
                       {"IfIndex", trace->ifIndex},
                       {"BridgeID", trace->vlanOrBdId},
                       {"Pevid", trace->peVid},
                       {"Cevid", trace->ceVid}});
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isNextHop = query->uiArgc != 0 && std::strcmp(query->apcArgs[0], "te") == 0;
    if (query->uiArgc != (isNextHop ? 5 : 3)) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data alarm {<te> <vsid> <vrfIndex> "
            "<ipaddr> <ifIndex>} | {<pid> <ipaddr> {swift | ipconf}})\r\n\r\n");
    } else if (isNextHop) {
        ARP_MNT_GetArpFailtrueAlarm(page, query->apcArgs + 1, ctx);
    } else {
        return ARP_MNT_ShowSubscriber(page, query, ctx);
    }
    return ARP_RESULT_OK;
}
