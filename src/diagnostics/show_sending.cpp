#include "diagnostics/show_sending.h"

#include <algorithm>
#include <cstring>

#include "diagnostics/arp_bas_innerdata.h"
#include "dux.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/constant_send_state.h"
#include "protocol/send_queue.h"
#include "qmb.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr const char *PRIORITY_NAME[] = {"", "Low", "Middle", "High"};

constexpr size_t ITEM_TEXT = 160;  // no interface, kind or packet takes more

void ARP_MNT_ComposeHelpInfo(ARP_TextWriter &page)
{
    page.Add(
        "Info: Pls input correct para.(For example: display arp inner-data send-queue [<ifindex> "
        "[queue-type | CLEAR]] | [CLEAR])\r\nqueue type:\r\n");
    for (const auto &attribute : g_astArpPktSndQueueAttr) {
        page.Add(" %s\r\n", attribute.name);
    }
    page.Add("\r\n");
}

void ARP_PKT_SND_ClearStatistic(ARP_PKT_SND_QUEUE *queue)
{
    if (queue) {
        for (ARP_PKT_SND_SUBQUEUE &kind : queue->kinds) {
            kind.accepted = kind.refused = 0;
        }
    }
}

/// The first interface from this one on that has a queue.
ARP_IFNET *FindQueued(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    while (ifnet && !ifnet->sndQueue) {
        ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet);
    }
    return ifnet;
}

/// All interfaces; a page goes on with an interface index.
void ARP_MNT_SendQueueInfoNoPara(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_PKT_SND_BLOCK &block = *ctx->sendQueue;
    if (query->uiIndex == 0) {
        page.Add("Timer Run times        : %u\n", block.tickCount)
            .Add("High execution times   : %u(%u)\n", block.highCount, block.highInRow)
            .Add("Middle execution times : %u(%u)\n", block.middleCount, block.middleInRow)
            .Add("Low execution times    : %u\n", block.lowCount)
            .Add("If count               : %u\n", block.active.count)
            .Add("-----------------------------------\n\n");
    }
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    ARP_IFNET *ifnet = FindQueued(ARP_IFNET_TREE::AtOrAfter(interfaces, query->uiIndex), ctx);
    for (; ifnet && page.Room() >= ITEM_TEXT; ifnet = FindQueued(ARP_IFNET_TREE::Next(interfaces, *ifnet), ctx)) {
        uint32_t waiting = 0, accepted = 0, refused = 0;
        for (const ARP_PKT_SND_SUBQUEUE &kind : ifnet->sndQueue->kinds) {
            waiting += kind.packets.count;
            accepted += kind.accepted;
            refused += kind.refused;
        }
        page.Add("IfIndex            : %u\n", ifnet->IfIndex)
            .Add("Packets in queue   : %u\n", waiting)
            .Add("Success            : %u\n", accepted)
            .Add("Fail               : %u\n\n", refused);
    }
    if (ifnet) {
        query->uiStep = ifnet->IfIndex - query->uiIndex;
        query->uiEnd = 0;
    }
}

void ARP_MNT_ComposeSendQueueInfo(ARP_TextWriter &page, const ARP_PKT_SND_SUBQUEUE &kind)
{
    page.Add("Name               : %s\n", kind.attribute->name)
        .Add("Priority           : %s\n", PRIORITY_NAME[kind.attribute->priority])
        .Add("Packets in queue   : %u\n", kind.packets.count)
        .Add("Success            : %u\n", kind.accepted)
        .Add("Fail               : %u\n\n", kind.refused);
}

/// The kinds of one interface; a page goes on with a kind.
void ARP_MNT_SendQueueInfoOnePara(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_IFNET *ifnet)
{
    if (query->uiIndex == 0) {
        page.Add("IfIndex        : %u\n-----------------------------------\n\n", ifnet->IfIndex);
    }
    if (!ifnet->sndQueue) {
        return;
    }
    uint32_t next = query->uiIndex;
    while (next < std::size(ifnet->sndQueue->kinds) && page.Room() >= ITEM_TEXT) {
        ARP_MNT_ComposeSendQueueInfo(page, ifnet->sndQueue->kinds[next++]);
    }
    if (next < std::size(ifnet->sndQueue->kinds)) {
        query->uiStep = next - query->uiIndex;
        query->uiEnd = 0;
    }
}

/// The packets of one kind; a page goes on with a packet.
void ARP_MNT_SendQueueInfoTwoPara(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_PKT_SND_SUBQUEUE &kind)
{
    if (query->uiIndex == 0) {
        ARP_MNT_ComposeSendQueueInfo(page, kind);
    }
    uint32_t next = 0;
    for (const ARP_PKT_SND_NODE &node : ARP_LIST_Each<&ARP_PKT_SND_NODE::link>(kind.packets)) {
        if (next >= query->uiIndex) {
            if (page.Room() < ITEM_TEXT) {
                query->uiStep = next - query->uiIndex;
                query->uiEnd = 0;
                return;
            }
            page.Add("IfIndex    : %u\n", node.info.uiIfIndex)
                .Add("SrcIp      : %s\n", ARP_IpText(node.packet.uiSrcIp).text)
                .Add("DstIp      : %s\n", ARP_IpText(node.packet.uiDstIp).text)
                .Add("NextPeVid  : %u\n", node.position.nextPeVid)
                .Add("NextCeVid  : %u\n\n", node.position.nextCeVid);
        }
        next++;
    }
}

bool IsClear(const char *argument)
{
    return std::strcmp(argument, "CLEAR") == 0;
}

// ---- sending at a constant rate

/// The state of a VR, and then a line for each tick of the history.
void ARP_MNT_GetConstantSendInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_VR_NODE *vr)
{
    constexpr size_t LINE = 80;
    const ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (query->uiIndex == 0) {
        page.Add("  VrID            = %u\r\n", vr->vrId)
            .Add("  Flag-Speed-Code = %d-%d-%d\r\n", vr->constSendEnable, vr->constSendRate, vr->constSendFailure)
            .Add("  Timer Exp&Empty = %u-%u\r\n", vr->constSendTicks, vr->constSendStaleTicks);
        if (!block) {
            return;
        }
        page.Add("  InErr Miss-Age  = %u-%u\r\n", block->missErrors, block->ageErrors)
            .Add("  Num Insert&Send = %u-%u\r\n", block->inserted, block->released)
            .Add("  Miss&Age Num/Spd= %u-%u-%u-%u\r\n", Qmb_SmoothSpeed_GetCurReqNum(block->missQueue),
                 Qmb_SmoothSpeed_GetCurReqNum(block->ageQueue), Qmb_SmoothSpeed_GetCurSpeed(block->missQueue),
                 Qmb_SmoothSpeed_GetCurSpeed(block->ageQueue))
            .Add("  ConSndRate(s)   = %u\r\n", block->releasedLastSecond)
            .Add("  ConSndRate(10ms)= %u\r\n", block->releasedLastTick)
            .Add("  AdjSndRate(10ms)= %u\r\n", block->adjustedRate)
            .Add("  LastLogTime     = %llu\r\n", static_cast<unsigned long long>(block->lastLogTime))
            .Add("  scheduleNum     = %u\r\n", block->historySize)
            .Add("  scheduleIndex   = %u\r\n", block->historyIndex);
        if (block->history) {
            page.Add("  ------------------------------------------------------\r\n");
        }
    }
    if (!block || !block->history) {
        return;
    }
    uint32_t next = query->uiIndex;
    for (; next < block->historySize && page.Room() >= LINE; next++) {
        page.Add("  index: %-3u Schedule-time: %-10u ConSnd-num: %-4u\r\n", next, block->history[next].time,
                 block->history[next].sent);
    }
    if (next < block->historySize) {
        query->uiStep = next - query->uiIndex;
        query->uiEnd = 0;
    } else {
        page.Add(" \r\n");
    }
}

/// Begins to keep the last ticks, or ends it; gives the answer.
const char *ARP_MNT_SetConstantSendScheduleBuffer(ARP_CONSTANT_SEND_CB *block, const char *word, const char *number,
                                                  ARP_COMP_CB *ctx)
{
    if (!block) {
        return "Info: Pls enable constant send.\r\n\r\n";
    }
    if (std::strcmp(word, "schedule") != 0) {
        return "Info: Pls input correct para. (For example: display arp inner-data constant-send <vsid> "
               "[schedule <num>])\r\n\r\n";
    }
    constexpr uint32_t HISTORY_MAX = 100;
    uint32_t size;
    if (DUX_StrToUint32(number, &size) != 0 || size > HISTORY_MAX) {
        return "Info: Input schedule num <0, 100> error.\r\n\r\n";
    }
    if (size == 0) {
        ARP_Free(block->history);
        block->historySize = block->historyIndex = 0;
        return "Info: Free memory success.\r\n\r\n";
    }
    if (block->history) {
        return "Info: Pls input [schedule 0] to free memory first).\r\n\r\n";
    }
    block->history = static_cast<ARP_CONSTANT_SEND_HISTORY *>(
        ARP_MEM_Alloc(ARP_MEM_MAIN, size * sizeof(ARP_CONSTANT_SEND_HISTORY), ctx));
    if (!block->history) {
        return "Info: Malloc memory error.\r\n\r\n";
    }
    block->historySize = static_cast<uint8_t>(size);
    block->historyIndex = 0;
    return "Info: Malloc memory success.\r\n\r\n";
}

}  // namespace

uint32_t ARP_MNT_SendQueueInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const char *first = query->uiArgc > 0 ? query->apcArgs[0] : nullptr;
    const char *second = query->uiArgc > 1 ? query->apcArgs[1] : nullptr;
    if (!first) {
        ARP_MNT_SendQueueInfoNoPara(page, query, ctx);
        return 0;
    }
    if (!second && IsClear(first)) {
        for (ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::sndQueueLink>(ctx->sendQueue->active)) {
            ARP_PKT_SND_ClearStatistic(ifnet.sndQueue);
        }
        return 0;
    }
    uint32_t ifIndex;
    const ARP_IFNET *ifnet =
        query->uiArgc <= 2 && DUX_StrToUint32(first, &ifIndex) == 0 ? ARP_IFNET_GetIfByIfIndex(ifIndex, ctx) : nullptr;
    const auto *kind = second
                           ? std::ranges::find_if(g_astArpPktSndQueueAttr,
                                                  [&](const auto &row) { return std::strcmp(row.name, second) == 0; })
                           : std::end(g_astArpPktSndQueueAttr);
    const bool isKind = kind != std::end(g_astArpPktSndQueueAttr);
    if (!ifnet || (second && !isKind && !IsClear(second))) {
        ARP_MNT_ComposeHelpInfo(page);
    } else if (!second) {
        ARP_MNT_SendQueueInfoOnePara(page, query, ifnet);
    } else if (!isKind) {
        ARP_PKT_SND_ClearStatistic(ifnet->sndQueue);
    } else if (ifnet->sndQueue) {
        ARP_MNT_SendQueueInfoTwoPara(page, query, ifnet->sndQueue->kinds[kind - g_astArpPktSndQueueAttr]);
    }
    return 0;
}

uint32_t ARP_MNT_GetConSendInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 1 && query->uiArgc != 3) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data constant-send <vsId> "
            "[schedule <num>])\r\n\r\n");
        return 0;
    }
    uint32_t vrId;
    if (DUX_StrToUint32(query->apcArgs[0], &vrId) != 0) {
        page.Add("Info: Input vsId error.\r\n\r\n");
        return 0;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: The VS does not exist.\r\n\r\n");
    } else if (query->uiArgc == 1) {
        ARP_MNT_GetConstantSendInfo(page, query, vr);
    } else {
        page.Add("%s", ARP_MNT_SetConstantSendScheduleBuffer(vr->constSend, query->apcArgs[1], query->apcArgs[2], ctx));
    }
    return 0;
}
