#include "statistics/arp_cor_pm.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/wire.h"
#include "pm.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint32_t NODE_CLASS = 0x08590011;  // what came through each forwarding node
constexpr uint32_t NODE_KEY = 15;
constexpr uint32_t TIMER_KIND = 0xFFFFFFFE;
constexpr uint32_t ANSWERED = 0, NO_MORE = 1;

uint32_t ARP_COR_PM_StartCollect(void *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_StopCollect(void *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COR_PM_Collect(void *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_COR_PM_EncapStatData(uint8_t (&sample)[32], const ARP_STAT_FENODE &node, ARP_COMP_CB *ctx)
{
    const uint32_t *counter = node.pkt.counter;
    const uint32_t illegal = counter[ARP_PKT_STAT_CHKHEAD] + counter[ARP_PKT_STAT_CHKSRCMAC] +
                             counter[ARP_PKT_STAT_CHKIP] + counter[ARP_PKT_STAT_IPNETORBROADCAST];
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_EncapStatData Entry. FeNodeId = 0x%x, Total = 0x%x, IllTotal = 0x%x ",
                        node.feNodeId, node.rcvTotal, illegal);
    HostWriter(sample, sizeof sample).U32(node.rcvTotal).U32(0).U32(illegal);
}

uint32_t Answer(const ARP_STAT_FENODE *node, void *collection, PM_KEY *key, void **result, ARP_COMP_CB *ctx)
{
    constexpr uint8_t TYPES[] = {2, 2, 2, 2};
    if (!node) {
        return NO_MORE;
    }
    *key = {NODE_KEY, node->feNodeId};
    uint8_t sample[32] = {};
    ARP_COR_PM_EncapStatData(sample, *node, ctx);
    *result =
        PM_CreateSampleDataAndIdKeyTlv(collection, 0, sample, sizeof sample, TYPES, sizeof TYPES, key, sizeof *key);
    return ANSWERED;
}

uint32_t ARP_COR_PM_CollectFirst(void *collection, PM_KEY *key, void **result, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_CollectFirst Entry.");
    if (!key) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_CollectFirst pstPMKey is NULL.");
        return NO_MORE;
    }
    const uint32_t answer =
        Answer(ARP_LIST_First<&ARP_STAT_FENODE::link>(ctx->stat->feNodes), collection, key, result, ctx);
    ARP_Debug_EventText(0, 0, 0, ctx, "Leave ARP_COR_PM_CollectFirst.");
    return answer;
}

uint32_t ARP_COR_PM_CollectNext(void *collection, const PM_KEY *current, PM_KEY *key, void **result, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_CollectNext Entry.");
    if (!current || !key) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_CollectNext pstCurKey is NULL.");
        return NO_MORE;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP_COR_PM_CollectNext Entry. CurFenode = x%x ", current->feNodeId);
    const ARP_LIST &nodes = ctx->stat->feNodes;
    for (const ARP_STAT_FENODE &node : ARP_LIST_Each<&ARP_STAT_FENODE::link>(nodes)) {
        if (node.feNodeId == current->feNodeId) {
            return Answer(ARP_LIST_Next<&ARP_STAT_FENODE::link>(nodes, &node), collection, key, result, ctx);
        }
    }
    return NO_MORE;
}

}  // namespace

uint32_t ARP_COR_PM_Init(ARP_COMP_CB *ctx)
{
    const PM_PARA parameter = {
        .pid = ctx->CompPid,
        .cid = ctx->CompCid,
        .timerQueue = ctx->frame.timerQueue,
        .memHandle = ctx->memHandle[ARP_MEM_DEPLOY],
        .timerKind = TIMER_KIND,
        .ctx = ctx,
        .startCollect = ARP_COR_PM_StartCollect,
        .stopCollect = ARP_COR_PM_StopCollect,
        .collect = ARP_COR_PM_Collect,
        .collectFirst = ARP_COR_PM_CollectFirst,
        .collectNext = ARP_COR_PM_CollectNext,
        .classCount = 1,
        .classes = &NODE_CLASS,
        .zero = {},
    };
    ctx->pm->library = PM_InitLib(&parameter);
    return ctx->pm->library ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_COR_PM_DeInit(ARP_COMP_CB *ctx)
{
    if (const uintptr_t library = ctx->pm->library) {
        PM_METRY_UnRegisterClassFunc(ARP_PM_CLASS_TOTALS, library);
        PM_METRY_UnRegisterClassFunc(ARP_PM_CLASS_DYNAMIC, library);
        PM_DestroyLib(library);
    }
    *ctx->pm = {};
    return ARP_RESULT_OK;
}

void ARP_COR_PM_TimeOut(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t RECORDS_AT = 8, RECORD_LENGTH = 20;
    const uintptr_t library = ctx->pm->library;
    if (!library) {
        return;
    }
    HostReader timers(message);
    const uint32_t count = timers.U32(4);
    for (uint32_t i = 0; i < count; i++) {
        const uint8_t *record = timers.Bytes(RECORDS_AT + i * RECORD_LENGTH, RECORD_LENGTH);
        if (!record) {
            return;
        }
        if (PM_IsPmLibTimerMsg(record, library)) {
            PM_RecvTimerMsg(record, library);
        }
    }
}

uint32_t ARP_COR_PM_IsSupported(const ARP_COMP_CB *ctx)
{
    return ctx->pm->library ? PM_METRY_GetSupportFlag(ctx->pm->library) & 1 : 0;
}
