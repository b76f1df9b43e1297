#include "frame/arp_bas_cache.h"

#include <algorithm>
#include <tuple>

#include "access/arp_bas_eum.h"
#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_te.h"
#include "statistics/arp_cor_telemetry.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t RETRY_SECONDS = 5, LONGEST_PAUSE = 1200;

// ---- the order of changes

uint32_t CompareEntry(const ARP_TBL_CACHE_NODE &node, const ARP_BUFF_TBL &key)
{
    const auto order = [](const ARP_BUFF_TBL &change) { return std::tuple(change.IfIndex, change.IpAddr); };
    return ARP_RBT_CompareValue(order(node.record), order(key));
}

uint32_t CompareRoute(const ARP_TBL_CACHE_NODE &node, const ARP_BUFF_TBL &key)
{
    const auto order = [](const ARP_BUFF_TBL &change) {
        return std::tuple(change.IpAddr, change.VrfIndex, change.VrIndex, change.BridgeID);
    };
    return ARP_RBT_CompareValue(order(node.record), order(key));
}

uint32_t CompareUser(const ARP_TBL_CACHE_NODE &node, const ARP_BUFF_TBL &key)
{
    const auto order = [](const ARP_BUFF_TBL &change) {
        return std::tuple(change.hostKind, change.IpAddr, change.VrfIndex, change.VrIndex,
                          change.hostKind ? change.BridgeID : change.IfIndex);
    };
    return ARP_RBT_CompareValue(order(node.record), order(key));
}

template <auto Compare>
constexpr ARP_RBT_COMPARE TABLE_ORDER = ARP_RBT<&ARP_TBL_CACHE_NODE::node, Compare>::CompareNode;

using TableTree = ARP_RBT<&ARP_TBL_CACHE_NODE::node, CompareEntry>;  // whatever the order
using Caches = ARP_LIST_Each<&ARP_MSG_CACHE::link>;

// ---- who gets what

/// Makes a row's function of one with any result.
template <auto Function>
constexpr auto CALL = [](auto... arguments) { Function(arguments...); };

struct Consumer {
    uint8_t type;          // ARP_RECEIVER
    uint8_t flowCtrlKind;  // ARP_FLOWCTRL_KIND in the log of refused messages; 0: neither logged nor tried again
    ARP_RBT_COMPARE order;
    bool sendsAsTheyCame;  // not in the order of the tree
    bool holdsHosts;       // must hear when a host goes before the next one comes under its address
    void (*store)(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);
    void (*send)(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
    bool (*beginAnew)(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);  // tells all that there is; false: not now; null: never
};

constexpr Consumer CONSUMERS[] = {
    {ARP_TO_STANDBY, ARP_FLOWCTRL_SLAVE, TABLE_ORDER<CompareEntry>, false, false, CALL<ARP_HA_FlushTbl>,
     CALL<ARP_HA_FlushSendArpTree>,
     [](ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx) {
         ARP_HA_BeginAnew(cache, ctx);
         return true;
     }},
    {ARP_TO_FES, ARP_FLOWCTRL_FES, TABLE_ORDER<CompareEntry>, true, false, CALL<ARP_FES_FlushArpTbl>,
     CALL<ARP_FES_FlushTblSendTree>,
     [](ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx) {
         ARP_FES_BeginTables(cache->DstPid, ctx);
         return true;
     }},
    {ARP_TO_EUM, ARP_FLOWCTRL_EUM, TABLE_ORDER<CompareUser>, true, true, CALL<ARP_QINQ_FlushTbl>,
     CALL<ARP_QINQ_FlushSendTree>, [](ARP_MSG_CACHE *, ARP_COMP_CB *ctx) { return ARP_EUM_BeginVerification(ctx); }},
    {ARP_TO_TELEMETRY, 0, TABLE_ORDER<CompareEntry>, false, false, CALL<ARP_TLMT_FlushArpTbl>,
     CALL<ARP_TLMT_FlushTblSendTree>},
    {ARP_TO_VSTM, ARP_FLOWCTRL_VSTM, TABLE_ORDER<CompareRoute>, true, true, CALL<ARP_P_VSTM_FlushArpTbl>,
     CALL<ARP_ProcVstmJobMsg>, ARP_P_Vstm_BeginAnew},
};

const Consumer *FindConsumer(uint8_t type)
{
    for (const Consumer &consumer : CONSUMERS) {
        if (consumer.type == type) {
            return &consumer;
        }
    }
    return nullptr;
}

const Consumer &ConsumerOf(const ARP_MSG_CACHE &cache)
{
    return *FindConsumer(cache.MsgCacheType);
}

/// Forwarding-entry subscribers choose their tables.
bool TakesEntries(const ARP_MSG_CACHE &cache)
{
    return cache.MsgCacheType != ARP_TO_FES || (cache.TblType & ARP_CACHE_ARP);
}

/// What the forwarding engines shall know is kept over a restart and ends alarms of next hops, whether they hear of it
/// now or not. An entry that only they are told is no news: one of them wants its table anew.
void NoteForwarded(const ARP_BUFF_TBL *records, uint32_t count, ARP_COMP_CB *ctx)
{
    for (uint32_t i = 0; i < count && ARP_HA_IsPrimaryState(ctx); i++) {
        const bool isDeletion = records[i].operation == ARP_BUFF_DELETE;
        if ((records[i].receivers & ARP_TO_FES) && (isDeletion || records[i].receivers != ARP_TO_FES)) {
            ARP_BIM_CreateOrDeleteDataToBim(&records[i], isDeletion, ctx);
            ARP_BAS_TE_ArpFailureCheck(records[i], ctx);
        }
    }
}

// ---- merging changes of one entry

/// A host with a MAC of our own interface is ourselves: whoever holds it must let it go.
void ARP_TBL_CACHE_TransOpCodeForEum(ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    if (record.ArpType != ARP_TBL_TYPE_DYNAMIC || record.operation == ARP_BUFF_DELETE) {
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.IfIndex, ctx);
    if (!ifnet || (record.MacAddr != ifnet->MacAddr && !ARP_PKT_PUB_CheckVMacWithIf(ifnet, record.MacAddr, ctx))) {
        return;
    }
    ARP_Debug_EventText(record.IfIndex, 0, record.VrIndex, ctx, "Trans opcode(%u). ip:0x%x if:0x%x", record.operation,
                        record.IpAddr, record.IfIndex);
    record.operation = ARP_BUFF_DELETE;
}

/// What a change means for a holder of hosts that has not been told of `pending` yet.
void ARP_TBL_CACHE_UpdOpCode(ARP_BUFF_TBL &record, const ARP_BUFF_TBL &pending, ARP_COMP_CB *ctx)
{
    const bool isWithdrawn = pending.operation == ARP_BUFF_DELETE || pending.operation == ARP_BUFF_MODIFY;
    const bool wasRedirected = pending.operation == ARP_BUFF_ADD && pending.ArpType == ARP_TBL_TYPE_RD &&
                               record.ArpType == ARP_TBL_TYPE_DYNAMIC;
    if (record.operation == ARP_BUFF_ADD && (isWithdrawn || wasRedirected)) {
        record.operation = ARP_BUFF_MODIFY;
    }
    ARP_TBL_CACHE_TransOpCodeForEum(record, ctx);
    if (record.operation != ARP_BUFF_DELETE && pending.moveFlag) {
        record.moveFlag = pending.moveFlag;
    }
}

/// Who takes no messages for long, while hosts come and go, is told everything anew instead of every change. Telemetry,
/// which can't be, misses what changes meanwhile.
bool HasRoom(const ARP_MSG_CACHE &cache, const ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    return cache.table.count / 2 <= uint64_t{table.maxDynamic} + table.maxStatic;
}

void ARP_TBL_CACHE_AddOrRenewNode(const ARP_BUFF_TBL &change, ARP_MSG_CACHE &cache, const Consumer &consumer,
                                  ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);  // who misses it gets everything anew
    auto *node = ARP_RBT_FindOrAdd<&ARP_TBL_CACHE_NODE::node>(
        &cache.table, &change, consumer.order, [&]() -> ARP_TBL_CACHE_NODE * {
            return HasRoom(cache, ctx) ? ARP_New<ARP_TBL_CACHE_NODE>(ARP_MEM_CACHE, ctx) : nullptr;
        });
    if (!node) {
        cache.lost = change;
        ARP_CACHE_NoteLoss(&cache, ctx);
        return;
    }
    if (consumer.holdsHosts) {
        const ARP_BUFF_TBL pending = node->record;
        node->record = change;
        ARP_TBL_CACHE_UpdOpCode(node->record, pending, ctx);
    } else {
        const bool isNews = node->sendLink.Linked() && !node->record.VeriFlag;
        node->record = change;
        node->record.VeriFlag &= !isNews;  // what waits is news, even when it is verified meanwhile
    }
    if (consumer.sendsAsTheyCame) {
        ARP_LIST_Remove(cache.sendList, node->sendLink);
        ARP_LIST_Add(cache.sendList, node->sendLink);
    }
}

// ---- what was lost

/// Memory may be short for hours: nothing begins anew before there is some again.
bool HasMemory(ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    return static_cast<bool>(ARP_Scratch<uint8_t>(ARP_MEM_CACHE, sizeof(ARP_TBL_CACHE_NODE), ctx));
}

void MakeUpForLoss(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (!cache->hasLost || now < cache->anewSecond || !HasMemory(ctx)) {
        return;
    }
    cache->hasLost = 0;
    if (!ConsumerOf(*cache).beginAnew(cache, ctx)) {
        cache->hasLost = 1;
        return;
    }
    cache->anewPause = std::min(2 * cache->anewPause, LONGEST_PAUSE);
    cache->anewSecond = now + cache->anewPause;
}

}  // namespace

uint32_t ARP_CACHE_Init(ARP_COMP_CB *ctx)
{
    *ctx->cache = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_CACHE_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        ARP_CACHE_DeleteMsgCache(&cache, ctx);
    }
    return ARP_RESULT_OK;
}

ARP_MSG_CACHE *ARP_CACHE_LookupMsgCache(uint32_t destination, ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.DstPid == destination) {
            return &cache;
        }
    }
    return nullptr;
}

ARP_MSG_CACHE *ARP_CACHE_SearchOrCreateMsgCache(uint32_t destination, uint8_t type, ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(destination, ctx);
    if (cache || destination == 0 || !FindConsumer(type)) {
        return cache;
    }
    cache = ARP_New<ARP_MSG_CACHE>(ARP_MEM_CACHE, ctx);
    if (cache) {
        cache->DstPid = destination;
        cache->MsgCacheType = type;
        ARP_LIST_Add(ctx->cache->caches, cache->link);
    }
    return cache;
}

void ARP_CACHE_DeleteMsgCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<TableTree>(cache->table);
    ARP_FES_DropItems(cache);
    ARP_TNL_ClearCacheTree(&cache->tunnels);
    ARP_TIMER_PUB_RemoveTimer(&cache->retryTimer, ctx);
    ARP_LIST_Free<&ARP_MSG_CACHE::link>(ctx->cache->caches, *cache);
}

uint32_t ARP_CACHE_DeleteMsgCacheByPid(uint32_t destination, ARP_COMP_CB *ctx)
{
    if (ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(destination, ctx)) {
        ARP_CACHE_DeleteMsgCache(cache, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_CACHE_DeleteTblMsgCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!cache) {
        return;
    }
    if (const uint32_t count = cache->table.count) {
        ARP_RBT_FreeAll<TableTree>(cache->table);
        cache->sendList = {};
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Del cache node 0x%x", count);
    }
    ARP_TIMER_PUB_RemoveTimer(&cache->retryTimer, ctx);
    cache->hasLost = 0;  // all follows, or nothing
}

void ARP_CACHE_StepDown(ARP_COMP_CB *ctx)
{
    ctx->buffer->count = 0;
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.MsgCacheType != ARP_TO_TELEMETRY) {
            ARP_CACHE_DeleteMsgCache(&cache, ctx);
        }
    }
}

void ARP_CACHE_SetMsgInfo(ARP_MSG_CACHE *cache, uint32_t event)
{
    switch (event) {
    case ARP_CACHE_FLOW_CTRL:
        cache->FlowCtrlFlag = 1;
        break;
    case ARP_CACHE_RELEASED:
        cache->FlowCtrlFlag = 0;
        break;
    case ARP_CACHE_CNT_FLOW_CTRL:
        cache->FlowCtrlCnt++;
        break;
    case ARP_CACHE_CNT_RELEASED:
        cache->ReFlowCtrlCnt++;
        break;
    case ARP_CACHE_CNT_SENT:
        cache->SndSuccCnt++;
        break;
    case ARP_CACHE_CNT_SEND_FAIL:
        cache->SndFailCnt++;
        break;
    }
}

void ARP_CACHE_SetMsgInfoByPid(uint32_t destination, uint32_t event, ARP_COMP_CB *ctx)
{
    if (ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(destination, ctx)) {
        ARP_CACHE_SetMsgInfo(cache, event);
    }
}

void ARP_CACHE_SndMsgFail(uint32_t destination, ARP_COMP_CB *ctx)
{
    ARP_CACHE_SetMsgInfoByPid(destination, ARP_CACHE_CNT_SEND_FAIL, ctx);
}

ZEL_MSG *ARP_CACHE_FlowCtrlMalloc(uint32_t ownPid, uint32_t destination, uint32_t length, ARP_COMP_CB *ctx)
{
    if (ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ownPid, destination, length)) {
        return message;
    }
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(destination, ctx);
    if (!cache) {
        return nullptr;
    }
    ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_FLOW_CTRL);
    ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_FLOW_CTRL);
    if (const uint32_t kind = ConsumerOf(*cache).flowCtrlKind) {
        ARP_LOG_MsgFlowCtrl(destination, kind, ctx);
        ARP_CACHE_StartRetryTimer(cache, ctx);
    }
    return nullptr;
}

void ARP_CACHE_StartRetryTimer(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!cache->retryTimer) {
        ARP_TIMER_PUB_SetTimer(RETRY_SECONDS, ARP_CACHE_ProcTimeout, reinterpret_cast<uintptr_t>(cache), 0,
                               ARP_TIMER_ONCE, &cache->retryTimer, ctx);
    }
}

void ARP_CACHE_NoteLoss(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!ConsumerOf(*cache).beginAnew || cache->hasLost) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (now >= cache->anewSecond + cache->anewPause) {
        cache->anewPause = RETRY_SECONDS;  // there was enough for a while
    }
    cache->hasLost = 1;
    cache->anewSecond = std::max(cache->anewSecond, now + RETRY_SECONDS);
    ARP_CACHE_StartRetryTimer(cache, ctx);
}

void ARP_CACHE_MakeUp(ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        MakeUpForLoss(&cache, ctx);
    }
}

void ARP_TBL_CACHE_DispatchBuff(const ARP_BUFF_TBL *records, uint32_t count, ARP_COMP_CB *ctx)
{
    NoteForwarded(records, count, ctx);
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (TakesEntries(cache)) {
            ConsumerOf(cache).store(&cache, records, count, ctx);
        }
    }
}

uint32_t ARP_TBL_CACHE_StoreNodeBuff(const ARP_BUFF_TBL *records, uint32_t count, ARP_MSG_CACHE *cache,
                                     ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return ARP_RESULT_OK;  // another board tells them; whoever turns to this one later gets everything
    }
    const Consumer &consumer = ConsumerOf(*cache);
    for (uint32_t i = 0; i < count; i++) {
        if (!(records[i].receivers & consumer.type)) {
            continue;
        }
        ARP_TBL_CACHE_AddOrRenewNode(records[i], *cache, consumer, ctx);
        if (consumer.type == ARP_TO_VSTM && records[i].operation == ARP_BUFF_DELETE) {
            ARP_P_VSTM_KeepHost(records[i], ctx);
        }
    }
    if (cache->table.count == 0) {
        return ARP_RESULT_OK;
    }
    if (consumer.type == ARP_TO_EUM) {
        ARP_CACHE_StartRetryTimer(cache, ctx);  // until it answers
    }
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    return ARP_RESULT_OK;
}

void ARP_TBL_CACHE_DispatchToSendCache(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_BUFFER_Flush(ctx);  // what was noted before goes first
    const uint32_t change = entry->DelFlag == 1 ? ARP_CHANGE_DELETE : ARP_CHANGE_ADD;
    ARP_BUFF_TBL record;
    if (ARP_BUFFER_BuildTempBuffTbl(entry, change, entry->SendFlag & ARP_TO_ALL, &record, ctx) != ARP_RESULT_OK) {
        return;
    }
    NoteForwarded(&record, 1, ctx);
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if ((cache.MsgCacheType & record.receivers) && TakesEntries(cache)) {
            ARP_TBL_CACHE_StoreNodeBuff(&record, 1, &cache, ctx);
        }
    }
}

ARP_TBL_CACHE_NODE *ARP_TBL_CACHE_LookupNode(const ARP_BUFF_TBL *key, ARP_MSG_CACHE *cache, ARP_COMP_CB *)
{
    return RecordOf<&ARP_TBL_CACHE_NODE::node>(ARP_RBT_LookupNode(&cache->table, key, ConsumerOf(*cache).order));
}

void ARP_TBL_CACHE_DeleteNode(const ARP_BUFF_TBL *key, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (ARP_TBL_CACHE_NODE *node = ARP_TBL_CACHE_LookupNode(key, cache, ctx)) {
        ARP_TBL_CACHE_RemoveFromCacheNode(node, cache, ctx);
        ARP_Free(node);
    }
}

void ARP_TBL_CACHE_RemoveFromCacheNode(ARP_TBL_CACHE_NODE *node, ARP_MSG_CACHE *cache, ARP_COMP_CB *)
{
    ARP_LIST_Remove(cache->sendList, node->sendLink);
    TableTree::Remove(cache->table, *node);
}

bool ARP_CACHE_IsTableTold(const ARP_COMP_CB *ctx)
{
    return ctx->table->waitList.count == 0 && !ctx->restart->isBringingBack;
}

bool ARP_TBL_CACHE_IsCacheEmpty(uint32_t destination, ARP_COMP_CB *ctx)
{
    const ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(destination, ctx);
    return !cache || (cache->table.count == 0 && cache->tunnels.count == 0 && ARP_CACHE_IsTableTold(ctx) &&
                      ctx->suppHosts->waitList.count == 0);
}

void ARP_BSUPP_CACHE_DispatchToSendCache(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx);
    if (bd && (bd->BdAttr & ARP_BD_L2_PROXY) && bd->collectHostEnable != 1 && host->withdrawMark != 1) {
        return;
    }
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.MsgCacheType != ARP_TO_VSTM) {
            continue;
        }
        ARP_BUFFER_Flush(ctx);  // what was noted before goes first
        ARP_TABLE_RemoveSupp2WaitList(host, ctx);
        ARP_BUFF_TBL record;
        ARP_BUFFER_BuildTempBuffBsuppTbl(host, host->deleteMark ? ARP_BSUPP_CHANGE_DELETE : 0, &record, ctx);
        ARP_TBL_CACHE_StoreNodeBuff(&record, 1, &cache, ctx);
        host->withdrawMark = 0;
        return;
    }
}

void ARP_CACHE_ProcTimeout(uintptr_t cacheAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *cache = reinterpret_cast<ARP_MSG_CACHE *>(cacheAddress);
    cache->retryTimer = 0;
    MakeUpForLoss(cache, ctx);
    if (cache->table.count == 0) {
        return;
    }
    if (cache->MsgCacheType == ARP_TO_EUM) {
        ARP_QINQ_ResetAuthState(cache, ctx);  // what was not answered is sent again
    }
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
}

void ARP_CACHE_ProcJob(uintptr_t, ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (TakesEntries(cache)) {
            ConsumerOf(cache).send(&cache, ctx);
        }
    }
    ARP_PADS_CheckCacheTree(ctx);
}
