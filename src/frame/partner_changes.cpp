#include "access/arp_bas_eum.h"
#include "access/arp_bas_l2vpn.h"
#include "access/arp_bas_nat.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_cor_msg_proc.h"
#include "interface/arp_bas_ifm.h"
#include "interface/link_reports.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vxlan_fsm.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_te.h"

namespace {

constexpr uint32_t SUBSCRIBE = 1, UNSUBSCRIBE = 2;  // kinds of a refused subscription
constexpr uint32_t REASON_NO_RESTART = 4;           // the partner is back with all it knew
constexpr uint32_t RBS_REGISTER_SECONDS = 5;

using Proc = void (*)(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

void Nothing(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *) {}

void OpenSendPipe(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAAVAI, ctx);
    if (ctx->pipe->SendPipeStatus == ARP_LLA_PIPE_CLOSED) {
        ARP_PIPE_LLA_OpenPipe(ctx);
    }
}

void CloseSendPipe(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LLAUNAVAI, ctx);
    ARP_PIPE_LLA_ClosePipe(ctx);
}

void CountReceiver(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LDMAVAI, ctx);
}

void CloseReceivePipe(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_STAT_PipeStat_Stat(ARP_PIPE_STAT_LDMUNAVAI, ctx);
    ARP_PIPE_LDM_ClosePipe(partner->Pid, ctx);
    ARP_STAT_PUB_DeleteStatByFenode(partner->NodeId, ctx);
}

void RegisterForInterfaces(ARP_PARTNER_ITEM *, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (notice->reason != REASON_NO_RESTART) {
        ARP_MSG_PUB_RegisterIfm(ctx);
    }
}

void ForgetInterfaceService(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ctx->ifm->RegisterIfm = 0;
    ctx->ifm->UnRegIfmNum++;
    ARP_IFM_FsmChangeState(ARP_IFM_EVT_MANAGER_GONE, ctx);
    ARP_IFM_DelAllNode(ctx);
}

void ApplyForRoutes(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (notice->reason != REASON_NO_RESTART) {
        ARP_MSG_PUB_ReApplyServiceRmByVr(partner->VrId, ctx);
    }
}

void ReleaseRoutes(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_ReleaseApplySerRmByVr(partner->VrId, ctx);
}

void ForgetUserManager(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_CACHE_DeleteMsgCacheByPid(partner->Pid, ctx);
    ARP_EUM_DeInit(ctx);
}

void ForgetNextHops(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_COR_TE_DeleteAll(partner->VrId, ctx);
    ARP_Partner_ResetPush(partner, ctx);
}

void ForgetPseudowires(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_L2VPN_DelByPid(partner->Pid, ctx);
    ARP_Partner_ResetPush(partner, ctx);
}

void ForgetNatRanges(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_BAS_NAT_DestroyNatListByVr(partner->VrId, ctx);
    ARP_Partner_ResetPush(partner, ctx);
}

void RegisterForRemoteBackup(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_RegisterRbs(ctx);
    if (!ctx->rbp->registerTimer) {
        ARP_TIMER_PUB_CreateTimer(RBS_REGISTER_SECONDS, ARP_RBP_RegisterTimeOut, 0, 0, ARP_TIMER_ONCE,
                                  &ctx->rbp->registerTimer, ctx);
    }
}

void ForgetRemoteBackup(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_RBP_ProcRbsUnaviable(ctx);
}

void BeginDataPush(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *)
{
    partner->PushState = 1;
}

void EndDataPush(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_Partner_ResetPush(partner, ctx);
}

void CreateMlag(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    ARP_DFS_CreateDfsEntry(partner->VrId, ctx);
}

void LoseMlagChannel(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    if (ARP_DFS_CB *dfs = ARP_DFS_FindDfsEntry(partner->Pid, ctx)) {
        ARP_DFS_FsmStatusHandle(dfs, ARP_DFS_EVENT_GONE, {}, ctx);
    }
}

/// In one deployment the ARP peer or the user-data service stands for user management, as the product says.
void LoseUktPeer(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    if (!ctx->spec->UktEumSel) {
        ARP_EUM_DeInit(ctx);
    }
}

void LoseUktUserData(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *ctx)
{
    if (ctx->spec->UktEumSel) {
        ARP_EUM_DeInit(ctx);
    }
}

struct Reaction {
    uint32_t type;
    bool onlyWhenChanged;
    Proc available, gone;
};

constexpr Reaction REACTIONS[] = {
    {ARP_COMP_TYPE_LLA, true, OpenSendPipe, CloseSendPipe},
    {ARP_COMP_TYPE_LDM, true, CountReceiver, CloseReceivePipe},
    {ARP_COMP_TYPE_RM, false, ApplyForRoutes, ReleaseRoutes},
    {ARP_COMP_TYPE_IFM, false, RegisterForInterfaces, ForgetInterfaceService},
    {ARP_COMP_TYPE_EUM, false, Nothing, ForgetUserManager},
    {ARP_COMP_TYPE_LSC, false, Nothing, ForgetNextHops},
    {ARP_COMP_TYPE_L2VPN, false, Nothing, ForgetPseudowires},
    {ARP_COMP_TYPE_RBS, false, RegisterForRemoteBackup, ForgetRemoteBackup},
    {ARP_COMP_TYPE_RGM, false, Nothing, Nothing},
    {ARP_COMP_TYPE_VSM, false, Nothing, ForgetNatRanges},
    {ARP_COMP_TYPE_UKTARP, false, Nothing, LoseUktPeer},
    {ARP_COMP_TYPE_UKTUDMSRV, false, Nothing, LoseUktUserData},
    {ARP_COMP_TYPE_DFS, false, CreateMlag, LoseMlagChannel},
    {ARP_COMP_TYPE_DATAAGT, false, BeginDataPush, EndDataPush},
};

void React(const Reaction &reaction, ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || (reaction.onlyWhenChanged && partner->CompStatus == notice->status)) {
        return;
    }
    partner->CompStatus = notice->status;
    if (notice->status == ARP_PARTNER_GONE) {
        reaction.gone(partner, notice, ctx);
    } else {
        reaction.available(partner, notice, ctx);
    }
}

/// The last request for a partner holds: what was refused before isn't repeated after it.
uint32_t Ask(decltype(&HAF_Subscribe) call, uint32_t kind, const HAF_LIST_HEAD *head, uint32_t count,
             const uint32_t *pids, ARP_COMP_CB *ctx)
{
    if (!head) {
        return ARP_RESULT_OK;
    }
    ARP_HA_DropHaSubsInfo(count, pids, ctx);
    return call(ctx->CompCid, head, count, pids) == 0 ? ARP_RESULT_OK
                                                      : ARP_HA_AddHaSubsInfo(kind, head, count, pids, ctx);
}

}  // namespace

uint32_t ARP_MSG_PUB_ProcCompStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (!partner || !notice) {
        return ARP_RESULT_FAIL;
    }
    if (notice->status == ARP_PARTNER_GONE && ARP_HA_IsPrimaryState(ctx)) {
        ARP_ALARM_DelByPid(partner->Pid, ctx);  // any partner may have subscribed
    }
    switch (partner->ComType) {  // these three have their own reaction
    case ARP_COMP_TYPE_FES:
        ARP_FES_ProcFESStatusChange(partner, notice, ctx);
        return ARP_RESULT_OK;
    case ARP_COMP_TYPE_VSTM:
        ARP_MSG_PUB_ProcVSTMStatusChange(partner, notice, ctx);
        return ARP_RESULT_OK;
    case ARP_COMP_TYPE_NVO3:
        ARP_MSG_PUB_ProcNVO3StatusChange(partner, notice, ctx);
        return ARP_RESULT_OK;
    default:
        break;
    }
    for (const Reaction &reaction : REACTIONS) {
        if (reaction.type == partner->ComType) {
            React(reaction, partner, notice, ctx);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_Partner_LeaveAll(ARP_COMP_CB *ctx)
{
    for (ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        const HAF_PARTNER gone = {partner.Pid, ARP_PARTNER_GONE};
        if (partner.ComType != ARP_COMP_TYPE_L2VPN) {  // pseudowires stay
            ARP_MSG_PUB_ProcCompStatusChange(&partner, &gone, ctx);
        }
        partner.CompStatus = ARP_PARTNER_GONE;
    }
    // Services whose partner left the deployment meanwhile end too.
    ARP_FES_DelAllSubNode(ctx);
    ARP_Partner_EndAllPushes(ctx);
    ARP_EUM_DeInit(ctx);
    ARP_VSTM_DeInit(ctx);
    ARP_RBP_ProcRbsUnaviable(ctx);
    ctx->ifm->RegisterIfm = 0;
}

uint32_t ARP_MSG_PUB_HAF_Subscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx)
{
    return Ask(HAF_Subscribe, SUBSCRIBE, head, count, pids, ctx);
}

uint32_t ARP_MSG_PUB_HAF_UnSubscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx)
{
    return Ask(HAF_UnSubscribe, UNSUBSCRIBE, head, count, pids, ctx);
}

uint32_t ARP_MSG_PUB_RegisterRbs(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 28;
    constexpr uint16_t TOLD_LENGTH = 8;  // what the service expects there
    constexpr uint8_t REGISTER = 1;
    const uint32_t pid = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RBS, ctx->LrID, 0, ctx);
    if (ctx->rbp->registered || !pid) {
        return ARP_RESULT_OK;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    message.Write().U16(TOLD_LENGTH).U8(0).U8(REGISTER);
    if (message.Send(pid, ARP_SUBINTF_RBS) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_REG_RBS_S, ARP_PADS_START, {pid}, ctx);
    return ARP_RESULT_OK;
}
