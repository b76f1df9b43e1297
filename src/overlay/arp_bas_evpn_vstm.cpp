/*
 * Runs, for each VR, the subscription through which a service tells the hosts behind the tunnels.
 * A request is repeated by a timer until it is answered; then a batch brings the hosts, and later
 * changes come one by one. Batches and single changes are numbered separately, and a gap in either
 * stops the taking of hosts until the service has answered a report and a new subscription fetches
 * everything again. Each batch raises a version, by which hosts that it left out are recognised
 * and aged. The state of all this is in the VR's vstm, so timers and message handlers have to
 * leave it consistent for each other.
 */
#include "overlay/arp_bas_evpn_vstm.h"

#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/arp_bas_vstm_proc.h"
#include "table/arp_bas_vr.h"

namespace {

// The period of the redirect timer that ARP_EVPN_VSTM_SendAllSubMsg starts.
constexpr uint32_t REDIRECT_SECONDS = 10;

using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;

// The timers carry the VR's address, so they must be removed before the VR goes;
// ARP_EVPN_VSTM_DelAllTimer does that.
ARP_VR_NODE *VrOf(uintptr_t timerArgument)
{
    return reinterpret_cast<ARP_VR_NODE *>(timerArgument);
}

// ---- subscription

/// Why a VR needs no subscription now, or null.
const char *ARP_EVPN_VSTM_CheckSubMsg(ARP_EVPN_VR &exchange)
{
    if (!exchange.isEnabledConfig) {
        return "Can't send subscription, isEnabledConfig = false";
    }
    // A request that is under way, or already granted, covers this one too, so nothing is sent
    // twice.
    if (exchange.VstmSubState == ARP_EVPN_WAIT_SUB) {
        return "Merge subscription Msg 1";
    }
    if (exchange.VstmSubState == ARP_EVPN_SUBSCRIBED) {
        return "Merge subscription Msg 2";
    }
    if (exchange.VstmSubState == ARP_EVPN_WAIT_VERIFY || exchange.verifyStatus == ARP_VSTM_VERIFY_ASKED) {
        return "Merge subscription Msg 3";
    }
    if (exchange.VstmSubState == ARP_EVPN_BATCH) {
        // A batch isn't interrupted. The wish is parked here and FinishBatch sends it.
        exchange.pendingOperation = ARP_EVPN_SUBSCRIBE;
        return "Can't send subscription, in batch state";
    }
    // A VR that gets single changes passes as well: a fresh subscription is how
    // ARP_EVPN_VSTM_MakeUp gets lost hosts told again.
    return nullptr;
}

/// The same for the end of one.
const char *ARP_EVPN_VSTM_CheckUnSubMsg(ARP_EVPN_VR &exchange)
{
    if (exchange.isEnabledConfig) {
        return "Can't send un-subscription, still have config";
    }
    if (exchange.VstmSubState == ARP_EVPN_INIT || exchange.VstmSubState == ARP_EVPN_WAIT_UNSUB) {
        return "Can't send un-subscription, already unsubscribed";
    }
    if (exchange.VstmSubState == ARP_EVPN_BATCH) {
        // Replaces a parked subscription, if there is one; the latest wish counts.
        exchange.pendingOperation = ARP_EVPN_UNSUBSCRIBE;
        return "Can't send un-subscription, in batch state";
    }
    return nullptr;
}

// Sends one request and puts the VR into the waiting state. It checks nothing, so callers must
// have done so, and it doesn't repeat: SendUntilAnswered adds the timer.
void ARP_EVPN_VSTM_SendSubMsg(ARP_VR_NODE *vr, uint32_t operation, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VR &exchange = vr->vstm;
    const bool isSubscription = operation == ARP_EVPN_SUBSCRIBE;
    // What is under way counts from now on, also when the message can't leave: it is repeated.
    exchange.lastOperation = static_cast<uint8_t>(operation);
    // Stays 1 until the message has really left. Meanwhile an answer can only belong to an older
    // request and is dropped.
    exchange.isHeldBack = 1;
    exchange.VstmSubState = isSubscription ? ARP_EVPN_WAIT_SUB : ARP_EVPN_WAIT_UNSUB;
    exchange.verifyStatus = ARP_VSTM_VERIFY_IDLE;
    // One counter serves all VRs, and a number is used up even if the message can't be sent.
    const uint32_t sequence = ++ctx->vstm->subscription;
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    // Without a service the VR just waits; the timer tries again.
    if (service == 0) {
        return;
    }
    ARP_OutMessage message(ARP_VSTM_NewMsg(service, ARP_VSTM_SUBSCRIPTION_MSG, ctx));
    if (!message) {
        return;
    }
    WireWriter out = message.Write();
    const uint8_t type = isSubscription ? ARP_VSTM_MSG_SUBSCRIBE : ARP_VSTM_MSG_UNSUBSCRIBE;
    ARP_VSTM_WriteHead(out, {.length = ARP_VSTM_SUBSCRIPTION_MSG,
                             .type = type,
                             .subscription = sequence,
                             .service = ARP_VSTM_SERVICE_SUBSCRIBER});
    const uint8_t mode = ARP_Common_IsForEVPN(ctx) ? 2 : 1;
    ARP_VSTM_WriteSubscription(out, {.vrId = vr->vrId, .mode = mode});
    ARP_VSTM_Note(ARP_BB_VSTM_SUBSCRIBE, {0, vr->vrId}, ctx);
    // Cleared only by a successful send. The counters and TransNo record the attempt in either
    // case.
    exchange.isHeldBack = ARP_VSTM_SendMsg(message, service, ctx) != ARP_RESULT_OK;
    (isSubscription ? exchange.subscribeSendTimes : exchange.unSubscribeSendTimes)++;
    exchange.TransNo = sequence;
}

// Declared ahead because the timeout and SendUntilAnswered call each other.
void ARP_EVPN_VSTM_SubMsgTimeOut(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx);

// Starts the timer whether or not the message left, so a failed send is made good in the same way
// as a lost answer.
void SendUntilAnswered(ARP_VR_NODE *vr, uint32_t operation, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VSTM_SendSubMsg(vr, operation, ctx);
    ARP_VSTM_StartTimer(&vr->vstm.subTimer, ARP_VSTM_RETRY_SECONDS, ARP_EVPN_VSTM_SubMsgTimeOut,
                        reinterpret_cast<uintptr_t>(vr), ctx);
}

void ARP_EVPN_VSTM_SubMsgTimeOut(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = VrOf(subject);
    ARP_EVPN_VR &exchange = vr->vstm;
    // The timer has fired, so its handle is forgotten before another one is started.
    exchange.subTimer = 0;
    const uint32_t operation = exchange.lastOperation;
    const bool isLost = (exchange.VstmSubState == ARP_EVPN_WAIT_SUB && operation == ARP_EVPN_SUBSCRIBE) ||
                        (exchange.VstmSubState == ARP_EVPN_WAIT_UNSUB && operation == ARP_EVPN_UNSUBSCRIBE);
    if (isLost) {
        // Sent without the usual checks, which would take the waiting request for one that covers
        // this and send nothing.
        SendUntilAnswered(vr, operation, ctx);
    } else if (operation != 0) {
        // The state has moved on without an answer, for example into a batch. The request goes
        // through the checks, which in a batch park it until the end.
        ARP_EVPN_VSTM_SendSubMsgByVrId(vr->vrId, operation, ctx);
    }
}

/// Back to where a VR stands without a subscription. Its hosts and their version stay.
void Reset(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // First the timers, so none of them can act on the state that is being cleared.
    ARP_EVPN_VSTM_DelAllTimer(vr, ctx);
    ARP_EVPN_VR &exchange = vr->vstm;
    exchange.VstmSubState = ARP_EVPN_INIT;
    exchange.verifyStatus = ARP_VSTM_VERIFY_IDLE;  // else the next subscription would wait for an answer to it
    exchange.seqErrState = exchange.lastOperation = 0;
    // After this the first single change has to carry number 1.
    exchange.BatchSeqNo = exchange.RealSeqNo = 0;
}

// Used when the subscription has ended: beyond the reset it deletes the remote hosts, since nobody
// will update them any more.
void ARP_EVPN_VSTM_ReInitVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    Reset(vr, ctx);
    ARP_NVO3_L2Proxy_DelRemoteSuppTableUnderVR(vr->vrId, ctx);
}

/// The service agreed to a subscription, or to its end.
void FinishRequest(ARP_VR_NODE *vr, bool isSubscription, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VR &exchange = vr->vstm;
    if (!isSubscription) {
        ARP_EVPN_VSTM_ReInitVr(vr, ctx);
    } else if (exchange.VstmSubState == ARP_EVPN_WAIT_SUB) {  // else the batch has overtaken it
        exchange.VstmSubState = ARP_EVPN_SUBSCRIBED;
    }
    ARP_TIMER_PUB_RemoveTimer(&exchange.subTimer, ctx);
    // Also makes a second answer to the same request fail the comparison in
    // ARP_EVPN_VSTM_ProcSubAckMsg.
    exchange.lastOperation = 0;
}

// ---- missing updates

void ARP_EVPN_VSTM_ProcBatchSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcRealSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx);

/// The timer runs also when nothing could be sent: without an answer from the service the VR takes no hosts.
void ARP_EVPN_VSTM_NotifyVstmBatchSeqNumError(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_SendSeqNumError(vr->vrId, 0, ARP_VSTM_MSG_BATCH_UPDATE, ctx) == ARP_RESULT_OK) {
        ARP_VSTM_ConsumerVerifyStat(&vr->vstm, ARP_VSTM_SND_ERR_SEQ_NOTIFY);
    }
    // While this is 1, batch updates and single changes are both dropped.
    vr->vstm.seqErrState = 1;
    ARP_VSTM_StartTimer(&vr->vstm.batchSeqErrTimer, ARP_VSTM_RETRY_SECONDS, ARP_EVPN_VSTM_ProcBatchSeqNumErrTimeout,
                        reinterpret_cast<uintptr_t>(vr), ctx);
}

// Does for single changes what the function above does for a batch, with a timer of its own.
void ARP_EVPN_VSTM_NotifyVstmRealSeqNumError(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_VSTM_SendSeqNumError(vr->vrId, 0, ARP_VSTM_MSG_REAL_UPDATE, ctx);
    vr->vstm.seqErrState = 1;
    ARP_VSTM_StartTimer(&vr->vstm.realSeqErrTimer, ARP_VSTM_RETRY_SECONDS, ARP_EVPN_VSTM_ProcRealSeqNumErrTimeout,
                        reinterpret_cast<uintptr_t>(vr), ctx);
}

// Reports the gap once more, which starts the timer again. This goes on until an answer, a new
// batch or a reset removes it.
void ARP_EVPN_VSTM_ProcBatchSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    VrOf(subject)->vstm.batchSeqErrTimer = 0;
    ARP_EVPN_VSTM_NotifyVstmBatchSeqNumError(VrOf(subject), ctx);
}

void ARP_EVPN_VSTM_ProcRealSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    VrOf(subject)->vstm.realSeqErrTimer = 0;
    ARP_EVPN_VSTM_NotifyVstmRealSeqNumError(VrOf(subject), ctx);
}

/// A batch lacks something. The first report is repeated by its timer.
void BatchIsIncomplete(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // Further gaps don't restart the timer, but each is counted below.
    if (vr->vstm.seqErrState != 1) {
        ARP_EVPN_VSTM_NotifyVstmBatchSeqNumError(vr, ctx);
    }
    ARP_VSTM_ConsumerVerifyStat(&vr->vstm, ARP_VSTM_RCV_ERR_SEQ);
    ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_OUT_OF_SEQUENCE, vr->vrId, ctx);
}

// ---- a batch

/// Sends the service its own block back as the answer.
uint32_t Acknowledge(WireReader block, ARP_COMP_CB *ctx)
{
    const auto length = static_cast<uint32_t>(block.Length());
    // It goes to the sender of the message being handled and has exactly the length of the block.
    ARP_OutMessage message(ARP_VSTM_NewMsg(ctx->senderCid, length, ctx));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    // The whole block is copied and then only the flag byte is written again, with the acknowledge
    // bit added and the other bits kept.
    message.Write().Bytes(block.Data(), length).At(ARP_MSG_AT_FLAG).U8(block.U8(ARP_MSG_AT_FLAG) | ARP_MSG_FLAG_ACK);
    if (ARP_VSTM_SendMsg(message, ctx->senderCid, ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    ARP_VSTM_Note(ARP_BB_VSTM_BATCH_ACK, {}, ctx);
    return ARP_RESULT_OK;
}

/// Hosts that the service tells from now on carry a new version.
void ARP_EPVN_VSTM_UpdataBdVerNo(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    // If the version goes from 4 to 5, hosts told in the batch get 5. Those still at 4 when the
    // batch ends weren't told and are aged.
    vr->vstm.VerNo++;
    for (ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
        bd.uiVerNo = vr->vstm.VerNo;
    }
}

void ARP_EVPN_VSTM_AgingUsrByVersion(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    for (ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
        ARP_VSTM_AgingUsrByVersion(&bd, vr->vstm.VerNo, ctx);
    }
}

/// From now on changes come one by one. Hosts that the batch left out are gone.
void FinishBatch(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VR &exchange = vr->vstm;
    // After a gap the batch is no measure of who is gone: another one follows.
    const bool isComplete = exchange.VstmSubState == ARP_EVPN_BATCH && exchange.seqErrState == 0;
    // Taken up also after a gap. Whether the batch was complete has to be read before this line,
    // since it depends on the old state.
    exchange.VstmSubState = ARP_EVPN_REAL;
    ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_SND_BATCH_END_ACK);
    if (isComplete) {
        ARP_EVPN_VSTM_AgingUsrByVersion(vr, ctx);
    }
    // Has to be idle before a parked subscription is sent, or the check would merge it with a
    // verification.
    exchange.verifyStatus = ARP_VSTM_VERIFY_IDLE;
    ZEL_SystimeGet(&exchange.BatchEndTime);
    ARP_VSTM_StartArpConsumerVerifyTimerByVr(vr, ctx);
    // Only now that the state is no longer the batch can a parked request pass instead of being
    // parked again.
    if (exchange.pendingOperation != 0) {
        ARP_EVPN_VSTM_SendSubMsgByVrId(vr->vrId, exchange.pendingOperation, ctx);
    }
}

/// What all messages with hosts begin with: the head, and in the extended head the VR.
struct DataHead {
    // Takes the reader by reference because callers test that same reader afterwards. The head is
    // read first, as the order of the members says.
    explicit DataHead(WireReader &block) : head(ARP_VSTM_ReadHead(block)), vrId(block.U32(24)) {}

    const ARP_VSTM_MSG_HEAD head;
    const uint32_t vrId;
};

// A shorter update is ignored before its number is looked at, so it doesn't move the sequence on.
constexpr size_t SHORTEST_UPDATE = 40;

/// Keeps what there is memory for; the rest is asked for again.
void TakeHosts(WireReader block, ARP_EVPN_VR &exchange, ARP_COMP_CB *ctx)
{
    // The counter is compared around the parsing: if it moved, memory was refused for something in
    // this block. The hosts that found room stay.
    const uint32_t refused = ctx->memRefused;
    ARP_VSTM_ParseDataMsg(block, ctx);
    if (ctx->memRefused != refused) {
        exchange.missing.NoteMissing();
    }
}

}  // namespace

void ARP_EVPN_VSTM_ForgetHosts(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        // No batch tells the hosts again, so with the version raised from 7 to 8 all that carry 7
        // are out of date at once.
        vr.vstm.VerNo++;
        ARP_EVPN_VSTM_AgingUsrByVersion(&vr, ctx);
    }
}

void ARP_EVPN_VSTM_SendAllSubMsg(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_MNT_BB_AddText(ARP_VSTM_GetJournal(ctx), ctx, "[ARP VSTM Consumer] SendAllSubMsg for vr=%d", vr.vrId);
        // Each VR is still checked on its own, so those that are subscribed or have no such
        // configuration send nothing.
        ARP_EVPN_VSTM_SendSubMsgByVrId(vr.vrId, ARP_EVPN_SUBSCRIBE, ctx);
    }
    uintptr_t &timer = ctx->suppHosts->redirectTimer;
    // The timer is periodic and shared by all VRs, so a later call must not start a second one.
    if (timer == 0) {
        ARP_TIMER_PUB_SetTimer(REDIRECT_SECONDS, ARP_EVPN_VSTM_RdUntblTimeout, 0, 0, ARP_TIMER_PERIODIC, &timer, ctx);
    }
}

void ARP_EVPN_VSTM_SendSubMsgByVrId(uint32_t vrId, uint32_t operation, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return;
    }
    // Before the registration succeeds nothing is sent, and the wish isn't remembered either.
    if (ctx->vstm->vstmRegisState != ARP_VSTM_APPLY_SUCCEED_STATE) {
        ARP_MNT_BB_AddText(ARP_VSTM_GetJournal(ctx), ctx,
                           "[ARP VSTM Consumer] can't send subscription by vrId, vstmRegisState = %d.",
                           ctx->vstm->vstmRegisState);
        return;
    }
    // Cleared before the checks, because in a batch they set it again to the operation asked for
    // now.
    vr->vstm.pendingOperation = 0;
    const bool isSubscription = operation == ARP_EVPN_SUBSCRIBE;
    const char *obstacle = isSubscription ? ARP_EVPN_VSTM_CheckSubMsg(vr->vstm) : ARP_EVPN_VSTM_CheckUnSubMsg(vr->vstm);
    ARP_Debug_EventText(0, 0, vrId, ctx, "[ARP VSTM Consumer] %s, vr(%d).",
                        obstacle         ? obstacle
                        : isSubscription ? "Send subscription"
                                         : "Send un-subscription",
                        vrId);
    if (!obstacle) {
        SendUntilAnswered(vr, operation, ctx);
    }
}

void ARP_EVPN_VSTM_MakeUp(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        // A running batch or an open gap brings all hosts anyway. The due check comes last and is
        // reached only by a VR that could subscribe.
        if (vr.vstm.VstmSubState == ARP_EVPN_REAL && vr.vstm.seqErrState == 0 && vr.vstm.missing.IsDue()) {
            ARP_EVPN_VSTM_SendSubMsgByVrId(vr.vrId, ARP_EVPN_SUBSCRIBE, ctx);
        }
    }
}

void ARP_EVPN_VSTM_ProcSubAckMsg(WireReader block, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_GetPid(ctx) == 0) {
        return;
    }
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive EVPN subscribe/unsubscribe(%d) ACK.", head.type);
    // Without the acknowledge bit the service has refused. The state stays as it is, so the timer
    // repeats the request.
    if (!(head.flag & ARP_MSG_FLAG_ACK)) {
        ARP_VSTM_Note(ARP_BB_VSTM_APPLY_REFUSED, {}, ctx);
        return;
    }
    if (head.length != ARP_VSTM_SUBSCRIPTION_MSG) {
        ARP_VSTM_Drop(ctx, "msg len %d, VSTM msg head len = %d, ARP VSTM msg head len =%d.", head.length,
                      ARP_VSTM_MSG_HEAD::SIZE, ARP_VSTM_SUBSCRIPTION_ITEM);
        return;
    }
    const uint16_t itemType = block.U16(20);
    const uint32_t vrId = block.U32(24);
    if (itemType != ARP_VSTM_TLV_SUBSCRIPTION) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Sub Ack but Tlv type is err.type(%d)", itemType);
        return;
    }
    // Anything but 0 at offset 40 refuses this VR's request, which the timer then repeats.
    if (block.U32(40) != 0) {
        ARP_VSTM_Note(ARP_BB_VSTM_TLV_REFUSED, {}, ctx);
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Sub Ack but vr not exist. vrid(%d)", vrId);
        return;
    }
    ARP_EVPN_VR &exchange = vr->vstm;
    const bool isSubscription = head.type == ARP_VSTM_MSG_SUBSCRIBE;
    // If an end was requested after a subscription, the late answer to the subscription doesn't
    // match the last operation and mustn't change the state.
    if (exchange.lastOperation != (isSubscription ? ARP_EVPN_SUBSCRIBE : ARP_EVPN_UNSUBSCRIBE) ||
        exchange.isHeldBack) {  // this answers an older one
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Sub Ack but OperType is wrong.Vr(%d),Self Type(%d)", vrId,
                      exchange.lastOperation);
        return;
    }
    FinishRequest(vr, isSubscription, ctx);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm %s Ack, Vr(%d).", isSubscription ? "Sub" : "unSub", vrId);
    ARP_VSTM_Note(ARP_BB_VSTM_SUBSCRIBE_ACK, {}, ctx);
    ARP_VSTM_Note(ARP_BB_VSTM_SUBSCRIBED, {}, ctx);
}

void ARP_EVPN_VSTM_ProcBatchBeginMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const DataHead data(block);
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (!block || service == 0) {
        return;
    }
    if (data.head.usExtHeaderNum != 1) {
        ARP_VSTM_Note(ARP_BB_VSTM_EXT_WRONG, {data.head.usExtHeaderNum}, ctx);
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(data.vrId, ctx);
    ARP_EVPN_VR missing{};  // noted like one that never subscribed
    // An unknown VR uses the local record, so the same logging and counting serve both cases.
    ARP_EVPN_VR &exchange = vr ? vr->vstm : missing;
    ARP_MNT_BB_AddText(service, ctx, "ARP receive batch begin msg, vr=%u, state=%u (4:wait verify)", data.vrId,
                       exchange.VstmSubState);
    ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_RCV_BATCH_BGN);
    // This also keeps an unknown VR from going further: the zeroed record has to count as
    // ARP_EVPN_INIT, since vr is used below without a check.
    if (exchange.VstmSubState == ARP_EVPN_INIT || exchange.verifyStatus == ARP_VSTM_VERIFY_ASKED) {
        ARP_MNT_BB_AddText(service, ctx, "ARP receive batch begin msg, state is wrong, vr=%u, state=%u, seqErrState=%u",
                           data.vrId, exchange.VstmSubState, exchange.seqErrState);
        return;
    }
    // If the answer can't be sent, the VR stays in its old state and no version is raised.
    if (Acknowledge(block, ctx) != ARP_RESULT_OK) {
        return;
    }
    // A new batch replaces everything that was missing, so reports about either kind of gap stop.
    ARP_TIMER_PUB_RemoveTimer(&exchange.batchSeqErrTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&exchange.realSeqErrTimer, ctx);
    if (exchange.seqErrState != 0) {
        exchange.seqErrState = 0;
        exchange.verifyStatus = ARP_VSTM_VERIFY_IDLE;  // the batch makes up for the gap, in which hosts may have gone
    }
    exchange.VstmSubState = ARP_EVPN_BATCH;
    // The updates count on from the number of the begin message: after 100 come 101 and 102, and
    // the end repeats 102.
    exchange.BatchSeqNo = data.head.sequence;
    ZEL_SystimeGet(&exchange.BatchBeginTime);
    ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_SND_BATCH_BGN_ACK);
    // Before the first update, so that its hosts are stored with the new version.
    ARP_EPVN_VSTM_UpdataBdVerNo(vr, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_VSTM_SMOOTH_S, ARP_PADS_START, {service}, ctx);
}

void ARP_EVPN_VSTM_ProcBatchUpdateMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const DataHead data(block);
    if (block.Length() < SHORTEST_UPDATE) {
        return;
    }
    if (ARP_VSTM_GetPid(ctx) == 0) {
        return;
    }
    if (data.head.usExtHeaderNum != 1) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Update Msg. But usExtHeaderNum(%u) err", data.head.usExtHeaderNum);
        return;
    }
    ARP_VSTM_NoteInBigMode(ctx, "ARP receive Vstm Update Msg. vr=%u", data.vrId);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(data.vrId, ctx);
    if (!vr) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Update Msg. but vr(%u) not exist.", data.vrId);
        return;
    }
    ARP_EVPN_VR &exchange = vr->vstm;
    ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_RCV_BATCH_UPD);
    const uint32_t expected = exchange.BatchSeqNo + 1;
    // Taken over even if the update is dropped, so one lost message counts as one gap. After 101
    // comes 103 instead of 102: that is reported, and 104 would be in order again.
    exchange.BatchSeqNo = data.head.sequence;
    // After a gap the rest of the batch is ignored, because all hosts will be told anew.
    if (exchange.VstmSubState != ARP_EVPN_BATCH || exchange.seqErrState != 0) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Update Msg. but state is wrong, vr=%u, State=%u, errSeq=%u", data.vrId,
                      exchange.VstmSubState, exchange.seqErrState);
        return;
    }
    if (data.head.sequence != expected) {
        ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm Update Msg, but SequencNo(%d-%d) is wrong, vr(%d).",
                           data.head.sequence, expected, data.vrId);
        BatchIsIncomplete(vr, ctx);
        return;
    }
    TakeHosts(block, exchange, ctx);
}

void ARP_EVPN_VSTM_ProcBatchEndMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const DataHead data(block);
    if (!block) {
        return;
    }
    if (data.head.usExtHeaderNum != 1) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Batch End Msg. But usExtHeaderNum(%u) err", data.head.usExtHeaderNum);
        return;
    }
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm Batch End Msg, vr=%u", data.vrId);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(data.vrId, ctx);
    if (!vr) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Batch End Msg, vr(%d) is not exist", data.vrId);
        return;
    }
    ARP_EVPN_VR &exchange = vr->vstm;
    ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_RCV_BATCH_END);
    if (data.head.sequence != exchange.BatchSeqNo) {  // it carries the number of the last update
        ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm Batch End Msg, but SequencNo(%d-%d) is wrong, vr(%d)",
                           data.head.sequence, exchange.BatchSeqNo, data.vrId);
        // If the service sends the end again with this number it passes. FinishBatch then ages
        // nobody, as the gap is still noted.
        exchange.BatchSeqNo = data.head.sequence;
        BatchIsIncomplete(vr, ctx);
        return;
    }
    // Relies on the order of the states: those up to ARP_EVPN_SUBSCRIBED have no batch that could
    // end.
    if (exchange.VstmSubState <= ARP_EVPN_SUBSCRIBED) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Batch End Msg, but state is wrong, vr(%u) state(%d)", data.vrId,
                      exchange.VstmSubState);
        return;
    }
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP send batch end ack, msg len :(%d). ", data.head.length);
    // An end that couldn't be answered leaves the batch open and nothing is aged.
    if (Acknowledge(block, ctx) != ARP_RESULT_OK) {
        return;
    }
    FinishBatch(vr, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_VSTM_SMOOTH_E, ARP_PADS_END, {ctx->senderCid}, ctx);
}

void ARP_EVPN_VSTM_ProcRealUpdateMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const DataHead data(block);
    if (block.Length() < SHORTEST_UPDATE) {
        return;
    }
    if (data.head.usExtHeaderNum != 1) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Real Msg, err hdrNum=%u", data.head.usExtHeaderNum);
        return;
    }
    ARP_VSTM_NoteInBigMode(ctx, "ARP receive Vstm Real Msg, vr(%d) msgLen(%d)", data.vrId, data.head.length);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(data.vrId, ctx);
    if (!vr) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Real Msg, vr(%d) not exist", data.vrId);
        return;
    }
    ARP_EVPN_VR &exchange = vr->vstm;
    // Single changes have their own numbers, which a batch neither uses nor resets.
    const uint32_t expected = exchange.RealSeqNo + 1;
    exchange.RealSeqNo = data.head.sequence;
    // Changes are taken during a batch too, and while a verification is awaited. The range relies
    // on the order of the states.
    const bool isSubscribed = exchange.VstmSubState >= ARP_EVPN_BATCH && exchange.VstmSubState <= ARP_EVPN_WAIT_VERIFY;
    if (!isSubscribed || exchange.seqErrState != 0) {
        ARP_VSTM_Drop(ctx, "ARP receive Vstm Real Update Msg, vr(%d) state is wrong", data.vrId);
        return;
    }
    if (data.head.sequence != expected) {
        ARP_MNT_BB_AddText(ctx->senderCid, ctx,
                           "ARP receive Vstm Real Update Msg, but SequencNo(%d-%d) is wrong, vr(%d)",
                           data.head.sequence, expected, data.vrId);
        // Marks the gap, so that later changes are dropped even if their own numbers follow on.
        ARP_EVPN_VSTM_NotifyVstmRealSeqNumError(vr, ctx);
        ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_OUT_OF_SEQUENCE, data.vrId, ctx);
        return;
    }
    TakeHosts(block, exchange, ctx);
}

void ARP_EVPN_VSTM_ProcSeqErrAck(WireReader block, ARP_COMP_CB *ctx)
{
    const DataHead data(block);
    // Read before the test of the block, so a message too short to hold it is ignored.
    const uint8_t missing = block.U8(48);  // the type of the update
    if (!block || ARP_VSTM_GetPid(ctx) == 0 || !(data.head.flag & ARP_MSG_FLAG_ACK)) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive vstm Seq error Ack");
    if (data.head.usExtHeaderNum != 1) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive vstm Seq error Ack: vr:(%d)", data.vrId);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(data.vrId, ctx);
    if (!vr) {
        ARP_VSTM_Drop(ctx, "ARP receive Seq error Ack: vr:(%d) not exist", data.vrId);
        return;
    }
    ARP_EVPN_VR &exchange = vr->vstm;
    const bool isBatch = missing == ARP_VSTM_MSG_BATCH_UPDATE;
    if (isBatch) {
        ARP_VSTM_ConsumerVerifyStat(&exchange, ARP_VSTM_RCV_ERR_SEQ_NOTIFY_ACK);
    }
    exchange.seqErrState = 0;
    exchange.verifyStatus = ARP_VSTM_VERIFY_IDLE;  // first, or the new subscription would wait for the verification
    ARP_VSTM_StopArpConsumerVerifyTimerByVr(vr, ctx);
    // For any other type the error state and the verification are ended, but no new subscription
    // follows.
    if (!isBatch && missing != ARP_VSTM_MSG_REAL_UPDATE) {
        return;
    }
    uintptr_t &timer = isBatch ? exchange.batchSeqErrTimer : exchange.realSeqErrTimer;
    if (timer != 0) {
        ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Seq err Ack: %s update, Vr(%d)",
                           isBatch ? "Batch" : "Real", data.vrId);
        ARP_TIMER_PUB_RemoveTimer(&timer, ctx);
    }
    if (!exchange.isEnabledConfig) {  // nobody needs hosts any more: what waited for the end of the batch is due
        // In the batch state the request would only be parked, and the batch that should release
        // it may never end.
        if (exchange.VstmSubState == ARP_EVPN_BATCH) {
            exchange.VstmSubState = ARP_EVPN_REAL;
        }
        ARP_EVPN_VSTM_SendSubMsgByVrId(data.vrId, ARP_EVPN_UNSUBSCRIBE, ctx);
        return;
    }
    // From any state that counts as subscribed the new request would be merged, and in a batch it
    // would be parked. Starting from here it is sent at once.
    exchange.VstmSubState = ARP_EVPN_INIT;
    ARP_EVPN_VSTM_SendSubMsgByVrId(data.vrId, ARP_EVPN_SUBSCRIBE, ctx);  // for all hosts anew
}

void ARP_EVPN_VSTM_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->suppHosts->redirectTimer, ctx);
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_EVPN_VR &exchange = vr.vstm;
        // Read before the reset, which clears lastOperation.
        const bool isEnding =
            exchange.lastOperation == ARP_EVPN_UNSUBSCRIBE || exchange.pendingOperation == ARP_EVPN_UNSUBSCRIBE;
        // Keeps hosts and their version, so a VR that still wants them doesn't lose them here.
        Reset(&vr, ctx);
        if (isEnding && !exchange.isEnabledConfig) {  // the answer that would take the hosts away won't come
            ARP_NVO3_L2Proxy_DelRemoteSuppTableUnderVR(vr.vrId, ctx);
        }
        exchange.pendingOperation = 0;
        exchange.TransNo = exchange.subscribeSendTimes = exchange.unSubscribeSendTimes = 0;
        // These are the counters of kinds 4 and 5 in ARP_EVPN_VSTM_UpdataUserStatic; the others go
        // on counting.
        exchange.userCount[3] = exchange.userCount[4] = 0;
    }
}

void ARP_EVPN_VSTM_DelAllTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VR &exchange = vr->vstm;
    // These are the timers whose argument is the VR's address; the periodic redirect timer isn't
    // tied to a VR.
    for (uintptr_t *timer :
         {&exchange.subTimer, &exchange.batchSeqErrTimer, &exchange.realSeqErrTimer, &exchange.verifyTimer}) {
        ARP_TIMER_PUB_RemoveTimer(timer, ctx);
    }
}

// Sets one of the exchange's numbers directly. With kind 3 and value 9 the next single change has
// to carry 10, or it is reported as a gap.
void ARP_EVPN_VSTM_SetSeq(uint32_t vrId, uint32_t kind, uint32_t value, ARP_COMP_CB *ctx)
{
    // The position in the table is the kind, so its order must not change. A kind of 4 or more, or
    // an unknown VR, is ignored.
    constexpr uint32_t ARP_EVPN_VR::*NUMBERS[] = {&ARP_EVPN_VR::VerNo, &ARP_EVPN_VR::TransNo, &ARP_EVPN_VR::BatchSeqNo,
                                                  &ARP_EVPN_VR::RealSeqNo};
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && kind < std::size(NUMBERS)) {
        vr->vstm.*NUMBERS[kind] = value;
    }
}

void ARP_EVPN_VSTM_UpdataUserStatic(uint32_t kind, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    // Kinds count from 1, so kind 1 goes to userCount[0]. Testing for 0 first keeps the
    // subtraction from wrapping around.
    if (vr && kind >= 1 && kind <= std::size(vr->vstm.userCount)) {
        vr->vstm.userCount[kind - 1]++;
    }
}
