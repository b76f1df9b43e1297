/*
 * Turns what the DFS component sends into events of the channel's state machine. ARP_DFS_ProcMsg
 * finds the channel by the sender, drops what it may not handle and picks a handler by message
 * type. The handler counts the message, acknowledges it where an answer is due and passes its
 * records to RaiseRecords with the table that fits. Batches are guarded by channel.Sequence: the
 * begin sets it, and the parts and the end must match it. Data of the M-LAG peer skips the state
 * machine and goes to ARP_DFS_ProcBackupDataMsg.
 */
#include "mlag/arp_bas_dfs_common.h"

#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/partner_changes.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"
#include "mlag/link_failover.h"
#include "protocol/arp_bas_msg_snd.h"

namespace {

constexpr size_t AT_SEQUENCE = 12;
constexpr uint16_t MLAG = 2, MLAG_GONE = 3, SYNC_DATA = 8;  // records

/// A message of the component, as far as it tells.
struct Received {
    const ZEL_MSG *message;
    WireReader told;
    ARP_DFS_CB *dfs;
    ARP_COMP_CB *ctx;

    bool IsAck() const
    {
        // Reads go through a copy of `told`, so the message can be asked again from the start in
        // const methods.
        return WireReader(told).U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
    }

    uint32_t Sequence() const
    {
        return WireReader(told).U32(AT_SEQUENCE);
    }

    WireItems Records() const
    {
        // The head of 20 bytes must be there. The callers of RaiseRecords ensure it by `shortest`
        // in the handler table or, for real notifies, by their own check.
        return WireItems(WireReader(told).From(ARP_DFS_HEAD));
    }

    void Acknowledge(ARP_DFS_COUNT count) const
    {
        // An answer counts when the reply succeeded, not when it was tried.
        if (ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx) == 0) {
            ARP_DFS_MsgStatistic(dfs, count);
        }
    }

    void Raise(uint32_t event, const ARP_DFS_RECORD &record = {}) const
    {
        ARP_DFS_FsmStatusHandle(dfs, event, record, ctx);
    }
};

/// The events that records of each type stand for. A type without a row means nothing.
struct RecordEvent {
    uint16_t type;
    uint8_t event;
    uint8_t subscribed = 0;  // what they acknowledge, ARP_DFS_SUB_STATUS
};

// Record types are numbered per message: 2 acknowledges the peer link subscription here, but is an
// M-LAG in the tables below. So a message must be read with its own table.
constexpr RecordEvent SUBSCRIBED[] = {{0, ARP_DFS_EVENT_SUB_GROUP_ACK, ARP_DFS_GROUP_SUBSCRIBED},
                                      {1, ARP_DFS_EVENT_SUB_MLAG_ACK, ARP_DFS_MLAG_SUBSCRIBED},
                                      {2, ARP_DFS_EVENT_SUB_PEERLINK_ACK, ARP_DFS_PEERLINK_SUBSCRIBED},
                                      {3, ARP_DFS_EVENT_SUB_SYNC_ACK, ARP_DFS_SYNC_SUBSCRIBED}};
constexpr RecordEvent UPDATES[] = {{0, ARP_DFS_EVENT_GROUP},
                                   {1, ARP_DFS_EVENT_GROUP},
                                   {MLAG, ARP_DFS_EVENT_MLAG_UPDATE},
                                   {MLAG_GONE, ARP_DFS_EVENT_MLAG_UPDATE},
                                   {4, ARP_DFS_EVENT_PEERLINK},
                                   {5, ARP_DFS_EVENT_PEERLINK},
                                   {SYNC_DATA, ARP_DFS_EVENT_SYNC_UPDATE}};
constexpr RecordEvent BATCH_BEGINS[] = {{MLAG, ARP_DFS_EVENT_MLAG_BEGIN}, {SYNC_DATA, ARP_DFS_EVENT_SYNC_BEGIN}};
constexpr RecordEvent BATCH_RECORDS[] = {
    {MLAG, ARP_DFS_EVENT_MLAG_BATCH}, {MLAG_GONE, ARP_DFS_EVENT_MLAG_BATCH}, {SYNC_DATA, ARP_DFS_EVENT_SYNC_BATCH}};
constexpr RecordEvent BATCH_ENDS[] = {{MLAG, ARP_DFS_EVENT_MLAG_END}, {SYNC_DATA, ARP_DFS_EVENT_SYNC_END}};

// Looks up each record in the table of its message and raises the event of the matching row.
// Records without a row are noted and skipped, so new types do no harm.
template <size_t Rows>
void RaiseRecords(const Received &received, const RecordEvent (&events)[Rows], const char *what)
{
    for (WireItems records = received.Records(); records.Next();) {
        ARP_DFS_Note(received.dfs->VrIndex, received.ctx, "ARP recevice dfs %s=%u, len=%zu, dfspid=0x%x.", what,
                     records.type, records.value.Length(), received.dfs->DfsPid);
        for (const RecordEvent &row : events) {
            if (row.type == records.type) {
                // The counter of refused memory is compared before and after the event. If it
                // moved, something told was lost; ARP_DFS_ScheduledTasks later finds `missing` due
                // and has everything subscribed again.
                const uint32_t refused = received.ctx->memRefused;
                // Rows that acknowledge no subscription carry 0 here and change nothing.
                received.dfs->channel.SubStatus |= row.subscribed;
                received.Raise(row.event, {records.type, records.value});
                if (received.ctx->memRefused != refused) {
                    received.dfs->channel.missing.NoteMissing();
                }
            }
        }
    }
    // Runs once after the last record, so a message with many M-LAGs is finished in one go.
    ARP_DFS_FinishMlags(received.dfs, received.ctx);
}

// Registration runs both ways: an acknowledgement answers this side's request, anything else is
// the component's own request.
void ARP_DFS_RecvRegisterMsg(const Received &received)
{
    ARP_DFS_CB *dfs = received.dfs;
    if (received.IsAck()) {
        ARP_DFS_MsgStatistic(dfs, ARP_DFS_RCV_REGISTER_ACK);
        dfs->channel.SubStatus |= ARP_DFS_PRODUCER;
        ARP_DFS_Note(dfs->VrIndex, received.ctx, "ARP recevice dfs register ack, dfspid=0x%x", dfs->DfsPid);
        received.Raise(ARP_DFS_EVENT_REGISTER_ACK);
        return;
    }
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_RCV_REGISTER);
    // Not null here: ARP_DFS_ProcMsg has already found this sender's partner to get at the
    // channel.
    ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(DMS_MsgSendCidGet(received.message), received.ctx);
    ARP_Partner_Register(partner, received.ctx);
    received.Acknowledge(ARP_DFS_SND_REGISTER_ACK);
    ARP_DFS_Note(dfs->VrIndex, received.ctx, "ARP recevice dfs register request, dfspid=0x%x.", dfs->DfsPid);
    // The request is acknowledged in any case, but the build-up starts for a partner that serves.
    if (partner->serves) {
        received.Raise(ARP_DFS_EVENT_REGISTER);
    }
}

void ARP_DFS_RecvUnRegisterMsg(const Received &received)
{
    ARP_DFS_CB *dfs = received.dfs;
    if (received.IsAck()) {
        ARP_DFS_Note(dfs->VrIndex, received.ctx, "ARP recevice dfs unregister ack, dfspid=0x%x.", dfs->DfsPid);
        return;
    }
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_RCV_UNREGISTER);
    // The answer goes out before the event, which tears the channel down.
    received.Acknowledge(ARP_DFS_SND_UNREGISTER_ACK);
    ARP_DFS_Note(dfs->VrIndex, received.ctx, "ARP recevice dfs un register, dfspid=0x%x.", dfs->DfsPid);
    received.Raise(ARP_DFS_EVENT_UNREGISTER);
}

void ARP_DFS_RecvSubAckMsg(const Received &received)
{
    if (received.IsAck()) {
        RaiseRecords(received, SUBSCRIBED, "subscribe ack, tlvType");
    }
}

void ARP_DFS_RecvRealNotify(const Received &received)
{
    ARP_DFS_MsgStatistic(received.dfs, ARP_DFS_RCV_REAL);
    // Acknowledged even when it is shorter than the head; such a message then has no records to
    // read.
    received.Acknowledge(ARP_DFS_SND_REAL_ACK);
    if (received.told.Length() >= ARP_DFS_HEAD) {
        RaiseRecords(received, UPDATES, "real notify, type");
        ARP_DFS_Ha_StartTimer(received.dfs, received.ctx);
    }
}

void ARP_DFS_RecvBatchBegin(const Received &received)
{
    ARP_DFS_MsgStatistic(received.dfs, ARP_DFS_RCV_BATCH_BEGIN);
    received.Acknowledge(ARP_DFS_SND_BATCH_BEGIN_ACK);
    // Set before the records are raised. A begin with 7 expects parts 7 and 8 and, if these are
    // all, an end with 9.
    received.dfs->channel.Sequence = received.Sequence();
    RaiseRecords(received, BATCH_BEGINS, "batch begin, type");
}

/// A batch with a gap is of no use: it has to come again.
bool IsNext(const Received &received)
{
    ARP_DFS_CB *dfs = received.dfs;
    const uint32_t told = received.Sequence();
    if (told == dfs->channel.Sequence) {
        return true;
    }
    // The expected number stays as it was. In a batch state the event reports the error to the
    // component and leaves the batch, so its later parts mean nothing to the state machine.
    received.Raise(ARP_DFS_EVENT_SEQ_ERR);
    ARP_DFS_Note(dfs->VrIndex, received.ctx, "ARP recevice dfs batch notify, loc seq=%u, msg seq=%u, dfspid=0x%x.",
                 dfs->channel.Sequence, told, dfs->DfsPid);
    return false;
}

void ARP_DFS_RecvBatchNotify(const Received &received)
{
    // Unlike the begin and the end, a part is not acknowledged, and one out of order is not
    // counted as received either.
    if (IsNext(received)) {
        ARP_DFS_MsgStatistic(received.dfs, ARP_DFS_RCV_BATCH);
        received.dfs->channel.Sequence++;
        RaiseRecords(received, BATCH_RECORDS, "batch notify, tlvType");
        ARP_DFS_Ha_StartTimer(received.dfs, received.ctx);
    }
}

/// The end carries the number that follows the last part.
void ARP_DFS_RecvBatchEnd(const Received &received)
{
    ARP_DFS_MsgStatistic(received.dfs, ARP_DFS_RCV_BATCH_END);
    // Acknowledged before the number is checked: a gap is reported by the sequence error, not by
    // silence.
    received.Acknowledge(ARP_DFS_SND_BATCH_END_ACK);
    if (IsNext(received)) {
        RaiseRecords(received, BATCH_ENDS, "batch end, tlvType");
    }
}

void ARP_DFS_RecvErrorNotifyAck(const Received &received)
{
    if (received.IsAck()) {
        ARP_DFS_Note(received.dfs->VrIndex, received.ctx, "ARP recevice dfs error notify ack, dfspid=0x%x.",
                     received.dfs->DfsPid);
        ARP_DFS_MsgStatistic(received.dfs, ARP_DFS_RCV_SEQ_ERR_ACK);
        received.Raise(ARP_DFS_EVENT_SEQ_ERR_ACK);
    }
}

void ProcData(const Received &received)
{
    // The whole message is passed on, because its records follow a longer head than those of the
    // component.
    ARP_DFS_ProcBackupDataMsg(received.message, received.dfs, received.ctx);
}

/// Messages that tell less than `shortest` bytes are dropped without an answer.
struct MessageProc {
    uint8_t type;
    uint8_t shortest;
    void (*proc)(const Received &received);
};

// Handlers that read the sequence number or records without a check of their own demand the full
// head of 20 bytes; the others get by with 4.
constexpr MessageProc g_astArpDfsiMsgProc[] = {
    {ARP_DFS_MSG_REGISTER, 4, ARP_DFS_RecvRegisterMsg},
    {ARP_DFS_MSG_UNREGISTER, 4, ARP_DFS_RecvUnRegisterMsg},
    {ARP_DFS_MSG_SUBSCRIBE, ARP_DFS_HEAD, ARP_DFS_RecvSubAckMsg},
    {ARP_DFS_MSG_REAL, 4, ARP_DFS_RecvRealNotify},
    {ARP_DFS_MSG_BATCH_BEGIN, ARP_DFS_HEAD, ARP_DFS_RecvBatchBegin},
    {ARP_DFS_MSG_BATCH, ARP_DFS_HEAD, ARP_DFS_RecvBatchNotify},
    {ARP_DFS_MSG_BATCH_END, ARP_DFS_HEAD, ARP_DFS_RecvBatchEnd},
    {ARP_DFS_MSG_SEQ_ERR, 4, ARP_DFS_RecvErrorNotifyAck},
    {ARP_DFS_MSG_DATA, 4, ProcData},
};

}  // namespace

void ARP_DFS_Note(uint32_t vrId, ARP_COMP_CB *ctx, const char *format, ...)
{
    // Formatting is skipped when neither the black box nor event debugging wants the text, so
    // notes may stand in busy paths.
    if (!ARP_MNT_BB_IsOn(ctx) && !ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_EVENT, vrId, ctx)) {
        return;
    }
    char text[128];
    __builtin_va_list arguments;
    __builtin_va_start(arguments, format);
    ARP_FormatText(text, sizeof text, format, arguments);
    __builtin_va_end(arguments);
    ARP_Debug_Event(0, 0, vrId, text, ctx);
    // Passed as an argument of "%s", so that a percent sign in the text is not taken for a format.
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text);
}

void ARP_DFS_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t sender = DMS_MsgSendCidGet(message);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP recevice dfs msg, dfspid=0x%x.", sender);
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(sender, ctx);
    // An unknown sender has no partner and so no channel; the message is dropped below.
    ARP_DFS_CB *dfs = partner ? ARP_DFS_GetDfsCbByVrId(partner->VrId, ctx) : nullptr;
    WireReader told = ARP_MSG_Read(message);
    if (!dfs || !ARP_MSG_IsFromPartner(message, ctx) || told.Length() == 0) {
        return;
    }
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;  // on its way while the boards changed: who gets no answer tells the new primary
    }
    // Handlers compare SecNow with the times of earlier messages to decide on repeats, so the
    // clock is renewed first.
    DUX_SecondNow(&dfs->SecNow, &dfs->MilliSecNow);
    const uint8_t type = told.U8(ARP_MSG_AT_TYPE);
    // A type without a row, or a message too short for its row, falls through without an answer.
    for (const MessageProc &row : g_astArpDfsiMsgProc) {
        if (row.type == type && told.Length() >= row.shortest) {
            row.proc({message, told, dfs, ctx});
        }
    }
    // Runs after the handler, whatever the type, because records may have changed what entries
    // depend on.
    ARP_MLAG_NumberEntries(dfs, ctx);
}

void ARP_DFS_FlowCtrlRelease(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(partner->VrId, ctx)) {
        dfs->channel.FlowCtrlState = 0;
        dfs->channel.FlowCtlEndTime = ZEL_GetSystemTime();
    }
}
