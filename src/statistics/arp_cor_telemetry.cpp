#include "statistics/arp_cor_telemetry.h"

#include <cstring>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "dux.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "ssp.h"
#include "statistics/telemetry_queries.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr char LIBRARY[] = "libtelemetry.so";
constexpr uint32_t OPEN_MODE = 9;
constexpr uint32_t TIMER_KIND = 0xFFFFFFFD;

using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;
using Tasks = ARP_LIST_Each<&ARP_TLMT_TASK::link>;

// ---- collect tasks

enum TaskResult : uint32_t { STARTED = 0, OTHER_CLASS = 1, NO_TASK = 5 };

ARP_TLMT_TASK *ARP_TLMT_FindCollectTaskByTaskId(const ARP_VR_NODE &vr, uint32_t taskId)
{
    for (ARP_TLMT_TASK &task : Tasks(vr.telemetryTasks)) {
        if (task.taskId == taskId && !task.isOver) {
            return &task;
        }
    }
    return nullptr;
}

bool ARP_TLMT_CreateOrUpdateCollectTask(ARP_VR_NODE *vr, uint32_t taskId, uint32_t classId, ARP_COMP_CB *ctx)
{
    if (ARP_TLMT_FindCollectTaskByTaskId(*vr, taskId)) {
        return true;
    }
    auto *task = ARP_New<ARP_TLMT_TASK>(ARP_MEM_TELEMETRY, ctx);
    if (!task) {
        return false;
    }
    task->taskId = taskId;
    task->classId = classId;
    ARP_LIST_Add(vr->telemetryTasks, task->link);
    return true;
}

ARP_MSG_CACHE *MakeCache(ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_SearchOrCreateMsgCache(ARP_BB_TLMT_PID, ARP_TO_TELEMETRY, ctx);
    if (cache) {
        cache->TblType = ARP_CACHE_ARP;
    }
    return cache;
}

uint32_t ARP_TLMT_StartCollectTask(ARP_COMP_CB *ctx, uint32_t taskId, uint32_t classId, uint32_t vrId)
{
    if (!ctx) {
        return NO_TASK;
    }
    if (classId != ARP_TLMT_CLASS) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Start task doesn't support, vr[%u] task[%u] class[0x%x]",
                           vrId, taskId, classId);
        return OTHER_CLASS;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr || !ARP_TLMT_CreateOrUpdateCollectTask(vr, taskId, classId, ctx)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Create task failed, vr=%u taskId=%u class=0x%x", vrId,
                           taskId, classId);
        return NO_TASK;
    }
    if (!MakeCache(ctx)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] SearchOrCreateMsgCache failed, vr[%u] class[0x%x]", vrId,
                           classId);
        return STARTED;
    }
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Start task success, vr[%u] task[%u] class[0x%x]", vrId, taskId,
                       classId);
    return STARTED;
}

/// The library may just be taking a change for it: its record goes later.
void ARP_TLMT_DeleteCollectTask(ARP_TLMT_TASK *task, uint32_t classId, ARP_COMP_CB *ctx)
{
    if (task->classId != classId) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx,
                           "[ARP TLMT] Stop collect task class isn't consistent,old=0x%x cur=0x%x", task->classId,
                           classId);
    }
    task->isOver = true;
}

uint32_t ARP_TLMT_StopCollectTask(ARP_COMP_CB *ctx, uint32_t taskId, uint32_t classId)
{
    if (!ctx) {
        return STARTED;
    }
    if (classId != ARP_TLMT_CLASS) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Stop task doesn't support, task[%u] class[0x%x]", taskId,
                           classId);
        return OTHER_CLASS;
    }
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        if (ARP_TLMT_TASK *task = ARP_TLMT_FindCollectTaskByTaskId(vr, taskId)) {
            ARP_TLMT_DeleteCollectTask(task, classId, ctx);
            ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Stop task success, task[%u] class[0x%x]", taskId,
                               classId);
            break;
        }
    }
    return STARTED;
}

// ---- the library

/// False when it isn't there, or another one than we know.
bool ARP_TLMT_LoadDynLib(ARP_TLMT_BLOCK &block, ARP_COMP_CB *ctx)
{
    constexpr char FAILED[] = "[ARP TLMT] Dynamic load %s failed";
    block.library = ARP_COMMON_OpenLibrary(LIBRARY, OPEN_MODE);
    if (!block.library) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, FAILED, LIBRARY);
        return false;
    }
    SSP_PatchRestore(block.library);
    const auto resolve = [&](auto &entry, const char *name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(DUX_DlSym(block.library, name));
        if (!entry) {
            ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, FAILED, name);
        }
        return entry != nullptr;
    };
    if (resolve(block.Init, "TELEMETRY_LIB_Init") && resolve(block.Destroy, "TELEMETRY_LIB_Destroy") &&
        resolve(block.MsgProc, "TELEMETRY_LIB_MsgProc") && resolve(block.TimeoutProc, "TELEMETRY_LIB_TimeoutProc") &&
        resolve(block.ReportDataEx, "TELEMETRY_LIB_ReportDataEx") &&
        resolve(block.IsTelmAppcfgiMsg, "TELEMETRY_LIB_IsTelmAppcfgiMsg") &&
        resolve(block.RegisterTaskFunc, "TELEMETRY_LIB_RegisterTaskFunc") &&
        resolve(block.RegisterSelects, "TELEMETRY_LIB_RegisterSelects")) {
        return true;
    }
    DUX_DlClose(block.library);
    block = {};
    return false;
}

uint32_t ARP_TLMT_RegisterCollectCallbackByClass(uint32_t classId, ARP_COMP_CB *ctx)
{
    const ARP_TLMT_BLOCK &block = *ctx->telemetry;
    if (const uint32_t result =
            block.RegisterTaskFunc(block.instance, classId, ARP_TLMT_StartCollectTask, ARP_TLMT_StopCollectTask, 1)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] register task func failed, ret=%u", result);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t result = block.RegisterSelects(block.instance, classId, &ARP_TLMT_SELECTS)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] register select failed, ret=%u", result);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

// ---- records

/// A change was noted when its entry had no expiry yet, or an older one.
uint32_t ExpirySecondOf(const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {change.IpAddr, change.VrIndex, change.VrfIndex, change.ArpType};
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(change.IfIndex, ctx);
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    return entry ? entry->ExpireTime : change.ExpireTime;
}

/// Minutes until an entry expires; all ones for one that doesn't.
uint32_t ARP_TLMT_FillClassDataTblExpireTime(uint8_t type, uint32_t expireSecond)
{
    if (type != ARP_TBL_TYPE_DYNAMIC && type != ARP_TBL_TYPE_BACKUP) {
        return 0xFFFFFFFF;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    return expireSecond > now ? (expireSecond - now - 1) / 60 + 1 : 0;
}

uint32_t ARP_TLMT_FillClassDataTblStyleType(uint8_t type, const ARP_COMP_CB *ctx)
{
    constexpr uint32_t CONTROL = 5, REDIRECT = 6;
    if (ARP_Common_IsTovrin(ctx)) {
        return type == ARP_TBL_TYPE_CTL ? CONTROL : type == ARP_TBL_TYPE_RD ? REDIRECT : type;
    }
    return type;
}

void WriteTunnel(HostWriter &record, const ARP_BUFF_TBL &entry)
{
    constexpr size_t AT_VNI = 102, AT_SOURCE6 = 110, AT_TARGET = 126, AT_TARGET6 = 131;
    switch (entry.TunnelType) {
    case ARP_TUNNEL_IPV4:
    case ARP_TUNNEL_VXLAN:
        record.At(AT_VNI).U32(entry.TunnelEncapId).U32(entry.TunnelSrcIp);
        record.At(AT_TARGET).U8(0).U32(entry.TunnellDstIp);
        break;
    case ARP_TUNNEL_VXLAN6:
        record.At(AT_VNI).U32(entry.TunnelEncapId);
        record.At(AT_SOURCE6).Bytes(entry.TunnelSrcIpv6, sizeof entry.TunnelSrcIpv6).U8(1);
        record.At(AT_TARGET6).Bytes(entry.TunnellDstIpv6, sizeof entry.TunnellDstIpv6).U8(1);
        break;
    }
}

/// Where packets to a host leave.
uint32_t PortOf(const ARP_BUFF_TBL &entry, ARP_COMP_CB *ctx)
{
    if (entry.ArpType == ARP_TBL_TYPE_IF) {
        return entry.IfIndex;
    }
    const ARP_IFNET *ifnet =
        entry.ArpType == ARP_TBL_TYPE_DYNAMIC ? ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx) : nullptr;
    return ifnet && ARP_IFNET_IsManagement(ifnet) ? entry.IfIndex : entry.WorkIfIndex;
}

// ---- changes

/// How many changes leave in one turn.
uint32_t ARP_TLMT_GetReportDataNum(const ARP_COMP_CB *ctx)
{
    constexpr uint32_t USUAL = 500, RAISED = 250, HIGH = 125;
    const uint8_t level = ctx->cpu->Leverl;
    return level == 1 ? RAISED : level == 2 ? HIGH : USUAL;
}

/// False when the library refused it.
bool ARP_TLMT_ReportDataEx(const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ADDED = 1, DELETED = 3, TEN = 10;
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(change.VrIndex, ctx);
    if (!vr) {
        return true;
    }
    if (vr->telemetryTasks.count == 0) {
        constexpr char NO_TASK[] = "[ARP TLMT] ReportDataEx, vs[%u] hasn't collect task, ip[0x%x] op[%u]";
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, NO_TASK, vr->vrId, change.IpAddr, change.operation);
        ARP_Debug_EventText(change.IfIndex, 0, vr->vrId, ctx, NO_TASK, vr->vrId, change.IpAddr, change.operation);
        return true;
    }
    ZEL_SYSTIME now;
    ZEL_SystimeGet(&now);
    uint8_t record[ARP_TLMT_RECORD];
    ARP_TLMT_ConvertCacheTblToClassData(&change, record, ctx);
    const ARP_TLMT_BLOCK &block = *ctx->telemetry;
    for (const ARP_TLMT_TASK &task : Tasks(vr->telemetryTasks)) {
        if (task.isOver) {
            continue;
        }
        const TELEMETRY_REPORT report = {
            .taskId = task.taskId, .ten = TEN, .operation = change.operation == ARP_BUFF_DELETE ? DELETED : ADDED};
        const uint32_t result =
            block.ReportDataEx(block.instance, vr->vrId, ARP_TLMT_CLASS, record, sizeof record, 1, &now, &report);
        if (result != 0) {
            constexpr char FAILED[] =
                "[ARP TLMT] ReportDataEx failed, vs[%u] task[%u] class[0x%x] ip[0x%x] oper[%u] retCode[%u]";
            ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, FAILED, vr->vrId, task.taskId, ARP_TLMT_CLASS, change.IpAddr,
                               report.operation, result);
            ARP_Debug_EventText(change.IfIndex, 0, vr->vrId, ctx, FAILED, vr->vrId, task.taskId, ARP_TLMT_CLASS,
                                change.IpAddr, report.operation, result);
            return false;
        }
        constexpr char DONE[] = "[ARP TLMT] ReportDataEx, vs[%u] task[%u] class[0x%x]ip[0x%x] oper[%u]";
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, DONE, vr->vrId, task.taskId, ARP_TLMT_CLASS, change.IpAddr,
                           report.operation);
        ARP_Debug_EventText(change.IfIndex, 0, vr->vrId, ctx, DONE, vr->vrId, task.taskId, ARP_TLMT_CLASS,
                            change.IpAddr, report.operation);
    }
    return true;
}

}  // namespace

uint32_t ARP_TLMT_Init(ARP_COMP_CB *ctx)
{
    ARP_TLMT_BLOCK &block = *ctx->telemetry;
    block = {};
    if (!ARP_TLMT_LoadDynLib(block, ctx)) {
        return ARP_RESULT_OK;
    }
    const TELEMETRY_PARA parameter = {.pid = ctx->CompPid,
                                      .cid = ctx->CompCid,
                                      .timerQueue = ctx->frame.timerQueue,
                                      .memHandle = ctx->memHandle[ARP_MEM_TELEMETRY],
                                      .ctx = ctx,
                                      .timerKind = TIMER_KIND};
    block.instance = block.Init(&parameter);
    if (!block.instance) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Telemetrylib init failed");
    } else if (ARP_TLMT_RegisterCollectCallbackByClass(ARP_TLMT_CLASS, ctx) == ARP_RESULT_OK) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Telemetrylib init success");
        return ARP_RESULT_OK;
    }
    return ARP_TLMT_DeInit(ctx);
}

uint32_t ARP_TLMT_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TLMT_BLOCK &block = *ctx->telemetry;
    if (block.instance) {
        block.Destroy(block.instance);
    }
    if (block.library) {
        DUX_DlClose(block.library);
    }
    block = {};
    return ARP_RESULT_OK;
}

void ARP_TLMT_VrMngInit(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    TELEMETRY_LINK &answers = vr->telemetryRecords.head;
    answers = {&answers, &answers};
}

void ARP_TLMT_VrMngDeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_TLMT_TASK::link>(vr->telemetryTasks);
    ARP_TLMT_ClearQueries(vr);
}

void ARP_TLMT_MakeUp(ARP_COMP_CB *ctx)
{
    uint32_t tasks = 0;
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        for (ARP_TLMT_TASK &task : Tasks(vr.telemetryTasks)) {
            if (task.isOver) {
                ARP_LIST_Free<&ARP_TLMT_TASK::link>(vr.telemetryTasks, task);
            }
        }
        tasks += vr.telemetryTasks.count;
    }
    if (tasks != 0) {
        MakeCache(ctx);
    } else if (ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(ARP_BB_TLMT_PID, ctx)) {
        ARP_CACHE_DeleteMsgCache(cache, ctx);
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] Stop all task, release msg cache");
    }
}

uint32_t ARP_TLMT_IsTelmAppMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const ARP_TLMT_BLOCK &block = *ctx->telemetry;
    return block.instance ? block.IsTelmAppcfgiMsg(block.instance, message) : 0;
}

void ARP_TLMT_OnMsgToTelmLib(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const ARP_TLMT_BLOCK &block = *ctx->telemetry;
    const uint32_t result = block.instance ? block.MsgProc(block.instance, message) : 0;
    if (result != 0) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] OnMsg To TelmLib, retCode=%u", result);
    }
}

void ARP_TLMT_OnTimeout(ARP_COMP_CB *ctx)
{
    const ARP_TLMT_BLOCK &block = *ctx->telemetry;
    if (block.instance) {
        block.TimeoutProc(block.instance, ctx);
    }
}

void ARP_TLMT_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

void ARP_TLMT_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!ctx->telemetry->instance) {
        return;
    }
    for (uint32_t budget = ARP_TLMT_GetReportDataNum(ctx); cache->table.count != 0; budget--) {
        if (budget == 0) {
            ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
            return;
        }
        auto *waiting = RecordOf<&ARP_TBL_CACHE_NODE::node>(DUX_RBT_FirstNode(&cache->table));
        if (!ARP_TLMT_ReportDataEx(waiting->record, ctx)) {
            ARP_CACHE_StartRetryTimer(cache, ctx);  // not at once, or we would do nothing else
            return;
        }
        ARP_TBL_CACHE_RemoveFromCacheNode(waiting, cache, ctx);
        ARP_Free(waiting);
    }
}

void ARP_TLMT_ConvertCacheTblToClassData(const ARP_BUFF_TBL *change, uint8_t *record, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_INTERFACE = 66, AT_SLOT = 78, AT_VRF = 276;
    const char *slot = ctx->spec->slotName;
    HostWriter writer(record, ARP_TLMT_RECORD);
    writer.Zeros(ARP_TLMT_RECORD).At(0).U32(change->IpAddr).Mac(change->MacAddr);
    writer.U32(ARP_TLMT_FillClassDataTblExpireTime(change->ArpType, ExpirySecondOf(*change, ctx)));
    writer.U32(ARP_TLMT_FillClassDataTblStyleType(change->ArpType, ctx));
    writer.At(AT_INTERFACE).U32(change->IfIndex).U16(change->PeVid).U16(change->CeVid);
    writer.At(AT_SLOT).Bytes(slot, strnlen(slot, sizeof ctx->spec->slotName - 1));
    WriteTunnel(writer, *change);
    writer.At(AT_VRF).U32(change->VrfIndex).U32(PortOf(*change, ctx));
}

void ARP_TLMT_ConvertArpTblToClassData(const ARP_TBL_ENTRY *entry, uint8_t *record, ARP_COMP_CB *ctx)
{
    ARP_BUFF_TBL image = {.IfIndex = entry->IfIndex,
                          .IpAddr = entry->key.IpAddr,
                          .ArpType = entry->key.ArpType,
                          .MacAddr = entry->MacAddr,
                          .VrIndex = entry->key.VrIndex,
                          .VrfIndex = entry->key.VrfIndex,
                          .WorkIfIndex = entry->WorkIfIndex,
                          .PeVid = entry->PeVid,
                          .CeVid = entry->CeVid,
                          .ExpireTime = entry->ExpireTime};
    if (ARP_ENTRY_HasTunnel(entry)) {
        const ARP_TBL_TNL_INFO &tunnel = *entry->tunnel;
        image.TunnelType = tunnel.TunnelType;
        image.TunnelEncapId = tunnel.TunnelEncapId;
        image.TunnelSrcIp = tunnel.TunnelSrcIp;
        image.TunnellDstIp = tunnel.TunnellDstIp;
        std::memcpy(image.TunnelSrcIpv6, tunnel.TunnelSrcIpv6, sizeof image.TunnelSrcIpv6);
        std::memcpy(image.TunnellDstIpv6, tunnel.TunnellDstIpv6, sizeof image.TunnellDstIpv6);
    }
    ARP_TLMT_ConvertCacheTblToClassData(&image, record, ctx);
}

bool ARP_TLMT_FindCollectTaskByClassId(const ARP_VR_NODE *vr, uint32_t classId)
{
    for (const ARP_TLMT_TASK &task : Tasks(vr->telemetryTasks)) {
        if (task.classId == classId && !task.isOver) {
            return true;
        }
    }
    return false;
}
