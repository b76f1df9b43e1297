#include "management/arp_bas_svr_qry.h"

#include <iterator>

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_pkt_srv.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_anyway_proxy.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/arp_stat_trace_swift.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t ANY_FLOW = 0xFFFFFFFF;

/// Shows the records of a list that are wanted; a page goes on where the one before ended.
template <auto Link, class Takes, class Pack>
uint32_t ShowList(const ARP_LIST &list, CMF_QUERY *query, uint32_t classId, Takes takes, Pack pack, uint32_t room = 0)
{
    ARP_QRY_Page<uint32_t> page(query, classId, room);
    uint32_t position = 0;
    for (const auto &record : ARP_LIST_Each<Link>(list)) {
        if (takes(record) && position++ >= page.from && !page.Show(pack(record), position - 1, position)) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

/// The bytes as they came, sixteen a line.
std::array<uint8_t, 343> PackErrPkt(const ARP_STAT_ERR_PKT &packet)
{
    constexpr size_t TEXT_AT = 59, TEXT_ROOM = 256, LINE = 16;
    ARP_QRY_Record<343> record;
    record.At(0).U32(packet.ifIndex);
    record.Time(52, packet.time);
    ARP_TextWriter text(reinterpret_cast<char *>(&record.bytes[TEXT_AT]), TEXT_ROOM);
    for (size_t i = 0; i < ARP_WIRE_LENGTH; i++) {
        const bool isLast = (i + 1) % LINE == 0 || i + 1 == ARP_WIRE_LENGTH;
        text.Add(" %02X%s", packet.packet[i], isLast ? "\r\n" : "");
    }
    return record.bytes;
}

std::array<uint8_t, 117> ARP_SH_QRY_PackSrvRecord(const ARP_PKT_SRV_RECORD &exchange)
{
    constexpr size_t TEXT_ROOM = 10;
    ARP_QRY_Record<117> record;
    ARP_TextWriter(reinterpret_cast<char *>(record.bytes.data()), TEXT_ROOM)
        .Add("%s", exchange.Direction == ARP_PKT_SRV_SENT ? "Send" : "Receive");
    record.At(10).U32(exchange.Pid).U32(exchange.SrcIp).U32(exchange.DstIp);
    record.At(70).U32(exchange.SrvType).U32(exchange.AttFlag).U32(exchange.Result);
    record.Time(82, exchange.time);
    record.At(113).U32(exchange.If);
    return record.bytes;
}

ARP_QRY_Record<126> PackDualPkt(const ARP_DUAL_PKT &packet)
{
    constexpr size_t TEXT_AT = 80, TEXT_ROOM = 10;
    const ARP_DUAL_FRAME &frame = packet.frame;
    ARP_PKT_HDR header;
    ARP_PROTOCOL_PRI_TransPktNTOH(frame.data, &header);
    const bool isReply = header.usOpCode == ARP_OP_REPLY;
    ARP_QRY_Record<126> record;
    ARP_TextWriter(reinterpret_cast<char *>(&record.bytes[TEXT_AT]), TEXT_ROOM)
        .Add("%s", header.usOpCode == ARP_OP_REQUEST ? "Request"
                   : isReply                         ? "Reply"
                                                     : "Unknown");
    record.At(90)
        .U32(packet.key.SrcIP)
        .U32(packet.key.DstIP)
        .Mac(header.aucSrcMac)
        .Mac(header.aucDstMac)
        .Mac(frame.dstMac)
        .Mac(frame.srcMac)
        .U16(frame.peVid)
        .U16(frame.ceVid);
    return record;
}

enum TraceKind : uint32_t { TRACE_END = 1, TRACE_CHANGE = 2 };

std::array<uint8_t, 47> ARP_SH_QRY_PackTrackTbl(const ARP_STAT_TRACE_NODE &trace, TraceKind kind)
{
    constexpr uint32_t TUNNEL = 0xFFFFFFFF;
    ARP_QRY_Record<47> record;
    record.At(0)
        .U32(kind)
        .U32(trace.ipAddr)
        .Mac(trace.mac)
        .U16(trace.vlanId)
        .U32(trace.isOldTunnel ? TUNNEL : trace.oldIfIndex)
        .U32(trace.isNewTunnel ? TUNNEL : trace.newIfIndex)
        .U16(trace.oldNickName)
        .U16(trace.newNickName);
    record.Time(28, trace.time);
    record.At(39).U32(trace.bdId).U16(trace.oldPeVid).U16(trace.newPeVid);
    return record.bytes;
}

void WriteMove(HostWriter macs, HostWriter interfaces, HostWriter flows, const ARP_SWIFT_MOVE &move)
{
    macs.Mac(move.oldMac).Mac(move.newMac);
    interfaces.U32(move.oldIfIndex).U32(move.newIfIndex);
    flows.U32(move.oldFlowId).U32(move.newFlowId);
}

std::array<uint8_t, 86> ARP_SH_QRY_PackSwiftTbl(const ARP_STAT_SWIFT_NODE &entry)
{
    ARP_QRY_Record<86> record;
    record.At(0).U32(entry.key.ipAddr).U32(entry.key.vrId).U32(entry.key.vrfIndex);
    record.At(14).U16(entry.moveNum);
    WriteMove(record.At(16), record.At(40), record.At(70), entry.last);
    WriteMove(record.At(28), record.At(48), record.At(78), entry.first);
    record.Time(56, entry.last.time);
    record.Time(63, entry.first.time);
    return record.bytes;
}

struct ARP_QRY_SWIFT {
    uint32_t vrId = 0, vrfIndex = 0, ipAddr = 0, ifIndex = 0;
    uint32_t flowId = ANY_FLOW;

    /// By address; else by the flow, or by the interface, that the host left last.
    bool Takes(const ARP_STAT_SWIFT_NODE &entry) const
    {
        if (entry.key.vrId != vrId) {
            return false;
        }
        if (ipAddr != 0) {
            return entry.key.ipAddr == ipAddr && entry.key.vrfIndex == vrfIndex;
        }
        if (flowId != ANY_FLOW) {
            return entry.last.oldFlowId == flowId;
        }
        return ifIndex == 0 || entry.last.oldIfIndex == ifIndex;
    }
};

std::array<uint8_t, 75> ARP_SH_QRY_FillArpAnywayProxyInfo(const ARP_STAT_ANYWAY_PROXY &host)
{
    ARP_QRY_Record<75> record;
    record.At(0).U32(host.key.srcIp).U32(host.key.vrId).U32(host.key.vrfIndex).U32(host.count).U32(host.ifIndex);
    record.Time(68, host.time);
    return record.bytes;
}

}  // namespace

uint32_t ARP_SH_QRY_ProcGetErrPkt(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t result = ARP_RESULT_OK;
    for (const ARP_STAT_ERR_PKT &packet : ARP_LIST_Each<&ARP_STAT_ERR_PKT::link>(ctx->stat->errPkts)) {
        const auto record = PackErrPkt(packet);
        result = CMF_AddRec(query->answer, record.data(), record.size(), ARP_QUERY_ERROR_PACKETS);
    }
    return result;
}

uint32_t ARP_SH_QRY_ProcGetArpSuppInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t PACKETS = 1, MISSES = 2;
    uint32_t kind = 0, vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &kind, sizeof kind}, {8, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    if (kind != PACKETS && kind != MISSES) {
        return ARP_RESULT_OK;
    }
    const auto pack = [](const ARP_STAT_SUPP_REC &suppressed) {
        ARP_QRY_Record<95> record;
        record.At(4).U32(suppressed.srcIp).U32(suppressed.dstIp).U32(suppressed.ifIndex);
        record.Time(16, suppressed.time);
        record.At(91).U32(suppressed.vrId);
        return record.bytes;
    };
    return ShowList<&ARP_STAT_SUPP_REC::link>(
        kind == PACKETS ? ctx->stat->pktSupps : ctx->stat->missSupps, query, ARP_QUERY_SUPPRESSED,
        [&](const ARP_STAT_SUPP_REC &record) { return record.vrId == vrId; }, pack);
}

uint32_t ARP_SH_QRY_ProcGetLocalCeMac(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t MINUTE = 60;
    uint32_t ifIndex = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &ifIndex, sizeof ifIndex}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    ARP_Debug_EventText(ifIndex, 0, 0, ctx, "[ARP]GetLocalCeMac uiIfIndex=%u", ifIndex);
    if (!ifnet || !ifnet->ceLocal || ifnet->ceLocal->LocalCeIp == 0) {
        return ARP_RESULT_OK;
    }
    const ARP_TBL_KEY key = {ifnet->ceLocal->LocalCeIp, ifnet->VrIndex, ifnet->VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
    if (!entry || entry->IfIndex != ifIndex) {
        return ARP_RESULT_OK;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const uint32_t seconds = entry->ExpireTime > now ? entry->ExpireTime - now : 0;
    ARP_QRY_Record<20> record;
    record.At(0)
        .U32(ifIndex)
        .U32(key.IpAddr)
        .Mac(entry->MacAddr)
        .U32((seconds + MINUTE - 1) / MINUTE)
        .U16(entry->PeVid);
    CMF_AddRec(query->answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_LOCAL_CE);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_ProcGetArpTraceInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{10, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    struct Place {
        uint32_t list, position;
    };
    ARP_QRY_Page<Place> page(query, ARP_QUERY_TRACES);
    const struct {
        const ARP_LIST &traces;
        TraceKind kind;
    } lists[] = {{ctx->swift->ends, TRACE_END}, {ctx->swift->changes, TRACE_CHANGE}};
    for (uint32_t list = page.from.list; list < std::size(lists); list++) {
        const uint32_t from = list == page.from.list ? page.from.position : 0;
        uint32_t position = 0;
        for (const auto &trace : ARP_LIST_Each<&ARP_STAT_TRACE_NODE::link>(lists[list].traces)) {
            const uint32_t at = position++;
            if (at >= from && trace.vrId == vrId &&
                !page.Show(ARP_SH_QRY_PackTrackTbl(trace, lists[list].kind), {list, at}, {list, position})) {
                return ARP_RESULT_OK;
            }
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_GetArpSwift(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    ARP_QRY_SWIFT wanted;
    const ARP_QRY_CONDITION conditions[] = {{2, &wanted.vrId, sizeof wanted.vrId},
                                            {3, &wanted.vrfIndex, sizeof wanted.vrfIndex},
                                            {1, &wanted.ipAddr, sizeof wanted.ipAddr},
                                            {16, &wanted.flowId, sizeof wanted.flowId},
                                            {10, &wanted.ifIndex, sizeof wanted.ifIndex}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    return ShowList<&ARP_STAT_SWIFT_NODE::ageLink>(
        ctx->swift->nodes, query, ARP_QUERY_MOVES, [&](const auto &entry) { return wanted.Takes(entry); },
        ARP_SH_QRY_PackSwiftTbl);
}

uint32_t ARP_SH_QRY_GetCount(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t MOVES = 1;
    uint32_t kind = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &kind, sizeof kind}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    if (kind == MOVES) {
        ARP_QRY_Record<6> record;
        record.At(0).U32(MOVES).U16(static_cast<uint16_t>(ctx->swift->nodes.count));
        CMF_AddRec(query->answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_MOVE_COUNT);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_GetSrvRecord(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t PAGE = 423;
    return ShowList<&ARP_PKT_SRV_RECORD::link>(
        ctx->pktSrv->records, query, ARP_QUERY_SERVICE_RECORDS, [](const auto &) { return true; },
        ARP_SH_QRY_PackSrvRecord, PAGE);
}

uint32_t ARP_SH_QRY_ProcGetQueryDualPkt(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t ifIndex = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &ifIndex, sizeof ifIndex}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_GetNode(ifIndex, ctx);
    if (!acIf) {
        return ARP_RESULT_OK;
    }
    constexpr uint32_t PAGE = 393;
    struct Place {
        uint32_t spare, position, page, rest[6];
    };
    ARP_QRY_Page<Place> page(query, ARP_QUERY_DUAL_PACKETS, PAGE);
    uint32_t position = 0;
    for (const ARP_DUAL_PKT &packet : ARP_RBT_Each<&ARP_DUAL_PKT::node>(acIf->pkts)) {
        const uint32_t at = position++;
        if (at < page.from.position) {
            continue;
        }
        ARP_QRY_Record<126> record = PackDualPkt(packet);
        if (at == 0) {
            record.At(0).U32(ifIndex);
            record.At(72).U32(ctx->dual->cb->PktNum);
        }
        if (at == page.from.position) {
            record.At(76).U32(acIf->pkts.count);
        }
        const uint32_t next = page.from.page + 1;
        if (!page.Show(record.bytes, {0, at, next}, {0, position, next})) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_GetBDPktInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t vrId = 0, bdId = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &vrId, sizeof vrId}, {2, &bdId, sizeof bdId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    if (const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx)) {
        ARP_QRY_Record<76> record;
        static_assert(sizeof bd->pktStat == 76 - 20);
        record.At(0)
            .U32(vrId)
            .U32(bdId)
            .U32(bd->VniId)
            .U32(bd->dynamicCount)
            .U32(bd->staticCount)
            .Bytes(&bd->pktStat, sizeof bd->pktStat);
        CMF_AddRec(query->answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_DOMAIN_PACKETS);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_ProcGetArpAnywayProxyInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{2, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    return ShowList<&ARP_STAT_ANYWAY_PROXY::ageLink>(
        ctx->anywayProxy->nodes, query, ARP_QUERY_ANYWAY_PROXY, [&](const auto &host) { return host.key.vrId == vrId; },
        ARP_SH_QRY_FillArpAnywayProxyInfo);
}
