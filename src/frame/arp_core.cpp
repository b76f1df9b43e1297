/*
 * Builds up the component, takes it down and switches it between primary and other roles.
 * Arp_Construct is called with rising stages: the first creates the context, the second sets up
 * the middleware, memory handles and modules, the third replays the stored configuration. One
 * table of modules drives init, release and both role changes; init and promotion walk it
 * downwards, release and stepping down upwards. The context is shared by all of it and carries the
 * handles, the role and the count of refused operations by which the replay judges itself.
 */
#include "frame/arp_core.h"

#include <iterator>

#include "access/arp_bas_dual.h"
#include "access/arp_bas_eum.h"
#include "access/arp_bas_l2vpn.h"
#include "access/arp_bas_pkt_srv.h"
#include "access/arp_bras_partner.h"
#include "access/interface_authorisation.h"
#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_bim.h"
#include "backup/arp_cor_ha.h"
#include "backup/remote_roles.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fei.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/arp_sch_socket.h"
#include "frame/cpu.h"
#include "frame/jobs.h"
#include "frame/partner_changes.h"
#include "frame/step.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "interface/arp_bas_vlan_mac.h"
#include "management/arp_bas_deploy_cfg.h"
#include "management/arp_sch_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_tunnel.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vxlan.h"
#include "pm.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"
#include "rtf.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_dgntl.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_port_sec.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_smart_disc.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/arp_whitelist_base.h"
#include "security/relay_users.h"
#include "ssp.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/arp_cor_telemetry.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_semitbl.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t NO_CONTEXT = 0x22801075;
constexpr uint32_t MODULE = 2137;
constexpr uint32_t MEM_HANDLE_ID = 0x08590000;
constexpr uint32_t TIMER_INSTANCE[3] = {1, 120, 500};
constexpr uint32_t OVERLOAD_NOTICES_ON = 1, OVERLOAD_NOTICES_OFF = 2;

// Writes through pointers of the context, so both records must exist before this module's turn
// comes.
uint32_t ARP_PUB_BaseInfo_Init(ARP_COMP_CB *ctx)
{
    *ctx->cpu = {.CpuOverState = ARP_CPU_NORMAL};
    *ctx->deploy = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_PUB_BaseInfo_DeInit(ARP_COMP_CB *ctx)
{
    ARP_SH_CFG_DeleteIfGrp(0, 1, ctx);
    return ARP_RESULT_OK;
}

/// For a module that is the same on both boards.
void ARP_ROLE_Same(ARP_COMP_CB *) {}

/// For one whose records belong to others, which make and release them.
uint32_t ARP_ROLE_Only(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

// One row of the module table. The loops call all four entries without a null test, so a module
// with nothing to do in one place needs ARP_ROLE_Same or ARP_ROLE_Only there. A failing init ends
// the start, while the result of deinit is not looked at.
struct ARP_SUBMODE_REG {
    uint32_t (*init)(ARP_COMP_CB *ctx);
    uint32_t (*deinit)(ARP_COMP_CB *ctx);
    ARP_STEP<ARP_COMP_CB *> stepUp, stepDown;  // the board becomes primary, or stops being it
};

/// Each module may use in its init what the ones above it made. They are released from the last to the first.
constexpr ARP_SUBMODE_REG g_astArpSubModeBase[] = {
    {ARP_TIMER_PUB_Init, ARP_TIMER_PUB_DeInit, ARP_TIMER_PUB_Start, ARP_TIMER_PUB_Stop},
    {ARP_BUFFER_Init, ARP_BUFFER_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_CACHE_Init, ARP_CACHE_DeInit, ARP_ROLE_Same, ARP_CACHE_StepDown},
    {ARP_SCH_JOB_Init, ARP_SCH_JOB_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_Partner_Init, ARP_Partner_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_PIPE_Init, ARP_PIPE_DeInit, ARP_ROLE_Same, ARP_PIPE_CloseAllPipe},
    {ARP_PUB_BaseInfo_Init, ARP_PUB_BaseInfo_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_DFS_Ha_Init, ARP_DFS_Ha_Exit, ARP_DFS_StepUp, ARP_DFS_StepDown},
    {ARP_STAT_Init, ARP_STAT_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_TABLE_Init, ARP_TABLE_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_IFNET_Init, ARP_IFNET_DeInit, ARP_IFNET_StepUp, ARP_IFNET_StepDown},
    {ARP_QINQ_IFNET_Init, ARP_QINQ_IFNET_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_KPI_IFNET_Init, ARP_KPI_IFNET_DeInit, ARP_ROLE_Same, ARP_KPI_IFNET_StepDown},
    {ARP_VR_PUB_Init, ARP_VR_PUB_Destroy, ARP_VR_StartGraTimer, ARP_VR_StopGraTimer},
    {ARP_POLICY_Init, ARP_POLICY_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_RM_Init, ARP_RM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_SEC_SUPP_Init, ARP_SEC_SUPP_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_PROTOCOL_PUB_Init, ARP_PROTOCOL_PUB_DeInit, ARP_ROLE_Same, ARP_PROTOCOL_FUNC_RemoveAllConflictNodes},
    {ARP_SEC_TL_PUB_Init, ARP_SEC_TL_PUB_DeInit, ARP_ROLE_Same, ARP_SEC_ForgetWaitAcks},
    {ARP_IFM_Init, ARP_IFM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_LOG_PUB_Init, ARP_LOG_PUB_DeInit, ARP_ROLE_Same, ARP_ALARM_EndAllMismatches},
    {ARP_HA_Init, ARP_HA_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_DGNTL_Init, ARP_DGNTL_DeInit, ARP_ROLE_Same, ARP_DGNTL_StepDown},
    {ARP_FES_Init, ARP_FES_DeInit, ARP_FES_BeginAll, ARP_ROLE_Same},
    {ARP_MNT_BB_Init, ARP_MNT_BB_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_PKT_SRV_Init, ARP_PKT_SRV_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_EUM_Init, ARP_EUM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_USER_Init, ARP_USER_DeInit, ARP_ROLE_Same, ARP_USER_FreeRelayUsers},
    {ARP_USER_TRACE_Init, ARP_USER_TRACE_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_MISS_Amer_Init, ARP_MISS_Amer_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_RBP_Init, ARP_RBP_DeInit, ARP_ROLE_Same, ARP_RBP_ClearAllAlarms},
    {ARP_BAS_FEI_Init, ARP_BAS_FEI_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_IP_CONFLICT_Init, ARP_IP_CONFLICT_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_COR_PM_Init, ARP_COR_PM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_EVN_Init, ARP_EVN_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_ALARM_Init, ARP_ALARM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_SCH_SOCK_Init, ARP_SCH_SOCK_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_COMMON_DynSo_Init, ARP_COMMON_DynSo_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_VSTM_Init, ARP_VSTM_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_IFAuth_Init, ARP_IFAuth_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_L2VPN_Init, ARP_L2VPN_DeInit, ARP_DUAL_StepUp, ARP_ROLE_Same},
    {ARP_TABLE_WaitCb_Init, ARP_TABLE_WaitCb_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_BD_SUPP_Init, ARP_BD_SUPP_DeInit, ARP_VR_StartHostAlarmTimer, ARP_ROLE_Same},
    {ARP_SH_CFG_Init, ARP_SH_CFG_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_BIM_Init, ARP_BIM_DeInit, ARP_BIM_ProcStartWork, ARP_BIM_StepDown},
    {ARP_DupMac_Init, ARP_DupMac_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_TNL_Init, ARP_TNL_DeInit, ARP_VXLAN_StepUp, ARP_VXLAN_KeepUsed},
    {ARP_Detect_Init, ARP_Detect_DeInit, ARP_Detect_StepUp, ARP_ROLE_Same},
    {ARP_LINK_Init, ARP_LINK_DeInit, ARP_ROLE_Same, ARP_LINK_StepDown},
    {ARP_ROLE_Only, ARP_ROLE_Only, ARP_ROLE_Same, ARP_SNP_DeleteAllHosts},
    {ARP_IFNET_RealUpdateMAC_Init, ARP_IFNET_RealUpdateMAC_DeInit, ARP_ROLE_Same, ARP_IFNET_ForgetMacUpdates},
    {ARP_SEMITBL_Init, ARP_SEMITBL_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_PADS_Init, ARP_PADS_DeInit, ARP_ROLE_Same, ARP_PADS_EndPhases},
    {ARP_PKT_SND_Init, ARP_PKT_SND_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_TLMT_Init, ARP_TLMT_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_Port_Sec_Init, ARP_Port_Sec_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_BAS_SMARTDISC_Init, ARP_BAS_SMARTDISC_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_Whitelist_Init, ARP_Whitelist_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
    {ARP_SEC_ReplyPkt_Init, ARP_SEC_ReplyPkt_DeInit, ARP_ROLE_Same, ARP_ROLE_Same},
};

/// The frame's memory handles, in the order of their creation. Port security makes its own.
constexpr ARP_MEM GENERAL_HANDLES[] = {
    ARP_MEM_MAIN, ARP_MEM_ALARM,   ARP_MEM_DEPLOY,    ARP_MEM_VLINK, ARP_MEM_PKT_SRV,    ARP_MEM_JOB,
    ARP_MEM_DUM,  ARP_MEM_BD,      ARP_MEM_DUAL,      ARP_MEM_LINK,  ARP_MEM_SECURITY,   ARP_MEM_IFNET,
    ARP_MEM_PADS, ARP_MEM_PKT_SND, ARP_MEM_TELEMETRY, ARP_MEM_DFS,   ARP_MEM_SMART_DISC, ARP_MEM_WHITELIST,
};
// These are made after the general ones and with the extended call. In both lists the enum value
// is the offset of the handle's id and also its slot in memHandle, so two handles must not share a
// value.
constexpr ARP_MEM SIMPLE_HANDLES[] = {ARP_MEM_HOST_ROUTE, ARP_MEM_TABLE, ARP_MEM_CACHE};

uint32_t ARP_CORE_PUB_InitMemHandle(ARP_COMP_CB *ctx)
{
    for (const ARP_MEM handle : GENERAL_HANDLES) {
        if (ZEL_HandleInitialize(ctx->CompCid, MEM_HANDLE_ID + handle, &ctx->memHandle[handle]) != 0) {
            // Handles made so far stay in their slots; ARP_CORE_PUB_DeInitMemHandle ends them when
            // the failed start is taken down.
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_CORE_PUB_InitMemHandleEx(ARP_COMP_CB *ctx)
{
    for (const ARP_MEM handle : SIMPLE_HANDLES) {
        if (ZEL_HandleInitialize_Ex(ctx->CompCid, MEM_HANDLE_ID + handle, 0, 2, &ctx->memHandle[handle]) != 0) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

void ARP_CORE_PUB_DeInitMemHandle(ARP_COMP_CB *ctx)
{
    // Walks the whole array and not the two lists, so a handle is ended whoever filled its slot. A
    // slot of 0 means there is none, which lets this work after a start that stopped halfway.
    // Clearing each slot means that a second call finds nothing to end.
    for (uint32_t &handle : ctx->memHandle) {
        if (handle) {
            ZEL_HandleFinalize(handle);
        }
        handle = 0;
    }
}

// Memory handles come first because the modules allocate from them. The first failure ends the
// start, and nothing is undone here: the caller answers with Arp_Destroy.
uint32_t ARP_CORE_PUB_Init(ARP_COMP_CB *ctx)
{
    if (ARP_CORE_PUB_InitMemHandle(ctx) != ARP_RESULT_OK || ARP_CORE_PUB_InitMemHandleEx(ctx) != ARP_RESULT_OK) {
        // Set only when a memory handle failed; a failing module does not touch it, so the two
        // cases can be told apart.
        ctx->HInitErr = ARP_RESULT_FAIL;
        return ARP_RESULT_FAIL;
    }
    for (const ARP_SUBMODE_REG &module : g_astArpSubModeBase) {
        if (module.init(ctx) != ARP_RESULT_OK) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

/// The context, what the platform calls, and where it calls it.
uint32_t CreateContext(uint32_t pid, uint32_t cid)
{
    ARP_COMP_CB *ctx = ARP_CONTEXT_Create(cid);
    if (!ctx) {
        return NO_CONTEXT;
    }
    // The later stages work with the ids kept here; the memory handles, for example, are created
    // for CompCid.
    ctx->CompPid = pid;
    ctx->CompCid = cid;
    // Both sequence numbers begin at 1, the chained assignment giving them the same value.
    ctx->backup->realSeqNo = ctx->backup->batchSeqNo = 1;
    ZEL_GetEnvValue(ZEL_ENV_LR, &ctx->LrID);
    if (RTF_PipeMsgProcessFuncRegister(cid, ARP_PipeProc) != 0) {
        return ARP_RESULT_FAIL;
    }
    // Arp_Destroy ends this subscription again as its first step.
    SSP_SubscribeCpuReliOvLoad(cid, OVERLOAD_NOTICES_ON);
    return ARP_RESULT_OK;
}

/// The middleware, the memory and all modules.
uint32_t ARP_InitCompStage2(uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx)
{
    if (!ctx) {
        return ARP_RESULT_FAIL;
    }
    constexpr uint32_t adapter[9] = {};
    // The three calls are all made before their results are tested together. Modules are begun
    // only when each of them returned 0.
    const bool hasFrame = QMB_Frame_Init(&ctx->frame, pid, cid, MODULE, ctx) == 0;
    const bool hasTimers = QMB_Frame_SetTmrInst(&ctx->frame, TIMER_INSTANCE) == 0;
    const bool hasAdapter = QMB_SSP_Init(&ctx->ssp, adapter, ctx) == 0;
    if (!hasFrame || !hasTimers || !hasAdapter) {
        QMB_Frame_DeInit(&ctx->frame);
        return ARP_RESULT_FAIL;
    }
    if (ARP_CORE_PUB_Init(ctx) != ARP_RESULT_OK) {
        // This runs the deinit of every row, also of those below the failed one, whose init was
        // not called. Each deinit must therefore cope with a module that was never set up.
        Arp_Destroy(ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

/// The stored configuration. What found no memory is tried again: here it harms nobody to set all of it once more.
/// After that management knows from the results what is missing, and the start goes on.
void Replay(uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx)
{
    // The limit on passes, so that lasting shortage cannot hold up the start. After the fourth
    // pass the start goes on even if something was refused in it.
    constexpr int TIMES = 4;
    ctx->isReplaying = true;
    for (int times = 0; times < TIMES; times++) {
        // The counter only matters by its change within one pass. If it goes from 5 to 7, another
        // pass follows; if that one leaves it at 7, the replay is done. Failed database readings
        // in ARP_COMMON_GetRecFromDB raise it too.
        const uint32_t refused = ctx->memRefused;
        // Done before each pass, the first included, since every pass sets the whole configuration
        // anew.
        for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
            ARP_MAC_DestoryMultiPByVr(&vr, ctx);  // each setting of such a MAC counts once
        }
        QMB_SMP_BuildRun(&ctx->smp, pid, cid, 1);
        if (ctx->memRefused == refused) {
            break;
        }
    }
    ctx->isReplaying = false;
}

/// The stored configuration, and what a patch wants to change.
uint32_t Configure(uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx)
{
    // Without a context only the replay and the restoring are left out; the two patch functions
    // are still called and the stage succeeds.
    if (ctx) {
        // Set before the replay, so that what runs within it already finds the flag.
        ctx->RecoveryFlag = 1;
        Replay(pid, cid, ctx);
        PM_RestorePmlibData(ctx->pm->library);
    }
    ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ctx);
    ARP_PAT_WillBePatchedFuncWhenPatchActive(ctx);
    return ARP_RESULT_OK;
}

}  // namespace

uint32_t Arp_Construct(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx)
{
    // Stage 0 does not read the context argument, as it is the one that creates it. Stage 1 fails
    // without a context, and a stage above 2 is refused.
    switch (stage) {
    case 0:
        return CreateContext(pid, cid);
    case 1:
        return ARP_InitCompStage2(pid, cid, ctx);
    case 2:
        return Configure(pid, cid, ctx);
    default:
        return ARP_RESULT_FAIL;
    }
}

uint32_t Arp_Destroy(ARP_COMP_CB *ctx)
{
    if (!ctx) {
        return ARP_RESULT_FAIL;
    }
    // Notices stop first, before the modules and their records go. The rest is the reverse of
    // stage 1: the modules while adapter and frame still exist, then the adapter, then the frame.
    // The context itself is not freed here.
    SSP_SubscribeCpuReliOvLoad(ctx->CompCid, OVERLOAD_NOTICES_OFF);
    ARP_CORE_PUB_DeInit(ctx);
    QMB_SSP_DeInit(&ctx->ssp);
    QMB_Frame_DeInit(&ctx->frame);
    return ARP_RESULT_OK;
}

uint32_t ARP_CORE_PUB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_BRAS_DeInit(ctx);  // the platform may end it later, but its records hold timers and memory of the modules
    // The test compares before it decrements, so the unsigned index runs from the last row to 0
    // and the body never sees a wrapped value: with 3 rows it is 2, 1, 0. Going upwards lets a
    // module still use in its deinit what the rows above it made.
    for (size_t row = std::size(g_astArpSubModeBase); row-- > 0;) {
        g_astArpSubModeBase[row].deinit(ctx);
    }
    // Only now, since the modules give back memory that belongs to these handles.
    ARP_CORE_PUB_DeInitMemHandle(ctx);
    return ARP_RESULT_OK;
}

// Any role but primary takes the second path, whether or not the board was primary before, so a
// stepDown must also cope with having nothing to end.
void ARP_CORE_PUB_ChangeRole(uint16_t role, ARP_COMP_CB *ctx)
{
    if (role == ARP_HA_PRIMARY) {
        // Set before the steps, so that the modules already see a primary board while they step
        // up.
        ctx->CompWorkMode = role;
        // From the first row on, so the one-second tick is started before any other module steps
        // up; on the way down it is the last to stop.
        for (const ARP_SUBMODE_REG &module : g_astArpSubModeBase) {
            module.stepUp(ctx);
        }
        // Comes after the loop: every module has stepped up by the time the subscription is made.
        ARP_SH_DISPATCH_SubsComp(0, ctx);
        return;
    }
    // Partners are left while all modules are still in their primary state.
    ARP_Partner_LeaveAll(ctx);
    for (size_t row = std::size(g_astArpSubModeBase); row-- > 0;) {
        g_astArpSubModeBase[row].stepDown(ctx);
    }
    ctx->CompWorkMode = role;  // last: only a primary clears alarms
    ARP_SH_DISPATCH_UnSubsComp(0, ctx);
}

// Configure calls this after its counterpart for deactivation and does not look at the result.
uint32_t ARP_PAT_WillBePatchedFuncWhenPatchActive(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}
