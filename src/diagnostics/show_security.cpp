#include "diagnostics/show_security.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_port_sec.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_smart_disc.h"
#include "security/arp_whitelist_base.h"
#include "security/vlan_hosts_query.h"

namespace {

void ShowNode(ARP_TextWriter &page, const ARP_DETECT_NODE &node, ARP_COMP_CB *ctx)
{
    page.Add("  IfIndex = %d    ", node.key.IfIndex)
        .Add("  Detect IP = %x\r\n", node.key.IpAddr)
        .Add("  Can Detect = %d\r\n", !ARP_DETECT_HasEntry(node, ctx))
        .Add("  Backoff Interval = %d\r\n", node.BackoffInterval)
        .Add("  Second Left = %d\r\n", node.SecondLeft)
        .Add("  VrfIndex = %d\r\n", node.VrfIndex)
        .Add("  VrID = %d\r\n\r\n", node.VrID);
}

void AddGateway(ARP_TextWriter &page, const char *kind, const ARP_MFF_GW &gateway)
{
    page.Add("  %-17s= 0x%x\r\n", kind, gateway.GwayIp)
        .Add("  MacAddr          = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(gateway.MacAddr))
        .Add("  DetectTime       = %u\r\n", gateway.DetectTime)
        .Add("  UserCnt          = %u\r\n", gateway.UserCnt)
        .Add("  Ifindex          = %u\r\n", gateway.Ifindex);
}

void AddTrace(ARP_TextWriter &page, const ARP_MFF_GMAC_TRACE &trace)
{
    page.Add("  GwTrace gwayIp = 0x%x\r\n", trace.GwayIp)
        .Add("  OldGwayMac      = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(trace.OldGwayMac))
        .Add("  NewGwayMac      = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(trace.NewGwayMac))
        .Add("  ChangeNum       = %u\r\n", trace.ChangeNum)
        .Add("  LastLogTime     = %u\r\n", trace.LastLogTime);
}

void AddSettings(ARP_TextWriter &page, const ARP_MFF_VLAN_DATA &data)
{
    ARP_MNT_AddLines(page, {{"MffEnable", data.MffEnable, true},
                            {"GWayDetectEn", data.GWayDetectEn, true},
                            {"UsrDetectTransEn", data.UsrDetectTransEn, true},
                            {"LearnDynUsrDis", data.LearnDynUsrDis, true},
                            {"MaxUserNum", data.MaxUserNum, true},
                            {"StaticGateway", data.StaticGateway},
                            {"GwayDetectTimer", ARP_TIMER_PUB_LocalTwl_GetNumber(&data.GwayDetectTimer)}});
    for (const uint32_t server : data.ServerIp) {
        if (server != 0) {
            ARP_MNT_AddLines(page, {{"ServerIp", server}});
        }
    }
}

void ARP_MNT_FillTblProbeCacheInfo(const ARP_SEC_REPLY_PKT_NODE &reply, ARP_TextWriter &page)
{
    page.Add("  IpAddr          = %s \r\n", ARP_IpText(reply.ipAddr).text)
        .Add("  IfIndex         = 0x%x \r\n", reply.ifIndex)
        .Add("  WorkIfIndex     = %u \r\n", reply.data.WorkIfIndex)
        .Add("  MacAddr         = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(reply.data.MacAddr))
        .Add("  PeVid           = %u \r\n", reply.data.PeVid)
        .Add("  CeVid           = %u \r\n", reply.data.CeVid)
        .Add("  \r\n");
}

void AddPoint(ARP_TextWriter &page, const char *name, const ARP_SMARTDISC_POINT &point)
{
    page.Add("  %-15s = ifindex(%u) net(0x%x) mask(0x%x) ip(%s)\r\n", name, point.ifIndex, point.network, point.mask,
             ARP_IpText(point.ipAddr).text);
}

void AddTime(ARP_TextWriter &page, const char *name, const ZEL_SYSTIME &time)
{
    page.Add("  %-15s = %04d-%02d-%02d %02d:%02d:%02d \r\n", name, time.year, time.month, time.day, time.hour,
             time.minute, time.second);
}

void ARP_COR_SMARTDISC_PrintCbInfo(ARP_TextWriter &page, const ARP_SMARTDISC_CB &cb)
{
    constexpr uint32_t MAX_SHOWN = 50, IN_A_LINE = 5;
    page.Add("  Interval        = %u \r\n", cb.Interval)
        .Add("  Count           = %u \r\n", cb.Count)
        .Add("  Timer ID        = 0x%x \r\n", static_cast<uint32_t>(cb.timer));
    AddTime(page, "TimerStart", cb.TimerStart);
    AddTime(page, "TimerEnd", cb.TimerEnd);
    page.Add("  PktSendPeriod   = %u \r\n", cb.PktSendPeriod)
        .Add("  PktSendTotal    = %u \r\n", cb.PktSendTotal)
        .Add("  DiscToStart     = %u \r\n", cb.DiscToStart);
    AddPoint(page, "StartSend", cb.StartSend);
    AddPoint(page, "EndSend", cb.EndSend);
    page.Add("  IntfNum         = %u", cb.interfaces.count);
    uint32_t shown = 0;
    for (const ARP_SMARTDISC_INTF &intf : ARP_RBT_Each<&ARP_SMARTDISC_INTF::node>(cb.interfaces)) {
        if (shown == MAX_SHOWN) {
            return;
        }
        page.Add("%s%04u  ", shown++ % IN_A_LINE == 0 ? "\r\n      " : "", intf.ifIndex);
    }
}

}  // namespace

uint32_t ARP_MNT_GetLinkDetect(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex;
    if (!ARP_MNT_ReadNumbers(page, query, "link-detect <ifindex> ", {{&ifIndex, "ifindex"}})) {
        return 0;
    }
    const ARP_LINK_NODE *link = ARP_LINK_TREE::Find(ctx->link->links, ifIndex);
    if (!link) {
        page.Add("Info: The link-data does not exist.\r\n\r\n");
        return 0;
    }
    ARP_MNT_AddLines(page,
                     {{"IfIndex", link->IfIndex},
                      {"DetectMode", link->DetectMode},
                      {"DetectTimes", link->DetectTimes},
                      {"DetectInterval", link->DetectInterval},
                      {"DetectIpAddr", link->DetectIpAddr},
                      {"CurrentTimes", link->CurrentTimes},
                      {"LinkState", static_cast<uint32_t>(link->LinkState)},
                      {"uiSrvAck", link->uiSrvAck},
                      {"uiDetectSrcAddr", link->uiDetectSrcAddr},
                      {"uiDetectTimerId", static_cast<uint32_t>(link->uiDetectTimerId)},
                      {"uiSmthTransId", link->uiSmthTransId}},
                     " \r\n");
    page.Add("  \r\n");
    return 0;
}

uint32_t ARP_MNT_DetectInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_DETECT_BLOCK &block = *ctx->detect;
    ARP_DETECT_KEY key;
    if (query->uiArgc == 0) {
        page.Add("ARP detect info:\r\n")
            .Add("  Timer      = %s\r\n", block.timer ? "Run" : "Stop")
            .Add("  Nodes      = %d\r\n", block.nextHops.count)
            .Add("  Current If = %d\r\n", block.current.IfIndex)
            .Add("  Current IP = 0x%x\r\n", block.current.IpAddr);
    } else if (query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data arp-detect-info [ <ifIndex> "
            "<ipaddr> ])\r\n\r\n");
    } else if (DUX_StrToUint32(query->apcArgs[0], &key.IfIndex) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
    } else if (DUX_StrToIpAddr(query->apcArgs[1], &key.IpAddr) != 0) {
        page.Add("Info: Input ipaddr error.\r\n\r\n");
    } else if (const ARP_DETECT_NODE *node = ARP_DETECT_TREE::Find(block.nextHops, key)) {
        ShowNode(page, *node, ctx);
    } else {
        page.Add("Info: The record does not exist.\r\n\r\n");
    }
    return 0;
}

uint32_t ARP_MNT_GetMffInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vlanId, vrId;
    if (!ARP_MNT_ReadNumbers(page, query, "mff-info <vlan-id> <vsid>", {{&vlanId, "vlanid"}, {&vrId, "vsid"}})) {
        return 0;
    }
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(vlanId), vrId};
    const ARP_VLAN_NODE *vlan = vlanId <= ARP_VLAN_MAX ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (!vlan || !vlan->mff) {
        page.Add(vlan ? "Info: Have not enabled MAC-Forced Forwarding in specified VLAN.\r\n\r\n"
                      : "Info: The VLAN does not exist.\r\n\r\n");
        return 0;
    }
    const ARP_MFF_VLAN_DATA &data = *vlan->mff;
    if (query->uiIndex == 0) {
        AddSettings(page, data);
    }
    // Each has a page of its own: the static gateways, the dynamic ones, and then the changes of their MACs.
    const uint32_t index = query->uiIndex, statics = data.staticGateways.count;
    const uint32_t gateways = statics + data.dynamicGateways.count;
    if (const auto *fixed = RecordAt<&ARP_MFF_GW::node>(data.staticGateways, index)) {
        AddGateway(page, "static GwayIp", *fixed);
    } else if (const auto *found = RecordAt<&ARP_MFF_GW::node>(data.dynamicGateways, index - statics)) {
        AddGateway(page, "dynamic GwayIp", *found);
    } else if (const auto *trace = RecordAt<&ARP_MFF_GMAC_TRACE::link>(data.macTraces, index - gateways)) {
        AddTrace(page, *trace);
    }
    query->uiEnd = index + 1 >= gateways + data.macTraces.count;
    return 0;
}

uint32_t ARP_MNT_tblProbeCacheInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex, ipAddr;
    if (query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data tbl-probe-cache <ifIndex> "
            "<ipAddr>)\r\n\r\n");
    } else if (DUX_StrToUint32(query->apcArgs[0], &ifIndex) != 0) {
        page.Add("Info: Input ifIndex error.\r\n\r\n");
    } else if (DUX_StrToIpAddr(query->apcArgs[1], &ipAddr) != 0) {
        page.Add("Info: Input ipAddr error.\r\n\r\n");
    } else if (const ARP_SEC_REPLY_PKT_NODE *reply = ARP_SEC_ReplyPkt_Search(ifIndex, ipAddr, ctx)) {
        ARP_MNT_FillTblProbeCacheInfo(*reply, page);
    } else {
        page.Add("Info: No data.\r\n\r\n");
    }
    return 0;
}

uint32_t ARP_Port_Sec_MntGetPortSec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex;
    if (!ARP_MNT_ReadNumbers(page, query, "port-sec <ifindex> ", {{&ifIndex, "ifindex"}})) {
        return 0;
    }
    const ARP_PORT_SEC_NODE *port = ARP_PORT_SEC_TREE::Find(ctx->portSec->ports, ifIndex);
    if (!port) {
        page.Add("Info: The data does not exist.\r\n\r\n");
        return 0;
    }
    ARP_MNT_AddLines(page,
                     {{"IfIndex", port->IfIndex},
                      {"LearnUserEn", port->LearnUserEn},
                      {"UserMax", port->UserMax},
                      {"CurUserNum", port->CurUserNum},
                      {"AddFailNum", port->AddFailNum},
                      {"UpdFailNum", port->UpdFailNum}},
                     " \r\n");
    page.Add("  \r\n");
    return 0;
}

uint32_t ARP_MNT_GetSmartDiscInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vsId;
    if (query->uiArgc != 1) {
        page.Add(
            "Info: Please input correct para. (For example: display arp inner-data smart-discover <vsid>)\r\n\r\n");
        return 0;
    }
    if (!ARP_MNT_ReadNumbers(page, query, "smart-discover <vsid>", {{&vsId, "vsid"}})) {
        return 0;
    }
    if (const ARP_SMARTDISC_CB *cb = ARP_SMARTDISC_TREE::Find(ctx->smartDisc->systems, vsId)) {
        ARP_COR_SMARTDISC_PrintCbInfo(page, *cb);
    } else {
        page.Add("Info: The VS data does not exist.\r\n\r\n");
    }
    return 0;
}

uint32_t ARP_MNT_WhitelistInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ROWS = 20;
    constexpr char RULE[] = "-------------------------------------------------\n";
    if (query->uiArgc != 0) {
        return 0;
    }
    if (query->uiIndex == 0) {
        page.Add("%s  IP Address                 VrId       PeerIndex\n%s", RULE, RULE);
    }
    uint32_t row = 0;
    const uint32_t first = query->uiIndex * ROWS;
    for (const ARP_PEER_ADDR &address : ARP_RBT_Each<&ARP_PEER_ADDR::node>(ctx->whitelist->addresses)) {
        for (const ARP_PEER_INDEX &peer : ARP_RBT_Each<&ARP_PEER_INDEX::node>(address.peers)) {
            if (row == first + ROWS) {
                query->uiEnd = 0;
                return 0;
            }
            if (row++ >= first) {
                page.Add("  %-26s %-10u %u\n", ARP_IpText(address.ipAddr).text, peer.key.vrId, peer.key.peerIndex);
            }
        }
    }
    page.Add("\r\n");
    return 0;
}
