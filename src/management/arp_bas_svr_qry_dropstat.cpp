#include "management/arp_bas_svr_qry_dropstat.h"

#include <iterator>

#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "statistics/arp_stat_drop.h"

namespace {

std::array<uint8_t, 143> ARP_SH_QRY_DropStatPackInfo(const ARP_STAT_DROP_NODE &drop)
{
    ARP_QRY_Record<143> record;
    record.At(4)
        .U32(drop.key.srcIp)
        .U32(drop.key.dstIp)
        .Mac(drop.key.srcMac)
        .Mac(drop.key.dstMac)
        .U32(drop.reason)
        .U32(drop.ifIndex);
    record.Time(32, drop.time);
    record.At(103).U32(drop.count);
    return record.bytes;
}

uint32_t ARP_SH_QRY_GetDropStatTotalNum(CMF_ANSWER *answer, uint32_t vrId, const ARP_LIST &drops)
{
    uint32_t total = 0;
    for (const ARP_STAT_DROP_NODE &drop : ARP_LIST_Each<&ARP_STAT_DROP_NODE::ageLink>(drops)) {
        total += drop.key.vrId == vrId;
    }
    ARP_QRY_Record<143> record;
    record.At(0).U32(total);
    return CMF_AddRec(answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_DROPS);
}

}  // namespace

uint32_t ARP_SH_QRY_GetDropStat(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t TOTAL = 0xFFFFFFFF;
    if (!ctx->drop->cb) {
        return ARP_RESULT_OK;
    }
    uint32_t mode = 0, vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &mode, sizeof mode}, {13, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_LIST &drops = ctx->drop->cb->nodes;
    if (mode == TOTAL) {
        return ARP_SH_QRY_GetDropStatTotalNum(query->answer, vrId, drops);
    }
    ARP_QRY_Page<ARP_QRY_POSITION> page(query, ARP_QUERY_DROPS);
    uint32_t number = 0;
    for (const ARP_STAT_DROP_NODE &drop : ARP_LIST_Each<&ARP_STAT_DROP_NODE::ageLink>(drops)) {
        if (drop.key.vrId == vrId && !page.from.IsPast(++number) &&
            !page.Show(ARP_SH_QRY_DropStatPackInfo(drop), {number, 1, 0}, {number, 0, 0})) {
            break;
        }
    }
    return ARP_RESULT_OK;
}
