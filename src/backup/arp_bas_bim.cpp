#include "backup/arp_bas_bim.h"

#include <initializer_list>

#include "backup/arp_cor_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "table/arp_bas_table.h"
#include "table/entry_data.h"
#include "table/walk.h"

namespace {

constexpr QMB_BIM_TABLE TABLE = {"ARP_CACHE_DATA", sizeof QMB_BIM_RECORD::key, sizeof QMB_BIM_RECORD::value, 131072, 0};
constexpr uint32_t VERSION = 2;
constexpr uint32_t PRODUCT_WITHOUT_STORE = 3;
constexpr uint32_t ENTRIES_AT_ONCE = 32768;  // of a rewrite, each second

void WriteKey(uint8_t *key, uint32_t ifIndex, uint32_t ipAddr)
{
    WireWriter(key, sizeof QMB_BIM_RECORD::key).U32(ifIndex).U32(ipAddr);
}

/// `Place` tells where the host is: a change on its way to the forwarding engine, or the data of an entry.
template <class Place>
QMB_BIM_RECORD BuildRecord(uint32_t ipAddr, uint8_t type, const Place &place)
{
    QMB_BIM_RECORD record = {TABLE.keyLength, TABLE.valueLength, {}, {}};
    WriteKey(record.key, place.IfIndex, ipAddr);
    WireWriter value(record.value, sizeof record.value);
    value.Mac(place.MacAddr).Zeros(2).U32(place.WorkIfIndex).U32(place.uiWorkMainIfIndex).Zeros(2);
    value.U16(place.PeVid).U16(place.CeVid).U16(place.EgressNickName).U32(place.FlowId);
    value.U8(type).U8(place.BridgeType).Zeros(1).U8(place.TunnelType);
    value.U32(place.TunnelVrfId).U32(place.TunnelId).U32(place.TunnelEncapId);
    value.U32(place.TunnelSrcIp).U32(place.TunnellDstIp).U32(place.BridgeID);
    return record;
}

bool IsKept(uint32_t type)
{
    return type == ARP_TBL_TYPE_STATIC || type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_BACKUP;
}

void Delete(uint32_t ifIndex, uint32_t ipAddr, uint32_t type, ARP_COMP_CB *ctx)
{
    if (ctx->restart->SupportFlag != ARP_BIM_SUPPORTED || !IsKept(type)) {
        return;
    }
    QMB_BIM_KEY key = {TABLE.keyLength, {}};
    WriteKey(key.key, ifIndex, ipAddr);
    if (const uint32_t result = QMB_BIM_Delete(&ctx->bim, ARP_BIM_TABLE, &key)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Del ret=%x, if=%x, ip=%x", result, ifIndex, ipAddr);
    }
}

// ---- all entries anew

void ARP_BIM_UpdataTableByFlag(ARP_COMP_CB *ctx)
{
    uint32_t marked = 0;
    ARP_TABLE_WalkAllIfs(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->UpDateFlag && marked++ < ENTRIES_AT_ONCE) {
            entry->UpDateFlag = 0;
            ARP_BIM_UpdataData(ARP_BIM_TABLE, entry, ctx);
        }
    });
    if (marked <= ENTRIES_AT_ONCE || ctx->restart->rewriteTimer) {
        return;
    }
    const auto goOn = [](uintptr_t, uintptr_t, ARP_COMP_CB *context) {
        context->restart->rewriteTimer = 0;
        ARP_BIM_UpdataTableByFlag(context);
    };
    ARP_TIMER_PUB_SetTimer(1, goOn, 0, 0, ARP_TIMER_ONCE, &ctx->restart->rewriteTimer, ctx);
}

void ARP_BIM_ReWriteAll(ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkAllIfs(ctx, [](ARP_TBL_ENTRY *entry) { entry->UpDateFlag = ARP_BIM_IsNeedWrite(*entry); });
    ARP_BIM_UpdataTableByFlag(ctx);
}

// ---- what the store tells

void ARP_BIM_Support_Callback(uint32_t flag, ARP_COMP_CB *ctx)
{
    ctx->restart->SupportFlag = flag ? ARP_BIM_SUPPORTED : ARP_BIM_UNSUPPORTED;
    ARP_BIM_ResetSupportFlag(ctx);
}

}  // namespace

uint32_t ARP_BIM_Init(ARP_COMP_CB *ctx)
{
    ctx->restart->CompatibleFlag = 1;
    const uint32_t ready = QMB_BIM_Init(&ctx->bim, ARP_BIM_Support_Callback, ARP_BIM_ReWriteAll, ctx);
    return ready | QMB_BIM_RegTable(&ctx->bim, &TABLE, VERSION, ARP_BIM_Get_Callback, ARP_BIM_Resume_Finish,
                                    ARP_BIM_IsTableCompatible_Callback);
}

uint32_t ARP_BIM_DeInit(ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    for (uintptr_t *timer : {&restart.blackHoleTimer, &restart.rewriteTimer, &restart.ifDownTimer}) {
        ARP_TIMER_PUB_RemoveTimer(timer, ctx);
    }
    ARP_BIM_CacheTree_Delete(ctx);
    ARP_BIM_ForgetResets(ctx);
    QMB_BIM_DeInit(&ctx->bim);
    return ARP_RESULT_OK;
}

bool ARP_BIM_IsNeedWrite(const ARP_TBL_ENTRY &entry)
{
    if (entry.key.ArpType == ARP_TBL_TYPE_STATIC) {
        return entry.IfIndex != 0 && !(entry.FixFlag & ARP_TBL_FIX_INTERFACE);  // else configuration tells it
    }
    return IsKept(entry.key.ArpType) && entry.ArpStatusFlag != ARP_TBL_STATUS_FAKE;
}

void ARP_BIM_UpdataData(const char *table, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint32_t ipAddr = entry->key.IpAddr;
    if (!ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "No ifnet if=%x, ip=%x", entry->IfIndex, ipAddr);
        return;
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {  // a switch-over writes every host
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[Update] Bim if=%x, ip=%x, PE=%x, CE=%x, Wif=%x", entry->IfIndex, ipAddr,
                           entry->PeVid, entry->CeVid, entry->WorkIfIndex);
    }
    ARP_TBL_DATA data;
    ARP_TABLE_SetTempDataInfo(entry, &data);
    const QMB_BIM_RECORD record = BuildRecord(ipAddr, entry->key.ArpType, data);
    QMB_BIM_Update(&ctx->bim, table, &record);
}

void ARP_BIM_CreateOrDeleteDataToBim(const ARP_BUFF_TBL *change, uint32_t isDelete, ARP_COMP_CB *ctx)
{
    if (ctx->restart->SupportFlag != ARP_BIM_SUPPORTED || !IsKept(change->ArpType)) {
        return;
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[FLush] Bim if=%x, ip=%x, PE=%x, CE=%x, FLAG=%x,Wif=%x", change->IfIndex,
                           change->IpAddr, change->PeVid, change->CeVid, isDelete, change->WorkIfIndex);
    }
    if (isDelete) {
        Delete(change->IfIndex, change->IpAddr, change->ArpType, ctx);
        return;
    }
    const QMB_BIM_RECORD record = BuildRecord(change->IpAddr, change->ArpType, *change);
    if (const uint32_t result = QMB_BIM_Update(&ctx->bim, ARP_BIM_TABLE, &record)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Upt ret=%x, if=%x, ip=%x", result, change->IfIndex, change->IpAddr);
    }
}

void ARP_BIM_DelTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    Delete(entry->IfIndex, entry->key.IpAddr, entry->key.ArpType, ctx);
}

void ARP_BIM_UpdateData_All(ARP_COMP_CB *ctx)
{
    if (ctx->restart->CompatibleFlag && !ctx->restart->isTakeOver) {
        ARP_BIM_UpdataTableByFlag(ctx);
    } else {
        ARP_BIM_ReWriteAll(ctx);
    }
}

void ARP_BIM_ResetSupportFlag(ARP_COMP_CB *ctx)
{
    if (ctx->spec->productType == PRODUCT_WITHOUT_STORE) {
        ctx->restart->SupportFlag = ARP_BIM_UNSUPPORTED;
    }
}
