#include "diagnostics/show_services.h"

#include <cstring>

#include "access/arp_bas_eum.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/health_records.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifm.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "statistics/arp_bas_log.h"
#include "statistics/limit_alarms.h"

namespace {

void ARP_MNT_Pri_GetFesSubData(ARP_TextWriter &page, const ARP_FES_SUB_NODE &subscriber)
{
    const ARP_FES_TBL_NODE *events = ARP_FES_LookTblNode(&subscriber, ARP_FES_DATA_EVENT);
    ARP_MNT_AddLines(page, {{"CommPid", subscriber.CommPid},
                            {"MsgTranNo", subscriber.MsgTranNo},
                            {"RealSeqNo", subscriber.RealSeqNo},
                            {"BatchSeqNo", subscriber.BatchSeqNo},
                            {"UpdateArpCnt", subscriber.UpdateArpCnt},
                            {"DelArpCnt", subscriber.DelArpCnt},
                            {"UpdatMffMacCnt", subscriber.UpdatMffMacCnt},
                            {"DelMffMacCnt", subscriber.DelMffMacCnt},
                            {"IsEventSent", events && events->InSmooth >= ARP_FES_END_SENT},
                            {"VerifySndTimer", static_cast<uint32_t>(subscriber.VerifySndTimer)},
                            {"VerifyStopTimer", static_cast<uint32_t>(subscriber.VerifyStopTimer)},
                            {"DataType", subscriber.DataType},
                            {"ProcFlag", subscriber.ProcFlag},
                            {"VerifySndSecond", subscriber.VerifySndSecond}});
    for (const ARP_FES_TBL_NODE &table : ARP_LIST_Each<&ARP_FES_TBL_NODE::link>(subscriber.tables)) {
        ARP_MNT_AddLines(page, {{"TblId", table.TblId}, {"InSmooth", table.InSmooth}});
    }
    page.Add("  \r\n");
}

/// The text of a health record in a column of its own; the lines behind the first one are indented.
void AddColumn(ARP_TextWriter &page, const char *text)
{
    constexpr size_t WIDTH = 44;
    const size_t length = std::strlen(text);
    if (length <= WIDTH) {
        page.Add("%s", text);
        return;
    }
    page.Add("%.*s\n", int{WIDTH}, text);
    for (size_t start = WIDTH; start <= length; start += WIDTH) {
        page.Add("%39s%.*s\n", "", int{WIDTH}, text + start);
    }
}

void ARP_MNT_Pri_ComposePadsInfo(ARP_TextWriter &page, uint32_t type, const ARP_PADS_DETAIL_NODE &detail)
{
    const char *name = ARP_PADS_GetExcpType(type);
    const ZEL_SYSTIME &time = detail.startTime;
    page.Add("\n%-20s %02u-%02u %02u:%02u:%02u    ", name ? name : "", time.month, time.day, time.hour, time.minute,
             time.second);
    AddColumn(page, detail.text);
}

}  // namespace

uint32_t ARP_MNT_GetFesInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "fes-info", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_FES_BLOCK &block = *ctx->fes;
    if (const ARP_FES_SUB_NODE *subscriber = RecordAt<&ARP_FES_SUB_NODE::link>(block.subscribers, query->uiIndex)) {
        ARP_MNT_Pri_GetFesSubData(page, *subscriber);
        query->uiEnd = 0;
        return ARP_RESULT_OK;
    }
    if (block.waitAckTimer) {
        page.Add("  The wait ack timer is running. \r\n\r\n");
    }
    if (block.subscribers.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetIfmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "ifm-info", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_IFM_BLOCK &block = *ctx->ifm;
    if (query->uiIndex == 0) {
        ARP_MNT_AddLines(page, {{"RegisterIfm", block.RegisterIfm},
                                {"RegIfmNum", block.RegIfmNum},
                                {"UnRegIfmNum", block.UnRegIfmNum},
                                {"Cnt", block.Cnt}});
        page.Add("%s  \r\n", block.subsTimer ? "  The subscribe timer is running. \r\n" : "");
    }
    if (const auto *subscription = RecordAt<&ARP_IFM_SUBS_NODE::node>(block.subscriptions, query->uiIndex)) {
        const ARP_IFM_KEY &key = subscription->key;
        page.Add("  KeyType    = %u \r\n", key.KeyType)
            .Add("  IfInfoType = %u \r\n", key.IfInfoType)
            .Add("  IfIndex    = %u \r\n", key.IfIndex)
            .Add("  VlanId     = %u \r\n", key.VlanId)
            .Add("  VsId       = %u \r\n", key.VsId)
            .Add("  OperType   = %u \r\n", subscription->OperType)
            .Add("  SndFlag    = %u \r\n", subscription->SndFlag)
            .Add("  \r\n");
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetRMSerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "rm-ser", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_RM_BLOCK &block = *ctx->rm;
    if (query->uiIndex == 0) {
        ARP_MNT_AddLines(page, {{"ServiceCnt", block.services.count},
                                {"ServiceTimerId", static_cast<uint32_t>(block.applyTimer)},
                                {"SubRmTblCnt", block.routes.count}});
        page.Add("  \r\n");
    }
    if (const auto *service = RecordAt<&ARP_RM_APP_SER_NODE::link>(block.services, query->uiIndex)) {
        ARP_MNT_AddLines(page, {{"Vrfindex", service->key.vrfIndex},
                                {"VrIndex", service->key.vrId},
                                {"IfNum", service->ifCount},
                                {"ApplySerViceFlag", service->state}});
        page.Add("  \r\n");
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetRMSubInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LONGEST = 30;  // seconds
    if (!ARP_MNT_ReadNumbers(page, query, "rm-sub", {})) {
        return ARP_RESULT_OK;
    }
    const DUX_RBT_TREE &routes = ctx->rm->routes;
    if (const auto *route = RecordAt<&ARP_RM_LOCAL_RT_ENTRY::node>(routes, query->uiIndex)) {
        const uint32_t seconds = ARP_TIMER_PUB_GetRemainTmr(route->timer, ctx) / 1000;
        ARP_MNT_AddLines(page, {{"IpAddr", route->key.ipAddr},
                                {"VrfIndex", route->key.vrfIndex},
                                {"VrIndex", route->key.vrId},
                                {"IfnetIndex", route->outIfIndex},
                                {"RmEntryFlag", route->state},
                                {"StorePktCnt", route->packets.count},
                                {"Timeout(s)", seconds < LONGEST ? seconds : LONGEST, true}});
        query->uiEnd = 0;
    } else if (routes.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetArpLimitAlarm(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (const auto *alarm = RecordAt<&ARP_IF_LIMIT_ALARM::link>(ctx->log->limitAlarms, query->uiIndex)) {
        page.Add("  ARP Limit Alarm [VrId=%u IfIndex=%u Limit=%u Learn=%u Threshold=%u]\r\n", alarm->vrId,
                 alarm->ifIndex, alarm->limit, alarm->learntNum, alarm->percent);
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPadsInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t KEPT_SECONDS = 30 * 24 * 3600;
    if (!ARP_MNT_ReadNumbers(page, query, "pads", {}) || !ARP_PADS_IsFunctionEnable(ctx)) {
        return ARP_RESULT_OK;
    }
    uint32_t index = query->uiIndex;
    for (ARP_PADS_RECORD &record : ARP_LIST_Each<&ARP_PADS_RECORD::link>(ctx->pads->exceptions)) {
        for (ARP_PADS_DETAIL_NODE &detail : ARP_LIST_Each<&ARP_PADS_DETAIL_NODE::link>(record.details)) {
            if (index-- != 0) {
                continue;
            }
            ARP_MNT_Pri_ComposePadsInfo(page, record.type, detail);
            query->uiEnd = 0;
            if (ARP_TIMER_PUB_GetCurSecond() - detail.createSecond > KEPT_SECONDS) {
                ARP_LIST_Free<&ARP_PADS_DETAIL_NODE::link>(record.details, detail);
                query->uiStep = 0;  // the next one takes its place
            }
            return ARP_RESULT_OK;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetEumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "eum-info", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_EUM_SESSION &session = *ctx->eum;
    const uint32_t *counts = session.auiMsgCnt;
    ARP_MNT_AddLines(page, {{"EumPushState", session.ucPushState},
                            {"SeqErrAckState", session.ucSeqErrAckState},
                            {"BatchSeqNo", session.uiBatchSeqNo, true},
                            {"RealSeqNo", session.uiRealSeqNo, true},
                            {"ItemVer", session.uiItemVer, true},
                            {"EumAuthState", session.ucAuthState},
                            {"SndAssCnt", counts[ARP_EUM_SENT_ASSOCIATION], true},
                            {"AckAssSuccCnt", counts[ARP_EUM_PASSED], true},
                            {"AckAssFailCnt", counts[ARP_EUM_FAILED], true},
                            {"SndDeassCnt", counts[ARP_EUM_SENT_DEASSOCIATION], true},
                            {"AckDeassCnt", counts[ARP_EUM_DEASSOCIATED], true},
                            {"NotiDeassCnt", counts[ARP_EUM_NOTIFIED], true},
                            {"SndMsgCnt", counts[ARP_EUM_SENT_MESSAGES], true},
                            {"RcvMsgCnt", counts[ARP_EUM_RECEIVED_MESSAGES], true},
                            {"TotalVerifyNum", session.uiTotalVerifyNum, true},
                            {"MaxVerifyNum", session.uiMaxVerifyNum, true},
                            {"VerifySndSecond", session.uiVerifySndSecond, true}});
    page.Add("  VerifyBeginTime = %s  \r\n", ARP_TimeText(session.verifyBeginTime).text);
    page.Add("  VerifyEndTime   = %s  \r\n", ARP_TimeText(session.verifyEndTime).text);
    if (session.verifyCursor.ifIndex) {
        const ARP_TBL_KEY &key = session.verifyCursor.key;
        page.Add("  IfIndex(Cursor) = %u \r\n", session.verifyCursor.ifIndex)
            .Add("  IpAddr(Cursor)  = %s \r\n", ARP_IpText(key.IpAddr).text)
            .Add("  VrIndex(Cursor) = %u \r\n", key.VrIndex)
            .Add("  VrfIndex(Cursor)= %u \r\n", key.VrfIndex);
    } else {
        page.Add("  Cursor          = NULL \r\n");
    }
    page.Add("%s", session.uiSeqErrTimer ? "  The seqerr timer is running.\r\n" : "")
        .Add("%s", session.uiSmoothTimer ? "  The smooth timer is running. \r\n" : "")
        .Add("%s", session.uiVerifyTimer ? "  The verify timer is running. \r\n" : "")
        .Add("%s", session.uiVerifyDataTimer ? "  The verify Data timer is running. \r\n" : "")
        .Add("  BdRegState = %u \r\n  \r\n", session.ucBdRegState);
    return ARP_RESULT_OK;
}
