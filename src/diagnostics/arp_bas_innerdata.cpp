#include "diagnostics/arp_bas_innerdata.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "diagnostics/arp_bas_innerdata_user.h"
#include "diagnostics/commands.h"
#include "diagnostics/show_access.h"
#include "diagnostics/show_component.h"
#include "diagnostics/show_domains.h"
#include "diagnostics/show_forwarding.h"
#include "diagnostics/show_interfaces.h"
#include "diagnostics/show_mlag.h"
#include "diagnostics/show_partners.h"
#include "diagnostics/show_remote_backup.h"
#include "diagnostics/show_security.h"
#include "diagnostics/show_services.h"
#include "diagnostics/show_statistics.h"
#include "diagnostics/show_table.h"
#include "dux.h"
#include "frame/wire.h"
#include "management/query_classes.h"
#include "diagnostics/show_host_routes.h"
#include "diagnostics/show_tunnels.h"
#include "diagnostics/show_sending.h"
#include "diagnostics/show_vrs.h"

namespace {

constexpr uint32_t MORE_FOLLOWS = 2;  // return code
constexpr size_t KEYWORD_ROOM = 48;

struct ARP_INNER_DATA_CMD {
    const char *keyword;
    ARP_INNER_DATA_PROC show;
};

constexpr ARP_INNER_DATA_CMD g_innerDataTbl[] = {
    {"local", ARP_MNT_GetLocalData},
    {"pkt-stat", ARP_MNT_GetPktStat},
    {"pipe-stat", ARP_MNT_GetPipeStat},
    {"if-data", ARP_MNT_GetIfnet},
    {"arp-by-ip", ARP_MNT_GetArpTableByIp},
    {"pipe-info", ARP_MNT_GetLlaPipeInfo},
    {"partner", ARP_MNT_GetPartner},
    {"pv", ARP_MNT_GetPVInfo},
    {"global", ARP_MNT_GetVrInfo},
    {"vlan", ARP_MNT_GetVlanInfo},
    {"if-policy", ARP_MNT_GetIfPolicy},
    {"msg-cache", ARP_MNT_GetMsgCache},
    {"pktrec-set", ARP_MNT_SetPktRec},
    {"pktrec-close", ARP_MNT_ClosePktRec},
    {"pktrec-get", ARP_MNT_GetPktRec},
    {"raterec-set", ARP_MNT_SetLrnRateRec},
    {"raterec-close", ARP_MNT_CloseArpLrnRate},
    {"raterec-get", ARP_MNT_GetArpLrnRate},
    {"eum-info", ARP_MNT_GetEumInfo},
    {"fes-info", ARP_MNT_GetFesInfo},
    {"ifm-info", ARP_MNT_GetIfmInfo},
    {"rm-ser", ARP_MNT_GetRMSerInfo},
    {"rm-sub", ARP_MNT_GetRMSubInfo},
    {"vstm", ARP_MNT_GetVstmInfo},
    {"missamer-info", ARP_MNT_GetMissAmerInfo},
    {"black-box-brief", ARP_MNT_GetBBoxBrief},
    {"black-box", ARP_MNT_GetBBox},
    {"black-box-set", ARP_MNT_SetBBoxMode},
    {"msg-debug", ARP_MNT_SetMsgDebug},
    {"arp-paf-set", ARP_MNT_SetARPPaf},
    {"vchannel", ARP_MNT_GetVChannel},
    {"dot1q-match", ARP_MNT_GetDot1qInfo},
    {"vlink-policy", ARP_MNT_GetVlinkPolicy},
    {"tbl-stat", ARP_MNT_Get_GetTblInfoStat},
    {"soft-resume", ARP_MNT_SoftRestartInfo},
    {"soft-resume-qry", ARP_MNT_SoftRestartQuery},
    {"arplimit-alarm", ARP_MNT_GetArpLimitAlarm},
    {"entrynum", ARP_MNT_SetMaxEntryNum},
    {"test", ARP_MNT_Test},
    {"expire-residual", ARP_MNT_SetExpireResdul},
    {"pads", ARP_MNT_GetPadsInfo},
    {"pads-simulate", ARP_MNT_PadsSimulate},
    {"if-qinq-info", ARP_MNT_GetQinqMatchInfo},
    {"mac-alarm", ARP_MNT_MacAlarmInfo},
    {"send-queue", ARP_MNT_SendQueueInfo},
    {"mac-ip-alarm", ARP_MNT_MacIpAlarmInfo},
    {"timer-queue", ARP_MNT_GetTimerQueue},
    {"constant-send", ARP_MNT_GetConSendInfo},
    {"link-detect", ARP_MNT_GetLinkDetect},
    {"mff-info", ARP_MNT_GetMffInfo},
    {"arp-detect-info", ARP_MNT_DetectInfo},
    {"port-sec", ARP_Port_Sec_MntGetPortSec},
    {"smart-discover", ARP_MNT_GetSmartDiscInfo},
    {"tbl-probe-cache", ARP_MNT_tblProbeCacheInfo},
    {"white-list", ARP_MNT_WhitelistInfo},
    {"l2vpn", ARP_MNT_GetL2VpnInfo},
    {"pw-info", ARP_MNT_Get_GetPwInfo},
    {"pkgsrv", ARP_MNT_GetPkgSrvInfo},
    {"clear-record", ARP_MNT_ClearServiceRecord},
    {"swift", ARP_MNT_GetSwiftInfo},
    {"usrtrace-info", ARP_MNT_GetUsrTraceInfo},
    {"entrypush-stat", ARP_MNT_EntryPushStatInfo},
    {"dhcp-alarm", ARP_MNT_GetDhcpAlarm},
    {"nat-pool", ARP_MNT_GetNatPool},
    {"nat-gra", ARP_MNT_GetNatGra},
    {"te", ARP_MNT_GetTeInfo},
    {"dfs", ARP_MNT_GetDFSInfo},
    {"dfs-mlag", ARP_MNT_GetMlagInfo},
    {"dfs-statistics", ARP_MNT_GetDFSStatisticInfo},
    {"dfs-fsm", ARP_MNT_GetDFSFsmInfo},
    {"dfs-peer", ARP_MNT_GetDfsPeerInfo},
    {"rbp", ARP_MNT_GetRbpInfo},
    {"rbp-backup-state", ARP_MNT_SetRbpBackupState},
    {"reset-rbp-state", ARP_MNT_ResetRbpState},
    {"backup-info", ARP_MNT_GetBackupInfo},
    {"backup-rate", ARP_MNT_GetBackupRate},
    {"backup-expire-time", ARP_MNT_SetBackupExpireTime},
    {"auto-backup-interval", ARP_MNT_SetAutoBackupTime},
    {"remote-backup-statistics", ARP_MNT_GetRBStatistics},
    {"reset-backup-statistics", ARP_MNT_ResetRBStatistics},
    {"set-if-failnum", ARP_MNT_SetIfFailNum},
    {"alarm", ARP_MNT_GetAlarmInfo},
    {"kpi-info", ARP_MNT_GetKpiInfo},
    {"user-stat", ARP_MNT_GetUsrStat},
    {"user-static-ip", ARP_MNT_GetStaticUsrByIp},
    {"user-static-mac", ARP_MNT_GetStaticUsrByMac},
    {"user-dhcp", ARP_MNT_GetDynUsr},
    {"gateway", ARP_MNT_GetGateway},
    {"user-arp-snp", ARP_MNT_GetArpSnpUsr},
    {"user-dhcp-bd", ARP_MNT_GetBDUsr},
    {"user-relay", ARP_MNT_GetRelayUsrInfo},
    {"detect-timeout", ARP_MNT_GetDetectTimoutInfo},
    {"bridge-domain", ARP_MNT_GetBdInfo},
    {"vni", ARP_MNT_GetVniInfo},
    {"broadcast-userinfo", ARP_MNT_GetBroadcastInfo},
    {"ifdown-residual", ARP_MNT_SetIfdnResdul},
    {"bras-if", ARP_MNT_GetBasIfInfo},
    {"bras-group", ARP_MNT_GetBasIfGroupInfo},
    {"bras-user", ARP_MNT_GetBasUserInfo},
    {"bras-stat", ARP_MNT_GetBasStatInfo},
    {"bras-bum", ARP_MNT_GetBasBumInfo},
    {"bras-trace", ARP_MNT_GetTraceInfo},
    {"rd-userinfo", ARP_MNT_GetRdUserInfo},
    {"rd-seq", ARP_MNT_SetVstmSeq},
    {"rddata", ARP_MNT_InsertRdData},
    {"rd-table", ARP_MNT_OperateRdTable},
    {"vxlan-info", ARP_MNT_VxlanInfo},
    {"vxlan-tnl-info", ARP_MNT_VxlanTnlInfo},
};

/// A command as management sent it.
struct Command {
    char keyword[KEYWORD_ROOM] = "";
    ARP_INNER_DATA_QRY query{};

    /// False when a part of it can't be read.
    bool Read(const CMF_ATOM *condition);

private:
    void SetKeyword(const char *text);
};

bool Command::Read(const CMF_ATOM *condition)
{
    constexpr uint8_t KEYWORD = 1, ARGUMENT = 2;
    uint8_t count = 0;
    if (CMF_GetCondNum(condition, &count) != 0) {
        return false;
    }
    for (uint8_t i = 0; i < count; i++) {
        const CMF_FIELD *field = nullptr;
        uint8_t *value = nullptr;
        if (CMF_GetTblFldCond(condition, i, &field, &value) != 0 || !field || !value) {
            return false;
        }
        if (field->id != KEYWORD && field->id != ARGUMENT) {
            continue;
        }
        if (!std::memchr(value, 0, field->length)) {
            return false;  // no text
        }
        char *text = reinterpret_cast<char *>(value);
        if (field->id == KEYWORD) {
            SetKeyword(text);
        } else if (query.uiArgc++ < std::size(query.apcArgs)) {
            query.apcArgs[query.uiArgc - 1] = text;
        }
    }
    return CMF_GetQueryNum(condition, &query.uiRecNum) == 0 && query.uiRecNum != 0;
}

/// One that is too long stays recognisably unknown.
void Command::SetKeyword(const char *text)
{
    const size_t length = std::min(std::strlen(text), KEYWORD_ROOM - 1);
    std::memcpy(keyword, text, length);
    keyword[length] = '\0';
    DUX_StrToLower(keyword);
}

uint32_t ARP_MNT_GetItemInnerData(const Command &command, ARP_TextWriter &page, ARP_INNER_DATA_QRY *query,
                                  ARP_COMP_CB *ctx)
{
    if (command.keyword[0] == '\0') {
        return ARP_RESULT_FAIL;
    }
    for (const auto &[keyword, show] : g_innerDataTbl) {
        if (std::strcmp(keyword, command.keyword) == 0) {
            return show(page, query, ctx);
        }
    }
    return ARP_RESULT_OK;  // an unknown one shows an empty page
}

/// The answer's record, with room for one page.
class Answer {
public:
    explicit Answer(CMF_ANSWER *answer) : answer_(answer) {}

    /// An empty page in place of the last one.
    ARP_TextWriter Begin()
    {
        std::memset(record_, 0, sizeof record_);
        return {reinterpret_cast<char *>(record_) + TEXT_AT, TEXT_ROOM};
    }

    bool Add()
    {
        const bool added = CMF_AddRec(answer_, record_, sizeof record_, ARP_QUERY_INNER_DATA) == 0;
        hasRecords_ = hasRecords_ || added;
        return added;
    }

    bool HasRecords() const
    {
        return hasRecords_;
    }

private:
    static constexpr size_t TEXT_AT = 96, TEXT_ROOM = 2048;

    CMF_ANSWER *answer_;
    bool hasRecords_ = false;
    uint8_t record_[2148];
};

/// Writes pages until the command has no more, or the answer takes no more: then uiEnd is 0.
void ARP_MNT_FillInnerData(const Command &command, ARP_INNER_DATA_QRY *query, Answer &answer, ARP_COMP_CB *ctx)
{
    for (uint32_t left = query->uiRecNum; left > 0 && !query->uiEnd; left--) {
        query->uiEnd = query->uiStep = 1;
        ARP_TextWriter page = answer.Begin();
        if (ARP_MNT_GetItemInnerData(command, page, query, ctx) != 0) {
            query->uiEnd = 1;
            return;
        }
        if (!answer.Add()) {
            query->uiEnd = !answer.HasRecords();  // one that takes not even the first never will
            return;
        }
        query->uiIndex += query->uiStep;
    }
}

}  // namespace

uint32_t ARP_MNT_GetInnerData(ARP_COMP_CB *ctx, CMF_QUERY *request)
{
    constexpr uint32_t RESUME_LENGTH = 8;
    Command command;
    if (!command.Read(request->condition)) {
        return ARP_RESULT_OK;
    }
    ARP_INNER_DATA_QRY &query = command.query;
    Answer answer(request->answer);
    if (CMF_GetOptionSize(request->request) == RESUME_LENGTH) {
        HostReader resume(static_cast<const uint8_t *>(CMF_GetOptionData(request->request)), RESUME_LENGTH);
        query.uiIndex = resume.U32(0);
        query.uiSpare = resume.U32(4);
    } else {
        answer.Begin()
            .Add("  ARP Cid:0x%x \r\n", ctx->CompCid)
            .Add("=========================================================\r\n");
        if (!answer.Add()) {
            return ARP_RESULT_OK;
        }
        query.uiRecNum--;
    }
    ARP_MNT_FillInnerData(command, &query, answer, ctx);
    if (!query.uiEnd) {
        const uint32_t resume[] = {query.uiIndex, query.uiSpare};
        if (CMF_AddOptionData(request->answer, resume, sizeof resume) == 0) {
            CMF_SetRetCode(request->answer, 0, MORE_FOLLOWS);
        }
    }
    return ARP_RESULT_OK;
}
