#include "diagnostics/commands.h"

#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/packet_timing.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

bool IsWord(const ARP_INNER_DATA_QRY *query, uint32_t index, const char *word)
{
    return index < query->uiArgc && query->apcArgs[index] && DUX_StrCmp(query->apcArgs[index], word) == 0;
}

/// Reads a number within bounds; leaves the value as it is when there is none.
bool ReadWithin(const ARP_INNER_DATA_QRY *query, uint32_t index, uint32_t lowest, uint32_t highest, uint32_t *value)
{
    uint32_t number = 0;
    if (index >= query->uiArgc || !query->apcArgs[index] || DUX_StrToUint32(query->apcArgs[index], &number) != 0 ||
        number < lowest || number > highest) {
        return false;
    }
    *value = number;
    return true;
}

/// The black box goes with all that else is kept for diagnosis.
void DisableBlackBox(ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_SetMode(ARP_BB_DISABLE, ctx);
    ARP_PADS_DeleteAllHealthData(ctx);
    ARP_STAT_SUPP_Reset(&ctx->stat->pktSupps, ctx);
    ARP_STAT_SUPP_Reset(&ctx->stat->missSupps, ctx);
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_STAT_Pkt_ResetByIf(vr.vrId, 0, ctx);
    }
}

// ---- alarms of hosts that use an own MAC

/// How the commands for the two kinds call things.
struct ConflictWords {
    ARP_CONFLICT_KIND kind;
    const char *keyword, *title, *name;
    const char *mac, *ip;
};

constexpr ConflictWords MAC_WORDS = {ARP_CONFLICT_MAC, "mac-alarm", "Mac Alarm", "mac alarm", "Mac", "SrcIp"},
                        MAC_IP_WORDS = {ARP_CONFLICT_MAC_IP, "mac-ip-alarm", "Mac Ip Alarm",
                                        "mac ip alarm",      "cMac",         "cIp"};
constexpr char CONFLICT_OPTIONS[] = "[set-max-count <1-1024> | set-resolve-time <60-1800>]";

void AddConflictUsage(ARP_TextWriter &page, const ConflictWords &words, const char *options, const char *lineEnd)
{
    page.Add("Info: Pls input correct para.%s(For example: display arp inner-data %s %s)\r\n\r\n", lineEnd,
             words.keyword, options);
}

void ShowConflict(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ConflictWords &words, const ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_ALARM &alarm = ctx->log->conflicts[words.kind];
    if (query->uiIndex == 0) {
        page.Add(" %s Max: %u \r\n", words.title, alarm.maxNum)
            .Add(" %s Resolve Time: %u \r\n", words.title, alarm.resolveSeconds)
            .Add(" %s Current Count: %u \r\n", words.title, alarm.records.count);
    }
    const auto *conflict = RecordAt<&ARP_MAC_CONFLICT_NODE::link>(alarm.records, query->uiIndex);
    if (!conflict) {
        page.Add("  \r\n");
        return;
    }
    const ARP_CONFLICT_SIGHTING &seen = conflict->seen;
    page.Add("IfIndex=%u, alarmStatus=%u, VrId=%u, %s=" ARP_MAC_FORMAT ", %s=%s, PeVlan=%u, CeVlan=%u, ",
             conflict->key.ifIndex, conflict->state, seen.vrId, words.mac, ARP_MAC_BYTES(conflict->key.mac), words.ip,
             ARP_IpText(conflict->key.srcIp).text, seen.peVid, seen.ceVid)
        .Add("WorkIfIndex=%u, LiveTime=%u\r\n", seen.workIfIndex,
             ARP_TIMER_PUB_GetCurSecond() - conflict->updateSecond);
    query->uiEnd = 0;
}

uint32_t ConflictCommand(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ConflictWords &words, ARP_COMP_CB *ctx)
{
    ARP_CONFLICT_ALARM &alarm = ctx->log->conflicts[words.kind];
    if (query->uiArgc == 0) {
        ShowConflict(page, query, words, ctx);
    } else if (query->uiArgc != 2) {
        AddConflictUsage(page, words, CONFLICT_OPTIONS, "\r\n");
    } else if (IsWord(query, 0, "set-max-count")) {
        const uint32_t old = alarm.maxNum;
        if (ReadWithin(query, 1, 1, 1024, &alarm.maxNum)) {
            page.Add("Info: arp %s max number is changed to %u success(old num is %u)\r\n\r\n", words.name,
                     alarm.maxNum, old);
        } else {
            const bool isMac = words.kind == ARP_CONFLICT_MAC;
            AddConflictUsage(page, words, isMac ? "set-max-count <1-1024>" : CONFLICT_OPTIONS, "\r\n");
        }
    } else if (IsWord(query, 0, "set-resolve-time")) {
        const uint32_t old = alarm.resolveSeconds;
        if (ReadWithin(query, 1, 60, 1800, &alarm.resolveSeconds)) {
            page.Add("Info: arp %s resolve time is changed to %u success(old time is %u)\r\n\r\n", words.name,
                     alarm.resolveSeconds, old);
        } else {
            AddConflictUsage(page, words, "set-resolve-time <60-1800>", "\r\n");
        }
    } else {
        AddConflictUsage(page, words, CONFLICT_OPTIONS, "");
    }
    return ARP_RESULT_OK;
}

// ---- simulated troubles

constexpr struct {
    const char *name;
    uint8_t ARP_PADS_SIM_PARAM::*field;
} SIMULATIONS[] = {
    {"ProcessFlag", &ARP_PADS_SIM_PARAM::ucProcessFlag},
    {"EumAuthState", &ARP_PADS_SIM_PARAM::ucEumAuthState},
    {"VstmSubState", &ARP_PADS_SIM_PARAM::ucVstmSubState},
    {"VstmSmthAge", &ARP_PADS_SIM_PARAM::ucVstmSmthAge},
    {"FakeArpExpire", &ARP_PADS_SIM_PARAM::ucFakeArpExpire},
    {"CacheTreeCount", &ARP_PADS_SIM_PARAM::ucCacheTreeCount},
    {"FlowCtrlDur", &ARP_PADS_SIM_PARAM::ucFlowCtrlDur},
    {"SeqNo", &ARP_PADS_SIM_PARAM::ucSeqNo},
    {"VerifyDur", &ARP_PADS_SIM_PARAM::ucVerifyDur},
    {"PV", &ARP_PADS_SIM_PARAM::ucPV},
    {"Pipe", &ARP_PADS_SIM_PARAM::ucPipe},
    {"MAC", &ARP_PADS_SIM_PARAM::ucMacAllZero},
    {"IF", &ARP_PADS_SIM_PARAM::ucIfErr},
    {"IP", &ARP_PADS_SIM_PARAM::ucIpErr},
    {"CombinePktFlag", &ARP_PADS_SIM_PARAM::ucCombinePktFlag},
};

/// False when there is nothing of this name, or no value for it.
bool ARP_MNT_PadsGetParam(const ARP_INNER_DATA_QRY *query, ARP_PADS_SIM_PARAM *simulation, ARP_COMP_CB *ctx)
{
    if (IsWord(query, 0, "Enable")) {
        simulation->ucEnable = 1;
        return true;
    }
    if (IsWord(query, 0, "Disable")) {
        ARP_PADS_InitPadsSimulatePars(simulation);
        return true;
    }
    if (IsWord(query, 0, "VerifyInter")) {
        if (!ReadWithin(query, 1, 60, 3600, &ctx->spec->verifyInterval)) {
            return false;
        }
        ARP_VSTM_FlushArpConsumerVerifyTimer(ctx);
        return true;
    }
    uint32_t value = 0;
    if (!ReadWithin(query, 1, 0, UINT32_MAX, &value) && !IsWord(query, 0, "CombinePktFlag")) {
        return false;
    }
    if (IsWord(query, 0, "ExcpDuration")) {
        simulation->uiExcpDuration = value;
        return true;
    }
    if (IsWord(query, 0, "CompHaStage")) {
        simulation->usCompHaStage = static_cast<uint16_t>(value);
        return true;
    }
    for (const auto &[name, field] : SIMULATIONS) {
        if (IsWord(query, 0, name)) {
            simulation->*field = static_cast<uint8_t>(value);
            return true;
        }
    }
    return false;
}

void ARP_MNT_Show_Entry_Num(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    page.Add("  Currunt Max Entry number is %u\r\n", ARP_TABLE_GetMaxDynEntryNum(ctx))
        .Add("  Currunt Dyn Entry number is %u\r\n", ARP_TABLE_GetDynEntryNum(ctx))
        .Add("  Currunt Backup Entry number is %u\r\n", ARP_TABLE_GetBackupEntryNum(ctx))
        .Add("  Currunt Remote Entry number is %u\r\n", ARP_TABLE_GetRemoteEntryNum(ctx))
        .Add("  Currunt Redirect Entry number is %u\r\n", ARP_TABLE_GetRedirectEntryNum(ctx));
}

}  // namespace

uint32_t ARP_MNT_SetBBoxMode(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isBig = IsWord(query, 0, "big");
    if (query->uiArgc == 1 && IsWord(query, 0, "disable")) {
        DisableBlackBox(ctx);
        page.Add("Info: Disable black-box success.\r\n\r\n");
    } else if (query->uiArgc == 1 && (isBig || IsWord(query, 0, "default"))) {
        ARP_MNT_BB_SetMode(isBig ? ARP_BB_BIG : ARP_BB_DEFAULT, ctx);
        page.Add("Info: Change black-box mode to %s mode success.\r\n\r\n", query->apcArgs[0]);
    } else {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data black-box-set "
            "[ disable | default | big ])\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetMsgDebug(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_VR_GetVrNode(0, ctx)) {
        return ARP_RESULT_FAIL;
    }
    const bool isOn = IsWord(query, 0, "on");
    if (query->uiArgc != 1 || (!isOn && !IsWord(query, 0, "off"))) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data msg-debug {on | off})\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_Debug_SetDbgAll(ARP_DEBUG_MESSAGE, !isOn, 0, ctx);
    page.Add("Info: Set msg-debug %s success.\r\n\r\n", query->apcArgs[0]);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex = 0, number = 0;
    if (query->uiArgc != 2) {
        ARP_MNT_ReadNumbers(page, query, "pktrec-set <ifindex><rec-num>", {{&ifIndex, ""}, {&number, ""}});
    } else if (!ReadWithin(query, 0, 0, UINT32_MAX, &ifIndex)) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
    } else if (!ReadWithin(query, 1, 0, ARP_PKT_REC_MAX, &number)) {
        page.Add("Info: The rec-num's range is <0-%u>.\r\n\r\n", ARP_PKT_REC_MAX);
    } else if (!ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
    } else {
        ARP_Debug_InitPktRec(ifIndex, number, ctx);
        page.Add("Info: Set pkt-rec success ifindex: %u, rec-num: %u.\r\n\r\n", ifIndex, number);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_ClosePktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (ARP_MNT_ReadNumbers(page, query, "pktrec-close", {})) {
        ARP_Debug_DelInitPktRec(ctx);
        page.Add("Info: Close pkt-rec success \r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    return ARP_MNT_ReadNumbers(page, query, "pktrec-get", {}) ? ARP_Debug_ShowPktRec(page, query, ctx) : ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetLrnRateRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (ARP_MNT_ReadNumbers(page, query, "raterec-set", {})) {
        ARP_LEARN_RATE *&rate = ctx->dispatch->learnRate;
        ARP_Free(rate);
        rate = ARP_New<ARP_LEARN_RATE>(ARP_MEM_MAIN, ctx);
        page.Add("%s\r\n\r\n", rate ? "Info: Set ARP learning rate rec success." : "Info: Malloc memory failed");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_CloseArpLrnRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (ARP_MNT_ReadNumbers(page, query, "raterec-close", {})) {
        ARP_Free(ctx->dispatch->learnRate);
        page.Add("Info: Close ARP learning rate record success.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetArpLrnRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "raterec-get", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_LEARN_RATE *rate = ctx->dispatch->learnRate;
    const uint32_t second = query->uiIndex;
    if (!rate) {
        page.Add("Info: No data.\r\n\r\n");
    } else if (second < std::size(rate->perSecond)) {
        if (second == 0) {
            page.Add("  cur sec = %u \r\n", rate->uiCurSec);
        }
        page.Add("  sec = %u  rate = %u \r\n", second, rate->perSecond[second]);
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_MacAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    return ConflictCommand(page, query, MAC_WORDS, ctx);
}

uint32_t ARP_MNT_MacIpAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    return ConflictCommand(page, query, MAC_IP_WORDS, ctx);
}

uint32_t ARP_MNT_PadsSimulate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 1 && query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data pads-simulate  <type> "
            "[<value>])\r\ntype: \r\n Enable \r\n ExcpDuration \r\n CompHaStage \r\n EumAuthState \r\n "
            "ProcessFlag \r\n VstmSubState \r\n VstmSmthAge \r\n PV \r\n Pipe \r\n MAC \r\n IF \r\n IP \r\n "
            "FakeArpExpire <0-1>\r\n CacheTreeCount <0-254>\r\n FlowCtrlDur <0-254>\r\n SeqNo <1-255>\r\n "
            "VerifyDur <0-254>\r\nVerifyInter <60-3600>\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    if (!ARP_MNT_PadsGetParam(query, &simulation, ctx)) {
        page.Add("Info: Input value error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const struct {
        const char *name;
        uint32_t value;
    } lines[] = {
        {"Enable", simulation.ucEnable},
        {"ExcpDuration", simulation.uiExcpDuration},
        {"CompHaStage", simulation.usCompHaStage},
        {"EumAuthState", simulation.ucEumAuthState},
        {"ProcessFlag", simulation.ucProcessFlag},
        {"VstmSubState", simulation.ucVstmSubState},
        {"VstmSmthAge", simulation.ucVstmSmthAge},
        {"PV", simulation.ucPV},
        {"Pipe", simulation.ucPipe},
        {"MacAllZero", simulation.ucMacAllZero},
        {"IfErr", simulation.ucIfErr},
        {"IpErr", simulation.ucIpErr},
        {"FakeArpExpire[0-1]", simulation.ucFakeArpExpire},
        {"CacheTreeCount[0-254]", simulation.ucCacheTreeCount},
        {"FlowCtrlDur[0-254]", simulation.ucFlowCtrlDur},
        {"SeqNo[1-255]", simulation.ucSeqNo},
        {"VerifyDur[0-254]", simulation.ucVerifyDur},
        {"VerifyInter[60-3600]", ctx->spec->verifyInterval},
    };
    for (const auto &[name, value] : lines) {
        page.Add("%s: %u\r\n", name, value);
    }
    page.Add("\r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetARPPaf(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LOWEST = 20, HIGHEST = 1'048'576;
    uint32_t number = 0;
    if (query->uiArgc != 1) {
        ARP_MNT_ReadNumbers(page, query, "arp-paf-set <spec-num> ", {{&number, ""}});
    } else if (!ReadWithin(query, 0, LOWEST, HIGHEST, &number)) {
        page.Add("Info: The paf-num's range is <%u-%u>.\r\n\r\n", LOWEST, HIGHEST);
    } else {
        const uint32_t old = ARP_TABLE_GetMaxDynEntryNum(ctx);
        ARP_TABLE_SetMaxDynEntryNum(number, ctx);
        page.Add("Info: The dynamic ARP paf is changed to %u success(old num is %u)\r\n\r\n", number, old);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetMaxEntryNum(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 1 && query->uiArgc != 2) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data entrynum <show/set> "
            "[ <maxnum> ])\r\n\r\n");
    } else if (IsWord(query, 0, "show")) {
        ARP_MNT_Show_Entry_Num(page, ctx);
    } else if (!IsWord(query, 0, "set")) {
        page.Add("Info: Pls input correct para. just support show or set \r\n\r\n");
    } else if (ReadWithin(query, 1, 0, UINT32_MAX, &ctx->table->maxDynamic)) {
        ARP_MNT_Show_Entry_Num(page, ctx);
    } else {
        page.Add("Please input correct maxnumber\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetExpireResdul(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isOn = IsWord(query, 0, "enable");
    if (query->uiArgc != 1 || (!isOn && !IsWord(query, 0, "disable"))) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data expire-residual "
            "<enable | disable>)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ctx->timer->expireResidual = isOn;
    page.Add("Info: Set expire-residual success.\r\n\r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetIfdnResdul(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isOn = IsWord(query, 1, "enable");
    uint32_t ifIndex = 0;
    if (query->uiArgc != 2 || (!isOn && !IsWord(query, 1, "disable"))) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data ifdown-residual "
            "<ifindex><enable | disable>)\r\n\r\n");
    } else if (!ReadWithin(query, 0, 0, UINT32_MAX, &ifIndex)) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
    } else if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); !ifnet) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
    } else {
        ifnet->ifDownResidual = isOn;
        page.Add("Info: Set ifdown-residual success ifindex: %u.\r\n\r\n", ifIndex);
    }
    return ARP_RESULT_OK;
}
