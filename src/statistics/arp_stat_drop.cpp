#include "statistics/arp_stat_drop.h"

#include <algorithm>

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint32_t DROP_MAX = 2048;
constexpr uint32_t COUNT_MAX = 5120;
constexpr uint32_t TIMER_SECONDS = 300;
constexpr uint32_t TUNNEL_IF_INDEX = 0xFFFFFFFF;

uint32_t CompareKey(const ARP_STAT_DROP_NODE &record, const ARP_STAT_DROP_KEY &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(record.key.srcIp, key.srcIp), ARP_RBT_CompareValue(record.key.dstIp, key.dstIp),
        ARP_RBT_CompareValue(record.key.srcMac, key.srcMac), ARP_RBT_CompareValue(record.key.dstMac, key.dstMac),
        ARP_RBT_CompareValue(record.key.vrId, key.vrId));
}

using DropTree = ARP_RBT<&ARP_STAT_DROP_NODE::node, CompareKey>;
using Drops = ARP_LIST_Each<&ARP_STAT_DROP_NODE::ageLink>;

void Unlink(ARP_STAT_DROP_CB &drops, ARP_STAT_DROP_NODE &record)
{
    DropTree::Remove(drops.tree, record);
    ARP_LIST_Remove(drops.nodes, record.ageLink);
}

/// Takes out the record that was dropped least recently; null when there is none.
ARP_STAT_DROP_NODE *ARP_STAT_PKT_DROP_DeleteNode(ARP_STAT_DROP_CB &drops)
{
    auto *oldest = ARP_LIST_Last<&ARP_STAT_DROP_NODE::ageLink>(drops.nodes);
    if (oldest) {
        Unlink(drops, *oldest);
    }
    return oldest;
}

/// Counts a drop in the record of its hosts, or in a new one.
void ARP_STAT_AddDropNode(ARP_STAT_DROP_CB &drops, const ARP_STAT_DROP_KEY &key, uint32_t ifIndex, uint8_t reason,
                          ARP_COMP_CB *ctx)
{
    ARP_STAT_DROP_NODE *record = DropTree::Find(drops.tree, key);
    if (record) {
        ARP_LIST_Remove(drops.nodes, record->ageLink);
    } else {
        const ARP_MEM_HARMLESS harmless(ctx);
        record = drops.nodes.count < DROP_MAX ? ARP_New<ARP_STAT_DROP_NODE>(ARP_MEM_MAIN, ctx)
                                              : ARP_STAT_PKT_DROP_DeleteNode(drops);
        if (!record) {
            return;
        }
        record->key = key;
        record->count = 0;
        if (!DropTree::Add(drops.tree, *record, key)) {
            ARP_Free(record);
            return;
        }
    }
    record->count = std::min(record->count + 1, COUNT_MAX);
    record->ifIndex = ifIndex;
    record->reason = reason;
    ZEL_SystimeGet(&record->time);
    ARP_LIST_AddFirst(drops.nodes, record->ageLink);
}

uint32_t ReceivingInterface(const ARP_IFNET *ifnet, const ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return 0;
    }
    const ARP_LINK_INFO *link = ctx->packet->current.link;
    return link && link->ucTunnelType == ARP_TUNNEL_IPV4 ? TUNNEL_IF_INDEX : ifnet->IfIndex;
}

/// Records go by number and not by age, so there is nothing to do.
void ARP_STAT_PKT_DROP_TimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

void ARP_STAT_PKT_DROP_TIMER_Proc(ARP_COMP_CB *ctx)
{
    ARP_STAT_DROP_CB &drops = *ctx->drop->cb;
    if (!drops.timer.Running()) {
        ARP_TIMER_PUB_LocalTwl_SetTimer(TIMER_SECONDS, ARP_STAT_PKT_DROP_TimeOut, 0, 0, ARP_TIMER_PERIODIC,
                                        &drops.timer, ctx);
    }
}

/// Writes a record as the boards exchange it.
void ARP_STAT_PKT_DROP_HA_Code(const ARP_STAT_DROP_NODE &record, WireWriter &value)
{
    const ZEL_SYSTIME &time = record.time;
    value.U32(record.key.vrId)
        .U32(record.key.srcIp)
        .U32(record.key.dstIp)
        .Mac(record.key.srcMac)
        .Mac(record.key.dstMac)
        .U16(time.year)
        .U8(time.month)
        .U8(time.day)
        .U8(time.hour)
        .U8(time.minute)
        .U8(time.second)
        .U8(time.spare)
        .U32(time.millisecond)
        .U32(record.ifIndex)
        .U32(record.count)
        .U8(record.reason)
        .Zeros(3);
}

}  // namespace

void ARP_STAT_PKT_DROP_Stat(const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, uint32_t vrId, uint8_t reason,
                            ARP_COMP_CB *ctx)
{
    if (!packet || (ifnet && ARP_IFNET_IsManagement(ifnet)) || ARP_STAT_DROP_Init(ctx) != ARP_RESULT_OK) {
        return;
    }
    const ARP_STAT_DROP_KEY key{vrId, packet->uiSrcIp, packet->uiDstIp, packet->aucSrcMac, packet->aucDstMac};
    ARP_STAT_AddDropNode(*ctx->drop->cb, key, ReceivingInterface(ifnet, ctx), reason, ctx);
    ARP_STAT_PKT_DROP_TIMER_Proc(ctx);
}

void ARP_STAT_PKT_DROP_DeleteByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (!ctx->drop->cb) {
        return;
    }
    ARP_STAT_DROP_CB &drops = *ctx->drop->cb;
    for (ARP_STAT_DROP_NODE &record : Drops(drops.nodes)) {
        if (record.key.vrId == vrId) {
            Unlink(drops, record);
            ARP_MEM_Free(&record);
        }
    }
}

uint32_t ARP_STAT_DestroyDropStatByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 64;
    if (!ctx->drop->cb) {
        return ARP_RESULT_OK;
    }
    ARP_STAT_PKT_DROP_DeleteByVr(vrId, ctx);
    if (!ARP_HA_CanBackup(ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));  // it may have some that we don't
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    message.Write().At(ARP_HA_AT_TYPE).U16(ARP_HA_TYPE_DROP_RESET).U16(ARP_STAT_DROP_VALUE_LENGTH).U32(vrId);
    return ARP_HA_SendMsg(ctx->SlaveCompCid, message, LENGTH, ctx);
}

uint32_t ARP_STAT_DROP_Init(ARP_COMP_CB *ctx)
{
    if (!ctx->drop->cb) {
        const ARP_MEM_HARMLESS harmless(ctx);
        ctx->drop->cb = ARP_New<ARP_STAT_DROP_CB>(ARP_MEM_MAIN, ctx);
    }
    return ctx->drop->cb ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_STAT_DROP_DeInit(ARP_COMP_CB *ctx)
{
    if (!ctx->drop->cb) {
        return;
    }
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&ctx->drop->cb->timer, ctx);
    ARP_LIST_FreeAll<&ARP_STAT_DROP_NODE::ageLink>(ctx->drop->cb->nodes);
    ARP_Free(ctx->drop->cb);
}

void ARP_STAT_PKT_DROP_HA_DeCode(WireReader value, ARP_STAT_DROP_NODE *record)
{
    record->key = {value.U32(0), value.U32(4), value.U32(8), value.Mac(12), value.Mac(18)};
    record->time = {value.U16(24), value.U8(26), value.U8(27), value.U8(28),
                    value.U8(29),  value.U8(30), value.U8(31), value.U32(32)};
    record->ifIndex = value.U32(36);
    record->count = value.U32(40);
    record->reason = value.U8(44);
}

uint32_t ARP_STAT_PKT_DROP_HA_Stat(const ARP_STAT_DROP_NODE &decoded, ARP_COMP_CB *ctx)
{
    if (ARP_STAT_DROP_Init(ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    ARP_STAT_DROP_CB &drops = *ctx->drop->cb;
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *record = ARP_New<ARP_STAT_DROP_NODE>(ARP_MEM_MAIN, ctx);
    if (!record) {
        return ARP_RESULT_FAIL;
    }
    *record = decoded;
    record->ageLink = {};
    if (!DropTree::Add(drops.tree, *record, record->key)) {
        ARP_Free(record);
        return ARP_RESULT_FAIL;
    }
    ARP_LIST_Add(drops.nodes, record->ageLink);
    return ARP_RESULT_OK;
}

uint32_t ARP_STAT_PKT_DROP_SendBatchNotify(uint16_t type, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 24640, FULL = 24588;
    if (!ctx->drop->cb) {
        return ARP_RESULT_OK;
    }
    const ARP_LIST &records = ctx->drop->cb->nodes;
    for (auto *record = ARP_LIST_First<&ARP_STAT_DROP_NODE::ageLink>(records); record;) {
        ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
        if (!message) {
            ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MALLOCALL, ctx);
            return ARP_RESULT_FAIL;
        }
        WireWriter items = message.Write();
        items.At(ARP_HA_AT_TYPE);
        for (; record && items.Length() < FULL; record = ARP_LIST_Next<&ARP_STAT_DROP_NODE::ageLink>(records, record)) {
            items.U16(type).U16(ARP_STAT_DROP_VALUE_LENGTH);
            ARP_STAT_PKT_DROP_HA_Code(*record, items);
        }
        static_cast<void>(ARP_HA_SendMsg(ctx->SlaveCompCid, message, items.Length(), ctx));  // only counters
    }
    return ARP_RESULT_OK;
}
