#include "diagnostics/packet_timing.h"

#include "diagnostics/arp_bas_innerdata.h"
#include "frame/memory.h"

namespace {

uint64_t Now()
{
    uint32_t low = 0, high = 0;
    DUX_GetCpuTick(&low, &high);
    return uint64_t{high} << 32 | low;
}

uint64_t Microseconds(uint64_t ticks)
{
    uint32_t high = 0, low = 0;
    DUX_CpuTick2Us(static_cast<uint32_t>(ticks), static_cast<uint32_t>(ticks >> 32), &high, &low);
    return uint64_t{high} << 32 | low;
}

/// 0 for a packet that was dropped before its end.
uint32_t TotalOf(const ARP_PKT_REC &packet)
{
    if (packet.tick[ARP_PKT_REC_END] == 0) {
        return 0;
    }
    return static_cast<uint32_t>(Microseconds(packet.tick[ARP_PKT_REC_END]) -
                                 Microseconds(packet.tick[ARP_PKT_REC_BEGIN]));
}

void Show(ARP_TextWriter &page, uint32_t number, const ARP_PKT_REC &packet)
{
    const auto at = [&](ARP_PKT_REC_STAGE stage) { return static_cast<uint32_t>(Microseconds(packet.tick[stage])); };
    const uint64_t begin = Microseconds(packet.tick[ARP_PKT_REC_BEGIN]);
    page.Add("Pkt No=%u, Beg=%u:%u, Chk=%u, Update=%u, Reply=%u, Learn=%u, PerTotalus=%u \r\n", number,
             static_cast<uint32_t>(begin >> 32), static_cast<uint32_t>(begin), at(ARP_PKT_REC_CHECK),
             at(ARP_PKT_REC_UPDATE), at(ARP_PKT_REC_REPLY), at(ARP_PKT_REC_LEARN), TotalOf(packet));
}

}  // namespace

void ARP_Debug_StampPktRec(uint32_t stage, ARP_COMP_CB *ctx)
{
    ARP_PKT_REC_BLOCK &timing = *ctx->pktRec;
    const uint64_t now = Now();
    if (stage == ARP_PKT_REC_BEGIN) {
        timing.num++;
        timing.beginTick = now;
    } else if (stage == ARP_PKT_REC_END) {
        timing.totalTick += static_cast<uint32_t>(now - timing.beginTick);
    }
    if (timing.records && timing.num != 0 && timing.num <= timing.maxNum) {
        timing.records[timing.num - 1].tick[stage] = now;
    }
}

void ARP_Debug_InitPktRec(uint32_t ifIndex, uint32_t maxNum, ARP_COMP_CB *ctx)
{
    ARP_Debug_DelInitPktRec(ctx);
    if (ifIndex == 0 || maxNum > ARP_PKT_REC_MAX) {
        return;
    }
    ctx->pktRec->ifIndex = ifIndex;
    ctx->pktRec->maxNum = maxNum;
    if (maxNum != 0) {
        ctx->pktRec->records =
            static_cast<ARP_PKT_REC *>(ARP_MEM_Alloc(ARP_MEM_MAIN, maxNum * sizeof(ARP_PKT_REC), ctx));
    }
}

void ARP_Debug_DelInitPktRec(ARP_COMP_CB *ctx)
{
    ARP_Free(ctx->pktRec->records);
    *ctx->pktRec = {};
}

uint32_t ARP_Debug_ShowPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_PKT_REC_BLOCK &timing = *ctx->pktRec;
    const uint32_t index = query->uiIndex;
    if (timing.ifIndex == 0) {
        page.Add("Info: No data.\r\n\r\n");
    } else if (index == 0) {
        page.Add("Total Pkt =%u, Totaltick=%u, Totalus=%u \r\n", timing.num, timing.totalTick,
                 static_cast<uint32_t>(Microseconds(timing.totalTick)));
        query->uiEnd = 0;
    } else if (timing.records && index <= timing.maxNum) {
        Show(page, index, timing.records[index - 1]);
        query->uiEnd = 0;
    } else if (timing.records && index == timing.maxNum + 1) {
        uint32_t total = 0;
        for (uint32_t i = 0; i < timing.maxNum; i++) {
            total += TotalOf(timing.records[i]);
        }
        page.Add("Total Pkt %u \r\n\r\n", total);
    }
    return ARP_RESULT_OK;
}
