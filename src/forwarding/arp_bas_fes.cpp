#include "forwarding/arp_bas_fes.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "forwarding/engine_verification.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "haf.h"
#include "protocol/arp_bas_msg_snd.h"
#include "statistics/arp_bas_log.h"

namespace {

using Subscribers = ARP_LIST_Each<&ARP_FES_SUB_NODE::link>;
using Tables = ARP_LIST_Each<&ARP_FES_TBL_NODE::link>;

constexpr uint32_t WAIT_ACK_SECONDS = 3, VERIFY_SECONDS = 1;
constexpr uint32_t LOGGED_SEQ_ERRORS = 5, SEQ_ERROR_LOG_SECONDS = 3600;
constexpr uint8_t SUBSCRIBE = 2, UNSUBSCRIBE = 3, SMOOTH_REQUEST = 17, SEQUENCE_ERROR = 22;
constexpr uint16_t TABLE_ITEM = 8, SEQUENCE_ITEM = 24, REQUEST_ITEM = 25, SERVICE_ITEM = 37;
constexpr size_t BODY = 16;

/// The tables on offer, and what a cache must collect for them.
struct OfferedTable {
    uint16_t id;
    uint8_t cacheTable;  // ARP_CACHE_TABLE
};

constexpr OfferedTable OFFERED[] = {
    {ARP_FES_DATA_ARP, ARP_CACHE_ARP},
    {ARP_FES_DATA_GATEWAY_MAC, ARP_CACHE_GATEWAY_MAC},
    {ARP_FES_DATA_SESSION, ARP_CACHE_SESSION},
    {ARP_FES_DATA_DUP_MAC, ARP_CACHE_DUP_MAC},
    {ARP_FES_DATA_EVENT, 0},
};

const OfferedTable *FindOffered(uint16_t tableId)
{
    for (const OfferedTable &table : OFFERED) {
        if (table.id == tableId) {
            return &table;
        }
    }
    return nullptr;
}

/// What subscriptions and batch acknowledgements say.
struct TableItem {
    explicit TableItem(HostReader body) : type(body.U16(0)), tableId(body.U16(4)) {}

    uint16_t type, tableId;
};

/// 0 when the item names a table on offer.
uint32_t ARP_FES_CheckFesMsg(const TableItem &item)
{
    return item.type == TABLE_ITEM && FindOffered(item.tableId) ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

// ---- subscribers and their tables

ARP_FES_SUB_NODE *ARP_FES_SearchOrCreateSubNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(pid, ctx);
    if (subscriber) {
        return subscriber;
    }
    subscriber = ARP_New<ARP_FES_SUB_NODE>(ARP_MEM_MAIN, ctx);
    if (subscriber) {
        subscriber->CommPid = pid;
        subscriber->RealSeqNo = subscriber->BatchSeqNo = 1;
        ARP_LIST_AddFirst(ctx->fes->subscribers, subscriber->link);
    }
    return subscriber;
}

/// From then on the subscriber's cache collects changes of the table.
ARP_FES_TBL_NODE *ARP_FES_SearchOrCreateTblNode(ARP_FES_SUB_NODE *subscriber, uint16_t tableId, ARP_COMP_CB *ctx)
{
    ARP_FES_TBL_NODE *table = ARP_FES_LookTblNode(subscriber, tableId);
    if (table) {
        return table;
    }
    ARP_MSG_CACHE *cache = ARP_CACHE_SearchOrCreateMsgCache(subscriber->CommPid, ARP_TO_FES, ctx);
    table = cache ? ARP_New<ARP_FES_TBL_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (table) {
        table->TblId = tableId;
        ARP_LIST_AddFirst(subscriber->tables, table->link);
        cache->TblType |= FindOffered(tableId)->cacheTable;
    }
    return table;
}

/// A subscriber without any table is none.
void ARP_FES_DelTblNode(ARP_FES_SUB_NODE *subscriber, uint16_t tableId, ARP_COMP_CB *ctx)
{
    if (ARP_FES_TBL_NODE *table = ARP_FES_LookTblNode(subscriber, tableId)) {
        ARP_LIST_Free<&ARP_FES_TBL_NODE::link>(subscriber->tables, *table);
    }
    if (subscriber->tables.count == 0) {
        ARP_FES_DelSubNode(subscriber->CommPid, ctx);
    } else if (ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(subscriber->CommPid, ctx)) {
        cache->TblType &= ~FindOffered(tableId)->cacheTable;
        ARP_FES_DropTable(cache, tableId, ctx);
    }
}

bool IsVerifying(const ARP_FES_SUB_NODE &subscriber)
{
    return (subscriber.ProcFlag & ARP_FES_VERIFYING) != 0;
}

bool AllTablesAre(const ARP_FES_SUB_NODE &subscriber, bool (*test)(const ARP_FES_TBL_NODE &table))
{
    for (const ARP_FES_TBL_NODE &table : Tables(subscriber.tables)) {
        if (!test(table)) {
            return false;
        }
    }
    return true;
}

/// Once every table was sent in full.
void EndSmoothing(ARP_FES_SUB_NODE &subscriber)
{
    if (AllTablesAre(subscriber, [](const ARP_FES_TBL_NODE &table) { return table.InSmooth == ARP_FES_END_ACKED; })) {
        subscriber.ProcFlag &= ~ARP_FES_SMOOTHING;
    }
}

// ---- answers

/// Answers the subscriber's last message with one item, whose value `write` fills. `note` tells of it in the black box.
template <class Write>
void SendAck(const ARP_FES_SUB_NODE &subscriber, uint8_t type, uint16_t itemType, uint32_t note, ARP_COMP_CB *ctx,
             Write write)
{
    constexpr uint16_t LENGTH = 28, VALUE_LENGTH = 8;
    uint32_t result = ARP_ACK_NO_MEMORY;
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (message) {
        message.Write().U16(LENGTH).U8(ARP_MSG_FLAG_ACK | ARP_FES_FLAG_OWN).U8(type).U32(subscriber.MsgTranNo);
        HostWriter item(message.Get());
        write(item.At(BODY).U16(itemType).U16(VALUE_LENGTH));
        result = ARP_FES_Send(message, LENGTH, subscriber.CommPid, ctx);
    }
    if (result != ARP_RESULT_OK) {
        ARP_MNT_BB_DelBBoxNode(subscriber.CommPid, note, ctx);
    }
}

void AckTable(const ARP_FES_SUB_NODE &subscriber, uint8_t type, uint16_t tableId, ARP_COMP_CB *ctx)
{
    const uint16_t told[] = {type, tableId};
    const uint32_t note =
        ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SUBSCRIBE_ACK, subscriber.CommPid, told, sizeof told, nullptr, 0, ctx);
    SendAck(subscriber, type, TABLE_ITEM, note, ctx, [&](HostWriter &value) { value.U16(tableId); });
}

void AckSmoothRequest(const ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    const uint32_t note =
        ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SMOOTH_REQ_ACK, subscriber.CommPid, nullptr, 0, nullptr, 0, ctx);
    SendAck(subscriber, SMOOTH_REQUEST, REQUEST_ITEM, note, ctx, [](HostWriter &) {});
}

/// Tells the number that the next message of this kind will have: there the subscriber goes on.
void AckSequenceError(const ARP_FES_SUB_NODE &subscriber, uint16_t dataType, uint32_t next, ARP_COMP_CB *ctx)
{
    uint8_t told[10] = {};
    HostWriter(told, sizeof told).U16(SEQUENCE_ITEM).At(4).U32(next).U16(dataType);
    const uint32_t note =
        ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SEQ_ERR_ACK, subscriber.CommPid, told, sizeof told, nullptr, 0, ctx);
    SendAck(subscriber, SEQUENCE_ERROR, SEQUENCE_ITEM, note, ctx,
            [&](HostWriter &value) { value.U32(next).U16(dataType); });
}

// ---- batches

/// The table that a batch acknowledgement is about, when it waits for one.
ARP_FES_TBL_NODE *FindAcked(const TableItem &item, const ARP_FES_SUB_NODE *subscriber, uint8_t awaited)
{
    ARP_FES_TBL_NODE *table =
        subscriber && ARP_FES_CheckFesMsg(item) == 0 ? ARP_FES_LookTblNode(subscriber, item.tableId) : nullptr;
    return table && table->InSmooth == awaited ? table : nullptr;
}

/// Once all tables have begun, a verification sends its data, some every second.
void StartVerification(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    const bool allBegan =
        AllTablesAre(subscriber, [](const ARP_FES_TBL_NODE &table) { return table.InSmooth != ARP_FES_BEGIN_SENT; });
    if (allBegan && !subscriber.VerifySndTimer) {
        ARP_TIMER_PUB_SetTimer(VERIFY_SECONDS, ARP_FES_ProcVerifyTimeout, reinterpret_cast<uintptr_t>(&subscriber), 0,
                               ARP_TIMER_PERIODIC, &subscriber.VerifySndTimer, ctx);
        subscriber.VerifySndSecond = ARP_TIMER_PUB_GetCurSecond();
    }
}

/// Repeats the messages of batches that were not answered, and begins those that had to pause.
void ResendUnanswered(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    for (ARP_FES_TBL_NODE &table : Tables(subscriber.tables)) {
        if (table.InSmooth <= ARP_FES_BEGIN_SENT) {
            table.InSmooth = ARP_FES_BEGIN_SENT;
            ARP_FES_SendSmoothMsgToFES(ARP_FES_BATCH_BEGIN, &subscriber, table.TblId, ctx);
        } else if (table.InSmooth == ARP_FES_END_SENT) {
            ARP_FES_SendSmoothMsgToFES(ARP_FES_BATCH_END, &subscriber, table.TblId, ctx);
        }
    }
}

/// True while batches are on their way. Those of a verification end with it.
bool HasOpenBatch(const ARP_FES_SUB_NODE &subscriber)
{
    for (const ARP_FES_TBL_NODE &table : Tables(subscriber.tables)) {
        if (table.InSmooth != ARP_FES_END_ACKED &&
            !(table.InSmooth == ARP_FES_BEGIN_ACKED && IsVerifying(subscriber))) {
            return true;
        }
    }
    return false;
}

}  // namespace

uint32_t ARP_FES_Init(ARP_COMP_CB *ctx)
{
    *ctx->fes = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_FES_DeInit(ARP_COMP_CB *ctx)
{
    ARP_FES_DelAllSubNode(ctx);
    return ARP_RESULT_OK;
}

ARP_FES_SUB_NODE *ARP_FES_LookUpSubNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_FES_SUB_NODE &subscriber : Subscribers(ctx->fes->subscribers)) {
        if (subscriber.CommPid == pid) {
            return &subscriber;
        }
    }
    return nullptr;
}

ARP_FES_TBL_NODE *ARP_FES_LookTblNode(const ARP_FES_SUB_NODE *subscriber, uint16_t tableId)
{
    for (ARP_FES_TBL_NODE &table : Tables(subscriber->tables)) {
        if (table.TblId == tableId) {
            return &table;
        }
    }
    return nullptr;
}

void ARP_FES_DelSubNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(pid, ctx)) {
        ARP_TIMER_PUB_RemoveTimer(&subscriber->VerifySndTimer, ctx);
        ARP_TIMER_PUB_RemoveTimer(&subscriber->VerifyStopTimer, ctx);
        ARP_LIST_FreeAll<&ARP_FES_TBL_NODE::link>(subscriber->tables);
        ARP_LIST_Free<&ARP_FES_SUB_NODE::link>(ctx->fes->subscribers, *subscriber);
    }
    ARP_CACHE_DeleteMsgCacheByPid(pid, ctx);
}

void ARP_FES_DelAllSubNode(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->fes->waitAckTimer, ctx);
    for (const ARP_FES_SUB_NODE &subscriber : Subscribers(ctx->fes->subscribers)) {
        ARP_FES_DelSubNode(subscriber.CommPid, ctx);
    }
}

void ARP_FES_BeginTables(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(pid, ctx)) {
        for (ARP_FES_TBL_NODE &table : Tables(subscriber->tables)) {
            ARP_FES_BeginSmoothing(subscriber, &table, ctx);
        }
    }
}

void ARP_FES_BeginAll(ARP_COMP_CB *ctx)
{
    for (const ARP_FES_SUB_NODE &subscriber : Subscribers(ctx->fes->subscribers)) {
        ARP_FES_BeginTables(subscriber.CommPid, ctx);
    }
}

uint32_t ARP_FES_ProcFESStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || notice->status > ARP_PARTNER_GONE) {
        return ARP_RESULT_FAIL;
    }
    partner->CompStatus = notice->status;
    if (notice->status == ARP_PARTNER_GONE) {
        ARP_FES_DelSubNode(partner->Pid, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_FES_SaveMsgTransNo(uint32_t sender, uint32_t transaction, ARP_COMP_CB *ctx)
{
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (subscriber) {
        subscriber->MsgTranNo = transaction;
    }
}

void ARP_FES_ProcFesSubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const TableItem item(body);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SUBSCRIBE, sender, &item, sizeof item, nullptr, 0, ctx);
    if (ARP_FES_CheckFesMsg(item) != 0) {
        return;
    }
    ARP_FES_SUB_NODE *subscriber = ARP_FES_SearchOrCreateSubNode(sender, ctx);
    if (!subscriber) {
        return;  // it asks again
    }
    ARP_FES_TBL_NODE *table = ARP_FES_SearchOrCreateTblNode(subscriber, item.tableId, ctx);
    if (!table) {
        ARP_FES_DelTblNode(subscriber, item.tableId, ctx);
        return;
    }
    AckTable(*subscriber, SUBSCRIBE, item.tableId, ctx);
    ARP_FES_BeginSmoothing(subscriber, table, ctx);
}

void ARP_FES_ProcFesUnsubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const TableItem item(body);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_UNSUBSCRIBE, sender, &item, sizeof item, nullptr, 0, ctx);
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (subscriber && ARP_FES_CheckFesMsg(item) == 0) {
        AckTable(*subscriber, UNSUBSCRIBE, item.tableId, ctx);
        ARP_FES_DelTblNode(subscriber, item.tableId, ctx);
        subscriber = ARP_FES_LookUpSubNode(sender, ctx);
        if (!subscriber) {
            return;
        }
        EndSmoothing(*subscriber);  // either may have waited for this table alone
        if (IsVerifying(*subscriber)) {
            StartVerification(*subscriber, ctx);
        }
    }
}

void ARP_FES_ProcFesSmoothStartAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const TableItem item(body);
    ARP_MNT_BB_AddBB_BMode(ARP_BB_FES_SMOOTH_START_ACK, sender, &item, sizeof item, nullptr, 0, ctx);
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    ARP_FES_TBL_NODE *table = FindAcked(item, subscriber, ARP_FES_BEGIN_SENT);
    if (!table) {
        return;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "[ARP]rcv batch begin ack pid=0x%x, proFlag=0x%x", sender, subscriber->ProcFlag);
    ARP_FES_UpdateSmoothStatus(table, ARP_FES_BEGIN_ACKED, ctx);
    if (IsVerifying(*subscriber)) {
        StartVerification(*subscriber, ctx);
    }
    // A table that came while others are being verified is sent in full all the same.
    if (subscriber->ProcFlag != ARP_FES_VERIFYING) {
        ARP_FES_SmoothTableToFes(sender, item.tableId, ctx);
    }
}

void ARP_FES_ProcFesSmoothEndAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const TableItem item(body);
    ARP_MNT_BB_AddBB_BMode(ARP_BB_FES_SMOOTH_END_ACK, sender, &item, sizeof item, nullptr, 0, ctx);
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    ARP_FES_TBL_NODE *table = FindAcked(item, subscriber, ARP_FES_END_SENT);
    if (!table) {
        return;
    }
    if (subscriber->ProcFlag & ARP_FES_SMOOTHING) {
        ARP_PADS_BuildRunStateNode(ARP_RUN_FES_SMOOTH_E, ARP_PADS_END, {sender, item.tableId}, ctx);
    }
    ARP_FES_UpdateSmoothStatus(table, ARP_FES_END_ACKED, ctx);
    EndSmoothing(*subscriber);
}

void ARP_FES_ProcFesSmoothReqMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const uint16_t itemType = body.U16(0);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SMOOTH_REQ, sender, &itemType, sizeof itemType, nullptr, 0, ctx);
    if (itemType != REQUEST_ITEM) {
        return;
    }
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (!subscriber) {
        return;
    }
    AckSmoothRequest(*subscriber, ctx);
    if (IsVerifying(*subscriber)) {
        ARP_FES_StopThisVerify(subscriber, ctx);
    }
    ARP_FES_BeginTables(sender, ctx);
}

void ARP_FES_ProcFesSeqErrMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx)
{
    const uint32_t reported = body.U32(4);
    const uint16_t dataType = body.U16(8);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_FES_SEQ_ERR, sender, body.Data(), 10, nullptr, 0, ctx);
    if (body.U16(0) != SEQUENCE_ITEM) {
        return;
    }
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (!subscriber) {
        return;
    }
    if (dataType != ARP_FES_ENTRY_DATA && dataType != ARP_FES_VERIFICATION_DATA) {
        return;
    }
    const uint32_t next = dataType == ARP_FES_ENTRY_DATA ? subscriber->RealSeqNo : subscriber->BatchSeqNo;
    AckSequenceError(*subscriber, dataType, next, ctx);

    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    subscriber->seqErrCount++;
    if (subscriber->seqErrCount <= LOGGED_SEQ_ERRORS || now - subscriber->seqErrLogSecond >= SEQ_ERROR_LOG_SECONDS) {
        subscriber->seqErrLogSecond = now;
        ARP_DIAGLOG_SmthSeqErr(SEQUENCE_ERROR, next, reported, ARP_COMP_TYPE_FES, sender, ctx);
        ARP_PADS_BuildExcpNode(ARP_EXCP_MSG_ERR_SEQ, ARP_PADS_START, {sender}, ctx);
    }
}

void ARP_FES_ProcServiceNotifyMsg(const ZEL_MSG *message, ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    constexpr uint32_t WITHDRAWN = 1;
    HostReader item = HostReader(message).From(BODY);
    const uint32_t state = item.U32(4);
    if (item.U16(0) != SERVICE_ITEM || item.U16(2) != sizeof state || !item) {
        return;
    }
    partner->ServiceState = state;
    if (state == WITHDRAWN) {
        ARP_FES_DelSubNode(partner->Pid, ctx);
    }
    if (ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx) == ARP_RESULT_OK) {
        ARP_PADS_CountMsg(ARP_MSG_TO_FES, ctx);
    }
}

void ARP_FES_SendSmoothMsgToFES(uint8_t type, ARP_FES_SUB_NODE *subscriber, uint16_t tableId, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 24, VALUE_LENGTH = 4;
    const uint32_t pid = subscriber->CommPid;
    ARP_OutMessage message(ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, pid, LENGTH, ctx));
    if (!message) {
        return;
    }
    message.Write().U16(LENGTH).U8(ARP_FES_FLAG_OWN).U8(type);
    HostWriter body(message.Get());
    body.At(8).U16(tableId).At(12).U32(subscriber->BatchSeqNo).U16(TABLE_ITEM).U16(VALUE_LENGTH).U16(tableId);
    const uint32_t note = ARP_MNT_BB_AddBB_BMode(ARP_BB_FES_SMOOTH_SEND, pid, message.Get(), LENGTH, nullptr, 0, ctx);
    if (ARP_FES_Send(message, LENGTH, pid, ctx) != ARP_RESULT_OK) {
        ARP_MNT_BB_DelBBoxNode(pid, note, ctx);
        return;
    }
    subscriber->BatchSeqNo++;
}

void ARP_FES_BeginSmoothing(ARP_FES_SUB_NODE *subscriber, ARP_FES_TBL_NODE *table, ARP_COMP_CB *ctx)
{
    ARP_FES_SendSmoothMsgToFES(ARP_FES_BATCH_BEGIN, subscriber, table->TblId, ctx);
    subscriber->ProcFlag |= ARP_FES_SMOOTHING;
    ARP_PADS_BuildRunStateNode(ARP_RUN_FES_SMOOTH_S, ARP_PADS_START, {subscriber->CommPid, table->TblId}, ctx);
    ARP_FES_UpdateSmoothStatus(table, ARP_FES_BEGIN_SENT, ctx);
}

void ARP_FES_UpdateSmoothStatus(ARP_FES_TBL_NODE *table, uint8_t state, ARP_COMP_CB *ctx)
{
    table->InSmooth = state;
    if (state != ARP_FES_BEGIN_ACKED && state != ARP_FES_END_ACKED) {
        ARP_FES_StartWaitAckTimer(ctx);
    }
}

void ARP_FES_SendSmoothEndmsg(uint16_t tableId, uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(pid, ctx);
    ARP_FES_TBL_NODE *table = subscriber ? ARP_FES_LookTblNode(subscriber, tableId) : nullptr;
    if (table && table->InSmooth == ARP_FES_BEGIN_ACKED && !IsVerifying(*subscriber)) {
        ARP_FES_SendSmoothMsgToFES(ARP_FES_BATCH_END, subscriber, tableId, ctx);
        ARP_FES_UpdateSmoothStatus(table, ARP_FES_END_SENT, ctx);
    }
}

void ARP_FES_StartWaitAckTimer(ARP_COMP_CB *ctx)
{
    if (!ctx->fes->waitAckTimer) {
        ARP_TIMER_PUB_SetTimer(
            WAIT_ACK_SECONDS,
            [](uintptr_t, uintptr_t, ARP_COMP_CB *ctx) {
                ctx->fes->waitAckTimer = 0;
                ARP_FES_ProcWaitAckTimeout(ctx);
            },
            0, 0, ARP_TIMER_ONCE, &ctx->fes->waitAckTimer, ctx);
    }
}

void ARP_FES_ProcWaitAckTimeout(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->fes->waitAckTimer, ctx);
    for (ARP_FES_SUB_NODE &subscriber : Subscribers(ctx->fes->subscribers)) {
        ResendUnanswered(subscriber, ctx);
        ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(subscriber.CommPid, ctx);
        const bool isAll = !cache || ARP_FES_FlushSendTree(cache, ctx);
        if (!isAll || HasOpenBatch(subscriber)) {
            ARP_FES_StartWaitAckTimer(ctx);
        }
    }
}

uint32_t ARP_FES_Send(ARP_OutMessage &message, uint32_t length, uint32_t pid, ARP_COMP_CB *ctx)
{
    const uint32_t result = message.Send(pid, ARP_SUBINTF_FES, length);
    if (result == ARP_RESULT_OK) {
        ARP_PADS_CountMsg(ARP_MSG_TO_FES, ctx);
    }
    return result;
}

bool ARP_FES_IsSmoothing(uint32_t pid, ARP_COMP_CB *ctx)
{
    const ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(pid, ctx);
    return subscriber && (subscriber->ProcFlag & ARP_FES_SMOOTHING);
}
