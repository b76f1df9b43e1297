#include "diagnostics/show_table.h"

#include <iterator>

#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "frame/arp_common.h"
#include "frame/text.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_miss.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"

namespace {

constexpr char NO_IFNET[] = "Info: The ifnet does not exist.\r\n\r\n";

void ARP_MNT_Pri_GetArpTableTnlInfo(ARP_TextWriter &page, const ARP_TBL_ENTRY &entry)
{
    const ARP_TBL_TNL_INFO &tunnel = *entry.tunnel;
    ARP_MNT_AddLines(page, {{"TunnelType", tunnel.TunnelType},
                            {"TunnelVrfId", tunnel.TunnelVrfId},
                            {"TunnelId", tunnel.TunnelId},
                            {"TunnelEncapId", tunnel.TunnelEncapId}});
    if (entry.Encaptype != ARP_TBL_ENCAP_IPV6) {
        ARP_MNT_AddLines(page, {{"TunnelSrcIp", tunnel.TunnelSrcIp}, {"TunnellDstIp", tunnel.TunnellDstIp}});
        return;
    }
    char text[64];
    page.Add("  %-16s = %s\r\n", "TunnelSrcIpv6", ARP_Inet_Ntop6(tunnel.TunnelSrcIpv6, text, sizeof text))
        .Add("  %-16s = %s\r\n", "TunnellDstIpv6", ARP_Inet_Ntop6(tunnel.TunnellDstIpv6, text, sizeof text));
}

void ARP_MNT_Pri_GetArpTableData(ARP_TextWriter &page, const ARP_TBL_ENTRY &entry)
{
    ARP_MNT_AddLines(page, {{"IpAddr", entry.key.IpAddr},
                            {"ArpType", entry.key.ArpType},
                            {"VrfIndex", entry.key.VrfIndex},
                            {"VrIndex", entry.key.VrIndex},
                            {"CplxType", entry.key.CplxType},
                            {"IfIndex", entry.IfIndex},
                            {"WorkIfIndex", entry.WorkIfIndex},
                            {"uiWorkMainIfIndex", entry.uiWorkMainIfIndex},
                            {"FlowId", entry.FlowId},
                            {"NetRole", entry.NetRole},
                            {"UnAgeing", entry.UnAgeing},
                            {"BridgeID", entry.BridgeID},
                            {"PeVid", entry.PeVid},
                            {"CeVid", entry.CeVid},
                            {"EgressNickName", entry.EgressNickName}});
    ARP_MNT_AddMac(page, "MacAddr", entry.MacAddr);
    ARP_MNT_AddLines(page, {{"ArpStatusFlag", entry.ArpStatusFlag},
                            {"ItermVer", entry.ItermVer},
                            {"FixFlag", entry.FixFlag},
                            {"DelFlag", entry.DelFlag},
                            {"FlushFilterFlag", entry.FlushFilterFlag},
                            {"TblControlFlag", entry.TblControlFlag},
                            {"AskTimes", entry.AskTimes},
                            {"LastUpdateTick", entry.LastUpdateTick},
                            {"LastHiUpdateTick", entry.LastHiUpdateTick},
                            {"LearnTime", entry.LearnTime},
                            {"SendAckUnlockTime", entry.SendAckUnlockTime},
                            {"TimeoutType", entry.TimeoutType},
                            {"Encaptype", entry.Encaptype},
                            {"BridgeType", entry.BridgeType},
                            {"UpDateFlag", entry.UpDateFlag},
                            {"ExpireTime(s)", entry.ExpireTime},
                            {"TblVer", entry.TblVer},
                            {"VeriFlag", 0u},
                            {"TnlListIsEmpty", !entry.tunnel || !entry.tunnel->link.Linked()},
                            {"TableSubType", entry.TableSubType},
                            {"MlagId", entry.MlagId},
                            {"Source", entry.Source},
                            {"MlagBatchFlag", entry.MlagBatchFlag},
                            {"TimerHandle", ARP_TIMER_PUB_LocalTwl_GetNumber(&entry.timer)},
                            {"ActiveMode", entry.ActiveMode},
                            {"DelayDetectTimes", entry.DelayDetectTimes}});
    if (entry.tunnel) {
        ARP_MNT_Pri_GetArpTableTnlInfo(page, entry);
    }
    page.Add("  \r\n");
}

/// The entry of an address that the page shows, or null; `index` passes the others.
template <class Tree, class Entries>
const ARP_TBL_ENTRY *FindEntry(const Entries &entries, uint32_t ipAddr, uint32_t wanted, uint32_t *index)
{
    for (const ARP_TBL_ENTRY *entry = Tree::AtOrAfter(entries, {.IpAddr = ipAddr});
         entry && entry->key.IpAddr == ipAddr; entry = Tree::Next(entries, *entry)) {
        if ((*index)++ == wanted) {
            return entry;
        }
    }
    return nullptr;
}

constexpr const char *PACKET_NAMES[] = {
    "RCVREQ",         "RCVREPLY",         "SNDREQ",          "SNDREPLY",         "RCVMISS",
    "SNDREQ_MISS",    "SNDREQ_DETECT",    "SNDREQ_SLA",      "MALLOCALL",        "MBUFERR",
    "IFNOTEXIST",     "IFDOWN",           "VLANNOTEXIST",    "PVNOTEXIST",       "PVDOWN",
    "MBUFNOTOKEN",    "MBUFSNDFAIL",      "CHKHEAD",         "CHKSRCMAC",        "CHKIP",
    "CHKGRATEN",      "CHKIPPOOL",        "CHKMACVAL",       "CHKSUPP",          "CHKNOPOLICY",
    "IPCONFLICT",     "IPNETORBROADCAST", "IPNOTSAMENET",    "DAICHKFAIL",       "MACARP_CNT",
    "MACARP_SUCCCNT", "PIPEIDERR",        "MACERR",          "SNDGRATIS",        "RCVGRATIS",
    "NOGROUPID",      "CHKFLOWID",        "DROPFORLIMIT",    "DROPFORCFG",       "DROPFOROTHER",
    "BRIDGEDOMAIN",   "ARPPROBE",         "DSTIPNOTLOCALIP", "DISCARDGRATISARP",
};
static_assert(std::size(PACKET_NAMES) == ARP_PKT_STAT_DISCARDGRATISARP + 1);

constexpr const char *REQUEST_DROP_NAMES[ARP_KPI_DROP_SLOTS] = {
    "CHKHEAD",          "CHKSRCMAC",    "CHKIP",     "IPCONFLICT",      "CHKNOPOLICY", "PVNOTEXIST",
    "PVDOWN",           "CHKMACVAL",    "CHKSUPP",   "IFDOWN",          "IFNOTEXIST",  "BRIDGEDOMAIN",
    "IPNETORBROADCAST", "IPNOTSAMENET", "CHKIPPOOL", "DSTIPNOTLOCALIP", "OTHERS",
};

constexpr const char *DELETION_NAMES[ARP_STAT_DEL_COUNT] = {
    "EXPIRE", "RESET",     "CFGSTATIC", "IFDOWN",   "IFDEL",     "IPDEL",      "LOCALCEDEL", "FLOWDEL",
    "HADEL",  "STATICDEL", "FAKEDEL",   "DOT1QDEL", "IFINFOCHG", "IFDNRESDEL", "EXPRESDEL",  "DATAAGTDEL",
};

constexpr const char *METRIC_DELETION_NAMES[ARP_KPI_DEL_SLOTS] = {
    "EXPIRE", "RESET", "CFGSTATIC", "IFDEL", "IPDEL", "LOCALCEDEL", "STATICDEL", "FAKEDEL", "DOT1QDEL", "IFINFOCHG",
};

template <size_t Count>
void AddCounters(ARP_TextWriter &page, const char *const (&names)[Count], const uint32_t *counters)
{
    for (const char *name : names) {
        page.Add("  %-18s = %u \r\n", name, *counters++);
    }
}

/// Which counters a display is about.
struct Counters {
    const ARP_PKT_STAT *packets = nullptr;
    const uint32_t *requestDrops = nullptr;  // for the metrics, or null
};

/// False after it wrote why there are none.
bool FindCounters(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, Counters *counters, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "pkt-stat [ <ifindex> | <vlanid> <vsid>]";
    uint32_t first = 0, vrId = 0;
    if (query->uiArgc == 0) {
        *counters = {&ctx->stat->pkt, ctx->kpi->requestDrops};
        return true;
    }
    if (query->uiArgc == 1) {
        if (!ARP_MNT_ReadNumbers(page, query, USAGE, {{&first, "ifindex"}})) {
            return false;
        }
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(first, ctx);
        if (!ifnet) {
            page.Add(NO_IFNET);
            return false;
        }
        const ARP_KPI_IFNET *metrics = ARP_KPI_IFNET_GetIfnetByIfKey(first, ctx);
        *counters = {ifnet->pktStat, metrics ? metrics->requestDrops : nullptr};
        return true;
    }
    if (!ARP_MNT_ReadNumbers(page, query, USAGE, {{&first, "vlanid"}, {&vrId, "vsid"}})) {
        return false;
    }
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(first), vrId};
    const ARP_VLAN_NODE *vlan = first <= ARP_VLAN_MAX ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (!vlan) {
        page.Add("Info: The VLAN does not exist.\r\n\r\n");
        return false;
    }
    *counters = {vlan->pktStat, nullptr};
    return true;
}

}  // namespace

uint32_t ARP_MNT_GetArpTableByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 1 && query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data arp-by-ip <ipaddr> [ <ifindex> "
            "])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    uint32_t ipAddr = 0, ifIndex = 0, index = 0;
    if (DUX_StrToIpAddr(query->apcArgs[0], &ipAddr) != 0) {
        page.Add("Info: Input ipaddr error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_TBL_ENTRY *entry = nullptr;
    if (query->uiArgc == 2) {
        if (DUX_StrToUint32(query->apcArgs[1], &ifIndex) != 0) {
            page.Add("Info: Input ifindex error.\r\n\r\n");
            return ARP_RESULT_OK;
        }
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
        if (!ifnet) {
            page.Add(NO_IFNET);
            return ARP_RESULT_OK;
        }
        entry = FindEntry<ARP_TBL_IF_TREE>(ifnet->entries, ipAddr, query->uiIndex, &index);
    } else {
        entry = FindEntry<ARP_TBL_TREE>(ctx->table->staticEntries, ipAddr, query->uiIndex, &index);
        if (!entry) {
            entry = FindEntry<ARP_TBL_TREE>(ctx->table->invalidStatic, ipAddr, query->uiIndex, &index);
        }
    }
    if (entry) {
        ARP_MNT_Pri_GetArpTableData(page, *entry);
        query->uiEnd = 0;
    } else if (index == 0) {
        page.Add("Info: No data.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_Test(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const auto add = [&](const char *what, const ARP_TBL_KEY &key) {
        page.Add("  %s = IP:%u TYPE:%u VR:%u VPN:%u \r\n", what, key.IpAddr, key.ArpType, key.VrIndex, key.VrfIndex);
    };
    if (query->uiArgc != 0 && query->uiArgc != 2) {
        page.Add("Info: Pls input correct para.(For example: display arp inner-data test <ip> <type>)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const DUX_RBT_TREE &entries = ctx->table->staticEntries;
    const ARP_TBL_ENTRY *found = nullptr;
    ARP_TBL_KEY key{};
    if (query->uiArgc == 2) {
        uint32_t type = 0;
        if (DUX_StrToIpAddr(query->apcArgs[0], &key.IpAddr) != 0 || DUX_StrToUint32(query->apcArgs[1], &type) != 0 ||
            type > ARP_TBL_TYPE_RD) {
            page.Add("Info: Pls input correct para.\r\n\r\n");
            return ARP_RESULT_OK;
        }
        key.ArpType = static_cast<uint8_t>(type);
        found = ARP_TBL_TREE::Find(entries, key);
    }
    page.Add("  Total ARP number = %u \r\n", ARP_TABLE_Get_TotalNum(ctx));
    if (query->uiArgc == 2) {
        add(found ? "Find ARP info" : "Cannot Find ARP info", found ? found->key : key);
    }
    page.Add("  Show current ARP information \r\n");
    for (const ARP_TBL_ENTRY *entry = ARP_TBL_TREE::First(entries); entry && !page.Cut();
         entry = ARP_TBL_TREE::Next(entries, *entry)) {
        add("ARP info", entry->key);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPktStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    Counters counters;
    if (!FindCounters(page, query, &counters, ctx)) {
        return ARP_RESULT_OK;
    }
    if (counters.packets) {
        AddCounters(page, PACKET_NAMES, counters.packets->counter);
    } else {
        page.Add("Info: There is no packet record.\r\n");
    }
    const ZEL_SYSTIME &time = ctx->log->rcvMbufTime;
    page.Add("  %-18s = %4u-%02u-%02u %02u:%02u:%02u:%03u \r\n", "MBUF_TIMEUPDATE", time.year, time.month, time.day,
             time.hour, time.minute, time.second, time.millisecond)
        .Add("  \r\n");
    if (counters.requestDrops) {
        page.Add("Incremental statistics of discarding request packets: \r\n");
        AddCounters(page, REQUEST_DROP_NAMES, counters.requestDrops);
        page.Add("  \r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_Get_GetTblInfoStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const uint32_t *deletions = ctx->kpi->deletions;
    uint32_t added = ctx->kpi->addedNum;
    if (query->uiArgc == 0) {
        AddCounters(page, DELETION_NAMES, ctx->history->deleted);
    } else {
        uint32_t ifIndex = 0;
        if (!ARP_MNT_ReadNumbers(page, query, "tbl-stat [ <ifindex> ]", {{&ifIndex, "ifindex"}})) {
            return ARP_RESULT_OK;
        }
        if (!ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
            page.Add(NO_IFNET);
            return ARP_RESULT_OK;
        }
        const ARP_KPI_IFNET *metrics = ARP_KPI_IFNET_GetIfnetByIfKey(ifIndex, ctx);
        deletions = metrics ? metrics->deletions : nullptr;
        added = metrics ? metrics->addedNum : 0;
        page.Add("  Statistics of deleting arp tables based on interfaces are not supported.\r\n");
    }
    page.Add("  \r\n");
    if (added == 0 && !deletions) {
        return ARP_RESULT_OK;
    }
    page.Add("Incremental statistics of deleting arp tables: \r\n  %-18s = %u \r\n", "ArpTblAddCnt", added);
    if (deletions) {
        AddCounters(page, METRIC_DELETION_NAMES, deletions);
    }
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetMissAmerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ipAddr, ifIndex;
    if (query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data missamer-info <ipaddr> <ifindex>)"
            "\r\n\r\n");
        return 0;
    }
    if (DUX_StrToIpAddr(query->apcArgs[0], &ipAddr) != 0) {
        page.Add("Info: Input ipaddr error.\r\n\r\n");
        return 0;
    }
    if (DUX_StrToUint32(query->apcArgs[1], &ifIndex) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
        return 0;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
        return 0;
    }
    const ARP_MISS_AMER_NODE *node = ARP_MISS_Amer_LookupNode(ifnet, ipAddr, ctx);
    if (!node) {
        page.Add("Info: No data.\r\n\r\n");
        return 0;
    }
    page.Add("  IpAddr     = 0x%x \r\n", node->IpAddr)
        .Add("  IfIndex    = 0x%x \r\n", node->IfIndex)
        .Add("  AmerceTime = %u \r\n", node->AmerceTime)
        .Add("  AmerceCnt  = %u \r\n", node->AmerceCnt)
        .Add("  ForceSendFlag  = %u \r\n", node->ForceSendFlag)
        .Add("  \r\n");
    return 0;
}
