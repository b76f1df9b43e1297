/*
 * Reports to the interface manager on which links detection runs and whether they work. The
 * manager registers, collects the services and then the data; each step moves a state machine, and
 * once the data is out, single state changes may follow. Each change waits in a tree, one for each
 * interface, and is sent again by a timer until an answer with the same transaction number removes
 * it. Registrations and collections that could not be answered are retried by a timer of their
 * own. All of this shares the block ctx->ifmProducer.
 */
#include "interface/link_reports.h"

#include <algorithm>
#include <cstring>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "ifm.h"
#include "interface/arp_bas_ifm.h"
#include "security/arp_bas_arp_link.h"

namespace {

constexpr uint32_t MESSAGE_LENGTH = 20'480;
constexpr size_t HEAD = 20;
// The second number caps the counter handed to ARP_IFM_GetTimeoutValue, not the repetitions
// themselves, which go on until there is nothing left to send.
constexpr uint32_t FIRST_RETRY = 5, RETRIES_COUNTED = 5;  // seconds, repetitions
constexpr int32_t NOT_KNOWN = -1;
constexpr uint16_t ATTRIBUTE = ARP_IFM_ATTR_LINK_DETECTION;

/// The next state, by state and event.
constexpr uint8_t g_astARP_IfmFsmState[5][5] = {
    // manager gone, register, collect service, collect data, data sent
    {0, 1, 0, 0, 0},  // idle
    {0, 1, 2, 1, 1},  // registered
    {0, 2, 2, 3, 2},  // service
    {0, 3, 3, 3, 4},  // data
    {0, 4, 4, 3, 4},  // real time
};

/// A change that the interface manager has not confirmed yet.
struct ARP_IFM_SRV_NODE {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint32_t transaction;  // of the message that carried it last
    // For services nonzero means that detection is wanted; states are always published with 1.
    uint32_t operation;
    IFM_ITEM item;
};

// The interface index alone is the key, so a tree holds at most one unconfirmed change for an
// interface.
uint32_t CompareIndex(const ARP_IFM_SRV_NODE &change, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(change.ifIndex, ifIndex);
}

using ChangeTree = ARP_RBT<&ARP_IFM_SRV_NODE::node, CompareIndex>;

IFM_ITEM KeyOf(uint32_t ifIndex)
{
    IFM_ITEM key = {ARP_IFM_KEY_IF, 4, {}};
    WireWriter(key.value, sizeof key.value).U32(ifIndex);
    return key;
}

uint32_t AddService(ZEL_MSG *message, const ARP_IFM_SRV_NODE &change)
{
    return IFM_BuildChangeServiceMsgBody(message, change.ifIndex, &change.item);
}

// The interface is named twice, in the key and again behind it; ARP_IFM_RealNotifyAck relies on
// the same layout when it reads the answer.
uint32_t AddState(ZEL_MSG *message, const ARP_IFM_SRV_NODE &change)
{
    const IFM_ITEM key = KeyOf(change.ifIndex);
    return IFM_BuildRealUpdateMsgBody(message, &key, change.ifIndex, &change.item);
}

/// One kind of changes: where they are kept until confirmed, and how a message of them is built.
struct Stream {
    DUX_RBT_TREE ARP_IFM_PRODUCER_BLOCK::*changes;
    uintptr_t ARP_IFM_PRODUCER_BLOCK::*timer;
    uint32_t ARP_IFM_PRODUCER_BLOCK::*retries;
    // Below this state changes are kept but not sent. The repeating timer picks them up once the
    // state is reached.
    uint8_t sentFrom;  // ARP_IFM_FSM_STATE
    uint32_t (*add)(ZEL_MSG *message, const ARP_IFM_SRV_NODE &change);
};

// The values index STREAMS and also travel as the timer argument from which Repeat learns its
// stream, so their order must match that of the table.
enum STREAM : uintptr_t { SERVICES, STATES };

// States wait for real time because until then the data collection delivers them. Services have no
// such bound here; ARP_IFM_LinkDetctSrv checks the state before it publishes one.
constexpr Stream STREAMS[] = {
    {&ARP_IFM_PRODUCER_BLOCK::services, &ARP_IFM_PRODUCER_BLOCK::serviceTimer, &ARP_IFM_PRODUCER_BLOCK::serviceRetries,
     ARP_IFM_PRODUCER_IDLE, AddService},
    {&ARP_IFM_PRODUCER_BLOCK::realData, &ARP_IFM_PRODUCER_BLOCK::realTimer, &ARP_IFM_PRODUCER_BLOCK::realRetries,
     ARP_IFM_PRODUCER_REAL_TIME, AddState},
};

// A result of 0 means that no manager is known, and the callers that build reports check for it
// first.
uint32_t Manager(ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_IFM, ctx->LrID, 0, ctx);
}

ZEL_MSG *NewMessage(uint32_t manager, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, manager, MESSAGE_LENGTH);
    if (!message) {
        ARP_MNT_BB_AddBBoxNode(ARP_BB_MSG_NO_MEMORY, manager, nullptr, 0, nullptr, 0, ctx);
        return nullptr;
    }
    std::memset(message, 0, MESSAGE_LENGTH);  // the library leaves parts of the head alone
    return message;
}

void SendMessage(ZEL_MSG *message, uint32_t manager, ARP_COMP_CB *ctx)
{
    // A null message is accepted, so that SendChanges can flush before it has built its first one.
    // A failed send is only recorded; the repetition of unconfirmed changes makes up for it.
    if (message && ARP_MSG_Send(message, manager, ARP_SUBINTF_IFM, WireReader(message).U16(0)) != 0) {
        ARP_MNT_BB_AddBBoxNode(ARP_BB_MSG_SEND_FAIL, manager, nullptr, 0, nullptr, 0, ctx);
    }
}

// ---- changes, until they are confirmed

uint32_t NextTransaction(ARP_COMP_CB *ctx)
{
    uint32_t &transaction = ctx->ifmProducer->transaction;
    // The counter skips 0 when it wraps, because 0 in a change means that no message has carried
    // its present content. After 4294967295 comes 1.
    if (++transaction == 0) {
        transaction = 1;
    }
    return transaction;
}

// The operation stands in the head of a service message and so holds for all its changes, which is
// why SendChanges starts a new message when the operation differs.
ZEL_MSG *NewChangeMessage(STREAM kind, uint32_t operation, uint32_t manager, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = NewMessage(manager, ctx);
    if (message && kind == SERVICES) {
        IFM_BuildChangeServiceMsgHead(message, NextTransaction(ctx), ctx->ifmProducer->messageSequence++, operation);
    } else if (message) {
        IFM_BuildRealUpdateMsgHead(message, NextTransaction(ctx), ctx->ifmProducer->messageSequence++);
    }
    return message;
}

/// Sends all of them, or the one of an interface; each remembers the message that carried it.
void SendChanges(STREAM kind, const uint32_t *onlyIfIndex, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    const Stream &stream = STREAMS[kind];
    const uint32_t manager = Manager(ctx);
    // Nothing is lost by returning here: the changes stay in the tree and the timer tries again.
    if (manager == 0 || block.state < stream.sentFrom) {
        return;
    }
    ZEL_MSG *message = nullptr;
    uint32_t operation = 0;
    for (ARP_IFM_SRV_NODE &change : ARP_RBT_Each<&ARP_IFM_SRV_NODE::node>(block.*stream.changes)) {
        if (onlyIfIndex && change.ifIndex != *onlyIfIndex) {
            continue;
        }
        // The order of these tests matters, since the last one does the adding. A new message is
        // begun when there is none, when the operation differs or when the change does not fit.
        // Services of interfaces 5, 7 and 9 with operations 1, 1 and 0 leave as two messages, 5
        // with 7 and then 9.
        if (!message || change.operation != operation || stream.add(message, change) != 0) {
            SendMessage(message, manager, ctx);
            operation = change.operation;
            message = NewChangeMessage(kind, operation, manager, ctx);
            if (!message) {
                // Messages sent so far stand; the changes not reached keep their old transaction
                // and wait for the next repetition.
                return;
            }
            stream.add(message, change);
        }
        // NewChangeMessage has just advanced the block's transaction for the message being filled,
        // so this is the number that its answer will bring back.
        change.transaction = block.transaction;
    }
    SendMessage(message, manager, ctx);
}

void Repeat(uintptr_t kind, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    const Stream &stream = STREAMS[kind];
    // The timer has fired once and is gone. The handle must be 0 again, since Publish takes any
    // other value for a running timer.
    block.*stream.timer = 0;
    uint32_t &retries = block.*stream.retries;
    if ((block.*stream.changes).count == 0) {
        retries = 0;
        return;
    }
    // The timer is set before sending, so that a missing manager or missing memory in SendChanges
    // still leads to another try.
    ARP_TIMER_PUB_SetTimer(ARP_IFM_GetTimeoutValue(retries, ctx), Repeat, kind, 0, ARP_TIMER_ONCE,
                           &(block.*stream.timer), ctx);
    // The counter runs 0, 1, 2, 3, 4, 5 and then stays at 5. Each repetition gives the changes new
    // transaction numbers, so an answer to an earlier sending no longer confirms them.
    retries = std::min(retries + 1, RETRIES_COUNTED);
    SendChanges(static_cast<STREAM>(kind), nullptr, ctx);
}

/// Sends a change, and keeps it in place of an earlier one of the interface until it is confirmed.
void Publish(STREAM kind, uint32_t ifIndex, uint32_t operation, const IFM_ITEM &item, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    const Stream &stream = STREAMS[kind];
    // An earlier change of the interface is reused and overwritten: only the latest wish or state
    // matters to the manager.
    ARP_IFM_SRV_NODE *change = ChangeTree::FindOrAdd(block.*stream.changes, ifIndex,
                                                     [&] { return ARP_New<ARP_IFM_SRV_NODE>(ARP_MEM_IFNET, ctx); });
    if (!change) {
        return;
    }
    change->ifIndex = ifIndex;
    change->transaction = 0;  // an answer to what was sent before doesn't confirm this
    change->operation = operation;
    change->item = item;
    SendChanges(kind, &ifIndex, ctx);
    // One timer serves the whole stream. A change published while it runs is repeated together
    // with the older ones.
    if (block.*stream.timer == 0) {
        ARP_TIMER_PUB_SetTimer(FIRST_RETRY, Repeat, kind, 0, ARP_TIMER_ONCE, &(block.*stream.timer), ctx);
    }
}

void Confirm(STREAM kind, uint32_t ifIndex, uint32_t transaction, ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &changes = ctx->ifmProducer->*STREAMS[kind].changes;
    ARP_IFM_SRV_NODE *change = ChangeTree::Find(changes, ifIndex);
    // Suppose a change went out in transaction 7 and was replaced by one sent in 8. The answer to
    // 7 then finds 8 and leaves the change alone; only the answer to 8 removes it.
    if (change && change->transaction == transaction) {
        ChangeTree::Remove(changes, *change);
        ARP_Free(change);
    }
}

/// What the interface manager knows, or is about to hear.
bool IsDetectionKnown(const ARP_LINK_NODE &link, ARP_COMP_CB *ctx)
{
    // A pending change outranks the acknowledged value. Otherwise switching detection on and off
    // again before the answer would look like no change, and the manager would be left with the
    // first wish.
    const ARP_IFM_SRV_NODE *change = ChangeTree::Find(ctx->ifmProducer->services, link.IfIndex);
    return change ? change->operation != 0 : link.uiSrvAck != 0;
}

// ---- the collected picture

IFM_ITEM StateOf(const ARP_LINK_NODE &link)
{
    constexpr uint32_t WORKS = 110, FAILED = 109;
    // The value is two 32-bit words, the state and a code derived from it: a state of 1 gives 1
    // and 110, a state of 0 gives 0 and 109.
    IFM_ITEM item = {ATTRIBUTE, 8, {}};
    WireWriter(item.value, sizeof item.value)
        .U32(static_cast<uint32_t>(link.LinkState))
        .U32(link.LinkState != 0 ? WORKS : FAILED);
    return item;
}

enum PROGRESS : uint8_t { FIRST = 1, FURTHER = 2, LAST = 3, ONLY = 4 };

// Numbers start at 1. Three messages are marked FIRST, FURTHER and LAST, a single one ONLY.
PROGRESS ProgressOf(uint32_t number, bool moreFollows)
{
    if (number == 1) {
        return moreFollows ? FIRST : ONLY;
    }
    return moreFollows ? FURTHER : LAST;
}

/// Answers a collection with every link that is not in it yet. Fails without memory; what left stays marked, and the
/// next try goes on behind it.
template <class Begin, class Wanted, class Add>
uint32_t SendCollected(Begin begin, Wanted wanted, Add add, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    const uint32_t manager = Manager(ctx);
    if (manager == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_Partner_GetPidByComTypeLrVr fail.");
        return ARP_RESULT_FAIL;
    }
    const auto next = [&] {
        ZEL_MSG *message = NewMessage(manager, ctx);
        if (message) {
            begin(message);
        }
        return message;
    };
    // The first message is made before any link is looked at, so a collection without links is
    // still answered, with one empty message marked ONLY.
    ZEL_MSG *message = next();
    const auto finish = [&](bool moreFollows) {
        // The count lives in the block and not here, so a retry after a failure continues the
        // numbering instead of sending a second FIRST.
        IFM_BuildProgress(message, ProgressOf(++block.collectMessages, moreFollows));
        SendMessage(message, manager, ctx);
        block.messageSequence++;
    };
    for (ARP_LINK_NODE &link : ARP_RBT_Each<&ARP_LINK_NODE::node>(ctx->link->links)) {
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        // A mark other than 0 says that the link is already in this answer, perhaps from an
        // earlier try.
        if (link.uiSmthTransId != 0 || !wanted(link)) {
            continue;
        }
        if (add(message, link) != 0) {
            // The link did not fit, so the full message leaves first. If no new one can be had,
            // every marked link has been sent, and this unmarked one is where the retry resumes.
            finish(true);
            message = next();
            if (!message) {
                return ARP_RESULT_FAIL;
            }
            add(message, link);
        }
        link.uiSmthTransId = block.collectSequence;
    }
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    finish(false);
    return 0;
}

// Marks must outlive a failed try but not a collection, so they are cleared before a new one
// starts and after one is complete.
void ForgetMarks(ARP_COMP_CB *ctx)
{
    for (ARP_LINK_NODE &link : ARP_RBT_Each<&ARP_LINK_NODE::node>(ctx->link->links)) {
        link.uiSmthTransId = 0;
    }
}

uint32_t SendCollectService(ARP_COMP_CB *ctx)
{
    const ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    // The block is captured by reference: each message has to take the sequence number that the
    // one before it has advanced.
    const auto begin = [&](ZEL_MSG *message) {
        IFM_BuildAddServiceMsgHead(message, block.collectSequence, block.messageSequence, ATTRIBUTE, 1, 1);
    };
    const auto add = [&](ZEL_MSG *message, const ARP_LINK_NODE &link) {
        const IFM_ITEM key = KeyOf(link.IfIndex);
        const uint32_t result = IFM_BuildAddServiceMsgBody(message, &key);
        if (result == 0) {
            // A link named in the collection gets result 1 at once, without waiting for the
            // manager as a single service change does.
            ARP_LINK_ProcSrvAck(link.IfIndex, 1, ctx);
        }
        return result;
    };
    return SendCollected(
        begin, [](const ARP_LINK_NODE &) { return true; }, add, ctx);
}

uint32_t SendCollectData(ARP_COMP_CB *ctx)
{
    const ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    const auto begin = [&](ZEL_MSG *message) {
        IFM_BuildAddDataMsgHead(message, block.collectSequence, block.messageSequence);
    };
    const auto isKnown = [](const ARP_LINK_NODE &link) { return link.LinkState != NOT_KNOWN; };
    const auto add = [](ZEL_MSG *message, const ARP_LINK_NODE &link) {
        const IFM_ITEM item = StateOf(link);
        return IFM_BuildAddDataMsgBody(message, link.IfIndex, &item);
    };
    const uint32_t result = SendCollected(begin, isKnown, add, ctx);
    if (result == 0) {
        // Only a complete answer leads to real time, from where state changes are sent singly.
        // After a failure the state stays at data, which tells RepeatAnswer what to send again.
        ARP_IFM_FsmChangeState(ARP_IFM_EVT_DATA_SENT, ctx);
    }
    return result;
}

uint32_t Answer(bool service, ARP_COMP_CB *ctx)
{
    const uint32_t result = service ? SendCollectService(ctx) : SendCollectData(ctx);
    // On failure both the marks and the timer stay, because the retry needs them.
    if (result == 0) {
        ForgetMarks(ctx);
        ARP_TIMER_PUB_RemoveTimer(&ctx->ifmProducer->smoothTimer, ctx);
    }
    return result;
}

// The answer is the request itself, byte for byte, with the acknowledge flag set.
bool AnswerRegistration(WireReader request, ARP_COMP_CB *ctx)
{
    ARP_OutMessage answer(ZEL_MsgAlloc_F(ctx->CompPid, static_cast<uint32_t>(request.Length())));
    if (!answer) {
        return false;
    }
    answer.Write().Bytes(request.Data(), request.Length());
    answer.Get()[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    return answer.Send(Manager(ctx), ARP_SUBINTF_IFM) == 0;
}

void ForgetRegistration(ARP_IFM_PRODUCER_BLOCK &block, ARP_COMP_CB *ctx)
{
    // The timer is shared with unfinished collections. It is stopped only if a registration was
    // waiting for it, so that a collection's retry is not cut off here.
    if (block.registration) {
        ARP_Free(block.registration);
        ARP_TIMER_PUB_RemoveTimer(&block.smoothTimer, ctx);
    }
}

/// Keeps a registration until it can be answered; false without memory.
bool KeepRegistration(WireReader request, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    block.registration = static_cast<uint8_t *>(ARP_MEM_Alloc(ARP_MEM_IFNET, request.Length(), ctx));
    if (!block.registration) {
        return false;
    }
    block.registrationLength = static_cast<uint32_t>(request.Length());
    request.Copy(0, block.registration, request.Length());
    return true;
}

void RepeatAnswer(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    block.smoothTimer = 0;
    // The timer is set again before the attempt; a success removes it, through ForgetRegistration
    // or Answer.
    ARP_TIMER_PUB_SetTimer(ARP_IFM_GetTimeoutValue(block.smoothRetries, ctx), RepeatAnswer, 0, 0, ARP_TIMER_ONCE,
                           &block.smoothTimer, ctx);
    block.smoothRetries = std::min(block.smoothRetries + 1, RETRIES_COUNTED);
    // A waiting registration comes first, and nothing is collected in the same round.
    if (block.registration) {
        if (AnswerRegistration({block.registration, block.registrationLength}, ctx)) {
            ForgetRegistration(block, ctx);
        }
        return;
    }
    // The state tells which collection is unfinished, so the handlers have to change it before
    // they call Collect.
    Answer(block.state == ARP_IFM_PRODUCER_SERVICE, ctx);
}

void StartRepeating(ARP_COMP_CB *ctx)
{
    uintptr_t &timer = ctx->ifmProducer->smoothTimer;
    // A timer that already runs keeps its pace, and its next round takes up the new work.
    if (timer == 0) {
        ARP_TIMER_PUB_SetTimer(FIRST_RETRY, RepeatAnswer, 0, 0, ARP_TIMER_ONCE, &timer, ctx);
    }
}

// Requests and answers share their layout up to this flag. The collect handlers refuse answers,
// and the handler of service changes refuses everything else.
bool IsAnswer(WireReader message)
{
    return message.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
}

uint32_t Collect(WireReader request, bool service, ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    ForgetRegistration(block, ctx);  // the manager went on without an answer
    block.messageSequence = 1;
    block.collectMessages = 0;
    // The manager's number goes back in the head of each message and also serves as the mark on
    // the links sent.
    block.collectSequence = request.U32(4);
    // An earlier collection may have stopped halfway; its marks would make links missing from this
    // one.
    ForgetMarks(ctx);
    const uint32_t result = Answer(service, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s, ret = %u", service ? "ARP_IFM_CollectService" : "ARP_IFM_CollectData",
                       result);
    if (result != 0) {
        StartRepeating(ctx);
    }
    // A failure is not passed on, since the timer has taken over the work.
    return 0;
}

}  // namespace

void ARP_IFM_FsmChangeState(uint32_t event, ARP_COMP_CB *ctx)
{
    uint8_t &state = ctx->ifmProducer->state;
    // There is no range check: state and event must both be below 5. In state 1 a service
    // collection leads to 2, while in state 3 it changes nothing.
    state = g_astARP_IfmFsmState[state][event];
}

uint32_t ARP_IFM_Register(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP revecie ifm producer register message");
    const WireReader request = ARP_MSG_Read(message);
    if (Manager(ctx) == 0 || request.Length() > MESSAGE_LENGTH) {
        return ARP_RESULT_FAIL;
    }
    // A newer registration replaces one that still waits for its answer.
    ForgetRegistration(*ctx->ifmProducer, ctx);
    if (!AnswerRegistration(request, ctx)) {
        if (!KeepRegistration(request, ctx)) {
            return ARP_RESULT_FAIL;
        }
        StartRepeating(ctx);
    }
    // The state advances even while the answer is still owed. Only idle changes here, to
    // registered; a repeated registration leaves the later states alone.
    ARP_IFM_FsmChangeState(ARP_IFM_EVT_REGISTER, ctx);
    return 0;
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv");
    const WireReader request = ARP_MSG_Read(message, HEAD);
    const uint8_t state = ctx->ifmProducer->state;
    // Once data has been collected, a service collection is refused until the state machine has
    // been set back.
    if (request.Length() == 0 || IsAnswer(request) ||
        (state != ARP_IFM_PRODUCER_REGISTERED && state != ARP_IFM_PRODUCER_SERVICE)) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFM_FsmChangeState(ARP_IFM_EVT_COLLECT_SERVICE, ctx);
    return Collect(request, true, ctx);
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectData(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_IfmMsg_ProcCollectData");
    const WireReader request = ARP_MSG_Read(message, HEAD);
    if (request.Length() == 0 || IsAnswer(request) || ctx->ifmProducer->state < ARP_IFM_PRODUCER_SERVICE) {
        return ARP_RESULT_FAIL;
    }
    // In real time this leads back to the data state, so single state changes are held until the
    // new picture is complete.
    ARP_IFM_FsmChangeState(ARP_IFM_EVT_COLLECT_DATA, ctx);
    return Collect(request, false, ctx);
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcChgSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader answer = ARP_MSG_Read(message, HEAD + 4);
    if (answer.Length() == 0 || !IsAnswer(answer)) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t transaction = answer.U32(4);
    const uint8_t itemsEach = answer.U8(22), result = answer.U8(23);
    // Each record is an interface index followed by itemsEach items of type, length and value.
    // With one item of length 0 it takes 8 bytes, so the second record starts at 32.
    for (size_t at = HEAD + 4; at < answer.Length() && answer;) {
        const uint32_t ifIndex = answer.U32(at);
        at += 4;
        for (uint8_t i = 0; i < itemsEach && answer; i++) {
            const uint16_t attribute = answer.U16(at), length = answer.U16(at + 2);
            answer.Part(at + 4, length);
            at += size_t{4} + length;
            // The reader is tested again after the value's range has been taken, so that a
            // truncated item confirms nothing.
            if (answer && attribute == ATTRIBUTE) {
                ARP_LINK_ProcSrvAck(ifIndex, result, ctx);
                // The change is dropped whatever the result was; a refusal ends the repetition
                // too.
                Confirm(SERVICES, ifIndex, transaction, ctx);
            }
        }
    }
    return 0;
}

void ARP_IFM_RealNotifyAck(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader answer = ARP_MSG_Read(message, HEAD);
    const uint32_t transaction = answer.U32(4);
    for (size_t at = HEAD; at < answer.Length() && answer;) {
        const uint16_t keyType = answer.U16(at), keyLength = answer.U16(at + 2);
        const uint32_t ifIndex = answer.U32(at + 4);
        // The 8 bytes are the key's type and length and the repeated index. With a 4-byte key and
        // an 8-byte value a record takes 24 bytes, so the second one starts at 44.
        at += size_t{8} + keyLength;  // the interface index stands behind the key again
        const uint16_t attribute = answer.U16(at), length = answer.U16(at + 2);
        answer.Part(at + 4, length);
        at += size_t{4} + length;
        if (answer && keyType == ARP_IFM_KEY_IF && attribute == ATTRIBUTE) {
            Confirm(STATES, ifIndex, transaction, ctx);
        }
    }
}

void ARP_IFM_LinkDetctSrv(ARP_LINK_NODE *link, uint32_t wanted, ARP_COMP_CB *ctx)
{
    // Before the service state nothing needs publishing, because the service collection will name
    // every link anyway.
    if (ctx->ifmProducer->state < ARP_IFM_PRODUCER_SERVICE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ifm produce fsm not in collectingsrv state ");
    } else if ((wanted != 0) == IsDetectionKnown(*link, ctx)) {
        return;
    } else if (!ARP_HA_IsPrimaryState(ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_IFM_ChangeSrv in slave %u", link->IfIndex);
    } else {
        // The item has no value; the attribute says what is meant and the operation whether it is
        // wanted.
        Publish(SERVICES, link->IfIndex, wanted, {ATTRIBUTE, 0, {}}, ctx);
    }
}

void ARP_IFM_LinkDtcNotify(ARP_LINK_NODE *link, ARP_COMP_CB *ctx)
{
    if (ctx->ifmProducer->state < ARP_IFM_PRODUCER_SERVICE) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_IFM_LinkDtcNotify ifIndex = %u, v4state = %u ", link->IfIndex,
                       static_cast<uint32_t>(link->LinkState));
    if (!ARP_HA_IsPrimaryState(ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_IFM_RealNotify in slave %u", link->IfIndex);
        return;
    }
    // Unlike services, states are not compared with what the manager knows: each call publishes,
    // replacing a state still unconfirmed.
    Publish(STATES, link->IfIndex, 1, StateOf(*link), ctx);
}

void ARP_IFM_ClearProduced(ARP_COMP_CB *ctx)
{
    ARP_IFM_PRODUCER_BLOCK &block = *ctx->ifmProducer;
    for (const Stream &stream : STREAMS) {
        ARP_RBT_FreeAll<ChangeTree>(block.*stream.changes);
        ARP_TIMER_PUB_RemoveTimer(&(block.*stream.timer), ctx);
    }
    ForgetRegistration(block, ctx);
    // ForgetRegistration stops this timer only for a waiting registration, but a collection may be
    // using it as well.
    ARP_TIMER_PUB_RemoveTimer(&block.smoothTimer, ctx);
}
