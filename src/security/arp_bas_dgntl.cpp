#include "security/arp_bas_dgntl.h"

#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/own_packets.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_policy.h"

namespace {

constexpr uint32_t ANSWER_SECONDS = 3;
constexpr uint32_t MOST_TIMEOUTS = 20;  // after a minute nobody waits any more

enum RESULT : uint32_t { ANSWERED = 1, SILENT = 2, NOT_SENT = 3 };

/// What is asked, and by whom.
struct Question {
    uint32_t word1, word2;  // the asker's own, given back in the answer
    uint32_t ipAddr, ifIndex;
    uint32_t askerCid;

    bool operator==(const Question &) const = default;
};

struct ARP_DGNTL_SLA_REQ {
    ARP_LINK link;
    Question question;
    RESULT result;  // that could not be told yet, or 0
    ARP_MAC mac;
    uint32_t timeouts;
    uintptr_t timer;
};

using Requests = ARP_LIST_Each<&ARP_DGNTL_SLA_REQ::link>;

ARP_DGNTL_SLA_REQ *ARP_DGNTL_AddSlaRequestNode(const Question &question, ARP_COMP_CB *ctx)
{
    for (ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        if (request.question == question) {
            return &request;
        }
    }
    auto *request = ARP_New<ARP_DGNTL_SLA_REQ>(ARP_MEM_MAIN, ctx);
    if (request) {
        request->question = question;
        ARP_LIST_AddFirst(ctx->dgntl->requests, request->link);
    }
    return request;
}

void ARP_DGNTL_DelSlaRequestNode(ARP_DGNTL_SLA_REQ *request, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&request->timer, ctx);
    ARP_LIST_Free<&ARP_DGNTL_SLA_REQ::link>(ctx->dgntl->requests, *request);
}

uint32_t ARP_DGNTL_SendArpRequestForSla(const Question &question, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_IF_POLICY policy{.ipAddr = question.ipAddr};
    if (const uint32_t result = ARP_POLICY_GetPolicyByIPAddr(question.ifIndex, &policy, ctx)) {
        return result;
    }
    if (policy.matchType != ARP_POLICY_MATCH_NETWORK) {
        return ARP_RESULT_FAIL;
    }
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_SNDREQ_SLA, ctx);
    ARP_LINK_INFO link{.uiIfIndex = question.ifIndex, .uiFlowId = ARP_NO_FLOW};
    if (const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(question.ipAddr, &link, ctx)) {
        return result;
    }
    ARP_STRICT_ExpectAnswer(ARP_IFNET_GetIfByIfIndex(question.ifIndex, ctx), question.ipAddr, ctx);
    return ARP_RESULT_OK;
}

bool Tell(const Question &question, RESULT result, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 40;
    constexpr uint8_t PROBE_ANSWER = 1;
    ARP_OutMessage answer(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!answer) {
        return false;
    }
    answer.Write()
        .U16(LENGTH)
        .U8(0)
        .U8(PROBE_ANSWER)
        .Zeros(8)
        .U32(question.word1)
        .U32(question.word2)
        .U16(2)
        .U16(16)
        .U32(question.ipAddr)
        .U32(result)
        .Mac(mac);
    return answer.Send(question.askerCid, ARP_SUBINTF_ARPI) == 0;
}

void ARP_DGNTL_ProcTimeoutForSla(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

/// The asker hears the result, later when no message is to be had now.
void Finish(ARP_DGNTL_SLA_REQ *request, RESULT result, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (Tell(request->question, result, mac, ctx) || request->timeouts == MOST_TIMEOUTS) {
        ARP_DGNTL_DelSlaRequestNode(request, ctx);
        return;
    }
    request->result = result;
    request->mac = mac;
    ARP_TIMER_PUB_SetTimer(ANSWER_SECONDS, ARP_DGNTL_ProcTimeoutForSla, reinterpret_cast<uintptr_t>(request), 0,
                           ARP_TIMER_ONCE, &request->timer, ctx);
}

void ARP_DGNTL_ProcTimeoutForSla(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *request = reinterpret_cast<ARP_DGNTL_SLA_REQ *>(argument);
    request->timer = 0;
    request->timeouts++;
    Finish(request, request->result ? request->result : SILENT, request->mac, ctx);
}

}  // namespace

uint32_t ARP_DGNTL_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DGNTL_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        ARP_DGNTL_DelSlaRequestNode(&request, ctx);
    }
    return 0;
}

void ARP_DGNTL_DelByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        if (request.question.askerCid == pid) {
            ARP_DGNTL_DelSlaRequestNode(&request, ctx);
        }
    }
}

void ARP_DGNTL_StepDown(ARP_COMP_CB *ctx)
{
    for (ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        Finish(&request, NOT_SENT, {}, ctx);
    }
}

uint32_t ARP_DGNTL_ProcSendPacket(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 52;
    WireReader told = ARP_MSG_Read(message, SHORTEST);
    if (told.Length() == 0) {
        return 0;
    }
    const Question question = {told.U32(12), told.U32(16), told.U32(28), told.U32(48), DMS_MsgSendCidGet(message)};
    ARP_DGNTL_SLA_REQ *request = ARP_DGNTL_AddSlaRequestNode(question, ctx);
    if (!request) {
        return 0;  // the refused memory was counted
    }
    const auto watch = [&] {
        return request->timer != 0 ? 0
                                   : ARP_TIMER_PUB_CreateTimer(ANSWER_SECONDS, ARP_DGNTL_ProcTimeoutForSla,
                                                               reinterpret_cast<uintptr_t>(request), 0, ARP_TIMER_ONCE,
                                                               &request->timer, ctx);
    };
    if (ARP_DGNTL_SendArpRequestForSla(question, ctx) != 0 || watch() != 0) {
        Finish(request, NOT_SENT, {}, ctx);  // without a timer the asker might never hear
    }
    return 0;
}

bool ARP_DGNTL_IsAsked(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (const ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        if (request.question.ifIndex == ifIndex && request.question.ipAddr == ipAddr) {
            return true;
        }
    }
    return false;
}

void ARP_DGNTL_ProcArpReplyPktForSla(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    for (ARP_DGNTL_SLA_REQ &request : Requests(ctx->dgntl->requests)) {
        if (request.question.ifIndex == link->uiIfIndex && request.question.ipAddr == packet->uiSrcIp) {
            Finish(&request, ANSWERED, packet->aucSrcMac, ctx);
        }
    }
}
