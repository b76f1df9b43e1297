#include "frame/jobs.h"

#include "access/arp_bas_eum.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_if_msg_proc.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/message.h"
#include "frame/route_manager.h"
#include "frame/pushed_data.h"
#include "interface/arp_bas_ifm.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/arp_bas_vxlan_fsm.h"
#include "overlay/arp_vstm_producer.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_cor_telemetry.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_delete.h"

namespace {

struct JobKind {
    uint32_t type;
    uint32_t attribute;
    const char *name;
    void (*proc)(uintptr_t argument, ARP_COMP_CB *ctx);
};

constexpr JobKind g_astARPJobProcTbl[] = {
    {ARP_JOB_CACHE, 7, "CACHE", [](uintptr_t argument, ARP_COMP_CB *ctx) { ARP_CACHE_ProcJob(argument, ctx); }},
    {ARP_JOB_TABLE, 7, "PROTABLE", [](uintptr_t argument, ARP_COMP_CB *ctx) { ARP_TABLE_ProcJob(argument, ctx); }},
    {ARP_JOB_SUPP, 7, "PROLSUPP", [](uintptr_t argument, ARP_COMP_CB *ctx) { ARP_TABLE_ProcSuppTbl(argument, ctx); }},
    {ARP_JOB_DFS, 7, "ARPDFS", [](uintptr_t argument, ARP_COMP_CB *ctx) { ARP_DFS_ProcJob(argument, ctx); }},
    {ARP_JOB_SPREAD, 7, "SPREAD", [](uintptr_t argument, ARP_COMP_CB *ctx) { ARP_IFNET_ProcSpreadJob(argument, ctx); }},
};

constexpr uint32_t PROTECT_SECONDS = 5;
constexpr uint32_t WAKE_UP_LENGTH = 8, WAKE_UP_CATEGORY = 1;
constexpr uint32_t WAKE_UP_FAILED = 15;

/// Jobs are ready: the component wakes itself with a message.
uint32_t SendWakeUp(ARP_COMP_CB *ctx)
{
    ARP_OutMessage message(DMS_MsgAllocWithCategory(ctx->CompPid, WAKE_UP_LENGTH, WAKE_UP_CATEGORY));
    if (!message) {
        return WAKE_UP_FAILED;
    }
    message.Write().U16(WAKE_UP_LENGTH);
    return message.Send(ctx->CompCid, ARP_SUBINTF_JOB) == 0 ? 0 : WAKE_UP_FAILED;
}

uint32_t Run(uint32_t type, uintptr_t argument, ARP_COMP_CB *ctx, uint32_t *result)
{
    if (type >= ARP_JOB_COUNT) {
        return ARP_RESULT_OK;
    }
    ctx->job->job[type] = 0;  // first, so that the job can schedule its successor
    g_astARPJobProcTbl[type].proc(argument, ctx);
    *result = ARP_RESULT_FAIL;
    return ARP_RESULT_OK;
}

/// In case a wake-up got lost, or the platform refused something.
void Protect(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_MakeUp(ctx);
    ARP_CACHE_MakeUp(ctx);
    ARP_P_Vstm_MakeUp(ctx);
    ARP_SOCK_MakeUp(ctx);
    ARP_IFM_MakeUp(ctx);
    ARP_TBL_MakeUpTies(ctx);
    ARP_KPI_MakeUp(ctx);
    ARP_TLMT_MakeUp(ctx);
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_EVPN_VSTM_MakeUp(ctx);
        ARP_VXLAN_MakeUp(ctx);
        ARP_SH_DISPATCH_MakeUpPushes(ctx);
        ARP_EUM_MakeUp(ctx);
        ARP_MSG_PUB_MakeUpServicesRm(ctx);
    }
    ARP_TABLE_RetryParked(ctx);
    if (ctx->job->library) {
        for (uint32_t type = 0; type < ARP_JOB_COUNT; type++) {
            if (ctx->job->refused[type]) {
                ARP_COR_JOB_Create(type, 0, ctx);
            }
        }
        ZEL_JOB_TriggerSchedule(ctx->job->library);
    } else {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP SCH JOB_ ProtectTimerOut_ fail!");
    }
}

}  // namespace

uint32_t ARP_SCH_JOB_Init(ARP_COMP_CB *ctx)
{
    ARP_JOB_BLOCK &block = *ctx->job;
    block = {};
    if (ZEL_JOB_Init2(ctx->memHandle[ARP_MEM_JOB], g_aucZelMemPt[0], 1, SendWakeUp, ctx, 0xFFFFFFFF, Run,
                      &block.library) != 0) {
        block.library = 0;
        return ARP_RESULT_FAIL;
    }
    for (const JobKind &kind : g_astARPJobProcTbl) {
        if (ZEL_JOB_RegisterType(block.library, kind.type, kind.attribute) != 0) {
            ZEL_JOB_Terminate(block.library);
            block.library = 0;
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_TIMER_PUB_CreateTimer(PROTECT_SECONDS, Protect, 0, 0, ARP_TIMER_PERIODIC, &block.protectTimer, ctx);
}

uint32_t ARP_SCH_JOB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_JOB_BLOCK &block = *ctx->job;
    if (block.library) {
        for (uint32_t &job : block.job) {
            if (job) {
                ZEL_JOB_Delete(block.library, job);
            }
            job = 0;
        }
        ZEL_JOB_Terminate(block.library);
        block.library = 0;
    }
    ARP_TIMER_PUB_RemoveTimer(&block.protectTimer, ctx);
    return ARP_RESULT_OK;
}

void ARP_COR_JOB_Create(uint32_t type, uintptr_t argument, ARP_COMP_CB *ctx)
{
    ARP_JOB_BLOCK &block = *ctx->job;
    if (type >= ARP_JOB_COUNT || !block.library || block.job[type]) {
        return;
    }
    block.refused[type] =
        ZEL_JOB_Create(block.library, g_astARPJobProcTbl[type].name, type, argument, &block.job[type]) != 0;
    if (block.refused[type]) {
        block.job[type] = 0;
    }
}
