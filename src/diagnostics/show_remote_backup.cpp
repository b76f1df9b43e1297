#include "diagnostics/show_remote_backup.h"

#include <algorithm>
#include <iterator>

#include "backup/arp_bas_rbp.h"
#include "backup/remote_requests.h"
#include "backup/remote_roles.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"

namespace {

struct Count {
    const char *name;
    uint32_t value;
};

void AddCounts(ARP_TextWriter &page, std::initializer_list<Count> counts, const char *end = "")
{
    for (const Count &count : counts) {
        page.Add("  %-23s = %u\r\n", count.name, count.value);
    }
    page.Add("%s", end);
}

/// The profile that a command names, or null after it wrote what is wrong.
ARP_RBP_CB *ReadProfile(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, const char *usage, ARP_COMP_CB *ctx)
{
    uint32_t index = 0;
    if (!ARP_MNT_ReadNumbers(page, query, usage, {{&index, "rbpIndex"}})) {
        return nullptr;
    }
    ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(index, ctx);
    if (!profile) {
        page.Add("Info: The RBP does not exist.\r\n\r\n");
    }
    return profile;
}

void ShowProfile(ARP_TextWriter &page, const ARP_RBP_CB &profile)
{
    const uint32_t *num = profile.msgNum;
    AddCounts(page,
              {{"RbpIndex", profile.RbpIndex},
               {"BackupId", profile.BackupId},
               {"BackupState", profile.BackupState},
               {"ChannelState", profile.ChannelState},
               {"Version", profile.Version}},
              "\r\n");
    AddCounts(page,
              {{"RcvTcpStateNum", profile.RcvTcpStateNum},
               {"LastTcpState", profile.LastTcpState},
               {"RcvVersionNum", profile.RcvVersionNum},
               {"LastVersion", profile.LastVersion},
               {"RcvRgmNotifyNum", profile.RcvRgmNotifyNum},
               {"LastRgmEvent", profile.LastRgmEvent}},
              "\r\n");
    AddCounts(page, {{"SndRegTcpNum", profile.SndRegTcpNum},
                     {"SndUnRegTcpNum", profile.SndUnRegTcpNum},
                     {"SndLastTcpSrvType", profile.SndLastTcpSrvType},
                     {"SndCurTcpSrvType", profile.SndCurTcpSrvType},
                     {"SndRegNegNum", profile.SndRegNegNum},
                     {"SndUnRegNegNum", profile.SndUnRegNegNum},
                     {"SndLastNegSrvType", profile.SndLastNegSrvType},
                     {"SndLastNegSrvOption", profile.SndLastNegSrvOption},
                     {"SndCurNegSrvType", profile.SndCurNegSrvType},
                     {"SndCurNegSrvOption", profile.SndCurNegSrvOption},
                     {"RcvV1ReqByIfNum", num[ARP_RBP_RCV_V1_REQ_BY_IF]},
                     {"RcvV1ReqByProfileNum", num[ARP_RBP_RCV_V1_REQ_BY_PROFILE]},
                     {"RcvV2ReqByIfNum", num[ARP_RBP_RCV_V2_REQ_BY_IF]},
                     {"RcvV2ReqByProfileNum", num[ARP_RBP_RCV_V2_REQ_BY_PROFILE]},
                     {"RcvV2ReqAckByIfNum", num[ARP_RBP_RCV_V2_ACK_BY_IF]},
                     {"RcvV2ReqAckByRbpNum", num[ARP_RBP_RCV_V2_ACK_BY_PROFILE]},
                     {"RcvUpdateEntryNum", num[ARP_RBP_RCV_UPDATE]},
                     {"RcvDeleteEntryNum", num[ARP_RBP_RCV_DELETE]},
                     {"RcvDelByIfNum", num[ARP_RBP_RCV_DELETE_BY_IF]},
                     {"RcvV1DataMsgNum", num[ARP_RBP_RCV_V1_DATA]},
                     {"RcvV2DataMsgNum", num[ARP_RBP_RCV_V2_DATA]},
                     {"SndV1ReqByIfNum", num[ARP_RBP_SND_V1_REQ_BY_IF]},
                     {"SndV1ReqByProfileNum", num[ARP_RBP_SND_V1_REQ_BY_PROFILE]},
                     {"SndV2ReqByIfNum", num[ARP_RBP_SND_V2_REQ_BY_IF]},
                     {"SndV2ReqByProfileNum", num[ARP_RBP_SND_V2_REQ_BY_PROFILE]},
                     {"SndV2ReqAckByIfNum", num[ARP_RBP_SND_V2_ACK_BY_IF]},
                     {"SndV2ReqAckByProfileNum", num[ARP_RBP_SND_V2_ACK_BY_PROFILE]},
                     {"SndUpdateEntryNum", num[ARP_RBP_SND_UPDATE]},
                     {"SndDeleteEntryNum", num[ARP_RBP_SND_DELETE]},
                     {"SndDelByIfNum", num[ARP_RBP_SND_DELETE_BY_IF]},
                     {"SndV1DataMsgNum", num[ARP_RBP_SND_V1_DATA]},
                     {"SndV2DataMsgNum", num[ARP_RBP_SND_V2_DATA]},
                     {"DropMsgIfNotExistNum", num[ARP_RBP_NO_INTERFACE]},
                     {"DropReqAckFlowCtrlNum", num[ARP_RBP_REPLY_FAILED]}});
}

void AddSmoothTime(ARP_TextWriter &page, const char *name, const ZEL_SYSTIME &time)
{
    if (time.year == 0) {
        page.Add("            %s  = --\r\n", name);
    } else {
        page.Add("            %s  = [%04u-%02u-%02u %02u:%02u:%02u:%03u]\r\n", name, time.year, time.month, time.day,
                 time.hour, time.minute, time.second, time.millisecond);
    }
}

void ShowInterface(ARP_TextWriter &page, const ARP_IFNET &ifnet)
{
    page.Add("  [If-Info:]IfIndex  = %u  BackupState  = %u  MinPVid  = %u  MinCVid  = %u  IsReqStatus = %u\r\n",
             ifnet.IfIndex, ifnet.backupState, ifnet.MinPeVid, ifnet.MinCeVid, ifnet.rbpRequestPending);
    if (!ifnet.rbpCb) {
        return;
    }
    const ARP_IF_RBP_CB &backup = *ifnet.rbpCb;
    for (const auto &[name, value] :
         std::initializer_list<Count>{{"CurSmoothFlag", backup.smoothFlags},
                                      {"CurBackupRunStatus", ARP_RBP_GetSmoothState(&ifnet)},
                                      {"SndSmoothBeginNum", backup.beginsSent},
                                      {"SndSmoothEndNum", backup.endsSent},
                                      {"RcvSmoothBeginNum", backup.beginsReceived},
                                      {"RcvSmoothEndNum", backup.endsReceived},
                                      {"DelBackupEntryByVerNum", backup.DelBackupEntryByVerNum},
                                      {"BatchSeq", ARP_RBP_GetSmoothNum(&ifnet)},
                                      {"BatchFailCnt", backup.mismatches},
                                      {"LastBatchFailNum", backup.lastMismatches},
                                      {"LastBatchFailMsgSeq", backup.failedSequence},
                                      {"LastBatchFailSeq", backup.failedNum},
                                      {"EntryVer", backup.itemVersion}}) {
        page.Add("            %s  = %u\r\n", name, value);
    }
    AddSmoothTime(page, "smoothStartTime", backup.beginTime);
    AddSmoothTime(page, "smoothEndTime", backup.endTime);
    if (backup.isAlarmed) {
        page.Add("            IsAlarm  = %u\r\n", backup.isAlarmed);
    }
}

/// Sets a time to what a command gives, within its bounds.
bool SetTime(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, const char *usage, const char *name,
             uint32_t longest, uint32_t *seconds)
{
    constexpr uint32_t SHORTEST = 600;
    uint32_t given = 0;
    if (!ARP_MNT_ReadNumbers(page, query, usage, {{&given, name}})) {
        return false;
    }
    if (given < SHORTEST || given > longest) {
        page.Add("Info: Input %s error.\r\n\r\n", name);
        return false;
    }
    *seconds = given;
    return true;
}

constexpr struct {
    const char *word;
    uint8_t role;
} ROLES[] = {
    {"backup", ARP_RBP_BACKUP},
    {"receive", ARP_RBP_RECEIVE},
    {"deassert", ARP_RBP_DEASSERTED},
};

}  // namespace

uint32_t ARP_MNT_GetRbpInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_RBP_CB *profile = ReadProfile(page, query, "rbp <rbpIndex>", ctx);
    if (!profile) {
        return ARP_RESULT_OK;
    }
    const uint32_t index = query->uiIndex, interfaces = profile->interfaces.count;
    if (index == 0) {
        ShowProfile(page, *profile);
        query->uiEnd = 0;
    } else if (const ARP_IFNET *ifnet = RecordAt<&ARP_IFNET::rbpLink>(profile->interfaces, index - 1)) {
        ShowInterface(page, *ifnet);
        query->uiEnd = 0;
    } else if (const auto *request = RecordAt<&ARP_RBP_REQ_NODE::link>(profile->requests, index - 1 - interfaces)) {
        page.Add("  [Req-Info:] ReqType  = %u  BackupId  = %u  PVid  = %u  CVid  = %u\r\n", request->kind,
                 request->key.backupId, request->key.peVid, request->key.ceVid);
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBackupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "backup-info", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_RBP_BLOCK &rbp = *ctx->rbp;
    AddCounts(page, {{"Register", rbp.registered},
                     {"FlowCtrlFlag", rbp.flowControl},
                     {"AliveInterval", rbp.aliveInterval},
                     {"ExpireTime", rbp.expireTime},
                     {"AutoBackupTime", rbp.autoBackupTime},
                     {"RcvSeqNo", rbp.rcvSeqNo},
                     {"SndSeqNo", rbp.sndSeqNo},
                     {"TransNo", rbp.serviceSeqNo},
                     {"SrvTimerID", static_cast<uint32_t>(rbp.registerTimer)},
                     {"DataTimerID", static_cast<uint32_t>(rbp.backupTimer)},
                     {"AutoBackupTimerID", static_cast<uint32_t>(rbp.autoBackupTimer)},
                     {"RbpNum", rbp.profiles.count},
                     {"BufferNum", rbp.changes.count},
                     {"ReqSmoothNum", rbp.requests.count},
                     {"SrvNum", rbp.services.count},
                     {"RcvDataTimerNum", rbp.backupTickNum},
                     {"FlowCtrlNum", rbp.flowCtrlNum},
                     {"FlowCtrlRelNum", rbp.flowCtrlReleaseNum},
                     {"SndBackupRate", rbp.sentEntryNum},
                     {"RcvBackupRate", rbp.receivedEntryNum},
                     {"RcvSeqErrNum", rbp.errorNotifyNum}});
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBackupRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "backup-rate", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_RBP_BLOCK &rbp = *ctx->rbp;
    const uint32_t seconds = std::size(rbp.receivedRate);
    page.Add("  ");
    for (uint32_t i = 0; i < seconds; i++) {
        page.Add(i + 1 < seconds ? "%u => " : "%u\r\n", rbp.receivedRate[(rbp.rateIndex + i) % seconds]);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetRBStatistics(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr struct {
        const char *name;
        ARP_RBP_STAT index;
    } COUNTERS[] = {
        {"RcvV1ReqByIfNum", ARP_RBP_RCV_V1_REQ_BY_IF},
        {"RcvV1ReqByProfileNum", ARP_RBP_RCV_V1_REQ_BY_PROFILE},
        {"RcvV2ReqByIfNum", ARP_RBP_RCV_V2_REQ_BY_IF},
        {"RcvV2ReqByProfileNum", ARP_RBP_RCV_V2_REQ_BY_PROFILE},
        {"RcvV2ReqAckByIfNum", ARP_RBP_RCV_V2_ACK_BY_IF},
        {"RcvV2ReqAckByRbpNum", ARP_RBP_RCV_V2_ACK_BY_PROFILE},
        {"RcvV1DataMsgNum", ARP_RBP_RCV_V1_DATA},
        {"RcvV2DataMsgNum", ARP_RBP_RCV_V2_DATA},
        {"RcvUpdateEntryNum", ARP_RBP_RCV_UPDATE},
        {"RcvDeleteEntryNum", ARP_RBP_RCV_DELETE},
        {"RcvDeleteByIfNum", ARP_RBP_RCV_DELETE_BY_IF},
        {"SndV1ReqByIfNum", ARP_RBP_SND_V1_REQ_BY_IF},
        {"SndV1ReqByProfileNum", ARP_RBP_SND_V1_REQ_BY_PROFILE},
        {"SndV2ReqByIfNum", ARP_RBP_SND_V2_REQ_BY_IF},
        {"SndV2ReqByProfileNum", ARP_RBP_SND_V2_REQ_BY_PROFILE},
        {"SndV2ReqAckByIfNum", ARP_RBP_SND_V2_ACK_BY_IF},
        {"SndV2ReqAckByProfileNum", ARP_RBP_SND_V2_ACK_BY_PROFILE},
        {"SndV1DataMsgNum", ARP_RBP_SND_V1_DATA},
        {"SndV2DataMsgNum", ARP_RBP_SND_V2_DATA},
        {"SndUpdateEntryNum", ARP_RBP_SND_UPDATE},
        {"SndDeleteEntryNum", ARP_RBP_SND_DELETE},
        {"SndDeleteByIfNum", ARP_RBP_SND_DELETE_BY_IF},
    };
    if (!ARP_MNT_ReadNumbers(page, query, "remote-backup-statistics", {})) {
        return ARP_RESULT_OK;
    }
    page.Add("  WaitingBackupEntryNum       = %u\r\n\r\n", ctx->rbp->changes.count);
    for (const auto &[name, index] : COUNTERS) {
        page.Add("  %-27s = %u\r\n", name, ctx->rbp->msgNum[index]);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetRbpBackupState(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "rbp-backup-state <rbpIndex> {backup | receive | deassert}";
    ARP_INNER_DATA_QRY profileOnly = *query;
    profileOnly.uiArgc = query->uiArgc == 2 ? 1 : 0;
    ARP_RBP_CB *profile = ReadProfile(page, &profileOnly, USAGE, ctx);
    if (!profile) {
        return ARP_RESULT_OK;
    }
    for (const auto &[word, role] : ROLES) {
        if (DUX_StrCmp(query->apcArgs[1], word) == 0) {
            ARP_RBP_ChangeRole(profile, role, ctx);
            page.Add("Info: Set rbp-backup-state %s success.\r\n\r\n", word);
            return ARP_RESULT_OK;
        }
    }
    page.Add("Info: Pls input correct para. (For example: display arp inner-data %s)\r\n\r\n", USAGE);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_ResetRbpState(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_RBP_CB *profile = ReadProfile(page, query, "reset-rbp-state <rbpIndex>", ctx);
    if (!profile) {
        return ARP_RESULT_OK;
    }
    static_cast<ARP_RBP_HISTORY &>(*profile) = {};
    for (const ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::rbpLink>(profile->interfaces)) {
        if (ARP_IF_RBP_CB *backup = ifnet.rbpCb) {
            backup->beginsSent = backup->endsSent = backup->beginsReceived = backup->endsReceived = 0;
            backup->DelBackupEntryByVerNum = 0;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetBackupExpireTime(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    SetTime(page, query, "backup-expire-time <expire-value>", "expire time", 14400, &ctx->rbp->expireTime);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetAutoBackupTime(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_RBP_SESSION &session = *ctx->rbp;
    if (SetTime(page, query, "auto-backup-interval <auto-backup-value>", "interval time", 10800,
                &session.autoBackupTime) &&
        session.autoBackupTimer) {
        ARP_TIMER_PUB_ResetTimer(session.autoBackupTimer, session.autoBackupTime, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_ResetRBStatistics(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (ARP_MNT_ReadNumbers(page, query, "reset-backup-statistics", {})) {
        std::fill_n(ctx->rbp->msgNum, std::size(ctx->rbp->msgNum), 0);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetIfFailNum(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LOWEST = 1, HIGHEST = 3;
    uint32_t ifIndex = 0, failNum = 0;
    if (query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data set-if-failnum "
            "<ifindex><fail-num>)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[0], &ifIndex) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[1], &failNum) != 0 || failNum < LOWEST || failNum > HIGHEST) {
        page.Add("Info: The fail-num's range is <%u-%u>.\r\n\r\n", LOWEST, HIGHEST);
        return ARP_RESULT_OK;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
    } else if (!ifnet->rbpCb) {
        page.Add("Info: The ifnet does not bind any rbp.\r\n\r\n");
    } else {
        ifnet->rbpCb->mismatches = failNum;
        page.Add("Info: Set fail-num success ifindex: %u, fail-num: %u.\r\n\r\n", ifIndex, failNum);
    }
    return ARP_RESULT_OK;
}
