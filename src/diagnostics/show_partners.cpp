#include "diagnostics/show_partners.h"

#include "context.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "dux.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "statistics/arp_bas_stat.h"

namespace {

void Show(const ARP_PARTNER_ITEM &item, ARP_TextWriter &page)
{
    const struct {
        const char *label;
        uint32_t value;
    } fields[] = {
        {"ComType", item.ComType},
        {"Pid", item.Pid},
        {"LrId", item.LrId},
        {"VrId", item.VrId},
        {"NodeId", item.NodeId},
        {"CompStatus", item.CompStatus},
        {"ServiceState", item.ServiceState},
        {"PushState", item.PushState},
        {"SeqErrAckState", item.SeqErrAckState},
        {"BatchSeqNo", item.BatchSeqNo},
        {"ItemVer", item.ItemVer},
    };
    constexpr char LINE[] = "  %-15s= 0x%x \r\n";
    for (const auto &field : fields) {
        page.Add(LINE, field.label, field.value);
    }
    for (const ARP_PARTNER_CID_NODE &node : ARP_LIST_Each<&ARP_PARTNER_CID_NODE::link>(item.cids)) {
        page.Add(LINE, "Cid", node.Cid);
    }
    page.Add("  \r\n");
}

/// Shows one cache.
void ARP_MNT_Pri_GetMsgCache(const ARP_MSG_CACHE &cache, ARP_TextWriter &page)
{
    page.Add("  DstPid         = 0x%x \r\n", cache.DstPid)
        .Add("  FlowCtrlFlag   = %u \r\n", cache.FlowCtrlFlag)
        .Add("  MsgCacheType   = %u \r\n", cache.MsgCacheType)
        .Add("  TblType        = %u \r\n", cache.TblType)
        .Add("  TransNo        = %u \r\n", cache.TransNo)
        .Add("  FlowCtrlCnt    = %u \r\n", cache.FlowCtrlCnt)
        .Add("  ReFlowCtrlCnt  = %u \r\n", cache.ReFlowCtrlCnt)
        .Add("  SndSuccCnt     = %u \r\n", cache.SndSuccCnt)
        .Add("  SndFailCnt     = %u \r\n", cache.SndFailCnt);
    if (cache.retryTimer) {
        page.Add("  The timer is running \r\n");
    }
    page.Add("  TblNodesCnt    = %u \r\n", cache.table.count)
        .Add("  TnlNodesCnt    = %u \r\n", cache.tunnels.count)
        .Add("  GMacNodesCnt   = %u \r\n", cache.gatewayMacs.count)
        .Add("  stSessionTree  = %u \r\n", cache.sessions.count)
        .Add("  \r\n");
}

}  // namespace

uint32_t ARP_MNT_GetPartner(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc > 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data partner [ <pid> ] )\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiArgc == 1) {
        uint32_t pid = 0;
        if (DUX_StrToUint32(query->apcArgs[0], &pid) != 0) {
            page.Add("Info: Input pid index error.\r\n\r\n");
        } else if (const ARP_PARTNER_ITEM *item = ARP_Partner_GetItemByPid(pid, ctx)) {
            Show(*item, page);
        } else {
            page.Add("Info: The partner does not exist.\r\n\r\n");
        }
        return ARP_RESULT_OK;
    }
    if (ctx->partner->items.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (const auto *item = RecordAt<&ARP_PARTNER_ITEM::link>(ctx->partner->items, query->uiIndex)) {
        Show(*item, page);
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetMsgCache(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc > 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data msg-cashe [ <pid> ] )\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiArgc == 1) {
        uint32_t pid = 0;
        if (DUX_StrToUint32(query->apcArgs[0], &pid) != 0) {
            page.Add("Info: Input pid error.\r\n\r\n");
        } else if (const ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(pid, ctx)) {
            ARP_MNT_Pri_GetMsgCache(*cache, page);
        } else {
            page.Add("Info: The msg-cashe does not exist.\r\n\r\n");
        }
        return ARP_RESULT_OK;
    }
    if (ctx->cache->caches.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (const auto *cache = RecordAt<&ARP_MSG_CACHE::link>(ctx->cache->caches, query->uiIndex)) {
        ARP_MNT_Pri_GetMsgCache(*cache, page);
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPipeStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    static constexpr const char *NAMES[ARP_PIPE_STAT_COUNT] = {
        "LDMAVAI",          "LDMUNAVAI",           "LDMOPENFROMSUCCESS", "LDMOPENFROMFAIL", "LDMCLOSEFROM",
        "LLAAVAI",          "LLAUNAVAI",           "LLAOPENTOSUCCESS",   "LLAOPENTOFAIL",   "LLACLOSETO",
        "LLAREFUSEARPOPEN", "LLAACCEPTARPOPEN",    "TOKENSETFAIL",       "RCVCLOSEREQ",     "RCVCLOSERSP",
        "RCVDECONGESTION",  "RCVOPENREQACCEPTRSP",
    };
    if (query->uiArgc != 0) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data pipe-stat)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    for (size_t i = 0; i < ARP_PIPE_STAT_COUNT; i++) {
        page.Add("  %-20s = %u \r\n", NAMES[i], ctx->stat->pipe[i]);
    }
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetLlaPipeInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 0) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data pipe-info)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_PIPE_BLOCK &block = *ctx->pipe;
    if (query->uiIndex == 0) {
        page.Add("  LLA SendPipeId      = 0x%x \r\n", block.SendPipeId)
            .Add("  LLA SendServiceId   = 0x%x \r\n", block.SendServiceId)
            .Add("  LLA SendPipeStatus  = 0x%x \r\n", block.SendPipeStatus)
            .Add("  LLA RevPipeId       = 0x0 \r\n")  // the adapter opens none towards us
            .Add("  LLA RevServiceId    = 0x0 \r\n");
        if (block.retryTimer) {
            page.Add("  the LLA pipe timer is running \r\n")
                .Add("  LLA PipeReopenCnt   = 0x%x \r\n", block.PipeReopenCnt);
        }
        page.Add("  \r\n");
    }
    if (const auto *node = RecordAt<&ARP_PIPE_NODE::link>(block.nodes, query->uiIndex)) {
        page.Add("  Pid                 = 0x%x \r\n", node->Pid)
            .Add("  RevPipeId           = 0x%x \r\n", node->RevPipeId)
            .Add("  RevServiceId        = 0x%x \r\n", node->RevServiceId)
            .Add("  SendPipeId          = 0x0 \r\n")  // nothing is sent to these peers
            .Add("  SendServiceId       = 0x0 \r\n")
            .Add("  SendPipeStatus      = 0x0 \r\n")
            .Add("  \r\n");
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}
