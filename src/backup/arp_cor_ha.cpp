#include "backup/arp_cor_ha.h"

#include <algorithm>
#include <utility>

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_ha.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_core.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/arp_sch_socket.h"
#include "frame/memory.h"
#include "frame/partner_changes.h"
#include "interface/arp_bas_ifm.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_tunnel.h"
#include "overlay/arp_bas_vxlan_fsm.h"
#include "pm.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/metric_classes.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_table_cfg.h"

namespace {

constexpr uint32_t RETRY_SECONDS = 5;
constexpr uint32_t SUBSCRIBE = 1;
constexpr uint32_t PIPE_TOKENS[] = {512, 64512, 1, 512};  // the platform's numbers
constexpr uint32_t LOW_PRIORITY_AREA = 1, LOW_PRIORITY_NUMBER = 100;
constexpr uint32_t CYCLE_CHECK_PERIODS = 1800;  // between two checks of the table

/// The exchange with the other board ends, or begins anew.
void EndExchange(ARP_COMP_CB *ctx)
{
    ARP_HA_ResetBatch(ctx);
    ARP_HA_StopBDSuppData(ctx);
    ARP_HA_IF_ForgetWaiting(ctx);
    ctx->backup->waitingBatches = 0;
    ARP_TIMER_PUB_RemoveTimer(&ctx->backup->keepAliveTimer, ctx);
    ctx->backup->lastBatchEnd = {};
    ctx->backup->missing = {};
    ctx->backup->isAsked = false;
    ctx->backup->heard = {};
    ctx->backup->isCalledReady = false;
}

/// A new standby must not be reported ready because the last one almost was.
void ForgetReadyNotice(ARP_COMP_CB *ctx)
{
    ctx->backup->pendingNotices &= ~ARP_HA_NOTICE_READY;
}

/// Nothing is kept for the other board any more, and nothing new is noted for it.
void LoseStandby(ARP_COMP_CB *ctx)
{
    ARP_CACHE_DeleteMsgCacheByPid(std::exchange(ctx->SlaveCompCid, 0), ctx);
    ARP_DFS_Ha_Exit(ctx);
    ForgetReadyNotice(ctx);
    EndExchange(ctx);
    ctx->backup->lastSeqErr = {};
}

void SendNotices(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    const bool isUpToDate = ctx->backup->batchState == ARP_HA_BATCH_DONE;  // the standby has the whole table
    if (!(ctx->backup->pendingNotices & ARP_HA_NOTICE_READY) || !isUpToDate || HAF_SendBackupReady(ctx->CompCid) != 0) {
        return;
    }
    ForgetReadyNotice(ctx);
    ctx->backup->isCalledReady = true;
    ARP_PADS_BuildRunStateNode(ARP_RUN_MASTER_SND_BTCH_E, ARP_PADS_END, {ctx->SlaveCompCid}, ctx);
    ctx->CompHaStage = ARP_HA_STANDBY_READY;
}

void EmptySlot(ARP_HA_SUBS_SLOT &slot)
{
    ARP_MEM_Free(slot.ids);
    slot = {};
}

using SubscribeCall = decltype(&HAF_Subscribe);

/// True when nothing is left to be repeated.
bool Repeat(ARP_HA_SUBS_SLOT &slot, SubscribeCall call, ARP_COMP_CB *ctx)
{
    for (uint32_t attempt = 0; attempt < slot.count; attempt++) {
        if (call(ctx->CompCid, &slot.head, slot.count, slot.ids) == 0) {
            EmptySlot(slot);
            return true;
        }
    }
    return slot.count == 0;
}

void RepeatSubscriptions(uintptr_t, uintptr_t, ARP_COMP_CB *ctx);

void StartSubscribeTimer(ARP_COMP_CB *ctx)
{
    if (!ctx->backup->subscribeTimer) {
        ARP_TIMER_PUB_SetTimer(RETRY_SECONDS, RepeatSubscriptions, 0, 0, ARP_TIMER_ONCE, &ctx->backup->subscribeTimer,
                               ctx);
    }
}

/// The others were heard of.
void SubscribeToMissing(ARP_COMP_CB *ctx)
{
    constexpr HAF_LIST_HEAD HEAD = {2, 0};
    for (const ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        if (partner.CompStatus == ARP_PARTNER_GONE) {
            ARP_MSG_PUB_HAF_Subscribe(&HEAD, 1, &partner.Pid, ctx);
        }
    }
}

void RepeatSubscriptions(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->backup->subscribeTimer = 0;
    if (std::exchange(ctx->backup->lacksPartners, false) && ARP_HA_IsPrimaryState(ctx)) {
        SubscribeToMissing(ctx);
    }
    const bool isSubscribed = Repeat(ctx->backup->subscribe, HAF_Subscribe, ctx);
    const bool isUnsubscribed = Repeat(ctx->backup->unsubscribe, HAF_UnSubscribe, ctx);
    if (!isSubscribed || !isUnsubscribed) {
        StartSubscribeTimer(ctx);
    }
}

uint32_t NoBatchToDo(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;  // the component has its own way to bring a standby up to date
}

}  // namespace

bool ARP_HA_IsPrimaryState(const ARP_COMP_CB *ctx)
{
    return ctx->CompWorkMode == ARP_HA_PRIMARY;
}

bool ARP_HA_CanBackup(const ARP_COMP_CB *ctx)
{
    return ctx->CompWorkMode == ARP_HA_PRIMARY && ctx->SlaveCompCid;
}

bool ARP_HA_CanRealBackup(const ARP_COMP_CB *ctx)
{
    return ctx->CompHaStage == ARP_HA_STANDBY_READY && ARP_HA_CanBackup(ctx);
}

uint32_t ARP_HA_Init(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ha = {.realSeqNo = 1, .batchSeqNo = 1, .sent = {.last = ARP_TIMER_PUB_GetCurSecond() << 16}};
    ARP_TIMER_PUB_SetTimer(RETRY_SECONDS, SendNotices, 0, 0, ARP_TIMER_PERIODIC, &ha.noticeTimer, ctx);
    const uint32_t ready = QMB_HA_Init(&ctx->ha, 250, NoBatchToDo, ctx);
    const uint32_t registered = QMB_HA_RegisterTlv2(&ctx->ha, 0, ARP_HA_BdSuppTlvCmp_, ARP_HA_BdSuppTlvBackup_, 0);
    ctx->ha.batchEnd = NoBatchToDo;
    return ready | registered;
}

uint32_t ARP_HA_DeInit(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    QMB_HA_DeInit(&ctx->ha);
    EndExchange(ctx);
    ARP_TIMER_PUB_RemoveTimer(&ha.noticeTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ha.subscribeTimer, ctx);
    EmptySlot(ha.subscribe);
    EmptySlot(ha.unsubscribe);
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspStartWorkMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    uint16_t role = 0;
    ctx->RecoveryFlag = 0;
    if (HAF_GetHaRole(message, &role) != 0) {
        return ARP_RESULT_FAIL;
    }
    ctx->CompWorkMode = role;
    PM_HAStateNotify(role, ctx->pm->library);
    ARP_COR_PM_KPI_init(ctx);
    if (role == ARP_HA_PRIMARY) {
        ctx->MastCompCid = ctx->CompCid;
        ARP_CORE_PUB_ChangeRole(role, ctx);
        ctx->table->cycleDelay = CYCLE_CHECK_PERIODS;  // may run at once
    }
    ARP_SCH_SOCK_StartWork(ctx);
    if (DUX_PipePTInit(ctx->memHandle[ARP_MEM_MAIN], PIPE_TOKENS[0], PIPE_TOKENS[1], PIPE_TOKENS[2], PIPE_TOKENS[3]) !=
        0) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t result = ZEL_PipeLowPrioSchAreaSchNumUpdate(ctx->CompCid, LOW_PRIORITY_AREA, LOW_PRIORITY_NUMBER);
    return result == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_HA_SspPromptPrimaryMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    PM_HAStateNotify(ARP_HA_PRIMARY, ctx->pm->library);
    ctx->MastCompCid = ctx->CompCid;
    ctx->SlaveCompCid = 0;
    ctx->CompHaStage = ARP_HA_NO_STANDBY;
    ctx->restart->isTakeOver = ctx->backup->lastBatchEnd.year != 0;
    if (const uint32_t heard = ctx->backup->heard.last) {
        ctx->backup->sent.last = (heard | 0xFFFF) + 1;  // an older version went on with numbers of ours
    }
    EndExchange(ctx);
    ctx->suppHosts->areOld = false;
    ARP_CORE_PUB_ChangeRole(ARP_HA_PRIMARY, ctx);
    for (ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::node>(ctx->table->staticEntries)) {
        if (ARP_ENTRY_IsBoundStatic(&entry) && entry.ifnet) {
            ARP_TABLE_SetStaticTableFlag(&entry, entry.ifnet, ctx);  // whether it rests: the last change may be lost
        }
    }
    ctx->table->cycleDelay = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspStopPrimaryMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    const uint32_t other = ctx->SlaveCompCid;
    LoseStandby(ctx);  // first: it must not hear that what ends here has gone
    ARP_CORE_PUB_ChangeRole(ARP_HA_STANDBY, ctx);
    ctx->suppHosts->areOld = true;
    ctx->SlaveCompCid = std::exchange(ctx->MastCompCid, other);
    if (ctx->pm->library) {
        PM_HAStateNotify(ARP_HA_STANDBY, ctx->pm->library);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspNewBackupMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    uint32_t standby = 0;
    if (!ARP_HA_IsPrimaryState(ctx) || HAF_GetBackupCompCid(message, &standby) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_CACHE_DeleteMsgCacheByPid(ctx->SlaveCompCid, ctx);  // of one that went without a word
    EndExchange(ctx);
    ForgetReadyNotice(ctx);
    ctx->SlaveCompCid = standby;
    ARP_CACHE_SearchOrCreateMsgCache(standby, ARP_TO_STANDBY, ctx);
    ctx->CompHaStage = ARP_HA_STANDBY_BEHIND;
    ARP_HA_BringUpToDate(ctx);
    ARP_SCH_SOCK_NewBackup(ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_MASTER_SND_BTCH_S, ARP_PADS_START, {standby}, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspBackupRdyMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    ARP_SCH_SOCK_BackupReady(ctx);
    ctx->CompHaStage = ARP_HA_STANDBY_READY;
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspBackupGoneMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    LoseStandby(ctx);
    ctx->CompHaStage = ARP_HA_STANDBY_BEHIND;
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspPartnerStatusMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    HAF_PARTNER notice = {};
    if (HAF_GetPartnerInfo(message, &notice) != 0) {
        ctx->backup->lacksPartners = true;
        StartSubscribeTimer(ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_MNT_BB_AddBBoxNode(ARP_BB_COMP_STATUS, notice.pid, &notice.status, sizeof notice.status, nullptr, 0, ctx);
    ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(notice.pid, ctx);
    if (!partner) {
        return ARP_RESULT_FAIL;
    }
    ARP_MSG_PUB_ProcCompStatusChange(partner, &notice, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_HA_SspStopWorkMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    return ARP_CORE_PUB_DeInit(ctx);
}

void ARP_HA_AddSspMsgInfo(uint32_t notice, ARP_COMP_CB *ctx)
{
    if (notice != ARP_HA_NOTICE_READY) {
        return;
    }
    ctx->backup->pendingNotices |= ctx->backup->isCalledReady ? 0 : notice;
}

uint32_t ARP_HA_AddHaSubsInfo(uint32_t kind, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *ids,
                              ARP_COMP_CB *ctx)
{
    if (!head || !ids || count == 0) {
        return ARP_RESULT_FAIL;
    }
    StartSubscribeTimer(ctx);
    ARP_HA_SUBS_SLOT &slot = kind == SUBSCRIBE ? ctx->backup->subscribe : ctx->backup->unsubscribe;
    const ARP_MEM_HARMLESS harmless(ctx);  // SubscribeToMissing; a standby hears of partners in vain
    auto *all = static_cast<uint32_t *>(ARP_MEM_Alloc(ARP_MEM_MAIN, (slot.count + count) * sizeof *ids, ctx));
    if (!all) {
        ctx->backup->lacksPartners |= kind == SUBSCRIBE;
        return ARP_RESULT_FAIL;
    }
    std::copy_n(ids, count, std::copy_n(slot.ids, slot.count, all));
    const uint32_t total = slot.count + count;
    EmptySlot(slot);
    slot = {*head, total, all};
    return ARP_RESULT_OK;
}

void ARP_HA_DropHaSubsInfo(uint32_t count, const uint32_t *ids, ARP_COMP_CB *ctx)
{
    const auto isNamed = [&](uint32_t id) { return std::find(ids, ids + count, id) != ids + count; };
    for (ARP_HA_SUBS_SLOT *slot : {&ctx->backup->subscribe, &ctx->backup->unsubscribe}) {
        slot->count = static_cast<uint32_t>(std::remove_if(slot->ids, slot->ids + slot->count, isNamed) - slot->ids);
        if (slot->count == 0) {
            EmptySlot(*slot);
        }
    }
}
