#include "protocol/arp_cor_pkt_send.h"

#include <algorithm>
#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_cfg.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/probing.h"
#include "protocol/send_queue.h"
#include "security/arp_bas_arp_link.h"
#include "security/strict_learning.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t TICK_MILLISECONDS = 50, TICKS_PER_SECOND = 20, TICK_KIND = 2;
constexpr uint32_t CARRIED_VLANS_MAX = 128;

using Kinds = ARP_LIST_Each<&ARP_PKT_SND_SUBQUEUE::link>;

/// The place of a type in the table, or its length.
size_t FindKind(uint8_t type)
{
    return std::ranges::find(g_astArpPktSndQueueAttr, type, &ARP_PKT_SND_QUEUE_ATTR::type) - g_astArpPktSndQueueAttr;
}

/// The interface's queue, which is made when there is none; null without memory.
ARP_PKT_SND_QUEUE *ARP_PKT_SND_CreateIfQueue(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->sndQueue) {
        return ifnet->sndQueue;
    }
    auto *queue = ARP_New<ARP_PKT_SND_QUEUE>(ARP_MEM_PKT_SND, ctx);
    if (!queue) {
        return nullptr;
    }
    for (size_t i = 0; i < std::size(queue->kinds); i++) {
        queue->kinds[i].attribute = &g_astArpPktSndQueueAttr[i];
        ARP_LIST_Add(queue->priorities[g_astArpPktSndQueueAttr[i].priority], queue->kinds[i].link);
    }
    ifnet->sndQueue = queue;
    ARP_LIST_Add(ctx->sendQueue->active, ifnet->sndQueueLink);
    return queue;
}

void ARP_PKT_SND_AddTimer(ARP_COMP_CB *ctx)
{
    ARP_PKT_SND_BLOCK &block = *ctx->sendQueue;
    if (block.timer == 0 && ZEL_ReltmrMsgStart(&block.timer, ctx->frame.timerQueue, TICK_MILLISECONDS, TICK_KIND,
                                               &block.timer, 0, 1) != 0) {
        block.timer = 0;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP pkt send creat timer failed");
        return;
    }
    block.idleTicks = 0;
}

void StopTimer(ARP_PKT_SND_BLOCK &block)
{
    if (block.timer != 0) {
        ZEL_ReltmrStop(block.timer);
        block.timer = 0;
    }
}

uint32_t ARP_PKT_SND_AddPktToQueue(ARP_PKT_SND_SUBQUEUE &kind, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                   ARP_COMP_CB *ctx)
{
    if (kind.packets.count >= kind.attribute->maximum) {
        kind.refused++;
        ARP_Debug_ErrorText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                            "The pkt queue is exceeded. IfIndex = %u, Type = %u, SrcIp = %s, DstIp = %s.",
                            link->uiIfIndex, kind.attribute->type, ARP_IpText(packet->uiSrcIp).text,
                            ARP_IpText(packet->uiDstIp).text);
        return ARP_RESULT_FAIL;
    }
    auto *node = ARP_New<ARP_PKT_SND_NODE>(ARP_MEM_PKT_SND, ctx);
    if (!node) {
        kind.refused++;
        return ARP_RESULT_FAIL;
    }
    node->packet = *packet;
    node->info = *link;
    node->info.ucSendFlags = 0;  // next time it leaves
    ARP_LIST_Add(kind.packets, node->link);
    kind.accepted++;
    return ARP_RESULT_OK;
}

// ---- what a tick may send

/// A rate spread evenly over the ticks of a second.
uint32_t ShareOfTick(uint32_t perSecond, uint32_t tick)
{
    return perSecond / TICKS_PER_SECOND + (perSecond % TICKS_PER_SECOND > tick % TICKS_PER_SECOND);
}

uint32_t ARP_PKT_SND_GetPktSndMaxNumForVr(const ARP_VR_NODE &vr, uint32_t tick)
{
    constexpr uint32_t USUAL = 25;
    return vr.BcstSndMax == 0 ? USUAL : ShareOfTick(vr.BcstSndMax, tick);
}

/// What all VRs together may send; their counts begin anew.
uint32_t BeginTick(ARP_COMP_CB *ctx)
{
    uint32_t total = 0;
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        vr.queueSentInTick = 0;
        total += ARP_PKT_SND_GetPktSndMaxNumForVr(vr, ctx->sendQueue->tickCount);
    }
    return total;
}

/// The frames that a tick may bring onto the wire: a packet counts once for every VLAN it goes to.
uint32_t ARP_PKT_SND_GetMaxNumAfterCopy(ARP_COMP_CB *ctx)
{
    constexpr uint32_t USUAL = 30'000, WEAK_PRODUCT = 5'000;  // a second
    const uint32_t load = ctx->sendQueue->cpuLoad;
    const uint32_t divisor = load < 70 ? 1 : load < 75 ? 2 : load < 85 ? 3 : 4;
    return (ARP_Common_IsHask(ctx) ? WEAK_PRODUCT : USUAL) / TICKS_PER_SECOND / divisor;
}

/// The priority that comes first in this tick: mostly high, at times middle, seldom low.
ARP_PKT_SND_PRIORITY ARP_PKT_SND_UpdateExecuteTimes(ARP_PKT_SND_BLOCK &block)
{
    constexpr uint16_t IN_ROW = 5;
    if (block.highInRow < IN_ROW) {
        block.highInRow++;
        block.highCount++;
        return ARP_PKT_SND_HIGH;
    }
    block.highInRow = 0;
    if (block.middleInRow < IN_ROW) {
        block.middleInRow++;
        block.middleCount++;
        return ARP_PKT_SND_MIDDLE;
    }
    block.middleInRow = 0;
    block.lowCount++;
    return ARP_PKT_SND_LOW;
}

// ---- whose turn it is

bool ARP_PKT_SND_IfSendCheck(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ARP_IFNET_EndsVlans(ifnet) &&
           (ARP_IFNET_IsUp(ifnet, ctx) || ((ifnet->IfStatus & ARP_IF_PORT_UP) && ARP_LINK_IsDetectEnable(ifnet, ctx)));
}

bool ARP_PKT_SND_IfSndQueueIsEmpty(const ARP_PKT_SND_QUEUE *queue)
{
    return std::ranges::all_of(queue->kinds, [](const auto &kind) { return kind.packets.count == 0; });
}

bool IsWithinBudget(const ARP_IFNET *ifnet, const ARP_VR_NODE *vr, uint32_t tick)
{
    const ARP_PKT_SND_QUEUE *queue = ifnet->sndQueue;
    const uint32_t sent = queue->tick == tick ? queue->sentInTick : 0;
    return vr->queueSentInTick < ARP_PKT_SND_GetPktSndMaxNumForVr(*vr, tick) &&
           (ifnet->PktSndRate == 0 || sent < ShareOfTick(ifnet->PktSndRate, tick));
}

/// The first kind of a priority that has packets; then it is the others' turn.
ARP_PKT_SND_SUBQUEUE *ARP_PKT_SND_GetSndPkt(ARP_LIST &priority)
{
    for (ARP_PKT_SND_SUBQUEUE &kind : Kinds(priority)) {
        if (kind.packets.count != 0) {
            ARP_LIST_Remove(priority, kind.link);
            ARP_LIST_Add(priority, kind.link);
            return &kind;
        }
    }
    return nullptr;
}

ARP_PKT_SND_SUBQUEUE *ARP_PKT_SND_GetSndPktByPriFromIf(ARP_PKT_SND_QUEUE *queue, ARP_PKT_SND_PRIORITY wanted)
{
    if (wanted != ARP_PKT_SND_ANY) {
        return ARP_PKT_SND_GetSndPkt(queue->priorities[wanted]);
    }
    for (const ARP_PKT_SND_PRIORITY priority : {ARP_PKT_SND_HIGH, ARP_PKT_SND_MIDDLE, ARP_PKT_SND_LOW}) {
        if (ARP_PKT_SND_SUBQUEUE *kind = ARP_PKT_SND_GetSndPkt(queue->priorities[priority])) {
            return kind;
        }
    }
    return nullptr;
}

/// One way round the interfaces. Who had nothing to send in it won't have later, so that none is asked twice in vain.
struct Round {
    ARP_PKT_SND_PRIORITY priority;
    ARP_LINK *behind;  // the last one that was passed by
};

/// Where the next packet waits; null when the round is over. Interfaces that can't send or have nothing to send lose
/// their queue.
ARP_PKT_SND_SUBQUEUE *ARP_PKT_SND_GetSndPktByPri(Round &round, ARP_COMP_CB *ctx)
{
    ARP_PKT_SND_BLOCK &block = *ctx->sendQueue;
    while (round.behind->next != &block.active.head) {
        ARP_IFNET *ifnet = RecordOf<&ARP_IFNET::sndQueueLink>(round.behind->next);
        ARP_PKT_SND_QUEUE *queue = ifnet->sndQueue;
        ARP_VR_NODE *vr = ARP_VR_GetVrNode(ifnet->VrIndex, ctx);
        if (!vr || !ARP_PKT_SND_IfSendCheck(ifnet, ctx) || ARP_PKT_SND_IfSndQueueIsEmpty(queue)) {
            ARP_PKT_SND_DelIfFromSndQueue(ifnet, ctx);
            continue;
        }
        ARP_PKT_SND_SUBQUEUE *kind = IsWithinBudget(ifnet, vr, block.tickCount)
                                         ? ARP_PKT_SND_GetSndPktByPriFromIf(queue, round.priority)
                                         : nullptr;
        if (!kind) {
            round.behind = &ifnet->sndQueueLink;
            continue;
        }
        ARP_LIST_Remove(block.active, ifnet->sndQueueLink);
        ARP_LIST_Add(block.active, ifnet->sndQueueLink);
        queue->sentInTick = queue->tick == block.tickCount ? queue->sentInTick + 1 : 1;
        queue->tick = block.tickCount;
        vr->queueSentInTick++;
        return kind;
    }
    return nullptr;
}

// ---- the VLANs that a packet goes to

/// The VLANs that one packet carries: single ones, or pairs.
struct TagList {
    uint32_t room;  // VLANs
    uint32_t count;
    uint8_t kind;  // 16-bit numbers each takes
    uint16_t number[2 * CARRIED_VLANS_MAX];

    bool Add(uint32_t peVid, uint32_t ceVid)
    {
        if (count == room) {
            return false;
        }
        uint16_t *place = number + count++ * kind;
        place[0] = static_cast<uint16_t>(peVid);
        if (kind == 2) {
            place[1] = static_cast<uint16_t>(ceVid);
        }
        return true;
    }
};

/// Adds the VLANs of a range from a position on. False when some are left: the position tells where they begin.
bool AddRange(const ARP_QINQ_MATCH &range, ARP_PKT_SND_POSITION &position, TagList &tags)
{
    const uint8_t kind = range.ceFirst == 0 ? 1 : 2;
    bool fits = tags.count == 0 || tags.kind == kind;
    if (fits) {
        tags.kind = kind;
    }
    uint32_t ceVid = position.nextCeVid;
    for (uint32_t peVid = position.nextPeVid; peVid <= range.peLast; peVid++) {
        do {
            fits = fits && tags.Add(peVid, ceVid);
            if (!fits) {
                position.nextPeVid = static_cast<uint16_t>(peVid);
                position.nextCeVid = static_cast<uint16_t>(ceVid);
                return false;
            }
        } while (kind == 2 && ++ceVid <= range.ceLast);
        ceVid = range.ceFirst;
    }
    return true;
}

/// Fills the list with the next VLANs of the packet's interface. True when more of them are left.
bool ARP_PKT_SND_CreateTagList(ARP_PKT_SND_NODE *node, TagList &tags, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = node->info.uiIfIndex;
    const ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(&ifIndex, ctx);
    if (!ifnet || node->info.usPeVid != 0 || ARP_IFNET_CheckIfHWMCEnableFlag(ifIndex, ctx)) {
        return false;
    }
    ARP_PKT_SND_POSITION &position = node->position;
    const ARP_QINQ_MATCH reached{{}, position.peFirst, position.peLast, position.ceFirst, position.ceLast};
    const ARP_QINQ_MATCH *range = node->isUnderWay ? ARP_QINQ_MATCH_TREE::AtOrAfter(ifnet->matches, reached)
                                                   : ARP_QINQ_MATCH_TREE::First(ifnet->matches);
    for (; range; range = ARP_QINQ_MATCH_TREE::Next(ifnet->matches, *range)) {
        const bool isReached = node->isUnderWay && range->peFirst == position.peFirst &&
                               range->peLast == position.peLast && range->ceFirst == position.ceFirst &&
                               range->ceLast == position.ceLast;
        if (!isReached) {
            position = {range->peFirst, range->peLast, range->ceFirst, range->ceLast, range->peFirst, range->ceFirst};
        }
        if (!AddRange(*range, position, tags)) {
            return true;
        }
    }
    return false;
}

/// The packet asks for a host whose entry waits for the answer.
bool IsForEntry(const ARP_PKT_SND_SUBQUEUE &kind)
{
    const uint8_t type = kind.attribute->type;
    return type == ARP_PKT_SND_AGE || type == ARP_PKT_SND_L2_TOPO || type == ARP_PKT_SND_MISS ||
           type == ARP_PKT_SND_R_MISS;
}

/// Sends the first packet of a kind, to as many VLANs as it carries at a time; with more to come it queues again. Gives
/// the number of frames.
uint32_t ARP_PKT_SND_SendPkt(ARP_PKT_SND_SUBQUEUE *kind, ARP_COMP_CB *ctx)
{
    auto *node = ARP_LIST_First<&ARP_PKT_SND_NODE::link>(kind->packets);
    ARP_LIST_Remove(kind->packets, node->link);
    TagList tags;
    tags.room = std::clamp<uint32_t>(ctx->spec->CarriedVlanMaxNum, 1, CARRIED_VLANS_MAX);
    tags.count = tags.kind = 0;
    bool isMoreLeft = ARP_PKT_SND_CreateTagList(node, tags, ctx);
    if (tags.count != 0 || !node->isUnderWay) {
        ARP_LINK_INFO link = node->info;
        link.usTagNum = static_cast<uint16_t>(tags.count);
        link.ucTagKind = tags.kind;
        link.pTagList = tags.count != 0 ? tags.number : nullptr;
        const uint32_t result = ARP_SH_TRANS_PUB_SendArpPacket(&node->packet, &link, ctx);
        if (result == ARP_SEND_NO_WAY && IsForEntry(*kind)) {
            ARP_PROTOCOL_RequestNotSent(node->packet.uiDstIp, &node->info, ctx);
            isMoreLeft = false;  // all VLANs are asked anew
        }
    }
    if (isMoreLeft) {
        node->isUnderWay = true;
        ARP_LIST_Add(kind->packets, node->link);
    } else {
        ARP_Free(node);
    }
    return std::max<uint32_t>(tags.count, 1);
}

/// Sends at most `packets` packets and takes the frames off the tick's. Gives how many packets are left.
uint32_t SendRound(ARP_PKT_SND_PRIORITY priority, uint32_t packets, int64_t &frames, ARP_COMP_CB *ctx)
{
    Round round{priority, &ctx->sendQueue->active.head};
    while (packets > 0 && frames > 0) {
        ARP_PKT_SND_SUBQUEUE *kind = ARP_PKT_SND_GetSndPktByPri(round, ctx);
        if (!kind) {
            break;
        }
        frames -= ARP_PKT_SND_SendPkt(kind, ctx);
        packets--;
    }
    return packets;
}

}  // namespace

uint32_t ARP_PKT_SND_Init(ARP_COMP_CB *ctx)
{
    *ctx->sendQueue = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SND_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::sndQueueLink>(ctx->sendQueue->active)) {
        ARP_PKT_SND_DelIfFromSndQueue(&ifnet, ctx);
    }
    StopTimer(*ctx->sendQueue);
    return ARP_RESULT_OK;
}

void ARP_PKT_SND_SetAddToQueueFlag(uint8_t type, uint32_t ifIndex, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr uint32_t FEW_VLANS = 64, LOADED = 55;  // percent
    if (ctx->spec->CarriedVlanMaxNum == 0) {
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(link->uiVrId, ctx);
    if (!ifnet || !vr || (vr->BcstSndMax == 0 && ifnet->PktSndRate == 0) || !ARP_IFNET_EndsVlans(ifnet)) {
        return;
    }
    if (ARP_QINQ_CalcQinQMatchCount(&ifIndex, ctx) > FEW_VLANS || ZEL_CpupUseRateGet() > LOADED) {
        link->ucSendFlags |= ARP_SEND_QUEUE;
        link->ucSendType = type;
    }
}

uint32_t ARP_PKT_SND_AddPkt(uint32_t ifIndex, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!(link->ucSendFlags & ARP_SEND_QUEUE)) {
        return ARP_RESULT_OK;
    }
    const size_t place = FindKind(link->ucSendType);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    const bool isKnown = ifnet && place < std::size(g_astArpPktSndQueueAttr);
    uint32_t result = ARP_RESULT_FAIL;
    if (ARP_PKT_SND_QUEUE *queue = isKnown ? ARP_PKT_SND_CreateIfQueue(ifnet, ctx) : nullptr) {
        result = ARP_PKT_SND_AddPktToQueue(queue->kinds[place], packet, link, ctx);
        ARP_PKT_SND_AddTimer(ctx);
    }
    if (result != ARP_RESULT_OK) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(link->uiVrId, ARP_SEC_STAT_DROP, ctx);
    }
    return result;
}

void ARP_PKT_SND_TimeOut(ARP_COMP_CB *ctx)
{
    constexpr uint32_t IDLE_MAX = 1200;
    ARP_PKT_SND_BLOCK &block = *ctx->sendQueue;
    block.tickCount++;
    int64_t frames = ARP_PKT_SND_GetMaxNumAfterCopy(ctx);
    if (block.tickCount % TICKS_PER_SECOND == 0) {
        block.cpuLoad = ctx->cpu->Usage;
    }
    if (block.active.count == 0) {
        if (++block.idleTicks > IDLE_MAX) {
            StopTimer(block);
        }
        return;
    }
    if (const uint32_t total = BeginTick(ctx)) {
        const uint32_t left = SendRound(ARP_PKT_SND_UpdateExecuteTimes(block), total, frames, ctx);
        SendRound(ARP_PKT_SND_ANY, left, frames, ctx);
    }
}

void ARP_PKT_SND_DelIfFromSndQueue(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->sndQueue) {
        return;
    }
    for (ARP_PKT_SND_SUBQUEUE &kind : ifnet->sndQueue->kinds) {
        ARP_LIST_FreeAll<&ARP_PKT_SND_NODE::link>(kind.packets);
    }
    ARP_LIST_Remove(ctx->sendQueue->active, ifnet->sndQueueLink);
    ARP_Free(ifnet->sndQueue);
}
