#include "management/counter_queries.h"

#include <algorithm>
#include <iterator>

#include "backup/arp_bas_rbp.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_limits.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

/// Where a walk over interfaces goes on.
struct IfPlace {
    uint32_t ifIndex;
    uint32_t position;  // in the interface's list
    uint32_t spare[7];
};

/// A single record, which needs no page.
template <size_t Size>
uint32_t Answer(CMF_QUERY *query, const ARP_QRY_Record<Size> &record, uint32_t classId)
{
    CMF_AddRec(query->answer, record.bytes.data(), Size, classId);
    return ARP_RESULT_OK;
}

// ---- packets of interfaces and VRs

bool IsFull(const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    const uint32_t learnt = ifnet.ArpDynNum + ifnet.ArpBackupNum;
    return learnt >= ARP_COMMON_GetIfDefaultMaxNum(0, ctx) || learnt >= ARP_TABLE_GetMaxDynEntryNum(ctx);
}

std::array<uint8_t, 208> ARP_SH_QRY_PackIfnetPktStat(const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    constexpr struct {
        uint16_t offset;
        ARP_PKT_STAT_IDX counter;
    } COUNTERS[] = {
        {0, ARP_PKT_STAT_RCVREQ},       {4, ARP_PKT_STAT_RCVREPLY},      {8, ARP_PKT_STAT_RCVGRATIS},
        {16, ARP_PKT_STAT_RCVMISS},     {36, ARP_PKT_STAT_DROPFORLIMIT}, {40, ARP_PKT_STAT_DROPFOROTHER},
        {56, ARP_PKT_STAT_SNDREQ},      {60, ARP_PKT_STAT_SNDREPLY},     {64, ARP_PKT_STAT_SNDGRATIS},
        {192, ARP_PKT_STAT_DROPFORCFG}, {200, ARP_PKT_STAT_CHKGRATEN},   {204, ARP_PKT_STAT_DISCARDGRATISARP},
    };
    ARP_QRY_Record<208> record;
    for (const auto &row : COUNTERS) {
        record.At(row.offset).U32(ifnet.pktStat->counter[row.counter]);
    }
    record.At(72).U32(IsFull(ifnet, ctx));
    record.At(116).U32(ifnet.IfIndex);
    record.At(196).U32(ARP_RBP_GetSmoothState(&ifnet));
    return record.bytes;
}

/// A port counts its packets in its VLANs.
bool HasOwnCounters(const ARP_IFNET &ifnet)
{
    return ifnet.pktStat && !ARP_PV_TREE::First(ifnet.pvs);
}

uint32_t ARP_SH_QRY_GetArpStatisticsByIf(CMF_QUERY *query, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    return HasOwnCounters(*ifnet) ? Answer<208>(query, {ARP_SH_QRY_PackIfnetPktStat(*ifnet, ctx)}, ARP_QUERY_STATISTICS)
                                  : ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_GetArpAllIfStatistics(CMF_QUERY *query, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_QRY_Page<IfPlace> page(query, ARP_QUERY_STATISTICS);
    const DUX_RBT_TREE &ifnets = ctx->ifnet->interfaces;
    uint32_t last = page.from.ifIndex;
    for (const ARP_IFNET *ifnet = ARP_IFNET_TREE::After(ifnets, last); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ifnets, *ifnet)) {
        if (ifnet->VrIndex != vrId || !HasOwnCounters(*ifnet)) {
            continue;
        }
        if (!page.Show(ARP_SH_QRY_PackIfnetPktStat(*ifnet, ctx), {.ifIndex = last}, {.ifIndex = ifnet->IfIndex})) {
            break;
        }
        last = ifnet->IfIndex;
    }
    return page.Result();
}

uint32_t ARP_SH_QRY_ProcGetAllArpStatistics(CMF_QUERY *query, uint32_t vrId, ARP_COMP_CB *ctx)
{
    constexpr ARP_SEC_STAT_KIND KINDS[] = {
        ARP_SEC_STAT_RCV,       ARP_SEC_STAT_MISS,           ARP_SEC_STAT_LEARNT,     ARP_SEC_STAT_NO_ROOM,
        ARP_SEC_STAT_DROP,      ARP_SEC_STAT_MAC_MISMATCH,   ARP_SEC_STAT_MISS_LIMIT, ARP_SEC_STAT_MISS_DROP,
        ARP_SEC_STAT_PKT_LIMIT, ARP_SEC_STAT_KIND{6},        ARP_SEC_STAT_BAD_PKT,    ARP_SEC_STAT_SND_REQUEST,
        ARP_SEC_STAT_SND_REPLY, ARP_SEC_STAT_SND_GRATUITOUS, ARP_SEC_STAT_SND,
    };
    ARP_QRY_Record<208> record;
    if (const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        HostWriter counters = record.At(12);
        for (const ARP_SEC_STAT_KIND kind : KINDS) {
            counters.U32(vr->arpStat[kind - 1]);
        }
    }
    record.At(112).U32(ctx->CompCid);
    return Answer(query, record, ARP_QUERY_STATISTICS);
}

// ---- limits

struct ARP_QRY_LIMIT {
    uint32_t ifIndex = 0, vrId = 0;
    uint32_t vlanId = 0;

    static constexpr uint32_t EVERY_VLAN = 0xFFFF;

    /// Asked for one VLAN of every interface, those without a limit are left out.
    bool IsByVlan() const
    {
        return ifIndex == 0 && vlanId != EVERY_VLAN;
    }

    bool Takes(const ARP_IF_TBL_LIMIT &limit) const
    {
        return (vlanId == EVERY_VLAN || vlanId == limit.vlanId) && (limit.limit != 0 || !IsByVlan());
    }
};

/// False when the page ended.
bool ARP_SH_QRY_GetArpTblLimitByIf(const ARP_IFNET &ifnet, const ARP_QRY_LIMIT &wanted, ARP_QRY_Page<IfPlace> *page)
{
    const uint32_t first = ifnet.IfIndex == page->from.ifIndex ? page->from.position : 0;
    uint32_t position = 0;
    for (const ARP_IF_TBL_LIMIT &limit : ARP_LIST_Each<&ARP_IF_TBL_LIMIT::link>(ifnet.limits)) {
        if (position++ < first || !wanted.Takes(limit)) {
            continue;
        }
        ARP_QRY_Record<74> record;
        record.At(0).U32(ifnet.IfIndex).U16(limit.vlanId).U32(limit.limit).U32(limit.learntNum);
        record.At(70).U32(wanted.IsByVlan() ? 0 : limit.alarmPercent);
        if (!page->Show(record.bytes, {ifnet.IfIndex, position - 1}, {ifnet.IfIndex, position})) {
            return false;
        }
    }
    return true;
}

// ---- counters of one place

/// The counters that a query names. False when there is no such place; a place that counted nothing has null ones.
bool FindCounters(uint32_t ifIndex, uint32_t vlanId, uint32_t vrId, const ARP_PKT_STAT **counters, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifIndex != 0 && !ifnet) {
        return false;
    }
    if (ifnet && !ifnet->pktStat) {
        *counters = nullptr;
        return true;
    }
    if (vlanId != 0) {
        const ARP_VLAN_KEY key = {static_cast<uint16_t>(vlanId), vrId};
        const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
        *counters = vlan ? vlan->pktStat : nullptr;
        return vlan != nullptr;
    }
    *counters = ifnet ? ifnet->pktStat : &ctx->stat->pkt;
    return true;
}

ARP_QRY_Record<258> ARP_SH_QRY_ProcGetTblInfoStat(const ARP_COMP_CB *ctx)
{
    const uint32_t(&deleted)[ARP_STAT_DEL_COUNT] = ctx->history->deleted;
    ARP_QRY_Record<258> record;
    record.At(0).U32(1);
    record.At(210)
        .U32(deleted[ARP_STAT_DEL_EXPIRE])
        .U32(deleted[ARP_STAT_DEL_RESET])
        .U32(deleted[ARP_STAT_DEL_CFGSTATIC])
        .U32(deleted[ARP_STAT_DEL_IFDOWN])
        .U32(deleted[ARP_STAT_DEL_IFDEL])
        .U32(deleted[ARP_STAT_DEL_IPDEL])
        .U32(deleted[ARP_STAT_DEL_LOCALCEDEL])
        .Zeros(4)
        .U32(deleted[ARP_STAT_DEL_HADEL])
        .U32(deleted[ARP_STAT_DEL_FAKEDEL])
        .U32(deleted[ARP_STAT_DEL_DOT1QDEL])
        .U32(deleted[ARP_STAT_DEL_STATICDEL]);
    return record;
}

ARP_QRY_Record<258> ARP_SH_QRY_ProcGetPktInfoStat(const ARP_PKT_STAT *counters)
{
    ARP_QRY_Record<258> record;
    if (counters) {
        record.At(0).U32(2);
        record.At(94).Bytes(counters->counter, (ARP_PKT_STAT_PVDOWN + 1) * sizeof(uint32_t));
        constexpr uint32_t CHECKS = ARP_PKT_STAT_MACARP_SUCCCNT - ARP_PKT_STAT_CHKHEAD + 1;
        record.At(154).Bytes(&counters->counter[ARP_PKT_STAT_CHKHEAD], CHECKS * sizeof(uint32_t));
    }
    return record;
}

}  // namespace

uint32_t ARP_SH_QRY_ProcGetArpStatistics(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t BY_INTERFACE = 1;
    uint32_t ifIndex = 0, form = 0, vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {
        {25, &ifIndex, sizeof ifIndex}, {28, &form, sizeof form}, {20, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    if (form != BY_INTERFACE) {
        return ARP_SH_QRY_ProcGetAllArpStatistics(query, vrId, ctx);
    }
    return ifIndex != 0 ? ARP_SH_QRY_GetArpStatisticsByIf(query, ifIndex, ctx)
                        : ARP_SH_QRY_GetArpAllIfStatistics(query, vrId, ctx);
}

uint32_t ARP_SH_QRY_ProcGetArpTblLimit(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    ARP_QRY_LIMIT wanted;
    const ARP_QRY_CONDITION conditions[] = {{1, &wanted.ifIndex, sizeof wanted.ifIndex},
                                            {7, &wanted.vrId, sizeof wanted.vrId},
                                            {2, &wanted.vlanId, sizeof wanted.vlanId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    ARP_QRY_Page<IfPlace> page(query, ARP_QUERY_LIMITS);
    const DUX_RBT_TREE &ifnets = ctx->ifnet->interfaces;
    const uint32_t first = std::max(wanted.ifIndex, page.from.ifIndex);
    for (const ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ifnets, first); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ifnets, *ifnet)) {
        if (wanted.ifIndex != 0 && wanted.ifIndex != ifnet->IfIndex) {
            break;
        }
        if (ifnet->VrIndex == wanted.vrId && !ARP_SH_QRY_GetArpTblLimitByIf(*ifnet, wanted, &page)) {
            break;
        }
    }
    return page.Result();
}

uint32_t ARP_SH_QRY_ProcGetArpTblCount(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t ifIndex = 0, vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{7, &ifIndex, sizeof ifIndex}, {10, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    ARP_QRY_Record<153> record;
    const auto write = [&](uint32_t dynamic, uint32_t fixed, uint32_t backup, uint32_t incomplete, uint32_t control,
                           uint32_t redirect) {
        record.At(0).U32(dynamic).U32(fixed).U32(backup);
        record.At(141).U32(incomplete).U32(control).U32(redirect);
    };
    if (ifIndex != 0) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
        if (!ifnet) {
            return ARP_RESULT_OK;
        }
        write(ifnet->ArpDynNum, ifnet->ArpStaNum, ifnet->ArpBackupNum, ARP_TABLE_GetFakeArpByIf(ifnet),
              ifnet->ArpControlNum, ifnet->ArpRedirectNum);
    } else if (const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        write(vr->DynArpNum, vr->StaticArpNum, vr->BackupArpNum, vr->FakeArpNum, vr->OpenFlowArpNum,
              vr->RedirectArpNum);
    }
    return Answer(query, record, ARP_QUERY_ENTRY_COUNTS);
}

uint32_t ARP_SH_QRY_ProcGetArpStatInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t OF_ENTRIES = 1;
    uint32_t form = 0, ifIndex = 0, vlanId = 0, vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {
        {1, &form, sizeof form}, {8, &ifIndex, sizeof ifIndex}, {6, &vlanId, sizeof vlanId}, {7, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    if (form == OF_ENTRIES) {
        return Answer(query, ARP_SH_QRY_ProcGetTblInfoStat(ctx), ARP_QUERY_COUNTERS);
    }
    const ARP_PKT_STAT *counters = nullptr;
    return FindCounters(ifIndex, vlanId, vrId, &counters, ctx)
               ? Answer(query, ARP_SH_QRY_ProcGetPktInfoStat(counters), ARP_QUERY_COUNTERS)
               : ARP_RESULT_OK;
}

uint32_t ARP_SH_QRY_ProcGetIfStat(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t ifIndex = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &ifIndex, sizeof ifIndex}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    ARP_QRY_Record<36> record;
    if (ifnet->pktStat) {
        const uint64_t requests = ifnet->pktStat->counter[ARP_PKT_STAT_RCVREQ],
                       replies = ifnet->pktStat->counter[ARP_PKT_STAT_RCVREPLY];
        record.At(4).U64(requests).U64(replies);
        record.At(28).U64(requests + replies);
    }
    return Answer(query, record, ARP_QUERY_IF_COUNTERS);
}
