#include "table/arp_bas_vr.h"

#include <algorithm>

#include "access/arp_bas_nat.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vlan_mac.h"
#include "interface/arp_bas_vlink.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/duplicate_macs.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_sec_suppresser.h"
#include "statistics/arp_bas_te.h"
#include "statistics/arp_cor_telemetry.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/entry_history.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_table.h"

namespace {

using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;

constexpr uint32_t EVN_EXPIRE_TIME = 240, SNOOPING_LIMIT = 1024, SUPP_TIME = 86400;

uint16_t BroadcastLimit(const ARP_COMP_CB *ctx)
{
    const bool isLimited =
        ARP_Common_IsWuk(ctx) || ARP_Common_IsJov(ctx) || ARP_Common_IsZorvik(ctx) || ARP_Common_IsTalmor(ctx);
    return isLimited ? 500 : 0;
}

void SetDefaults(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    vr->SysLearnStrict = ctx->spec->defaultStrictLearn;
    vr->ArpSrcMacCheck = vr->ArpDstMacCheck = ctx->spec->defaultMacCheck;
    vr->ConvergeMode = ARP_CONVERGE_USUAL;
    vr->EvnExpireTime = EVN_EXPIRE_TIME;
    vr->EvnCacheDis = 1;
    vr->snpLimit = SNOOPING_LIMIT;
    vr->detect = {.ArpProbeEnable = ctx->spec->defaultProbe,
                  .ArpProbeTimes = 3,
                  .ArpProbeInterval = 5,
                  .ArpExpireTime = ctx->spec->defaultExpireTime,
                  .ArpFakeTime = 3};
    vr->ExpireOfVlanif = 1200;
    vr->MaxArpEntry = ARP_TABLE_GetMaxDynEntryNum(ctx);
    vr->InterVal = 300;
    vr->dualPathFlag = 1;
    vr->BcstSndMax = BroadcastLimit(ctx);
    vr->hostMovePeriod = 180;
    vr->hostMoveCount = 5;
    vr->PktPayloadVal = 0xFFFFFFFF;
}

uint32_t CompareId(const ARP_VR_NODE &vr, const uint32_t &vrId)
{
    return ARP_RBT_CompareValue(vr.vrId, vrId);
}

using VrTree = ARP_RBT<&ARP_VR_NODE::node, CompareId>;

/// Stays apart from the question that comes first: nearly always the VR is the one of the packet before.
[[gnu::noinline]] ARP_VR_NODE *SearchVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = VrTree::Find(ctx->vr->byId, vrId);
    if (vr) {
        ctx->vr->lastHit = vr;
    }
    return vr;
}

void ARP_VR_AddInSequence(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *next = VrTree::After(ctx->vr->byId, vr->vrId)) {
        ARP_LIST_InsertBefore(ctx->vr->vrs, next->link, vr->link);
    } else {
        ARP_LIST_Add(ctx->vr->vrs, vr->link);
    }
    VrTree::Add(ctx->vr->byId, *vr, vr->vrId);
}

struct EntryCounter {
    uint32_t type;
    uint32_t ARP_VR_NODE::*count;
};

constexpr EntryCounter ENTRY_COUNTERS[] = {
    {ARP_TBL_TYPE_STATIC, &ARP_VR_NODE::StaticArpNum}, {ARP_TBL_TYPE_DYNAMIC, &ARP_VR_NODE::DynArpNum},
    {ARP_TBL_TYPE_BACKUP, &ARP_VR_NODE::BackupArpNum}, {ARP_TBL_TYPE_FAKE, &ARP_VR_NODE::FakeArpNum},
    {ARP_TBL_TYPE_CTL, &ARP_VR_NODE::OpenFlowArpNum},  {ARP_TBL_TYPE_RD, &ARP_VR_NODE::RedirectArpNum},
};

/// Frees a VR with all that hangs from it.
void Free(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_TLMT_VrMngDeInit(vr, ctx);
    ARP_ConstantSend_Disable(vr, ctx);
    ARP_EVPN_VSTM_DelAllTimer(vr, ctx);
    ARP_VLAN_DestoryVlanByVr(vr, ctx);
    ARP_MAC_DestoryMultiPByVr(vr, ctx);
    ARP_BAS_DestroyEvnByVr(vr->vrId, ctx);
    ARP_Sock_DeInit(vr, ctx);
    ARP_BAS_NAT_DestroyNatList(vr, ctx);
    ARP_COR_TE_DeleteAll(vr->vrId, ctx);
    ARP_BD_DelByVr(vr, ctx);
    ARP_VLINK_POLICY_DeInit(vr, ctx);
    ARP_TIMER_PUB_RemoveTimer(&vr->graTimer, ctx);
    ARP_IFNET_DestoryIfGraCfg(vr, ctx);
    ARP_BAS_NAT_DeleteNatGraByVr(vr, ctx);
    ARP_NVO3_DelAllHostAlarmNode(vr, ctx);
    ARP_NVO3_DelAllHostConflictNode(vr, ctx);
    ARP_TIMER_PUB_RemoveTimer(&vr->hostAlarmTimer, ctx);
    const uint32_t peerPid = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_DFS, ctx->LrID, vr->vrId, ctx);
    ARP_DFS_DeleteDfsEntry(vr->vrId, peerPid, ctx);
    ARP_PUB_DEBUG_DeInit(vr);
    for (const EntryCounter &counter : ENTRY_COUNTERS) {
        ctx->vr->uncounted |= vr->*counter.count != 0;
    }
    ARP_LIST_Remove(ctx->vr->vrs, vr->link);
    VrTree::Remove(ctx->vr->byId, *vr);
    ctx->vr->lastHit = nullptr;
    ARP_Free(vr);
}

/// A field of a VR, or `absent` when there is no such VR.
template <auto Field>
uint32_t Read(uint32_t vrId, uint32_t absent, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr ? vr->*Field : absent;
}

/// The next round of announcements begins with the first interface.
uint32_t StopRounds(ARP_VR_NODE &vr, ARP_COMP_CB *ctx)
{
    vr.graResumeIf = vr.graResumeIp = 0;
    return ARP_TIMER_PUB_RemoveTimer(&vr.graTimer, ctx);
}

/// Counts an entry in (1) or out (-1); a count never falls below 0.
uint32_t Count(uint32_t vrId, uint32_t type, int32_t change, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        ctx->vr->uncounted |= change > 0;
        return ARP_RESULT_FAIL;
    }
    for (const EntryCounter &counter : ENTRY_COUNTERS) {
        uint32_t &count = vr->*counter.count;
        if (counter.type == type && (change > 0 || count > 0)) {
            count += change;
        }
    }
    return ARP_RESULT_OK;
}

}  // namespace

uint32_t ARP_VR_PUB_Init(ARP_COMP_CB *ctx)
{
    *ctx->vr = {};
    return 0;
}

uint32_t ARP_VR_PUB_Destroy(ARP_COMP_CB *ctx)
{
    while (ARP_VR_NODE *vr = ARP_LIST_Last<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        Free(vr, ctx);
    }
    return 0;
}

ARP_VR_NODE *ARP_VR_GetVrNode(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ctx->vr->lastHit && ctx->vr->lastHit->vrId == vrId) {
        return ctx->vr->lastHit;
    }
    return SearchVr(vrId, ctx);
}

ARP_VR_NODE *ARP_VR_SearchOrCreateVrNode(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        return vr;
    }
    auto *vr = ARP_New<ARP_VR_NODE>(ARP_MEM_MAIN, ctx);
    if (!vr) {
        return nullptr;
    }
    vr->vrId = vrId;
    SetDefaults(vr, ctx);
    ARP_TLMT_VrMngInit(vr, ctx);
    ARP_Sock_Init(vr, ctx);
    ARP_VR_AddInSequence(vr, ctx);
    ARP_PUB_DEBUG_Init(vr);
    ARP_DFS_CreateDfsEntry(vrId, ctx);
    ARP_TABLE_CountForVr(vrId, ctx);
    return vr;
}

void ARP_VR_Delete(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        static_cast<void>(ARP_STAT_DestroyDropStatByVr(vrId, ctx));  // the standby deletes the VR itself
        ARP_ALARM_ExceedSpecsEntriesResolved(vrId, ctx);
        ARP_ALARM_ExceedSuppEntriesResolved(vrId, ctx);
        ARP_PROTOCOL_FUNC_DelVrDupItem(vrId, ctx);
        ARP_STAT_DelHistory(vrId, ctx);
        Free(vr, ctx);
    }
    ARP_SEC_SUPP_DestroySuppDataByVr(vrId, ctx);
}

void ARP_VR_DeleteDataByVrDown(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        ARP_VLAN_DestoryVlanByVrDown(vr, ctx);
        ARP_PROTOCOL_FUNC_DelVrDupItem(vrId, ctx);
    }
}

uint32_t ARP_VR_SetMaxArpEntrySpec(uint32_t vrId, uint32_t maximum, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->IsVrSpecConfig = 1;
    vr->MaxArpEntry = maximum;
    return ARP_RESULT_OK;
}

void ARP_VR_ResetMaxArpEntrySpec(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        vr->IsVrSpecConfig = 0;
        vr->MaxArpEntry = ARP_TABLE_GetMaxDynEntryNum(ctx);
    }
}

uint32_t ARP_VR_SetConvergeMode(uint32_t vrId, uint8_t mode, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->ConvergeMode = mode;
    return ARP_RESULT_OK;
}

uint32_t ARP_VR_IsStrictLearningEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::SysLearnStrict>(vrId, 0, ctx);
}

bool ARP_VR_IsTopoDetectEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::SysL2TopoDetect>(vrId, 0, ctx);
}

uint32_t ARP_VR_GetGlobalArpFixType(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::SysArpFixType>(vrId, 0, ctx);
}

bool ARP_VR_IsDropGratArpPktEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::SysDropGratArp>(vrId, 0, ctx);
}

bool ARP_VR_IsSrcMacCheckEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::ArpSrcMacCheck>(vrId, 0, ctx);
}

bool ARP_VR_IsDstMacCheckEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::ArpDstMacCheck>(vrId, 0, ctx);
}

bool ARP_VR_IsTopoChgDisable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::topoChgDisable>(vrId, 0, ctx);
}

bool ARP_VR_IsRemoteIpConfEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::remoteIpConflict>(vrId, 0, ctx);
}

uint32_t ARP_VR_GetConvergeMode(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::ConvergeMode>(vrId, ARP_CONVERGE_USUAL, ctx);
}

bool ARP_VR_IsPassiveEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::passive>(vrId, 0, ctx);
}

uint32_t ARP_VR_GetLogTrapTime(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::LogTrapTime>(vrId, 0, ctx);
}

uint32_t ARP_VR_GetEvnCacheDis(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::EvnCacheDis>(vrId, 1, ctx);
}

uint32_t ARP_VR_GetEvnExpireTime(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::EvnExpireTime>(vrId, EVN_EXPIRE_TIME, ctx);
}

uint32_t ARP_VR_GetSnpLimitNum(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::snpLimit>(vrId, SNOOPING_LIMIT, ctx);
}

uint32_t ARP_VR_GetEvnCacheVrrpFilterEn(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::EvnCacheVrrpFilterEn>(vrId, 0, ctx);
}

bool ARP_VR_IsLooseLearnEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::LooseLearnEn>(vrId, 0, ctx);
}

bool ARP_VR_IsGratSndEnable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::GrattsEnable>(vrId, 0, ctx);
}

uint32_t ARP_VR_GetSuppTime(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Read<&ARP_VR_NODE::SuppTime>(vrId, SUPP_TIME, ctx);
}

void ARP_VR_IncArpEntryCnt(uint32_t vrId, uint32_t type, ARP_COMP_CB *ctx)
{
    Count(vrId, type, 1, ctx);
}

void ARP_VR_DecArpEntryCnt(uint32_t vrId, uint32_t type, ARP_COMP_CB *ctx)
{
    Count(vrId, type, -1, ctx);
}

uint32_t ARP_VR_CheckSpec(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || vr->IsVrSpecConfig != 1) {
        return ARP_RESULT_OK;
    }
    // Incomplete entries are dynamic ones by their type, but nothing was learnt yet.
    const uint32_t learnt = vr->DynArpNum - std::min(vr->FakeArpNum, vr->DynArpNum) + vr->BackupArpNum +
                            vr->OpenFlowArpNum + vr->RedirectArpNum;
    return learnt < vr->MaxArpEntry ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_VR_UpdateGraSendTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if ((!vr->GrattsEnable && !vr->LoopSndGratArp) || vr->InterVal == 0) {
        return StopRounds(*vr, ctx);
    }
    ARP_TIMER_PUB_SetTimer(vr->InterVal, ARP_IFNET_WaitSndGrat_TimeOut, reinterpret_cast<uintptr_t>(vr), 0,
                           ARP_TIMER_PERIODIC, &vr->graTimer, ctx);
    return vr->graTimer ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_VR_StartGraTimer(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_VR_UpdateGraSendTimer(&vr, ctx);
        ARP_IFNET_SetIfGraTimer(&vr, ctx);
    }
}

void ARP_VR_StopGraTimer(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        StopRounds(vr, ctx);
        ARP_IFNET_StopIfGraTimer(&vr, ctx);
    }
}

void ARP_VR_StartHostAlarmSendTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (vr->hostAlarms.count && !vr->hostAlarmTimer) {
        ARP_TIMER_PUB_SetTimer(1, ARP_NVO3_SendAlarmTimeout, reinterpret_cast<uintptr_t>(vr), 0, ARP_TIMER_ONCE,
                               &vr->hostAlarmTimer, ctx);
    }
}

void ARP_VR_StartHostAlarmTimer(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_VR_StartHostAlarmSendTimer(&vr, ctx);
        ARP_NVO3_BatchUpdateAlarmTime(&vr, ctx);
    }
}
