#include "protocol/arp_cor_constant_send.h"

#include <algorithm>
#include <iterator>

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/drop_codes.h"
#include "dux.h"
#include "frame/arp_bas_pipe.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "overlay/host_aging.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/constant_send_state.h"
#include "protocol/probing.h"
#include "qmb.h"
#include "ssp.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"
#include "table/reset.h"

namespace {

constexpr uint32_t TICK_MILLISECONDS = 10, TICK_KIND = 1;
constexpr uint32_t MISS_QUEUE_LENGTH = 2000, AGE_QUEUE_LENGTH = 2560;
constexpr uint32_t QUEUE_SPEED = 65500;
constexpr uint16_t GROWING_RATE = 5;  // with short-lived entries this rate follows the number of requests

enum Failure : uint8_t { NONE = 0, NO_MEMORY = 1, NO_TIMER = 2, NO_QUEUES = 3 };

// ---- on and off

void ARP_ConstantSend_SendPkgCallback(const void *message, ARP_COMP_CB *ctx);

uint32_t CreateQueue(uint32_t itemsPerSchedule, uint32_t length, ARP_COMP_CB *ctx)
{
    constexpr auto IGNORE = [](ARP_COMP_CB *) {};
    const QMB_SMOOTH_PARA parameter{.kind = 0x0401,
                                    .ten = 10,
                                    .itemsPerSchedule = static_cast<uint16_t>(itemsPerSchedule),
                                    .speed = QUEUE_SPEED,
                                    .step = 655,
                                    .queueLength = length,
                                    .decongestion = IGNORE,
                                    .pause = IGNORE,
                                    .resume = IGNORE,
                                    .ctx = ctx};
    return Qmb_SmoothSpeed_Create(ctx->memHandle[ARP_MEM_MAIN], &parameter);
}

Failure Start(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    vr->constSend = ARP_New<ARP_CONSTANT_SEND_CB>(ARP_MEM_MAIN, ctx);
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (!block) {
        return NO_MEMORY;
    }
    if (ZEL_ReltmrMsgStart(&block->timer, ctx->frame.timerQueue, TICK_MILLISECONDS, TICK_KIND, &block->timer, vr->vrId,
                           1) != 0) {
        block->timer = 0;
        return NO_TIMER;
    }
    const uint32_t missShare = (vr->constSendRate + 1) / 2;
    block->missQueue = CreateQueue(missShare, MISS_QUEUE_LENGTH, ctx);
    block->ageQueue = CreateQueue(vr->constSendRate - missShare, AGE_QUEUE_LENGTH, ctx);
    if (block->missQueue == 0 || block->ageQueue == 0) {
        return NO_QUEUES;
    }
    block->lastTickTime = ZEL_GetUptimeMillSec();
    return NONE;
}

uint32_t ARP_ConstantSend_Enable(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    vr->constSendFailure = vr->constSend ? NONE : Start(vr, ctx);  // what still drains goes on
    if (vr->constSendFailure == NONE) {
        return ARP_RESULT_OK;
    }
    ARP_ConstantSend_Disable(vr, ctx);
    return ARP_RESULT_FAIL;
}

bool IsIdle(const ARP_CONSTANT_SEND_CB *block)
{
    return Qmb_SmoothSpeed_GetCurReqNum(block->missQueue) == 0 && Qmb_SmoothSpeed_GetCurReqNum(block->ageQueue) == 0;
}

// ---- how much leaves in a tick

/// What the rate means while `waiting` requests are there.
uint32_t ARP_ConstantSend_GetConSendMax(const ARP_VR_NODE *vr, uint32_t waiting, const ARP_COMP_CB *ctx)
{
    constexpr uint32_t STEP = 500;  // requests
    const ARP_SPEC_BLOCK &spec = *ctx->spec;
    if (spec.shortExpireMode == 0 || spec.conSendMax == 0 || vr->constSendRate != GROWING_RATE) {
        return std::max<uint32_t>(vr->constSendRate, waiting != 0);
    }
    const uint32_t steps = std::max<uint32_t>((waiting + STEP - 1) / STEP, 1);
    return std::min<uint32_t>(spec.conSendMax, GROWING_RATE * steps);
}

struct Shares {
    uint32_t misses, ages;
};

/// Neither kind starves the other, and none leaves room that the other could use.
Shares ARP_ConstantSend_AssignRate(uint32_t budget, uint32_t misses, uint32_t ages, uint32_t tick)
{
    if (budget == 1) {
        const bool isMiss = tick % 2 == 1 ? misses != 0 : ages == 0;
        return {isMiss, !isMiss};
    }
    const uint32_t half = (budget + 1) / 2;
    if (half < misses) {
        const uint32_t ageShare = std::min(budget - half, ages);
        return {budget - ageShare, ageShare};
    }
    const uint32_t missShare = std::min(half, misses);
    return {missShare, budget - missShare};
}

void Release(uint32_t queue, uint32_t share)
{
    if (share != 0) {
        Qmb_SmoothSpeed_TimeDivisionProc(queue);
    }
}

/// Logs, at most every 5 minutes, that more requests come than leave.
void ARP_ConstantSend_ExceedSndRateDiagLogProc(const ARP_VR_NODE *vr, uint32_t waiting, ARP_COMP_CB *ctx)
{
    constexpr uint32_t TICKS = 100, INTERVAL = 300'000;  // milliseconds
    const ARP_SPEC_BLOCK &spec = *ctx->spec;
    const uint32_t rate =
        vr->constSendRate == GROWING_RATE && spec.conSendMax != 0 ? spec.conSendMax : vr->constSendRate;
    if (spec.shortExpireMode == 0 || waiting <= TICKS * rate) {
        return;
    }
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (block->lastLogTime == 0 || block->lastTickTime - block->lastLogTime > INTERVAL) {
        SSP_DiagLog(ctx->CompCid, ARP_LOG_REQUESTS_WAIT, "%u%u%_VSID", waiting, rate, vr->vrId);
        block->lastLogTime = block->lastTickTime;
    } else if (ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_PROCESS, vr->vrId, ctx)) {
        const ARP_Text<128> text("The time-interval between two write-log is lower than %u(ms), %llu-%llu", INTERVAL,
                                 static_cast<unsigned long long>(block->lastLogTime),
                                 static_cast<unsigned long long>(block->lastTickTime));
        ARP_Debug_Process(nullptr, nullptr, nullptr, 0, "ARP_ConstantSend", text.text, vr->vrId, ctx);
    }
}

// ---- sending

/// The probe for an entry is no longer on its way here. `result` tells whether it left.
void ClearMark(const ARP_CONSTANT_SEND_REQUEST &request, uint32_t result, ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(request.link.uiIfIndex, ctx)) {
        ARP_TABLE_ResetConstantSndFlag(vr, ifnet, request.packet.uiDstIp, ctx);
        ARP_NVO3_QuestionLeftList(ifnet, request.packet.uiDstIp, result != ARP_SEND_NO_WAY, ctx);
    }
    if (result == ARP_SEND_NO_WAY) {
        ARP_PROTOCOL_RequestNotSent(request.packet.uiDstIp, &request.link, ctx);
    }
}

MBUF *BuildCombined(const ARP_CONSTANT_SEND_CB *block, ARP_COMP_CB *ctx)
{
    MBUF *buffer = ARP_MBUF_CreateCombinedPktMbuf(&block->combined[0].packet, &block->combined[0].link, ctx);
    if (!buffer) {
        return nullptr;
    }
    ARP_MBUF_LINK_INFO info;
    ARP_MBUF_BuildCombinePktCopyList(block->combinedCount, &info, ctx);
    for (uint32_t i = 0; i < block->combinedCount; i++) {
        ARP_MBUF_BuildCombinePktCopyArp(&block->combined[i].packet, &block->combined[i].link, &info, ctx);
    }
    ARP_MBUF_CreateLinkInfo(buffer, &info, ctx);
    return buffer;
}

/// Sends the collected probes in one buffer.
uint32_t ARP_SH_TRANS_PUB_SendArpPacketByCombine(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    const uint32_t count = block->combinedCount;
    const ARP_CONSTANT_SEND_REQUEST &first = block->combined[0], &last = block->combined[count - 1];
    const uint32_t pipe = ARP_PIPE_GetLLAPipeId(ctx);
    if (pipe == ARP_PIPE_NONE) {
        ARP_SH_TRANS_PUB_DebugPipeInfo(&last.link, &last.packet, ARP_IFNET_GetIfByIfIndex(last.link.uiIfIndex, ctx),
                                       ctx);
        return ARP_SEND_NO_WAY;
    }
    MBUF *buffer = BuildCombined(block, ctx);
    if (!buffer) {
        ARP_STAT_PKT_DROP_Stat(&first.packet, nullptr, first.link.uiVrId, ARP_DROP_STAT_OTHER, ctx);
        ARP_Debug_Out(ARP_DROP_NO_BUFFER, &first.packet, &first.link, nullptr, ctx);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t result = ARP_MBUF_SendPkt(buffer, pipe, ctx)) {
        ARP_SH_TRANS_PUB_DebugMbufInfo(&last.link, &last.packet, result, ctx);
        return result == ARP_MBUF_NO_TOKEN ? ARP_SEND_NO_WAY : ARP_RESULT_FAIL;
    }
    for (uint32_t i = 0; i < count; i++) {
        ARP_SH_TRANS_PUB_CountSent(&block->combined[i].packet, &block->combined[i].link, pipe, ctx);
    }
    ARP_Debug_EventText(0, 0, vr->vrId, ctx, "MBUF_Send arp combined pkt Success. PipeId = 0x%x", pipe);
    return ARP_RESULT_OK;
}

void SendCombined(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (block->combinedCount == 0) {
        return;
    }
    const uint32_t result = ARP_SH_TRANS_PUB_SendArpPacketByCombine(vr, ctx);
    for (uint32_t i = 0; i < block->combinedCount; i++) {
        ClearMark(block->combined[i], result, vr, ctx);  // also when they can't leave: their entries go on
    }
    block->combinedCount = 0;
}

/// A request's turn has come.
void ARP_ConstantSend_SendPkgCallback(const void *message, ARP_COMP_CB *ctx)
{
    if (!message || !ctx) {
        return;
    }
    ARP_CONSTANT_SEND_REQUEST request;
    std::memcpy(&request, message, sizeof request);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(request.link.uiVrId, ctx);
    ARP_CONSTANT_SEND_CB *block = vr ? vr->constSend : nullptr;
    if (!block) {
        return;
    }
    block->released++;
    block->releasedInSecond++;
    block->releasedInTick++;
    if (request.link.ucSendType == ARP_PKT_SND_AGE && block->agingLeft > 0) {
        block->agingLeft--;
    }
    request.link.ucSendFlags &= static_cast<uint8_t>(~ARP_SEND_CONSTANT);
    if ((request.link.ucSendFlags & ARP_SEND_PAYLOAD) && ctx->pads->simulation.ucCombinePktFlag == 0) {
        block->combined[block->combinedCount++] = request;
        if (block->combinedCount == ARP_CONSTANT_SEND_CB::COMBINED_MAX || block->agingLeft == 0) {
            SendCombined(vr, ctx);
        }
        return;
    }
    const uint32_t result = ARP_SH_TRANS_PUB_SendArpPacket(&request.packet, &request.link, ctx);
    ClearMark(request, result, vr, ctx);
}

}  // namespace

uint32_t ARP_ConstantSend_SetEnable(ARP_VR_NODE *vr, uint8_t enable, ARP_COMP_CB *ctx)
{
    if (vr->constSendEnable == enable) {
        return ARP_RESULT_OK;
    }
    if (enable != 0 && ARP_ConstantSend_Enable(vr, ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    vr->constSendEnable = enable;
    if (enable == 0 && vr->constSend && IsIdle(vr->constSend)) {
        ARP_ConstantSend_Disable(vr, ctx);
    }
    return ARP_RESULT_OK;
}

uint8_t ARP_ConstantSend_IsEnable(const ARP_VR_NODE *vr)
{
    return vr ? vr->constSendEnable : 0;
}

void ARP_ConstantSend_Disable(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (!block) {
        return;
    }
    if (block->timer != 0) {
        ZEL_ReltmrStop(block->timer);
    }
    for (const uint32_t queue : {block->missQueue, block->ageQueue}) {
        if (queue != 0) {
            Qmb_SmoothSpeed_Destroy(queue);
        }
    }
    ARP_MEM_Free(block->history);
    ARP_Free(vr->constSend);
}

uint32_t ARP_ConstantSend_AddMsgIntoList(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_VR_NODE *vr)
{
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    const bool isMiss = link->ucSendType == ARP_PKT_SND_MISS;
    if (!block || (!isMiss && link->ucSendType != ARP_PKT_SND_AGE)) {
        return ARP_RESULT_FAIL;
    }
    block->inserted++;
    const ARP_CONSTANT_SEND_REQUEST message{*packet, *link};
    const QMB_SMOOTH_REQUEST request{.key = ++block->requestKey,
                                     .message = &message,
                                     .length = sizeof message,
                                     .send = ARP_ConstantSend_SendPkgCallback};
    if (Qmb_SmoothSpeed_AddRequest(isMiss ? block->missQueue : block->ageQueue, &request) == 0) {
        return ARP_RESULT_OK;
    }
    (isMiss ? block->missErrors : block->ageErrors)++;
    return ARP_RESULT_FAIL;
}

void ARP_ConstantSend_TimeoutProc(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    constexpr uint64_t TOO_EARLY = 4;  // milliseconds
    ARP_CONSTANT_SEND_CB *block = vr->constSend;
    if (!block) {
        return;
    }
    const uint64_t now = ZEL_GetUptimeMillSec();
    if (now - block->lastTickTime <= TOO_EARLY) {
        vr->constSendStaleTicks++;
        return;
    }
    block->lastTickTime = now;
    uint32_t high;
    DUX_MillSecNow(&high, &vr->constSendClock);

    const uint32_t misses = Qmb_SmoothSpeed_GetCurReqNum(block->missQueue);
    const uint32_t ages = Qmb_SmoothSpeed_GetCurReqNum(block->ageQueue);
    ARP_ConstantSend_ExceedSndRateDiagLogProc(vr, misses + ages, ctx);
    block->adjustedRate = static_cast<uint8_t>(ARP_ConstantSend_GetConSendMax(vr, misses + ages, ctx));
    const Shares shares = ARP_ConstantSend_AssignRate(block->adjustedRate, misses, ages, ++vr->constSendTicks);
    Qmb_SmoothSpeed_SetProcItemPerSch(block->missQueue, shares.misses, QUEUE_SPEED);
    Qmb_SmoothSpeed_SetProcItemPerSch(block->ageQueue, shares.ages, QUEUE_SPEED);
    block->agingLeft = static_cast<uint8_t>(std::min(shares.ages, ages));
    Release(block->missQueue, shares.misses);
    Release(block->ageQueue, shares.ages);
    SendCombined(vr, ctx);

    if (block->history) {
        block->history[block->historyIndex] = {static_cast<uint32_t>(now), block->releasedInTick};
        block->historyIndex = static_cast<uint8_t>((block->historyIndex + 1) % block->historySize);
    }
    block->releasedLastTick = block->releasedInTick;
    block->releasedInTick = 0;
    if (vr->constSendEnable == 0 && misses + ages == 0) {
        ARP_ConstantSend_Disable(vr, ctx);
    }
}

void ARP_ConstantSend_NextSecond(ARP_VR_NODE *vr)
{
    if (ARP_CONSTANT_SEND_CB *block = vr->constSend) {
        block->releasedLastSecond = block->releasedInSecond;
        block->releasedInSecond = 0;
    }
}
