/*
 * Runs the exchange with the host-route service as a table-driven state machine: three
 * acknowledged registration steps, then whole batches of hosts on request and single changes in
 * between. Events come in through ARP_P_Vstm_FsmHandle, which looks up state and event in one
 * table, runs the action it finds and stores the state that the action answers. The actions share
 * one timer, one back-off count and the sequence numbers in ctx->vstmProducer. Sending a step arms
 * the timer; an agreeing answer stops it and leads straight to the next step, while a lost or
 * refused message is repeated on timeout.
 */
#include "overlay/arp_vstm_producer_fsm.h"

#include <iterator>

#include "backup/arp_bas_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_cache.h"
#include "frame/jobs.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/arp_vstm_producer_msg.h"

namespace {

// RETRY_MILLISECONDS is both the first wait and the amount by which it grows with each repeat;
// SOON_MILLISECONDS is how long changes are gathered before they go out together.
constexpr uint32_t RETRY_MILLISECONDS = 5000, SOON_MILLISECONDS = 1000;
constexpr uint8_t LONGEST_BACK_OFF = 5;
constexpr uint32_t TIMER_KIND = 3;

constexpr const char *g_apcArpVstmPState[] = {
    "INIT",
    "BATCH_ADDPRO_BEGIN",
    "BATCH_ADDPRO",
    "BATCH_ADDPRO_END",
    "ADDPRO",
    "READY",
    "BATCH_UPDATE_BEGIN",
    "BATCH_UPDATING",
    "BATCH_UPDATE_END",
    "DELPRO",
    "VERIFY_UPDATE_BEGIN",
    "VERIFY_UPDATING",
    "VERIFY_UPDATE_END",
};
// The names are looked up by the number of the state, so a state added to the enum needs its name
// at the same place here. This catches a missing name, but not two that are swapped.
static_assert(std::size(g_apcArpVstmPState) == ARP_VSTM_P_STAY);

constexpr const char *g_apcArpVstmPInnerEvent[] = {
    "COMP_UP",
    "COMP_DOWN",
    "COLLECT_PRO",
    "BATCH_ADDPRO_BEGIN_ACK",
    "BATCH_ADDPRO_ACK",
    "BATCH_ADDPRO_END_ACK",
    "SMOOTH_REQUEST",
    "BATCH_UPDATE_BEGIN_ACK",
    "BATCH_UPDATE_END_ACK",
    "ADDPRO_ACK",
    "DELPRO_ACK",
    "NOTIFY",
    "REAL_UPDATE_DELAY",
    "REAL_UPDATE_IMMEDIATE",
    "TIMEOUT",
    "JOB_TRIGGER",
    "FLOWCTRL",
    "VERIFY_REQUEST",
};
static_assert(std::size(g_apcArpVstmPInnerEvent) == ARP_VSTM_P_NO_EVENT);

void Note(ARP_COMP_CB *ctx, const char *text)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VSTM_PRODUCER], %s", text);
}

// ---- what follows from a step

void ARP_VSTM_StopTimerHandle(ARP_COMP_CB *ctx)
{
    // A handle of zero means that no timer runs, so a second stop does nothing.
    uint32_t &timer = ctx->vstmProducer->retryTimer;
    if (timer) {
        ZEL_ReltmrStop(timer);
        timer = 0;
    }
    ctx->vstmProducer->timerRefused = 0;
}

void ARP_Vstm_CreateTimeHandle(uint32_t milliseconds, ARP_COMP_CB *ctx)
{
    uint32_t &timer = ctx->vstmProducer->retryTimer;
    // There is one timer for all steps. The old one has to be stopped before its handle is
    // overwritten, or it would still fire and could no longer be stopped.
    ARP_VSTM_StopTimerHandle(ctx);
    if (ZEL_ReltmrMsgStart(&timer, ctx->frame.timerQueue, milliseconds, TIMER_KIND, &timer, 0, 0) != 0) {
        timer = 0;
        // No timeout will come to repeat the step, and this keeps that on record until the next
        // stop or start clears it.
        ctx->vstmProducer->timerRefused = 1;
    }
}

/// The step is repeated unless something comes of it; each time later.
void RetryLater(ARP_COMP_CB *ctx)
{
    uint8_t &backOff = ctx->vstmProducer->backOffCount;
    // The count is used before it is raised: the first repeat comes after 5000 ms, the second
    // after 10000 ms.
    ARP_Vstm_CreateTimeHandle(RETRY_MILLISECONDS + RETRY_MILLISECONDS * backOff, ctx);
    // Adds 1 or 0, so the count rests at 5 and the wait at 5000 + 5000 * 5 = 30000 ms.
    backOff += backOff < LONGEST_BACK_OFF;
}

/// The exchange goes on: what was repeated before is done.
void GoOn(ARP_COMP_CB *ctx)
{
    // Timer and count go together: the step that follows starts with a wait of 5000 ms again, not
    // with what the last one had built up.
    ARP_VSTM_StopTimerHandle(ctx);
    ctx->vstmProducer->backOffCount = 0;
}

void GoOn(ARP_VSTM_P_COUNT received, ARP_COMP_CB *ctx)
{
    GoOn(ctx);
    ctx->vstmProducer->messages[received]++;
}

/// What changed during the exchange waits, and nothing else would wake it.
uint32_t GetReady(ARP_COMP_CB *ctx)
{
    // In READY the job event runs ARP_P_Vstm_FsmSendRealUpdate, which sends what was queued while
    // the table had no row for update events.
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    return ARP_VSTM_P_READY;
}

// An answer counts only with the acknowledge flag set and a result of zero. On anything else the
// receiving actions answer ARP_VSTM_P_STAY and leave the timer running, so that its timeout sends
// the same step again.
bool IsAgreed(WireReader block)
{
    const ARP_VSTM_MSG_HEAD answer = ARP_VSTM_ReadHead(block);
    return (answer.flag & ARP_MSG_FLAG_ACK) && answer.result == 0;
}

// Serves events that bring no cache of their own. The first match is enough, because
// KeepChangesFor removes caches of this type that belong to another service. Null when there is
// none.
ARP_MSG_CACHE *FindCache(ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : ARP_LIST_Each<&ARP_MSG_CACHE::link>(ctx->cache->caches)) {
        if (cache.MsgCacheType == ARP_TO_VSTM) {
            return &cache;
        }
    }
    return nullptr;
}

// ---- registration: each step is sent until the service agrees

uint32_t ARP_P_Vstm_FsmSendBatchAddProBegin(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_SendBatchAddProBeginMsg(ctx);
    // The timer is armed whether or not the message went out, so a failed send and a lost answer
    // are repeated in the same way. This function is the table's action for that repeat too.
    RetryLater(ctx);
    return ARP_VSTM_P_ADD_BEGIN;
}

uint32_t ARP_P_Vstm_FsmSendBatchAddPro(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_SendBatchAddProMsg(ctx);
    RetryLater(ctx);
    return ARP_VSTM_P_ADD;
}

uint32_t ARP_P_Vstm_FsmSendBatchAddProEnd(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_SendBatchAddProEndMsg(ctx);
    RetryLater(ctx);
    return ARP_VSTM_P_ADD_END;
}

/// Changes are kept for this service from now on, and no longer for one that ran elsewhere before.
bool KeepChangesFor(uint32_t service, ARP_COMP_CB *ctx)
{
    // Caches of another service go first: FindCache takes the first one of this type without
    // looking at its service, and could otherwise hand out the old one.
    for (ARP_MSG_CACHE &cache : ARP_LIST_Each<&ARP_MSG_CACHE::link>(ctx->cache->caches)) {
        if (cache.MsgCacheType == ARP_TO_VSTM && cache.DstPid != service) {
            ARP_CACHE_DeleteMsgCache(&cache, ctx);
        }
    }
    return ARP_CACHE_SearchOrCreateMsgCache(service, ARP_TO_VSTM, ctx) != nullptr;
}

// Starts the registration from INIT, or starts it over from ADD_BEGIN. GoOn has stopped the timer,
// so both ways back to INIT leave nothing running, and only another collect event leads out of
// that state.
uint32_t ARP_P_Vstm_FsmRecvCollectProduer(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive collect produce");
    GoOn(ARP_VSTM_P_RCV_COLLECT, ctx);
    // An empty block holds no request to echo, so no acknowledgement goes out and the service is
    // found by ARP_VSTM_GetPid. Otherwise the sender of the request is the service.
    const bool isAnswered = block.Length() == 0;  // it asked before it served
    if (!KeepChangesFor(isAnswered ? ARP_VSTM_GetPid(ctx) : ctx->senderCid, ctx)) {
        return ARP_VSTM_P_INIT;
    }
    if (!isAnswered && ARP_P_Vstm_SendAckMsg(block, ARP_VSTM_P_SND_COLLECT_ACK, ctx) != ARP_RESULT_OK) {
        return ARP_VSTM_P_INIT;
    }
    return ARP_P_Vstm_FsmSendBatchAddProBegin({}, nullptr, ctx);
}

uint32_t ARP_P_Vstm_FsmRecvBatchAddProBeginAck(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive add produce begin ack msg");
    if (!IsAgreed(block)) {
        Note(ctx, "ARP receive batch add produce begin ack msg error");
        return ARP_VSTM_P_STAY;
    }
    // Has to come before the next send, which arms the timer anew: a stop after it would leave the
    // new step without a repeat.
    GoOn(ARP_VSTM_P_RCV_ADD_BEGIN_ACK, ctx);
    return ARP_P_Vstm_FsmSendBatchAddPro({}, nullptr, ctx);
}

uint32_t ARP_P_Vstm_FsmRecvBatchAddProAck(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive add produce ack msg");
    if (!IsAgreed(block)) {
        Note(ctx, "ARP receive batch add produce ack msg error");
        return ARP_VSTM_P_STAY;
    }
    GoOn(ARP_VSTM_P_RCV_ADD_ACK, ctx);
    return ARP_P_Vstm_FsmSendBatchAddProEnd({}, nullptr, ctx);
}

uint32_t ARP_P_Vstm_FsmRecvBatchAddProEndAck(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive add produce end msg ack");
    if (!IsAgreed(block)) {
        Note(ctx, "ARP receive batch add producer end ack msg error");
        return ARP_VSTM_P_STAY;
    }
    GoOn(ARP_VSTM_P_RCV_ADD_END_ACK, ctx);
    // Both kinds of update message count from 1 after registration, each with its own counter.
    ctx->vstmProducer->realSeqNum = ctx->vstmProducer->batchSeqNum = 1;
    return GetReady(ctx);
}

// ---- batches: the service asks for all hosts, or for a check of those it has

struct Batch {
    // What differs between the two kinds of batch, which otherwise run through the same templates.
    // The flag goes into the recorded texts, and decides whether a request is noted outside big
    // mode.
    uint32_t verifyFlag;
    uint32_t begin, updating, end;  // states
    const char *requested;
    ARP_VSTM_P_COUNT request, requestAck;
};

constexpr Batch SMOOTH = {0,
                          ARP_VSTM_P_SMOOTH_BEGIN,
                          ARP_VSTM_P_SMOOTH,
                          ARP_VSTM_P_SMOOTH_END,
                          "ARP receive smooth request",
                          ARP_VSTM_P_RCV_SMOOTH,
                          ARP_VSTM_P_SND_SMOOTH_ACK};
constexpr Batch VERIFY = {1,
                          ARP_VSTM_P_VERIFY_BEGIN,
                          ARP_VSTM_P_VERIFY,
                          ARP_VSTM_P_VERIFY_END,
                          "ARP receive verify request",
                          ARP_VSTM_P_RCV_VERIFY,
                          ARP_VSTM_P_SND_VERIFY_ACK};

template <const Batch &BATCH>
uint32_t ARP_P_Vstm_FsmSendBatchUpdateBegin(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_SendBatchUpdateBeginMsg(BATCH.verifyFlag, ctx);
    RetryLater(ctx);
    return BATCH.begin;
}

template <const Batch &BATCH>
uint32_t ARP_P_Vstm_FsmSendBatchUpdateEnd(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_SendBatchUpdateEndMsg(BATCH.verifyFlag, ctx);
    RetryLater(ctx);
    return BATCH.end;
}

template <const Batch &BATCH>
uint32_t ARP_P_Vstm_FsmRecvRequest(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    if (!BATCH.verifyFlag || ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        Note(ctx, BATCH.requested);
    }
    GoOn(BATCH.request, ctx);
    // The next refused allocation then counts as the start of a new hold-up and gets its own start
    // time.
    ctx->vstmProducer->flowState = 0;
    // Without the acknowledgement no batch is begun. The machine goes to READY even out of a
    // running batch, and only another request starts one.
    if (ARP_P_Vstm_SendAckMsg(block, BATCH.requestAck, ctx) != ARP_RESULT_OK) {
        return GetReady(ctx);
    }
    return ARP_P_Vstm_FsmSendBatchUpdateBegin<BATCH>({}, nullptr, ctx);
}

/// Queues every host that the service may know.
void ARP_P_Vstm_FsmSendBatchUpdateToVstm(ARP_COMP_CB *ctx)
{
    // Interfaces whose CollectHostFlag isn't 1 are left out. Nothing is sent by this function
    // itself; that is up to the flush in the updating state.
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.CollectHostFlag == 1) {
            ARP_P_LinkTable2VstmCache(&ifnet, 0, ctx);
        }
    }
    ARP_LinkAllL2BdSuppTbl2VstmCache(ctx);
    ARP_BUFFER_Flush(ctx);  // virtual addresses are still there
}

/// The service drops what a batch leaves out: so nothing may be left, neither here nor on the way here, nor be lost.
bool IsComplete(const ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    // Both halves are needed: after a loss even an empty cache lacks a host, and without a loss
    // hosts may still be waiting.
    return !cache->hasLost && ARP_TBL_CACHE_IsCacheEmpty(cache->DstPid, ctx);
}

template <const Batch &BATCH>
uint32_t ARP_P_Vstm_FsmRecvBatchUpdateBeginAck(WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        Note(ctx, ARP_Text<80>("ARP receive batch update begin ack msg (verify flag = %u)", BATCH.verifyFlag).text);
    }
    if (!IsAgreed(block)) {
        Note(ctx,
             ARP_Text<80>("ARP receive batch update begin ack msg error(verify flag = %u)", BATCH.verifyFlag).text);
        return ARP_VSTM_P_STAY;
    }
    GoOn(ARP_VSTM_P_RCV_BATCH_BEGIN_ACK, ctx);
    // Reset before an update goes out, since the end message reports the last number used: after
    // three updates the counter stands at 4 and the end says 3.
    ctx->vstmProducer->batchSeqNum = 1;
    if (cache) {
        // Has to be cleared before the hosts are queued; done afterwards, it would hide a loss
        // that happens during the queueing.
        cache->hasLost = 0;  // it is among all the others
    }
    ARP_P_Vstm_FsmSendBatchUpdateToVstm(ctx);
    // A batch without hosts still needs its end message, which then carries sequence number 0.
    if (!cache || IsComplete(cache, ctx)) {
        return ARP_P_Vstm_FsmSendBatchUpdateEnd<BATCH>({}, nullptr, ctx);
    }
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    return BATCH.updating;
}

template <const Batch &BATCH>
uint32_t ARP_P_Vstm_FsmSendBatchUpdateMsgCache(WireReader, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!cache) {
        return ARP_VSTM_P_STAY;
    }
    const ARP_VSTM_P_FLUSH result = ARP_P_Vstm_FlushSendTree(cache, 1, ctx);
    // Either no message could be allocated or one was refused. The hosts are still in the cache,
    // and the timeout or the release of flow control brings this action back.
    if (result == ARP_VSTM_P_HELD_BACK) {
        RetryLater(ctx);
        return BATCH.updating;
    }
    GoOn(ctx);
    if (result == ARP_VSTM_P_ALL_SENT && IsComplete(cache, ctx)) {
        return ARP_P_Vstm_FsmSendBatchUpdateEnd<BATCH>({}, nullptr, ctx);
    }
    // Three cases are left. If time ran out with hosts queued, a job goes on with them. If the
    // table is empty but the cache as a whole isn't, a job looks again, unless a restart is
    // bringing hosts back. If the table is empty after a loss, no job is made, since it would find
    // nothing to send.
    const bool goesOn = !cache->hasLost && !ctx->restart->isBringingBack;  // else the rest comes by itself
    if (goesOn || cache->table.count != 0) {
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    }
    return BATCH.updating;
}

uint32_t ARP_P_Vstm_FsmRecvBatchUpdateEndAck(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        Note(ctx, "ARP receive batch update end ack msg");
    }
    if (!IsAgreed(block)) {
        Note(ctx, "ARP receive batch update end ack msg error");
        return ARP_VSTM_P_STAY;
    }
    GoOn(ARP_VSTM_P_RCV_BATCH_END_ACK, ctx);
    // Changes after a batch count from 1 again, which also ends the gap that ARP_P_Vstm_BeginAnew
    // leaves in the numbers.
    ctx->vstmProducer->realSeqNum = 1;
    return GetReady(ctx);
}

uint32_t ARP_P_Vstm_FsmRecvNotify(WireReader block, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive notify msg");
    GoOn(ARP_VSTM_P_RCV_NOTIFY, ctx);
    // The result isn't looked at: READY follows either way, and a batch that was running is given
    // up.
    ARP_P_Vstm_SendAckMsg(block, ARP_VSTM_P_SND_NOTIFY_ACK, ctx);
    return GetReady(ctx);
}

// ---- changes as they happen

uint32_t ARP_P_Vstm_FsmSendRealUpdate(WireReader, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!cache) {
        return ARP_VSTM_P_STAY;
    }
    // The 0 selects the real updates with realSeqNum as their counter; batches pass 1.
    const ARP_VSTM_P_FLUSH result = ARP_P_Vstm_FlushSendTree(cache, 0, ctx);
    if (result == ARP_VSTM_P_HELD_BACK) {
        RetryLater(ctx);
        return ARP_VSTM_P_READY;
    }
    GoOn(ctx);
    // Here only a flush that ran out of time has hosts left, so it alone asks for another job.
    if (result == ARP_VSTM_P_OUT_OF_TIME) {
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    }
    return ARP_VSTM_P_READY;
}

uint32_t ARP_P_Vstm_FsmDelaySendRealUpdate(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    // A running timer is left alone, so a steady stream of changes can't put off the sending: with
    // changes at 0, 300 and 900 ms, all go out on the timeout at 1000 ms. A longer retry wait in
    // progress isn't cut short either.
    if (!ctx->vstmProducer->retryTimer) {
        ARP_Vstm_CreateTimeHandle(SOON_MILLISECONDS, ctx);
    }
    return ARP_VSTM_P_READY;
}

uint32_t ARP_P_Vstm_FsmReinit(WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    Note(ctx, "ARP receive vstm msg down");
    ARP_P_Vstm_Init(ctx);
    return ARP_VSTM_P_INIT;
}

// ---- the machine

/// The states and events that a row is for.
template <class... Values>
constexpr uint32_t Of(Values... values)
{
    // Each value becomes one bit: INIT is 0 and ADD_BEGIN is 1, so Of(INIT, ADD_BEGIN) is 1 | 2 =
    // 3. Values have to stay below 32, the width of the mask. States and events give the same
    // type, so the compiler doesn't notice when they are mixed up.
    return ((1U << values) | ...);
}

// What makes a step run again: its timer ran out, or flow control was released.
constexpr uint32_t AGAIN = Of(ARP_VSTM_P_EVT_TIMEOUT, ARP_VSTM_P_EVT_FLOW_RELEASED);
constexpr uint32_t SMOOTH_STATES = Of(ARP_VSTM_P_SMOOTH_BEGIN, ARP_VSTM_P_SMOOTH, ARP_VSTM_P_SMOOTH_END);
constexpr uint32_t VERIFY_STATES = Of(ARP_VSTM_P_VERIFY_BEGIN, ARP_VSTM_P_VERIFY, ARP_VSTM_P_VERIFY_END);
constexpr uint32_t REGISTERING = Of(ARP_VSTM_P_ADD_BEGIN, ARP_VSTM_P_ADD, ARP_VSTM_P_ADD_END);
// INIT is neither here nor in REGISTERING, so a down event finds no row there.
constexpr uint32_t REGISTERED = Of(ARP_VSTM_P_READY) | SMOOTH_STATES | VERIFY_STATES;

struct ARP_FSM_TRANS {
    uint32_t states, events;
    uint32_t (*action)(WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);  // answers the next state
};

// A pair of state and event without a row does nothing. No pair is covered twice, so the order of
// the rows doesn't matter; a new row has to keep it so or stand before the one it overrules. A
// smooth request is taken in all registered states and replaces a running batch of either kind,
// while a verify request is ignored during a smooth batch. Update events have rows in READY only:
// elsewhere changes stay queued until the batch or the return to READY takes them along.
constexpr ARP_FSM_TRANS g_astArpPVstmFsmTrans[] = {
    {Of(ARP_VSTM_P_INIT, ARP_VSTM_P_ADD_BEGIN), Of(ARP_VSTM_P_EVT_COLLECT), ARP_P_Vstm_FsmRecvCollectProduer},
    {Of(ARP_VSTM_P_ADD_BEGIN), Of(ARP_VSTM_P_EVT_ADD_BEGIN_ACK), ARP_P_Vstm_FsmRecvBatchAddProBeginAck},
    {Of(ARP_VSTM_P_ADD_BEGIN), AGAIN, ARP_P_Vstm_FsmSendBatchAddProBegin},
    {Of(ARP_VSTM_P_ADD), Of(ARP_VSTM_P_EVT_ADD_ACK), ARP_P_Vstm_FsmRecvBatchAddProAck},
    {Of(ARP_VSTM_P_ADD), AGAIN, ARP_P_Vstm_FsmSendBatchAddPro},
    {Of(ARP_VSTM_P_ADD_END), Of(ARP_VSTM_P_EVT_ADD_END_ACK), ARP_P_Vstm_FsmRecvBatchAddProEndAck},
    {Of(ARP_VSTM_P_ADD_END), AGAIN, ARP_P_Vstm_FsmSendBatchAddProEnd},

    {REGISTERED, Of(ARP_VSTM_P_EVT_SMOOTH), ARP_P_Vstm_FsmRecvRequest<SMOOTH>},
    {Of(ARP_VSTM_P_SMOOTH_BEGIN), Of(ARP_VSTM_P_EVT_BATCH_BEGIN_ACK), ARP_P_Vstm_FsmRecvBatchUpdateBeginAck<SMOOTH>},
    {Of(ARP_VSTM_P_SMOOTH_BEGIN), AGAIN, ARP_P_Vstm_FsmSendBatchUpdateBegin<SMOOTH>},
    {Of(ARP_VSTM_P_SMOOTH), AGAIN | Of(ARP_VSTM_P_EVT_JOB), ARP_P_Vstm_FsmSendBatchUpdateMsgCache<SMOOTH>},
    {Of(ARP_VSTM_P_SMOOTH_END), AGAIN, ARP_P_Vstm_FsmSendBatchUpdateEnd<SMOOTH>},

    {Of(ARP_VSTM_P_READY) | VERIFY_STATES, Of(ARP_VSTM_P_EVT_VERIFY), ARP_P_Vstm_FsmRecvRequest<VERIFY>},
    {Of(ARP_VSTM_P_VERIFY_BEGIN), Of(ARP_VSTM_P_EVT_BATCH_BEGIN_ACK), ARP_P_Vstm_FsmRecvBatchUpdateBeginAck<VERIFY>},
    {Of(ARP_VSTM_P_VERIFY_BEGIN), AGAIN, ARP_P_Vstm_FsmSendBatchUpdateBegin<VERIFY>},
    {Of(ARP_VSTM_P_VERIFY), AGAIN | Of(ARP_VSTM_P_EVT_JOB), ARP_P_Vstm_FsmSendBatchUpdateMsgCache<VERIFY>},
    {Of(ARP_VSTM_P_VERIFY_END), AGAIN, ARP_P_Vstm_FsmSendBatchUpdateEnd<VERIFY>},

    {Of(ARP_VSTM_P_SMOOTH_END, ARP_VSTM_P_VERIFY_END), Of(ARP_VSTM_P_EVT_BATCH_END_ACK),
     ARP_P_Vstm_FsmRecvBatchUpdateEndAck},
    {REGISTERED & ~Of(ARP_VSTM_P_SMOOTH_BEGIN, ARP_VSTM_P_VERIFY_BEGIN), Of(ARP_VSTM_P_EVT_NOTIFY),
     ARP_P_Vstm_FsmRecvNotify},

    {Of(ARP_VSTM_P_READY), AGAIN | Of(ARP_VSTM_P_EVT_JOB, ARP_VSTM_P_EVT_UPDATE_NOW), ARP_P_Vstm_FsmSendRealUpdate},
    {Of(ARP_VSTM_P_READY), Of(ARP_VSTM_P_EVT_UPDATE_SOON), ARP_P_Vstm_FsmDelaySendRealUpdate},
    {REGISTERING | REGISTERED, Of(ARP_VSTM_P_EVT_COMP_DOWN), ARP_P_Vstm_FsmReinit},
};

/// Does what the state and the event call for.
uint32_t Act(uint32_t state, uint32_t event, WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    for (const ARP_FSM_TRANS &row : g_astArpPVstmFsmTrans) {
        if ((row.states & Of(state)) && (row.events & Of(event))) {
            // The search may find no cache either, so actions that use it have to check for null.
            return row.action(block, cache ? cache : FindCache(ctx), ctx);
        }
    }
    return ARP_VSTM_P_STAY;
}

}  // namespace

void ARP_P_Vstm_FsmHandle(uint32_t event, WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_VSTM_PRODUCER_BLOCK &producer = *ctx->vstmProducer;
    const uint8_t before = producer.fsmState;
    // Act shifts a bit by this number, which has to stay within the mask.
    if (event >= ARP_VSTM_P_NO_EVENT) {
        return;
    }
    if (event == ARP_VSTM_P_EVT_TIMEOUT) {
        // The timer has fired and its handle is spent. Left in place, it would be stopped once
        // more by the action, or be taken for a running timer by a later delayed update.
        producer.retryTimer = 0;
    }
    // The new state is stored only after the action has returned, so whatever the action calls
    // still sees the old one.
    const uint32_t next = Act(before, event, block, cache, ctx);
    if (next == before) {
        return;
    }
    // STAY is an answer and not a state, so it isn't stored. In big mode such an event is still
    // recorded, with the same name on both sides.
    if (next != ARP_VSTM_P_STAY) {
        producer.fsmState = static_cast<uint8_t>(next);
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VSTM_PRODUCER], Producer fsm InnerEvent:[%s], StateChg:[%s]->[%s]",
                           ARP_GetVstmProducerInnerEvent(event), ARP_GetVstmProducerState(before),
                           ARP_GetVstmProducerState(producer.fsmState));
    }
}

bool ARP_P_Vstm_BeginAnew(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_VSTM_PRODUCER_BLOCK &producer = *ctx->vstmProducer;
    // An updating batch is still open, so the lost change is made up for by queueing all hosts
    // into it once more.
    if (producer.fsmState == ARP_VSTM_P_SMOOTH || producer.fsmState == ARP_VSTM_P_VERIFY) {
        ARP_P_Vstm_FsmSendBatchUpdateToVstm(ctx);
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
        return true;
    }
    if (producer.fsmState != ARP_VSTM_P_READY) {
        return false;
    }
    // A number that is missing makes it ask. It shows with the next message, which the lost change gives cause for.
    producer.realSeqNum++;
    // With realSeqNum at 7, the step above makes it 8, and the service gets 8 where 7 was due.
    // Queueing the lost change makes sure that there is a next message to show the gap; a node
    // already queued for it does as well.
    if (!ARP_TBL_CACHE_LookupNode(&cache->lost, cache, ctx)) {
        ARP_TBL_CACHE_StoreNodeBuff(&cache->lost, 1, cache, ctx);
    }
    return true;
}

const char *ARP_GetVstmProducerState(uint32_t state)
{
    // The names end before ARP_VSTM_P_STAY, so that value gets the fallback text too.
    return state < std::size(g_apcArpVstmPState) ? g_apcArpVstmPState[state] : "Unknow State";
}

const char *ARP_GetVstmProducerInnerEvent(uint32_t event)
{
    return event < std::size(g_apcArpVstmPInnerEvent) ? g_apcArpVstmPInnerEvent[event] : "Unknow Inner Event";
}
