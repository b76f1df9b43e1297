#include "backup/arp_bas_ha.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_bas_ha_table.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_bas_svr_ha_dup_mac.h"
#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"
#include "backup/arp_cor_ha.h"
#include "backup/arp_svr_ha_dual.h"
#include "backup/arp_svr_ha_mff.h"
#include "backup/arp_svr_ha_swift.h"
#include "backup/standby_drops.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fei.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "mlag/arp_dfs_sync_data_ha.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_msg_snd.h"
#include "table/arp_bas_table.h"

namespace {

enum ARP_HA_CTL_CODE : uint16_t {
    ARP_HA_BATCH_BEGIN = 1,
    ARP_HA_BATCH_RECORDS = 2,  // these two also name the numbers that have a gap
    ARP_HA_BATCH_END = 3,
    ARP_HA_REAL_RECORDS = 4,
    ARP_HA_SEQ_ERR = 5,
    ARP_HA_KEEP_ALIVE = 6,
};

constexpr uint16_t NUMBERED = 5;  // stands where other messages tell the type of their records
constexpr size_t AT_NUMBER = 8, AT_CODE = 16, AT_GAP = 24;
constexpr size_t AT_LAST_BITS = 18, AT_TOLD_SINCE = 20;  // in a keep-alive: ARP_HA_SENT; zero until all is told
constexpr uint32_t HEAD_LENGTH = 24, REPORT_LENGTH = 32;
constexpr uint16_t CONTROL_BODY = 8;
constexpr uint32_t MOST_RECORDS = 212;  // in one message
constexpr uint32_t RETRY_SECONDS = 5, MOST_RETRIES = 6;

void ARP_HA_BuildCtlMsg(const ARP_OutMessage &message, uint16_t code, uint16_t recordLength)
{
    ARP_HA_BuildMsgTypeLen(message, NUMBERED, recordLength ? recordLength : CONTROL_BODY);
    message.Write().At(AT_CODE).U16(code).U16(recordLength);
}

void ARP_HA_ProcSendCtlTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx);

/// The longer the other board doesn't answer, the later the next attempt.
void StartControlTimer(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ha.retryCount = std::min(ha.retryCount + 1, MOST_RETRIES);
    if (!ha.controlTimer) {
        ARP_TIMER_PUB_SetTimer(ha.retryCount * RETRY_SECONDS, ARP_HA_ProcSendCtlTimeout, 0, 0, ARP_TIMER_ONCE,
                               &ha.controlTimer, ctx);
    }
}

void StopControlTimer(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->backup->controlTimer, ctx);
    ctx->backup->retryCount = 0;
}

// ---- the primary

/// Sends the begin or the end of a batch until the standby acknowledges it.
void SendFrame(uint16_t code, ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_OutMessage message(ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, ctx->SlaveCompCid, HEAD_LENGTH, ctx));
    if (!message) {
        if (ha.batchState == ARP_HA_BATCH_BEGIN_SENT || ha.batchState == ARP_HA_BATCH_END_SENT) {
            StartControlTimer(ctx);  // the end of flow control brings back only what never left
        }
        return;
    }
    if (code == ARP_HA_BATCH_BEGIN) {
        ha.realSeqNo = ha.batchSeqNo = 1;  // the standby counts anew from here
    }
    ARP_HA_BuildCtlMsg(message, code, 0);
    const uint32_t result = ARP_HA_NewSendMsg(ctx->SlaveCompCid, message, HEAD_LENGTH, ha.batchSeqNo, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Smooth type 0x%x, Ret = 0x%x", code, result);
    ha.batchSeqNo += result == 0;
    ha.batchState = code == ARP_HA_BATCH_BEGIN ? ARP_HA_BATCH_BEGIN_SENT : ARP_HA_BATCH_END_SENT;
    StartControlTimer(ctx);
}

/// Sends as many waiting changes as go into one message. False: they have to wait.
bool SendRecords(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    const uint32_t count = std::min(cache->table.count, MOST_RECORDS);
    const uint32_t length = HEAD_LENGTH + count * ARP_HA_TBL_RECORD;
    ARP_OutMessage message(ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, cache->DstPid, length, ctx));
    if (!message) {
        return false;
    }
    const bool isBatch = ha.batchState != ARP_HA_BATCH_DONE;
    ARP_HA_BuildCtlMsg(message, isBatch ? ARP_HA_BATCH_RECORDS : ARP_HA_REAL_RECORDS, ARP_HA_TBL_RECORD);
    WireWriter records = message.Write();
    records.At(HEAD_LENGTH);
    for (const ARP_TBL_CACHE_NODE &node : ARP_RBT_Each<&ARP_TBL_CACHE_NODE::node>(cache->table)) {
        if (records.Room() == 0) {
            break;
        }
        ARP_HA_BuildBackupArpTbl(records, node.record);
    }
    uint32_t &number = isBatch ? ha.batchSeqNo : ha.realSeqNo;
    if (ARP_HA_NewSendMsg(cache->DstPid, message, length, number, ctx) != 0) {
        ARP_CACHE_StartRetryTimer(cache, ctx);
        return false;
    }
    number++;
    for (uint32_t i = 0; i < count; i++) {
        auto *node = RecordOf<&ARP_TBL_CACHE_NODE::node>(DUX_RBT_FirstNode(&cache->table));
        ARP_TBL_CACHE_RemoveFromCacheNode(node, cache, ctx);
        ARP_Free(node);
    }
    return true;
}

// ---- what the standby gets beside entries and interfaces

struct FeatureBatch {
    bool (*send)(ARP_COMP_CB *ctx);
    void (*dropGone)(ARP_COMP_CB *ctx);  // on the standby; null: a record lasts as long as what it belongs to
    bool isRepeated = false;  // after interfaces that had to wait, since these end conflicts; and after flow control
};

constexpr FeatureBatch BATCHES[] = {
    {ARP_HA_BatchBackupMffMac, nullptr},
    {ARP_BAS_FEI_BatchBackupDropCount, nullptr},
    {ARP_HA_BatchSndSwiftNode, ARP_HA_DropGoneMoves},
    {ARP_HA_BatchBackupDupMac, ARP_HA_DropGoneDupMacs},
    {ARP_HA_DUAL_BatchBackup, ARP_HA_DUAL_DropGone},
    {ARP_HA_BatchBackupBDSuppData, ARP_HA_DropGoneBDSuppData, true},
    {ARP_HA_BatchBackupHostAlarm, ARP_HA_DropGoneHostAlarms, true},
    {ARP_HA_BatchBackupMacConflictAlarm, ARP_HA_DropGoneConflicts, true},
    {ARP_HA_BatchBackupVrDynEntryExSpecAlarm, nullptr, true},
    {ARP_HA_BatchBackupVrSuppEntryExSpecAlarm, nullptr, true},
    {ARP_HA_BatchBackupMacIpConflictAlarm, nullptr, true},  // goes with the other conflicts
    {ARP_DFS_Ha_SendBatchUpdate, nullptr, true},
    {ARP_DFS_Mlag_Ha_SendBatchUpdate, ARP_DFS_Mlag_Ha_DropGone, true},
    {ARP_DFS_SYNCDATA_HA_SendBatchUpdate, ARP_DFS_SYNCDATA_HA_DropGone, true},
};
constexpr uint32_t ALL_BATCHES = (1u << std::size(BATCHES)) - 1;
constexpr uint32_t REPEATED_BATCHES = [] {
    uint32_t mask = 0;
    for (uint32_t i = 0; i < std::size(BATCHES); i++) {
        mask |= uint32_t{BATCHES[i].isRepeated} << i;
    }
    return mask;
}();

/// Those that find no message are tried again with the next sign of life.
void SendBatches(uint32_t batches, ARP_COMP_CB *ctx)
{
    ctx->backup->waitingBatches = 0;
    for (uint32_t i = 0; i < std::size(BATCHES); i++) {
        if ((batches & 1u << i) && !BATCHES[i].send(ctx)) {
            ctx->backup->waitingBatches |= 1u << i;
        }
    }
}

/// Tells all that there is beside the entries: interfaces now, the rest with the next batches.
bool BeginToTellAll(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ha.sent.toldSince = ARP_HA_NumberAfter(ha.sent.last);
    ARP_HA_StopBDSuppData(ctx);  // it begins anew
    ha.waitingBatches = ALL_BATCHES;
    return ARP_HA_IF_BatchBackup(ctx) == ARP_RESULT_OK;
}

bool IsAllTold(const ARP_COMP_CB *ctx)
{
    const ARP_HA_BLOCK &ha = *ctx->backup;
    return ha.waitingBatches == 0 && !ctx->suppHosts->cursor && ha.waitingInterfaces.count == 0 &&
           !ha.missing.HasMissing();
}

void KeepAlive(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_OutMessage message(ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, ctx->SlaveCompCid, HEAD_LENGTH, ctx));
    if (message) {
        ARP_HA_BuildCtlMsg(message, ARP_HA_KEEP_ALIVE, 0);
        if (IsAllTold(ctx)) {
            message.Write().At(AT_LAST_BITS).U16(static_cast<uint16_t>(ha.sent.last)).U32(ha.sent.toldSince);
        }
        ha.realSeqNo += ARP_HA_NewSendMsg(ctx->SlaveCompCid, message, HEAD_LENGTH, ha.realSeqNo, ctx) == 0;
    }
}

/// Looks after the exchange every 5 seconds: the standby notices what it missed, and no batch gets stuck.
void ARP_HA_ProcSendKeepAliveMsg(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(ctx->SlaveCompCid, ctx);
    if (!cache) {  // there was no memory for it when the standby came
        cache = ARP_CACHE_SearchOrCreateMsgCache(ctx->SlaveCompCid, ARP_TO_STANDBY, ctx);
        if (cache) {
            BeginToTellAll(ctx);
            ARP_HA_BeginAnew(cache, ctx);
        }
        return;
    }
    if (ctx->backup->missing.IsDue(IsAllTold(ctx))) {
        BeginToTellAll(ctx);
    }
    ARP_HA_IF_FlushSendTree(ctx);  // no flow control ends for what found no memory
    ARP_HA_ContinueBDSuppData(ctx);
    if (ctx->backup->waitingInterfaces.count == 0) {
        SendBatches(ctx->backup->waitingBatches, ctx);
    }
    switch (ctx->backup->batchState) {
    case ARP_HA_BATCH_NONE:  // no message was to be had for its begin
        ARP_HA_SendSmthBackupMsg(ARP_HA_BATCH_BEGIN, ctx);
        break;
    case ARP_HA_BATCH_RUNNING:  // its last entries may have been for others only
        ARP_HA_FlushSendArpTree(cache, ctx);
        break;
    case ARP_HA_BATCH_DONE:
        KeepAlive(ctx);
        break;
    }
}

/// What a message of the stream brings, or the acknowledgement of one.
struct EntryMessage {
    const ZEL_MSG *message;
    WireReader body;
    uint32_t number;
    ARP_COMP_CB *ctx;
};

void ARP_HA_ProcPushBeginAckMsg(EntryMessage &told)
{
    if (told.ctx->backup->batchState == ARP_HA_BATCH_BEGIN_SENT) {
        StopControlTimer(told.ctx);
        told.ctx->backup->batchState = ARP_HA_BATCH_RUNNING;
        ARP_HA_BatchBackupArpEntry(told.ctx);
    }
}

void ARP_HA_ProcPushEndAckMsg(EntryMessage &told)
{
    if (told.ctx->backup->batchState == ARP_HA_BATCH_END_SENT) {
        StopControlTimer(told.ctx);
        told.ctx->backup->batchState = ARP_HA_BATCH_DONE;
    }
}

void ARP_HA_ErrMsgRsp(EntryMessage &told)
{
    ARP_COMP_CB *ctx = told.ctx;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Seq err rsp");
    BeginToTellAll(ctx);
    ARP_HA_BeginAnew(ARP_CACHE_LookupMsgCache(ctx->SlaveCompCid, ctx), ctx);
}

// ---- the standby

bool ReportsGap(const ARP_COMP_CB *ctx)
{
    return ctx->backup->batchState == ARP_HA_BATCH_SEQ_ERR || ctx->backup->batchState == ARP_HA_REAL_SEQ_ERR;
}

/// The primary answers with everything that there is.
void SendReport(uint16_t gap, ARP_COMP_CB *ctx)
{
    ARP_OutMessage message(ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, ctx->MastCompCid, REPORT_LENGTH, ctx));
    if (message) {
        ARP_HA_BuildCtlMsg(message, ARP_HA_SEQ_ERR, 0);
        message.Write().At(AT_GAP).U16(gap);
        static_cast<void>(ARP_HA_NewSendMsg(ctx->MastCompCid, message, REPORT_LENGTH, 0, ctx));  // it is repeated
    }
}

/// Reports a gap, and again until a new batch begins.
void ARP_HA_ProSeqErrMsg(uint16_t gap, ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Seq err, ha status = 0x%x", ha.batchState);
    if (ReportsGap(ctx) && ha.controlTimer) {
        return;
    }
    ha.batchState = gap == ARP_HA_BATCH_RECORDS ? ARP_HA_BATCH_SEQ_ERR : ARP_HA_REAL_SEQ_ERR;
    StartControlTimer(ctx);
    SendReport(gap, ctx);
}

/// True when nothing is missing before the message.
bool IsNext(const EntryMessage &told, uint32_t &expected, uint16_t gap)
{
    if (told.number == expected) {
        expected++;
        return true;
    }
    ARP_HA_BLOCK &ha = *told.ctx->backup;
    ZEL_SystimeGet(&ha.lastSeqErr);
    ha.seqErrCount++;
    ARP_HA_ProSeqErrMsg(gap, told.ctx);
    return false;
}

void ARP_HA_ProcPushBeginMsg(EntryMessage &told)
{
    ARP_COMP_CB *ctx = told.ctx;
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Push begin");
    StopControlTimer(ctx);
    ha.isAsked = false;
    ha.batchState = ARP_HA_BATCH_RUNNING;
    ha.realSeqNo = 1;
    ha.batchSeqNo = told.number + 1;
    ha.batchGeneration++;
    ha.expiredEntryCount = 0;
    ARP_HA_InitTblItem(ctx);
    ARP_SH_TRANS_PUB_ReplyAckMsg(told.message, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_SLAVE_RCV_BTCH_S, ARP_PADS_START, {ctx->MastCompCid}, ctx);
}

void ARP_HA_ProcPushEndMsg(EntryMessage &told)
{
    ARP_COMP_CB *ctx = told.ctx;
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Push end, ha status = 0x%x", ha.batchState);
    if (ReportsGap(ctx) || !IsNext(told, ha.batchSeqNo, ARP_HA_BATCH_RECORDS)) {
        return;  // entries are missing: without them, live ones would be deleted now
    }
    ha.batchState = ARP_HA_BATCH_DONE;
    ZEL_SystimeGet(&ha.lastBatchEnd);
    ARP_SH_TRANS_PUB_ReplyAckMsg(told.message, ctx);
    ARP_HA_ExpireTbl(ctx);
    ARP_HA_DropOldBDSuppData(ctx);  // there were none to tell
    ARP_PADS_BuildRunStateNode(ARP_RUN_SLAVE_RCV_BTCH_E, ARP_PADS_END, {ctx->MastCompCid}, ctx);
}

void Apply(EntryMessage &told)
{
    if (ReportsGap(told.ctx)) {
        ARP_MNT_BB_AddText(told.ctx->CompCid, told.ctx, "Batch status is not right");
    } else {
        ARP_HA_ProcNewTblBackup(told.body, told.ctx);
    }
}

void ProcBatchRecords(EntryMessage &told)
{
    if (IsNext(told, told.ctx->backup->batchSeqNo, ARP_HA_BATCH_RECORDS)) {
        Apply(told);
    }
}

void ProcRealRecords(EntryMessage &told)
{
    if (IsNext(told, told.ctx->backup->realSeqNo, ARP_HA_REAL_RECORDS)) {
        Apply(told);
    }
}

/// Once the standby has all that there is beside the entries, it drops what the primary has no more. False: it lacks
/// some.
bool CompareNumbers(uint16_t lastBits, uint32_t toldSince, ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    if (ha.heard.Lacks(toldSince, lastBits)) {
        ha.missing.NoteMissing();
        return false;
    }
    ha.heard.missedUntil = 0;
    if (std::exchange(ha.heard.toldSince, toldSince) == toldSince) {
        return true;
    }
    ARP_HA_IF_DropGone(ctx);
    for (const FeatureBatch &batch : BATCHES) {
        if (batch.dropGone) {
            batch.dropGone(ctx);
        }
    }
    return true;
}

/// What came too early is asked for once its interface, bridge domain or VLAN is there. Many may be configured one by
/// one, so this is looked at with one sign of life a minute.
void CheckEarly(ARP_COMP_CB *ctx)
{
    constexpr uint32_t MINUTE = 60;
    ARP_HA_BLOCK &ha = *ctx->backup;
    if (ARP_TIMER_PUB_GetCurSecond() % MINUTE >= RETRY_SECONDS) {
        return;
    }
    const ARP_VLAN_KEY vlan = {ha.early.vlanId, ha.early.vlanVrId};
    if (ARP_IFNET_GetIfByIfIndex(ha.early.ifIndex, ctx) || ARP_VLAN_GetVlan(&vlan, ctx) ||
        (ha.early.bdId != 0 && ARP_BD_GetBD(ha.early.vrId, ha.early.bdId, ctx))) {
        ha.early = {};
        ha.heard.NoteRefused();
        ha.missing.NoteMissing();
    }
}

void ProcKeepAlive(EntryMessage &told)
{
    ARP_HA_BLOCK &ha = *told.ctx->backup;
    if (!IsNext(told, ha.realSeqNo, ARP_HA_REAL_RECORDS) || ReportsGap(told.ctx)) {
        return;
    }
    if (std::exchange(ha.isAsked, false)) {
        ha.missing.NoteMissing();  // the question was lost
    }
    CheckEarly(told.ctx);
    const uint32_t toldSince = told.body.U32(AT_TOLD_SINCE - ARP_HA_AT_TYPE);
    const bool hasAll = toldSince ? CompareNumbers(told.body.U16(AT_LAST_BITS - ARP_HA_AT_TYPE), toldSince, told.ctx)
                                  : ha.heard.last == 0;  // an older version doesn't tell
    if (ha.missing.IsDue(hasAll)) {                      // no gap, though: what comes until the batch begins is taken
        ha.isAsked = true;
        SendReport(ARP_HA_REAL_RECORDS, told.ctx);
    }
}

/// Keeps what there was memory for; the rest is asked for again.
template <class Proc>
void Take(ARP_COMP_CB *ctx, Proc proc)
{
    const uint32_t refused = ctx->memRefused;
    proc();
    if (ctx->memRefused != refused && !ARP_HA_IsPrimaryState(ctx)) {
        ctx->backup->heard.NoteRefused();
        ctx->backup->missing.NoteMissing();
    }
}

// ---- who handles what: a board never takes for itself what is meant for the other role

struct EntryMessageProc {
    uint16_t code;  // ARP_HA_CTL_CODE
    uint8_t flag;
    ARP_HA_ROLE role;
    void (*proc)(EntryMessage &told);
};

constexpr EntryMessageProc ENTRY_MESSAGES[] = {
    {ARP_HA_BATCH_BEGIN, 0, ARP_HA_STANDBY, ARP_HA_ProcPushBeginMsg},
    {ARP_HA_BATCH_RECORDS, 0, ARP_HA_STANDBY, ProcBatchRecords},
    {ARP_HA_BATCH_END, 0, ARP_HA_STANDBY, ARP_HA_ProcPushEndMsg},
    {ARP_HA_REAL_RECORDS, 0, ARP_HA_STANDBY, ProcRealRecords},
    {ARP_HA_KEEP_ALIVE, 0, ARP_HA_STANDBY, ProcKeepAlive},
    {ARP_HA_BATCH_BEGIN, ARP_MSG_FLAG_ACK, ARP_HA_PRIMARY, ARP_HA_ProcPushBeginAckMsg},
    {ARP_HA_BATCH_END, ARP_MSG_FLAG_ACK, ARP_HA_PRIMARY, ARP_HA_ProcPushEndAckMsg},
    {ARP_HA_SEQ_ERR, 0, ARP_HA_PRIMARY, ARP_HA_ErrMsgRsp},
};

/// Messages beside the entries.
constexpr ARP_MSG_PROC<void (*)(WireReader body, ARP_COMP_CB *ctx)> g_astArpHaProcBackupMsgFunc[] = {
    {ARP_HA_TYPE_ENTRY, ARP_HA_ProcTblBackupMsg},
    {ARP_HA_TYPE_GATEWAY_MAC, ARP_HA_ProcMffBackupMsg},
    {ARP_HA_TYPE_INTERFACE, ARP_HA_IF_ProcBackupMsg},
    {ARP_HA_TYPE_SNOOPING_DROPS, ARP_BAS_FEI_ProcBackupMsg},
    {ARP_HA_TYPE_SWIFT, ARP_HA_ProcSwiftBackupMsg},
    {ARP_HA_TYPE_DUAL_PACKET, ARP_HA_DUAL_ProcBackupMsg},
    {ARP_HA_TYPE_DROP_RESET, ARP_HA_PKT_DROP_ProcBackupRstMsg},
    {ARP_HA_TYPE_DUP_MAC, ARP_HA_ProcDupMacBackUpMsg},
    {ARP_HA_TYPE_SUPP_HOST, ARP_HA_ProcBDSuppDataBackUpMsg},
    {ARP_HA_TYPE_HOST_ALARM, ARP_HA_ProcHostAlarmBackUpMsg},
    {ARP_HA_TYPE_MAC_ALARM, ARP_HA_ProcMacAlarmBackUpMsg},
    {ARP_HA_TYPE_VR_DYN_ALARM, ARP_HA_ProcVrDynEntryExSpecAlarmBackUpMsg},
    {ARP_HA_TYPE_MAC_IP_ALARM, ARP_HA_ProcMacIpAlarmBackUpMsg},
    {ARP_HA_TYPE_DFS, ARP_DFS_HA_ProcDFSBackUpMsg},
    {ARP_HA_TYPE_MLAG, ARP_DFS_HA_ProcMlagBackUpMsg},
    {ARP_HA_TYPE_SYNC_DATA, ARP_DFS_SYNCDATA_HA_ProcSyncDataBackUpMsg},
    {ARP_HA_TYPE_VR_SUPP_ALARM, ARP_HA_ProcVrSuppEntryExSpecAlarmBackUpMsg},
};

void ARP_HA_ProcSendCtlTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->backup->controlTimer = 0;
    switch (ctx->backup->batchState) {
    case ARP_HA_BATCH_BEGIN_SENT:
        SendFrame(ARP_HA_BATCH_BEGIN, ctx);
        break;
    case ARP_HA_BATCH_END_SENT:
        SendFrame(ARP_HA_BATCH_END, ctx);
        break;
    case ARP_HA_BATCH_SEQ_ERR:
        ARP_HA_ProSeqErrMsg(ARP_HA_BATCH_RECORDS, ctx);
        break;
    case ARP_HA_REAL_SEQ_ERR:
        ARP_HA_ProSeqErrMsg(ARP_HA_REAL_RECORDS, ctx);
        break;
    }
}

}  // namespace

void ARP_HA_BringUpToDate(ARP_COMP_CB *ctx)
{
    const bool hasInterfaces = BeginToTellAll(ctx);
    ARP_HA_SendSmthBackupMsg(ARP_HA_BATCH_BEGIN, ctx);
    if (!ctx->backup->keepAliveTimer) {
        ARP_TIMER_PUB_SetTimer(RETRY_SECONDS, ARP_HA_ProcSendKeepAliveMsg, 0, 0, ARP_TIMER_PERIODIC,
                               &ctx->backup->keepAliveTimer, ctx);
    }
    SendBatches(ALL_BATCHES, ctx);
    if (!hasInterfaces) {
        ctx->backup->waitingBatches |= REPEATED_BATCHES;
    }
}

void ARP_HA_NoteLostChange(ARP_COMP_CB *ctx)
{
    ctx->backup->missing.NoteMissing(1);
}

void ARP_HA_ResetBatch(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    StopControlTimer(ctx);
    ha.batchState = ARP_HA_BATCH_NONE;
    ha.realSeqNo = ha.batchSeqNo = 1;
    ha.batchGeneration = ha.seqErrCount = ha.expiredEntryCount = 0;
}

void ARP_HA_BeginAnew(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_CACHE_DeleteTblMsgCache(cache, ctx);
    ARP_HA_ResetBatch(ctx);
    ARP_HA_SendSmthBackupMsg(ARP_HA_BATCH_BEGIN, ctx);
}

void ARP_HA_FlushSendArpTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    const ARP_JOB_CLOCK clock;
    while (cache->table.count != 0) {
        if (!SendRecords(cache, ctx)) {
            return;
        }
        if (clock.IsOver()) {
            ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
            return;
        }
    }
    if (ARP_CACHE_IsTableTold(ctx)) {
        ARP_HA_SendSmthBackupMsg(ARP_HA_BATCH_END, ctx);
    }
}

void ARP_HA_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (cache && ARP_HA_CanBackup(ctx)) {
        ARP_HA_FlushSendArpTree(cache, ctx);
        ARP_HA_IF_FlushSendTree(ctx);
        ctx->backup->isCalledReady = false;
        SendBatches(ctx->backup->waitingBatches | REPEATED_BATCHES, ctx);
    }
}

void ARP_HA_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
    }
}

void ARP_HA_ProcBackupMsg(const ZEL_MSG *message, WireReader body, ARP_COMP_CB *ctx)
{
    if (ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    if (const uint32_t number = WireReader(message).U32(AT_NUMBER)) {
        ctx->backup->heard.NoteReceived(number);
    }
    if (const auto proc = ARP_FindProc(g_astArpHaProcBackupMsgFunc, body.U16(0))) {
        Take(ctx, [&] { proc(body, ctx); });
    }
}

void ARP_HA_ProcNewBackupMsg(const ZEL_MSG *message, WireReader body, ARP_COMP_CB *ctx)
{
    const uint16_t type = body.U16(0), code = body.U16(AT_CODE - ARP_HA_AT_TYPE);
    WireReader head(message);
    const uint8_t flag = head.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
    const uint32_t number = head.U32(AT_NUMBER);
    if (type != NUMBERED || (ARP_HA_IsPrimaryState(ctx) && !ARP_HA_CanBackup(ctx))) {
        return;
    }
    for (const EntryMessageProc &row : ENTRY_MESSAGES) {
        if (row.code == code && row.flag == flag && row.role == ctx->CompWorkMode) {
            ctx->MastCompCid = DMS_MsgSendCidGet(message);
            EntryMessage told = {message, body, number, ctx};
            Take(ctx, [&] { row.proc(told); });
            return;
        }
    }
}

void ARP_HA_SendSmthBackupMsg(uint32_t code, ARP_COMP_CB *ctx)
{
    const bool isTimely = code == ARP_HA_BATCH_BEGIN || ctx->backup->batchState == ARP_HA_BATCH_RUNNING;
    if (isTimely && ARP_HA_CanBackup(ctx)) {
        SendFrame(static_cast<uint16_t>(code), ctx);
    }
}

bool ARP_HA_IsSmoothing(const ARP_COMP_CB *ctx)
{
    return ctx->backup->batchState != ARP_HA_BATCH_NONE || ctx->backup->controlTimer;
}
