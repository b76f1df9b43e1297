/*
 * Keeps one state machine for each partner of type ARP_COMP_TYPE_NVO3, in partner->tunnelService.
 * Received messages, status notices, the repeat timer and ARP_VXLAN_MakeUp all become events for
 * ARP_VXLAN_FsmHandle, which finds the row for state and event in one table, runs its action and
 * stores the state that the action returns. Requests repeat by timer until they are acknowledged.
 * A gap in the sequence numbers leads through NOTIFY to a new subscription. ARP_VXLAN_StartFsm has
 * to come before the first event, since without a node events are only logged.
 */
#include "overlay/arp_bas_vxlan_fsm.h"

#include <algorithm>
#include <iterator>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/ask_again.h"
#include "frame/memory.h"
#include "haf.h"
#include "overlay/arp_bas_vxlan.h"
#include "overlay/arp_cor_msg_tnl.h"
#include "protocol/arp_bas_msg_snd.h"

namespace {

// The values index g_arpVxlanStateStr, so both must keep the same order.
enum State : uint8_t { INIT, APPLY_SERVICE, SUBSCRIBE, READY, BATCH_BEGIN, BATCH_DATA, NOTIFY };

// The values 0 to 9 index g_arpVxlanInnerEventStr, and ARP_VXLAN_NO_EVENT is 10, one behind the
// last. A new event has to move that constant and needs a name in front of the unknown one.
enum Event : uint32_t {
    COMP_UP,
    APPLY_SERVICE_ACK,
    SUBSCRIBE_ACK,
    RECV_BATCH_BEGIN,
    RECV_BATCH_DATA,
    RECV_BATCH_END,
    RECV_REAL_UPDATE,
    COMP_DOWN,
    TIMEOUT,
    NOTIFY_ACK,
};

// The last name, at index 7, belongs to no state and is the answer for larger values.
constexpr const char *g_arpVxlanStateStr[] = {"FSM_INIT",        "FSM_APPLY_SERVICE", "FSM_SUBSCRIBE", "FSM_READY",
                                              "FSM_BATCH_BEGIN", "FSM_BATCH_DATA",    "FSM_NOTIFY",    "FSM_UNKNOWN"};

// Index 10 is the name both for ARP_VXLAN_NO_EVENT and for anything above it.
constexpr const char *g_arpVxlanInnerEventStr[] = {"EVENT_COMP_UP",
                                                   "EVENT_RECV_APPLYSERVICE_ACK",
                                                   "EVENT_RECV_SUBSCRIBE_ACK",
                                                   "EVENT_RECV_BATCH_BEGIN",
                                                   "EVENT_RECV_BATCH_DATA",
                                                   "EVENT_RECV_BATCH_END",
                                                   "EVENT_RECV_REALUPDATE",
                                                   "EVENT_COMP_DOWN",
                                                   "EVENT_TIMEOUT",
                                                   "EVENT_NOTIFY_ACK",
                                                   "EVENT_UNkNOWN"};

// COMP_UP, COMP_DOWN and TIMEOUT have no row, since they arise in this component and not from a
// message.
constexpr struct {
    uint8_t messageType;
    Event event;
} g_arpVxlanEvtMap[] = {
    {1, APPLY_SERVICE_ACK}, {3, SUBSCRIBE_ACK},     {8, RECV_BATCH_BEGIN}, {9, RECV_BATCH_DATA},
    {10, RECV_BATCH_END},   {11, RECV_REAL_UPDATE}, {14, NOTIFY_ACK},
};

// The number fills bytes 12 to 15, within the 20-byte head that IsWhole demands.
constexpr size_t AT_SEQUENCE = 12;
constexpr uint32_t REPEAT_SECONDS = 3;
constexpr uint8_t MOST_RETRIES = 5;  // that make the time until the next one longer

/// How a partner's tunnel service stands with us.
struct ARP_VXLAN_FSM_NODE {
    State state;
    uint8_t retryCount;      // requests since the last answer, up to MOST_RETRIES
    uint32_t transactionNo;  // of the next request
    // Ask starts a timer only while this is 0.
    uintptr_t timer;         // repeats the request that runs
    // The next update has to carry this number plus 1.
    uint32_t RealSqNum;      // of the last update
    // Set by the begin of a batch and raised by each data block that was accepted.
    uint32_t BatchSqNum;     // that comes next in the batch
    ARP_ASK_AGAIN missing;   // tunnels that found no memory
};

/// An event in the hands of its action.
struct Call {
    ARP_PARTNER_ITEM &partner;
    ARP_VXLAN_FSM_NODE &node;
    const ARP_VXLAN_RECEIVED &received;
    // Only the batch and update actions read it; timeouts and status changes come with an empty
    // block.
    uint32_t sequenceNo;  // of the received block
    ARP_COMP_CB *const ctx;
};

void Note(const Call &call, const char *text)
{
    // The text goes in as an argument, so a percent sign in it is not taken for a format.
    ARP_MNT_BB_AddText(call.partner.Pid, call.ctx, "%s", text);
}

// Null also means that ARP_VXLAN_StartFsm has not run or found no memory. The type is checked
// before the cast, because tunnelService is an untyped pointer.
ARP_VXLAN_FSM_NODE *ARP_Vxlan_GetPartnerExtraInfo(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (!partner) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], GetPartnerExtraInfo, partner is null");
        return nullptr;
    }
    if (partner->ComType != ARP_COMP_TYPE_NVO3) {
        ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], GetPartnerExtraInfo, partner type: %u", partner->ComType);
        return nullptr;
    }
    return static_cast<ARP_VXLAN_FSM_NODE *>(partner->tunnelService);
}

// ---- requests

uint32_t ARP_COR_PUB_ApplyTransNum(ARP_VXLAN_FSM_NODE &node)
{
    const uint32_t number = node.transactionNo;
    // The number 0 is skipped on overflow: 0xFFFFFFFF is followed by 1.
    node.transactionNo = number == 0xFFFFFFFF ? 1 : number + 1;
    return number;
}

/// What was asked for is answered, or not needed any more.
void EndRequest(ARP_VXLAN_FSM_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&node.timer, ctx);
    // The next request begins with the shortest wait again, 3 seconds.
    node.retryCount = 0;
}

void Repeat(uintptr_t partnerAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *partner = reinterpret_cast<ARP_PARTNER_ITEM *>(partnerAddress);
    // The timer fires once, so its handle is spent. If it stayed, Ask would take the timer for a
    // running one and start no other, and the request would not be repeated again.
    static_cast<ARP_VXLAN_FSM_NODE *>(partner->tunnelService)->timer = 0;
    ARP_VXLAN_FsmHandle(TIMEOUT, partner, {}, ctx);
}

/// Sends a request, and again until it is answered, also when it could not leave.
void Ask(const Call &call, decltype(&ARP_COR_PUB_SendSubscribeMsg) send)
{
    ARP_VXLAN_FSM_NODE &node = call.node;
    // A repeat takes a new transaction number too.
    send(call.partner, ARP_COR_PUB_ApplyTransNum(node), call.ctx);
    // One timer serves the node; one that still runs is kept.
    if (!node.timer) {
        ARP_TIMER_PUB_SetTimer(REPEAT_SECONDS * (node.retryCount + 1), Repeat,
                               reinterpret_cast<uintptr_t>(&call.partner), 0, ARP_TIMER_ONCE, &node.timer, call.ctx);
    }
    // The comparison adds 1 or 0, so the count stops at 5. The waits are 3, 6, 9, 12, 15 and 18
    // seconds, then 18 each time.
    node.retryCount += node.retryCount < MOST_RETRIES;
}

// ---- actions: each gives the next state

State ARP_Vxlan_FsmSndApplyService(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm ApplyService");
    Ask(call, ARP_COR_PUB_SendApplyServiceMsg);
    return APPLY_SERVICE;
}

// Serves four cases: the service was granted, a gap notice was acknowledged, a subscription went
// unanswered, or tunnels found no memory in READY.
State ARP_Vxlan_FsmSndSubscribe(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Subscribe");
    Ask(call, ARP_COR_PUB_SendSubscribeMsg);
    return SUBSCRIBE;
}

// While NOTIFY lasts, the table has no row for batches or updates, so blocks that arrive before
// the acknowledgement are dropped. The new subscription makes up for them.
State ARP_Vxlan_FsmNotify(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Notify");
    Ask(call, ARP_COR_PUB_SendSeqErrNotifyMsg);
    return NOTIFY;
}

State ARP_Vxlan_FsmRcvApplyServiceAck(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Rcv ApplyService Ack");
    // Comes before the subscription, so that the old timer and retry count do not carry over to
    // it.
    EndRequest(call.node, call.ctx);
    return ARP_Vxlan_FsmSndSubscribe(call);
}

State ARP_Vxlan_FsmRcvSubscribeAck(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Rcv Subscribe Ack");
    EndRequest(call.node, call.ctx);
    // Both a batch and single updates are accepted from here on.
    return READY;
}

State ARP_Vxlan_FsmRcvNotifyAck(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Rcv Notify Ack");
    EndRequest(call.node, call.ctx);
    return ARP_Vxlan_FsmSndSubscribe(call);  // with which all tunnels come anew
}

State ARP_Vxlan_FsmRcvBatchBegin(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm BatchBegin");
    ARP_SH_TRANS_PUB_ReplyAckMsg(call.received.message, call.received.block.Data(), call.ctx);
    // The first data block, or the end of an empty batch, repeats the number of the begin. After a
    // begin with 7, data blocks carry 7, 8 and 9, and the end has to carry 10.
    call.node.BatchSqNum = call.sequenceNo;
    // First half of a mark and sweep over the partner's VR; the end of the batch deletes by these
    // marks. A batch that breaks off does not get to the deletion.
    ARP_VXLAN_SetEntryDelFlag(call.partner.VrId, call.ctx);
    return BATCH_BEGIN;
}

/// Keeps what there is memory for; the rest is asked for again.
void TakeTunnels(const Call &call)
{
    // The counter lives in ctx and is not reset here, so only its change across the next call
    // shows that this block ran short.
    const uint32_t refused = call.ctx->memRefused;
    ARP_COR_PUB_ProcUpdateTnlMsg(call.received.block, call.ctx);
    if (call.ctx->memRefused != refused) {
        // The block still counts as received and the sequence goes on. ARP_VXLAN_MakeUp subscribes
        // again later.
        call.node.missing.NoteMissing();
    }
}

State ARP_Vxlan_FsmRcvBatchData(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm BatchData");
    // With 8 expected and 9 received, a block was lost. The present one is not applied either,
    // since the new subscription brings all tunnels.
    if (call.sequenceNo != call.node.BatchSqNum) {
        ARP_MNT_BB_AddText(call.partner.Pid, call.ctx,
                           "[ARP_VXLAN], ND recv batchupdate seq num not equal, expectSqNum:%u, MsgSqNum:%u",
                           call.node.BatchSqNum, call.sequenceNo);
        return ARP_Vxlan_FsmNotify(call);
    }
    TakeTunnels(call);
    // Raised only after a match, so the end of the batch can tell whether a data block is missing.
    call.node.BatchSqNum++;
    return BATCH_DATA;
}

State ARP_Vxlan_FsmRcvBatchEnd(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm BatchEnd");
    // The end takes the number after the last data block, so a lost last block shows here.
    if (call.sequenceNo != call.node.BatchSqNum) {
        ARP_MNT_BB_AddText(call.partner.Pid, call.ctx,
                           "[ARP_VXLAN], ND recv batch end seq num not equal, expectSqNum:%u, MsgSqNum:%u",
                           call.node.BatchSqNum, call.sequenceNo);
        return ARP_Vxlan_FsmNotify(call);
    }
    ARP_SH_TRANS_PUB_ReplyAckMsg(call.received.message, call.received.block.Data(), call.ctx);
    // Only a batch without gaps may delete; otherwise tunnels from a lost block would go as well.
    // BatchSqNum stays as it is, so a repeated end, which READY also accepts, matches and is
    // acknowledged again.
    ARP_VXLAN_DelEntryByDelFlag(call.partner.VrId, call.ctx);
    return READY;
}

State ARP_Vxlan_FsmRcvRealData(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm RealUpdateData");
    const uint32_t expected = call.node.RealSqNum + 1;
    // Taken over even when it does not fit. With 6 expected and 8 received, the update is not
    // applied, but the next one is expected to be 9, so one gap is not reported twice.
    call.node.RealSqNum = call.sequenceNo;
    if (call.sequenceNo != expected) {
        ARP_MNT_BB_AddText(call.partner.Pid, call.ctx,
                           "[ARP_VXLAN], recv realupdate seq num not equal, expectSqNum:%u, MsgSqNum:%u", expected,
                           call.sequenceNo);
        return ARP_Vxlan_FsmNotify(call);
    }
    TakeTunnels(call);
    return READY;
}

State ARP_Vxlan_FsmReInit(const Call &call)
{
    Note(call, "[ARP_VXLAN], Fsm Reinit");
    // Stops the repeats to a partner that is gone. The sequence numbers and the tunnels already in
    // the table are left alone.
    EndRequest(call.node, call.ctx);
    return INIT;
}

// A row names no target, because the action returns the next state: a data block gives BATCH_DATA
// or, after a gap, NOTIFY. No pair of state and event occurs twice in the table, so the order of
// rows has no effect.
struct ARP_FSM_TRANS {
    State state;
    Event event;
    State (*action)(const Call &call);
};

/// Whatever isn't here changes nothing.
constexpr ARP_FSM_TRANS g_arpVxlanFsmTrans[] = {
    {INIT, COMP_UP, ARP_Vxlan_FsmSndApplyService},
    {APPLY_SERVICE, APPLY_SERVICE_ACK, ARP_Vxlan_FsmRcvApplyServiceAck},
    {APPLY_SERVICE, TIMEOUT, ARP_Vxlan_FsmSndApplyService},
    {APPLY_SERVICE, COMP_DOWN, ARP_Vxlan_FsmReInit},
    {SUBSCRIBE, SUBSCRIBE_ACK, ARP_Vxlan_FsmRcvSubscribeAck},
    {SUBSCRIBE, TIMEOUT, ARP_Vxlan_FsmSndSubscribe},
    {SUBSCRIBE, COMP_DOWN, ARP_Vxlan_FsmReInit},
    {READY, RECV_BATCH_BEGIN, ARP_Vxlan_FsmRcvBatchBegin},
    {READY, RECV_REAL_UPDATE, ARP_Vxlan_FsmRcvRealData},
    {READY, RECV_BATCH_END, ARP_Vxlan_FsmRcvBatchEnd},
    {READY, TIMEOUT, ARP_Vxlan_FsmSndSubscribe},  // tunnels found no memory
    {READY, COMP_DOWN, ARP_Vxlan_FsmReInit},
    {BATCH_BEGIN, RECV_BATCH_BEGIN, ARP_Vxlan_FsmRcvBatchBegin},
    {BATCH_BEGIN, RECV_BATCH_DATA, ARP_Vxlan_FsmRcvBatchData},
    {BATCH_BEGIN, RECV_BATCH_END, ARP_Vxlan_FsmRcvBatchEnd},
    {BATCH_BEGIN, COMP_DOWN, ARP_Vxlan_FsmReInit},
    {BATCH_DATA, RECV_BATCH_DATA, ARP_Vxlan_FsmRcvBatchData},
    {BATCH_DATA, RECV_BATCH_END, ARP_Vxlan_FsmRcvBatchEnd},
    {BATCH_DATA, COMP_DOWN, ARP_Vxlan_FsmReInit},
    {NOTIFY, NOTIFY_ACK, ARP_Vxlan_FsmRcvNotifyAck},
    {NOTIFY, TIMEOUT, ARP_Vxlan_FsmNotify},
    {NOTIFY, COMP_DOWN, ARP_Vxlan_FsmReInit},
};

const char *ARP_VXLAN_GetStateStr(uint32_t state)
{
    return g_arpVxlanStateStr[std::min<size_t>(state, std::size(g_arpVxlanStateStr) - 1)];
}

/// Blocks that carry a sequence number have a whole head.
bool IsWhole(uint32_t event, const ARP_VXLAN_RECEIVED &received)
{
    // Tests the range from RECV_BATCH_BEGIN to RECV_REAL_UPDATE, so those four must stay together
    // in Event. Other events pass with an empty block.
    return event < RECV_BATCH_BEGIN || event > RECV_REAL_UPDATE || received.block.Length() >= ARP_TNL_HEAD_LENGTH;
}

}  // namespace

// Only prepares the node and sends nothing; the first request leaves with COMP_UP.
void ARP_VXLAN_StartFsm(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (!partner) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], StartFsm, partner is null");
        return;
    }
    if (partner->ComType != ARP_COMP_TYPE_NVO3) {
        ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], StartFsm, partner type: %u", partner->ComType);
        return;
    }
    // A second start drops the old node and its timer first. It also leaves tunnelService null,
    // which is how it stays if the allocation below fails.
    ARP_VXLAN_StopFsm(partner, ctx);
    auto *node = ARP_New<ARP_VXLAN_FSM_NODE>(ARP_MEM_MAIN, ctx);
    if (!node) {
        ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], StartFsm, failed to apply vxlanNode");
        return;
    }
    // The same number that follows an overflow, so 0 is not used here either.
    node->transactionNo = 1;
    partner->tunnelService = node;
    ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], StartFsm");
}

void ARP_VXLAN_StopFsm(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (!partner) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], StopFsm, partner is null");
        return;
    }
    auto *node = static_cast<ARP_VXLAN_FSM_NODE *>(partner->tunnelService);
    if (!node) {
        return;
    }
    ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], StopFsm");
    // Has to come before the node is freed: the handle lies in the node, and Repeat reaches the
    // node through the partner.
    ARP_TIMER_PUB_RemoveTimer(&node->timer, ctx);
    ARP_Free(node);
    partner->tunnelService = nullptr;
}

void ARP_VXLAN_MakeUp(ARP_COMP_CB *ctx)
{
    for (ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        auto *node = static_cast<ARP_VXLAN_FSM_NODE *>(partner.tunnelService);
        // A shortage noted during a batch waits until the batch is over. In the other states IsDue
        // is not even asked.
        if (node && node->state == READY && node->missing.IsDue()) {
            // In READY no request timer is behind this event; its row in the table leads to a new
            // subscription.
            ARP_VXLAN_FsmHandle(TIMEOUT, &partner, {}, ctx);
        }
    }
}

// The partner and the notice must both exist, as neither is checked.
void ARP_MSG_PUB_ProcNVO3StatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    // Elsewhere the notice is dropped whole, and CompStatus keeps its old value too.
    if (!ARP_Partner_IsMainboard(ctx) || !ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    ARP_MNT_BB_AddText(partner->Pid, ctx, "ARP_MSG_PUB_ProcNVO3StatusChange %u", notice->status);
    partner->CompStatus = notice->status;
    if (notice->status == ARP_PARTNER_GONE) {
        ARP_Partner_ResetPush(partner, ctx);
        // A partner without a node still has its status stored and its push reset.
        if (auto *node = static_cast<ARP_VXLAN_FSM_NODE *>(partner->tunnelService)) {
            node->transactionNo = 1;
        }
        // Any status other than gone and available is stored without raising an event.
        ARP_VXLAN_FsmHandle(COMP_DOWN, partner, {}, ctx);
    } else if (notice->status == ARP_PARTNER_AVAILABLE) {
        ARP_VXLAN_FsmHandle(COMP_UP, partner, {}, ctx);
    }
}

// Only the low byte of the type counts: 0x0108 is looked up as 8 and gives RECV_BATCH_BEGIN.
uint32_t ARP_VXLAN_GetInnerEvt(uint32_t messageType, ARP_COMP_CB *)
{
    for (const auto &row : g_arpVxlanEvtMap) {
        if (row.messageType == (messageType & 0xFF)) {
            return row.event;
        }
    }
    return ARP_VXLAN_NO_EVENT;
}

const char *ARP_VXLAN_GetInnerEventStr(uint32_t event)
{
    return g_arpVxlanInnerEventStr[std::min<size_t>(event, std::size(g_arpVxlanInnerEventStr) - 1)];
}

void ARP_VXLAN_FsmHandle(uint32_t event, ARP_PARTNER_ITEM *partner, const ARP_VXLAN_RECEIVED &received,
                         ARP_COMP_CB *ctx)
{
    ARP_VXLAN_FSM_NODE *node = ARP_Vxlan_GetPartnerExtraInfo(partner, ctx);
    if (!node) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], FsmHandle, vxlanNode is null");
        return;
    }
    // Kept for the search and for the log, since the action's result replaces node->state.
    const State before = node->state;
    // A number without an event, or a block too short for its head, is logged and leaves the state
    // as it was.
    if (event >= ARP_VXLAN_NO_EVENT || !IsWhole(event, received)) {
        ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], FsmHandle, state: %s, event: %s",
                           ARP_VXLAN_GetStateStr(before), ARP_VXLAN_GetInnerEventStr(event));
        return;
    }
    // The sequence number is read through a copy, so the action gets its reader untouched.
    WireReader block = received.block;
    const Call call = {*partner, *node, received, block.U32(AT_SEQUENCE), ctx};
    for (const ARP_FSM_TRANS &row : g_arpVxlanFsmTrans) {
        if (row.state == before && row.event == event) {
            // The state changes only after the action returns. The action must therefore not free
            // the node or raise another event for this partner, whose new state would be
            // overwritten here.
            node->state = row.action(call);
            break;
        }
    }
    // Also written when no row matched; the line below then shows the same state on both sides.
    ARP_MNT_BB_AddText(partner->Pid, ctx, "[ARP_VXLAN], Consumer Sub fsm vrId:[%u], pid:[%08x], event:[%s]",
                       partner->VrId, partner->Pid, ARP_VXLAN_GetInnerEventStr(event));
    ARP_MNT_BB_AddText(partner->Pid, ctx, "    StateChg:[%s]->[%s], RealSqNum:[%u], BatchSqNum:[%u]",
                       ARP_VXLAN_GetStateStr(before), ARP_VXLAN_GetStateStr(node->state), node->RealSqNum,
                       node->BatchSqNum);
}
