#include "frame/arp_bas_pipe.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "frame/received_packets.h"
#include "security/arp_bas_mff.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr size_t RECEIVE_BUFFER = 360;
constexpr uint32_t RETRY_SECONDS = 1, SHOWN_RETRIES = 3;

using Nodes = ARP_LIST_Each<&ARP_PIPE_NODE::link>;

void Note(ARP_BB_EVENT event, uint32_t pid, uint32_t pipe, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddBBoxNode(event, pid, &pipe, sizeof pipe, nullptr, 0, ctx);
}

void NoteAnswer(ARP_BB_EVENT event, uint32_t pid, uint32_t pipe, uint32_t answer, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddBBoxNode(event, pid, &pipe, sizeof pipe, &answer, sizeof answer, ctx);
}

// ---- the pipes that packets arrive on

ARP_PIPE_NODE *ARP_PIPE_LookPipeByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_PIPE_NODE &node : Nodes(ctx->pipe->nodes)) {
        if (node.Pid == pid) {
            return &node;
        }
    }
    return nullptr;
}

ARP_PIPE_NODE *ARP_PIPE_SearchOrCreatePipeByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_PIPE_NODE *node = ARP_PIPE_LookPipeByPid(pid, ctx)) {
        return node;
    }
    auto *node = ARP_New<ARP_PIPE_NODE>(ARP_MEM_MAIN, ctx);
    if (node) {
        node->Pid = pid;
        node->RevPipeId = ARP_PIPE_NONE;
        ARP_LIST_Add(ctx->pipe->nodes, node->link);
    }
    return node;
}

/// The next pipe may be open already.
void MarkClosed(ARP_PIPE_NODE *node, uint32_t pipe)
{
    if (node->RevPipeId == pipe) {
        node->RevPipeId = ARP_PIPE_NONE;
        node->RevServiceId = 0;
    }
}

void ARP_PIPE_Close(ARP_PIPE_NODE &node, ARP_COMP_CB *ctx)
{
    if (node.RevPipeId != ARP_PIPE_NONE) {
        ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LDMCLOSEFROM, ctx);
        Note(ARP_BB_PIPE_CLOSE_LDM, node.Pid, node.RevPipeId, ctx);
        ZEL_PipeCloseLocal(node.RevPipeId);
    }
    MarkClosed(&node, node.RevPipeId);
}

// ---- the pipe to the link-layer adapter

void ARP_PIPE_LlaPipeOpenTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->pipe->retryTimer = 0;
    if (ctx->pipe->SendPipeId == ARP_PIPE_NONE) {
        ARP_PIPE_LLA_OpenPipe(ctx);
    }
}

void OpenAgainLater(ARP_COMP_CB *ctx)
{
    if (!ctx->pipe->retryTimer) {
        ARP_TIMER_PUB_SetTimer(RETRY_SECONDS, ARP_PIPE_LlaPipeOpenTimeout, 0, 0, ARP_TIMER_ONCE, &ctx->pipe->retryTimer,
                               ctx);
    }
}

void ForgetSendPipe(ARP_PIPE_BLOCK &block)
{
    block.SendPipeId = ARP_PIPE_NONE;
    block.SendPipeStatus = ARP_LLA_PIPE_CLOSED;
}

// ---- what peers and platform say about pipes

struct PipeControl {
    uint32_t pid, service, pipe;
    uint32_t result;  // of an open response; 0: accepted
};

void ARP_PIPE_ProcPipeOpenReq(const PipeControl &request, ARP_COMP_CB *ctx)
{
    Note(ARP_BB_PIPE_OPEN_REQ, request.pid, request.pipe, ctx);
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(request.pid, ctx);
    const bool isPartner = partner && partner->ComType == ARP_COMP_TYPE_LDM;
    if (!isPartner && (request.pid >> 16 & 0xFFF) != ARP_COMP_TYPE_LDM) {
        return;
    }
    ARP_PIPE_NODE *node = ARP_PIPE_SearchOrCreatePipeByPid(request.pid, ctx);  // shown even if it is refused
    const uint32_t accept = isPartner && node && partner->CompStatus == ARP_PARTNER_AVAILABLE;
    if (isPartner && node) {
        ARP_STAT_PipeStat_Stat(accept ? ARP_PIPE_STAT_LDMOPENFROMSUCCESS : ARP_PIPE_STAT_LDMOPENFROMFAIL, ctx);
    }
    if (accept) {
        constexpr ZEL_PIPE_TOKEN TOKENS = {{5000, 0, 3}};
        node->RevPipeId = request.pipe;
        node->RevServiceId = request.service;
        ZEL_PipeTokenSet(request.pipe, &TOKENS, 3);
    }
    NoteAnswer(ARP_BB_PIPE_OPEN_ANSWER, request.pid, request.pipe, accept, ctx);
    ZEL_PipeOpenRsp(request.pipe, accept);
    ARP_PADS_BuildRunStateNode(ARP_RUN_LDMARP_OPPI_E, ARP_PADS_START, {request.pid, request.pipe}, ctx);
}

void ARP_PIPE_ProcPipeCloseReq(const PipeControl &request, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_RCVCLOSEREQ, ctx);
    Note(ARP_BB_PIPE_CLOSE_REQ, request.pid, request.pipe, ctx);
    if (ARP_PIPE_NODE *node = ARP_PIPE_LookPipeByPid(request.pid, ctx)) {
        ZEL_PipeCloseRsp(request.pipe);
        MarkClosed(node, request.pipe);
    }
}

/// An accepted pipe could not be completed.
void ARP_PIPE_ProcPipeOpenReqAcceptRsp(const PipeControl &response, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_RCVOPENREQACCEPTRSP, ctx);
    Note(ARP_BB_PIPE_ACCEPT_RSP, response.pid, response.pipe, ctx);
    if (ARP_PIPE_NODE *node = ARP_PIPE_LookPipeByPid(response.pid, ctx)) {
        MarkClosed(node, response.pipe);
    }
}

bool IsSendPipe(const PipeControl &response, const ARP_PIPE_BLOCK &block)
{
    return response.pipe == block.SendPipeId && response.service == block.SendServiceId;
}

void ARP_PIPE_ProcPipeOpenRsp(const PipeControl &response, ARP_COMP_CB *ctx)
{
    ARP_PIPE_BLOCK &block = *ctx->pipe;
    NoteAnswer(ARP_BB_PIPE_OPEN_RSP, response.pid, response.pipe, response.result, ctx);
    if (!IsSendPipe(response, block)) {
        return;
    }
    if (response.result == 0) {
        ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAACCEPTARPOPEN, ctx);
        block.SendPipeStatus = ARP_LLA_PIPE_READY;
        block.PipeReopenCnt = 0;
    } else {
        ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAREFUSEARPOPEN, ctx);
        ForgetSendPipe(block);
        OpenAgainLater(ctx);
    }
    ARP_MFF_ProcPipeOpen(ctx);
}

/// The answer to an earlier close may come when the next pipe is open already.
void ARP_PIPE_ProcPipeCloseRsp(const PipeControl &response, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_RCVCLOSERSP, ctx);
    Note(ARP_BB_PIPE_CLOSE_RSP, response.pid, response.pipe, ctx);
    if (IsSendPipe(response, *ctx->pipe)) {
        ForgetSendPipe(*ctx->pipe);
        OpenAgainLater(ctx);
    }
}

struct ARP_PIPE_MSG_PROC {
    uint8_t type;
    uint8_t length;     // at least
    uint8_t serviceAt;  // the pipe's id stands behind the service's
    void (*handler)(const PipeControl &control, ARP_COMP_CB *ctx);
};

// clang-format off
constexpr ARP_PIPE_MSG_PROC g_astArpPipeMsg[] = {
    {1, 20, 12, ARP_PIPE_ProcPipeOpenReq},
    {2, 20, 12, ARP_PIPE_ProcPipeCloseReq},
    {3, 28, 16, ARP_PIPE_ProcPipeOpenRsp},
    {4, 24, 16, ARP_PIPE_ProcPipeCloseRsp},
    {6, 24, 16, ARP_PIPE_ProcPipeOpenReqAcceptRsp},
};
// clang-format on

}  // namespace

uint32_t ARP_PIPE_Init(ARP_COMP_CB *ctx)
{
    ARP_PIPE_BLOCK &block = *ctx->pipe;
    block = {};
    ForgetSendPipe(block);
    block.SendServiceId = ctx->CompCid;
    constexpr size_t SIZE = ARP_PIPE_BATCH * RECEIVE_BUFFER;
    block.receiveBuffers = static_cast<uint8_t *>(ZEL_Malloc_F(ctx->memHandle[ARP_MEM_MAIN], g_aucZelMemPt[2], SIZE));
    if (!block.receiveBuffers) {
        return ARP_RESULT_FAIL;
    }
    std::memset(block.receiveBuffers, 0, SIZE);
    for (size_t i = 0; i < ARP_PIPE_BATCH; i++) {
        block.receiveTable[i].buffer = block.receiveBuffers + i * RECEIVE_BUFFER;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_PIPE_DeInit(ARP_COMP_CB *ctx)
{
    ARP_Free(ctx->pipe->receiveBuffers);
    ARP_PIPE_CloseAllPipe(ctx);
    return ARP_RESULT_OK;
}

void ARP_PipeProc(uint32_t pipe, uint32_t, uint32_t event, ARP_COMP_CB *ctx)
{
    constexpr uint32_t PACKETS = 0, FLUSH = 2;
    if (!ctx->pipe->receiveBuffers) {
        return;
    }
    if (event == PACKETS) {
        ARP_SH_DISPATCH_PipeDataProc(pipe, ctx);
    } else if (event == FLUSH) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP_SH_DISPATCH_PipeFlushProc");
    }
    ARP_SH_DISPATCH_EndOfCall(ctx);
}

void ARP_SH_DISPATCH_ProcPipeMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    HostReader fields(message);
    for (const ARP_PIPE_MSG_PROC &row : g_astArpPipeMsg) {
        if (fields.U8(0) == row.type && fields.Length() >= row.length) {
            ARP_PADS_CountMsg(ARP_MSG_FROM_LINK, ctx);
            row.handler({.pid = fields.U32(8),
                         .service = fields.U32(row.serviceAt),
                         .pipe = fields.U32(row.serviceAt + 4),
                         .result = fields.U32(24)},
                        ctx);
        }
    }
}

void ARP_PIPE_LLA_OpenPipe(ARP_COMP_CB *ctx)
{
    const uint32_t pid = ARP_Partner_GetLLAPid(ctx);
    if (!pid) {
        return;
    }
    ARP_PIPE_BLOCK &block = *ctx->pipe;
    const uint32_t pipe = ZEL_PipeOpen(ctx->CompPid, pid, ctx->CompCid);
    Note(ARP_BB_PIPE_OPEN_LLA, pid, pipe, ctx);
    if (pipe == ARP_PIPE_NONE) {
        ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAOPENTOFAIL, ctx);
        block.PipeReopenCnt += block.PipeReopenCnt < SHOWN_RETRIES;
        OpenAgainLater(ctx);
        return;
    }
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAOPENTOSUCCESS, ctx);
    block.SendPipeId = pipe;
    block.SendServiceId = ctx->CompCid;
    block.SendPipeStatus = ARP_LLA_PIPE_REQUESTED;
    ARP_PADS_BuildRunStateNode(ARP_RUN_ARPLLA_OPPI_S, ARP_PADS_START, {pid, pipe}, ctx);
}

void ARP_PIPE_LLA_ClosePipe(ARP_COMP_CB *ctx)
{
    ARP_PIPE_BLOCK &block = *ctx->pipe;
    ARP_TIMER_PUB_RemoveTimer(&block.retryTimer, ctx);
    if (block.SendPipeStatus == ARP_LLA_PIPE_REQUESTED || block.SendPipeStatus == ARP_LLA_PIPE_READY) {
        ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLACLOSETO, ctx);
        Note(ARP_BB_PIPE_CLOSE_LLA, ctx->CompCid, block.SendPipeId, ctx);
        ZEL_PipeCloseLocal(block.SendPipeId);
        ARP_PADS_CountMsg(ARP_MSG_TO_LINK, ctx);
    }
    ForgetSendPipe(block);
    block.PipeReopenCnt = 0;
}

uint32_t ARP_PIPE_GetLLAPipeId(ARP_COMP_CB *ctx)
{
    return ARP_PIPE_IS_LLAPipeOpened(ctx) ? ctx->pipe->SendPipeId : ARP_PIPE_NONE;
}

uint32_t ARP_PIPE_IS_LLAPipeOpened(ARP_COMP_CB *ctx)
{
    return ctx->pipe->SendPipeStatus == ARP_LLA_PIPE_READY;
}

uint32_t ARP_PIPE_LDM_ClosePipe(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_PIPE_NODE *node = ARP_PIPE_LookPipeByPid(pid, ctx);
    if (!node) {
        return ARP_RESULT_FAIL;
    }
    ARP_PIPE_Close(*node, ctx);
    ARP_PADS_CountMsg(ARP_MSG_TO_LINK, ctx);
    return ARP_RESULT_OK;
}

void ARP_PIPE_LDM_DeletePipe(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_PIPE_LDM_ClosePipe(pid, ctx) == ARP_RESULT_OK) {
        ARP_LIST_Free<&ARP_PIPE_NODE::link>(ctx->pipe->nodes, *ARP_PIPE_LookPipeByPid(pid, ctx));
    }
}

void ARP_PIPE_CloseAllPipe(ARP_COMP_CB *ctx)
{
    ARP_PIPE_LLA_ClosePipe(ctx);
    for (ARP_PIPE_NODE &node : Nodes(ctx->pipe->nodes)) {
        ARP_PIPE_Close(node, ctx);
        ARP_LIST_Free<&ARP_PIPE_NODE::link>(ctx->pipe->nodes, node);
    }
}
