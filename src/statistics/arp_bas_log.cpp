/*
 * Writes event and diagnostic logs, and keeps in ctx->log what is needed to limit them. Refused
 * packets and changes are logged at once or dropped, depending on when the last log of their kind
 * or sender was written. Erroneous messages of peers are gathered in a list instead, and a
 * periodic timer logs a few of them at a time. Refusals under flow control are noted when they
 * begin and judged by their length when they end. ARP_LOG_PUB_Init must run first, because it
 * clears the block and starts the timer.
 */
#include "statistics/arp_bas_log.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "ssp.h"
#include "statistics/arp_bas_te.h"
#include "statistics/entry_history.h"
#include "statistics/limit_alarms.h"
#include "statistics/logs.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t TICK_SECONDS = 60;
constexpr uint32_t SUPPRESS_SECONDS = 300;  // between two logs of one kind, or on one sender
constexpr uint32_t FLUSH_SECONDS = 180;     // between two looks at the erroneous messages,
constexpr uint32_t FLUSH_NUM = 2;           // and how many are logged then
// Counts different messages, not arrivals: a repeated message only raises the count of its record.
constexpr uint32_t RCV_ERR_MSG_MAX = 4096;
constexpr uint32_t VMAC_LOG_SECONDS = 60, VMAC_LOG_MAX = 30;  // a window, and the logs in it
constexpr uint32_t RBP_BUFFER_LIMIT = 400;
// A refusal needs the first length for a health record and the second for a log as well.
constexpr uint32_t FLOW_CTRL_SECONDS = 20, FLOW_CTRL_LOG_SECONDS = 300;

/// An erroneous message of a peer, and how often it came.
struct ARP_LOG_RCV_ERR_MSG {
    ARP_LINK link;
    uint32_t msgType;
    uint32_t compType;
    uint32_t senderCid;
    // Holds the text as it was formatted into these 48 bytes; repeated messages are recognised by
    // this stored form.
    char text[48];
    uint32_t count;
};

/// The name of a destination in the log, and the health record of a long refusal.
struct FlowCtrlKind {
    uint32_t kind;
    const char *name;
    uint32_t exceptionType;  // 0: none
};

// FindKind searches this table, and a refusal whose kind has no row ends without a record or a
// log. A new ARP_FLOWCTRL_KIND therefore needs a row here.
constexpr FlowCtrlKind FLOW_CTRL_KINDS[] = {
    {ARP_FLOWCTRL_L2VPN, "L2VPN", 0},
    {ARP_FLOWCTRL_SLAVE, "SLAVE_ARP", ARP_EXCP_SLAVE_FC_OT},
    {ARP_FLOWCTRL_RBS, "RBS", ARP_EXCP_RBS_FC_OT},
    {ARP_FLOWCTRL_IFM, "IFM", 0},
    {ARP_FLOWCTRL_RM, "RM", 0},
    {ARP_FLOWCTRL_VSTM, "VSTM", 0},
    {ARP_FLOWCTRL_EUM, "EUM", ARP_EXCP_EUM_FC_OT},
    {ARP_FLOWCTRL_FES, "FES", ARP_EXCP_FES_FC_OT},
    {ARP_FLOWCTRL_DFS, "DFS", 0},
};

using RcvErrMsgs = ARP_LIST_Each<&ARP_LOG_RCV_ERR_MSG::link>;
using FlowCtrls = ARP_LIST_Each<&ARP_LOG_FLOWCTRL_NODE::link>;

/// True for the first time in a while, which then begins anew.
bool IsDue(uint32_t &lastSecond)
{
    // Zero means never logged, so the first call is due. After a log at second 1000, calls up to
    // second 1300 are refused and one at 1301 is due. The unsigned difference stays right when the
    // second counter wraps. A true result has already restarted the period, so ask only when the
    // log will really be written.
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (lastSecond != 0 && now - lastSecond <= SUPPRESS_SECONDS) {
        return false;
    }
    lastSecond = now;
    return true;
}

/// Nobody attacks a board over its own management port: its packets are not logged.
bool IsLogged(const ARP_IFNET *ifnet)
{
    return ifnet && !ARP_IFNET_IsManagement(ifnet);
}

/// One log a sender in a while, and ten senders at most.
bool ARP_EVENTLOG_IsLearnStrictSuppress(uint32_t srcIp, ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    ARP_LOG_SENDER *free = nullptr;
    // The scan goes through all places before one is taken, because the sender may still be held
    // in a place behind a free one. A place is free when it was never used or its period has run
    // out.
    for (ARP_LOG_SENDER &sender : ctx->log->strict) {
        if (sender.second != 0 && now - sender.second <= SUPPRESS_SECONDS) {
            if (sender.ipAddr == srcIp) {
                return true;
            }
        } else {
            free = &sender;
        }
    }
    // All places hold senders whose period still runs. A further sender is suppressed rather than
    // pushing one out, so a flood of changing addresses can't cause more logs.
    if (!free) {
        return true;
    }
    *free = {srcIp, now};
    return false;
}

/// Logs some of the peers' erroneous messages; the first time only notes when.
void ARP_EVENTLOG_RcvErrMsgTimeout(ARP_COMP_CB *ctx)
{
    ARP_LOG_BLOCK &log = *ctx->log;
    const uint32_t now = ZEL_GetSystemTime();
    // A board that isn't primary leaves here without noting the time, so its messages stay queued
    // and its first pass as primary still counts as the first.
    if (!ARP_HA_IsPrimaryState(ctx) || (log.rcvErrFlushSecond != 0 && now - log.rcvErrFlushSecond < FLUSH_SECONDS)) {
        return;
    }
    // On the first pass this is 0 and the loop below doesn't run; on later passes it is 2.
    const uint32_t due = log.rcvErrFlushSecond == 0 ? 0 : FLUSH_NUM;
    log.rcvErrFlushSecond = now;
    for (uint32_t i = 0; i < due; i++) {
        ARP_LOG_RCV_ERR_MSG *message = ARP_LIST_First<&ARP_LOG_RCV_ERR_MSG::link>(log.rcvErrMsgs);
        if (!message) {
            return;
        }
        SSP_DiagLog(ctx->CompCid, ARP_LOG_EARLY_MESSAGE, "%u%u%u%s%u", message->msgType, message->compType,
                    message->senderCid, message->text, message->count);
        // The record goes once it is logged, so the same message arriving later starts a new one
        // with a count of 1.
        ARP_LIST_Free<&ARP_LOG_RCV_ERR_MSG::link>(log.rcvErrMsgs, *message);
    }
}

// Runs at each tick of the periodic timer. The tick is shorter than the time between two flushes,
// so the first call decides for itself whether it has anything to do.
void ARP_LOG_Timeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_EVENTLOG_RcvErrMsgTimeout(ctx);
    ARP_ALARM_Timeout(ctx);
}

const FlowCtrlKind *FindKind(uint32_t kind)
{
    for (const FlowCtrlKind &row : FLOW_CTRL_KINDS) {
        if (row.kind == kind) {
            return &row;
        }
    }
    return nullptr;
}

/// A refusal is over: keeps a health record of a long one, and logs a very long one.
void TellDuration(const ARP_LOG_FLOWCTRL_NODE &refusal, ARP_COMP_CB *ctx)
{
    // Measured with a limit of 20 seconds, a SLAVE_ARP refusal of 25 seconds leaves a health
    // record but no log, and one of 300 seconds leaves both. An L2VPN refusal of 25 seconds leaves
    // nothing, since its exceptionType is 0; at 300 seconds it is logged.
    const uint32_t limit = ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucFlowCtrlDur, FLOW_CTRL_SECONDS, ctx);
    const uint32_t seconds = ARP_TIMER_PUB_GetCurSecond() - refusal.beginSecond;
    const FlowCtrlKind *kind = FindKind(refusal.kind);
    if (!kind || seconds < limit) {
        return;
    }
    if (kind->exceptionType != 0) {
        ARP_PADS_BuildExcpNode(kind->exceptionType, ARP_PADS_START, {refusal.pid, seconds}, ctx);
    }
    if (seconds >= FLOW_CTRL_LOG_SECONDS) {
        SSP_DiagLog(ctx->CompCid, ARP_LOG_FLOW_CONTROL, "%s%x%s%x%u", "ARP", ctx->CompPid, kind->name, refusal.pid,
                    seconds);
    }
}

// Null marks a kind of history that ARP_AddVmacEntryLog must not log.
const char *OperationName(uint32_t historyKind)
{
    switch (historyKind) {
    case ARP_HISTORY_ADD:
        return "Add";
    case ARP_HISTORY_MODIFY:
        return "Modify";
    case ARP_HISTORY_DELETE:
        return "Delete";
    default:
        return nullptr;
    }
}

}  // namespace

uint32_t ARP_LOG_PUB_Init(ARP_COMP_CB *ctx)
{
    *ctx->log = {};
    // These limits and the timer handle live in the block that was just cleared, so they have to
    // be set after the clearing. The clearing also drops the list heads without freeing their
    // nodes: the lists must be empty when this is called.
    ctx->log->conflicts[ARP_CONFLICT_MAC] = {.maxNum = 1024, .resolveSeconds = 1800};
    ctx->log->conflicts[ARP_CONFLICT_MAC_IP] = {.maxNum = 1024, .resolveSeconds = 180};
    ARP_TIMER_PUB_SetTimer(TICK_SECONDS, ARP_LOG_Timeout, 0, 0, ARP_TIMER_PERIODIC, &ctx->log->timer, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_LOG_PUB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_LOG_BLOCK &log = *ctx->log;
    // The timer goes first, so that no tick works on lists that are being freed. The list of flow
    // control refusals isn't freed here; ARP_STAT_DeInit does that through
    // ARP_LOG_FlowCtrlListFree.
    ARP_TIMER_PUB_RemoveTimer(&log.timer, ctx);
    ARP_LIST_FreeAll<&ARP_LOG_RCV_ERR_MSG::link>(log.rcvErrMsgs);
    ARP_LIST_FreeAll<&ARP_IF_LIMIT_ALARM::link>(log.limitAlarms);
    ARP_ALARM_ForgetAllConflicts(ctx);
    ARP_ALARM_ForgetAllMismatches(ctx);
    ARP_ALARM_ForgetAllFailures(ctx);
    return ARP_RESULT_OK;
}

void ARP_EVENTLOG_PktCheck(uint32_t ifIndex, uint32_t srcIp, const ARP_MAC &srcMac, uint16_t peVid, uint16_t ceVid,
                           uint32_t vrId, ARP_COMP_CB *ctx)
{
    // The order matters: IsDue starts a new period, and a packet from the management port must not
    // use that up. The period is shared by all interfaces, so a log for one of them silences the
    // others too.
    if (IsLogged(ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) && IsDue(ctx->log->pktCheckSecond)) {
        SSP_EventLog(ctx->CompCid, ARP_LOG_WRONG_PACKET, "%_T_4%_T_4%_T_6%u%u%_VSID", &ifIndex, &srcIp, &srcMac,
                     uint32_t{peVid}, uint32_t{ceVid}, vrId);
    }
}

void ARP_EVENTLOG_EntryCheck(uint32_t ifIndex, uint32_t ipAddr, const ARP_MAC &newMac, uint16_t peVid, uint16_t ceVid,
                             uint32_t vrId, ARP_COMP_CB *ctx)
{
    // Has its own period, so a log of a wrong packet doesn't hold back one of a refused change. In
    // these formats %_T_4 and %_T_6 take an address, while %_ipv4 takes the value itself.
    if (IsLogged(ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) && IsDue(ctx->log->entryCheckSecond)) {
        SSP_EventLog(ctx->CompCid, ARP_LOG_CHANGE_REFUSED, "%_T_4%_ipv4%_T_6%u%u%_VSID", &ifIndex, ipAddr, &newMac,
                     uint32_t{peVid}, uint32_t{ceVid}, vrId);
    }
}

void ARP_EVENTLOG_LearnStrictCheck(const ARP_IFNET *ifnet, uint32_t srcIp, const ARP_MAC &srcMac, uint16_t peVid,
                                   uint16_t, uint32_t vrId, ARP_COMP_CB *ctx)
{
    // The interface is tested first because the suppression check takes one of the few sender
    // places. The inner VLAN isn't part of this log.
    if (IsLogged(ifnet) && !ARP_EVENTLOG_IsLearnStrictSuppress(srcIp, ctx)) {
        SSP_EventLog(ctx->CompCid, ARP_LOG_STRICT_LEARNING, "%_T_4%_T_4%_T_6%u%_VSID", &ifnet->IfIndex, &srcIp, &srcMac,
                     uint32_t{peVid}, vrId);
    }
}

void ARP_EVENTLOG_SpeedLmt(const ARP_LOG_SPDLMT_REC &record, const char *kindName, uint32_t srcIp, uint32_t dstIp,
                           ARP_COMP_CB *ctx)
{
    // The same suppression is written under two log numbers; the first carries the interface index
    // once more at its end, passed by address.
    SSP_EventLog(ctx->CompCid, ARP_LOG_RATE, "%u%u%u%s%_ipv4%_ipv4%_T_4%_VSID%_T_4", record.ifIndex,
                 record.suppressValue, record.packetNum, kindName, srcIp, dstIp, &record.vrfIndex, record.vrId,
                 &record.ifIndex);
    SSP_EventLog(ctx->CompCid, ARP_LOG_RATE_2, "%u%u%u%s%_ipv4%_ipv4%_T_4%_VSID", record.ifIndex, record.suppressValue,
                 record.packetNum, kindName, srcIp, dstIp, &record.vrfIndex, record.vrId);
}

void ARP_EVENTLOG_ArpVlanSpeedLmt(uint32_t suppressValue, uint32_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    SSP_EventLog(ctx->CompCid, ARP_LOG_VLAN_RATE, "%u%u%_VSID", suppressValue, vlanId, vrId);
}

void ARP_EVENTLOG_MissVlanSpeedLmt(uint32_t suppressValue, uint32_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    SSP_EventLog(ctx->CompCid, ARP_LOG_VLAN_MISS_RATE, "%u%u%_VSID", suppressValue, vlanId, vrId);
}

void ARP_EVENTLOG_MacTrace(uint32_t gatewayIp, const ARP_MAC &oldMac, const ARP_MAC &newMac, uint16_t vlanId,
                           uint32_t vrId, ARP_COMP_CB *ctx)
{
    SSP_EventLog(ctx->CompCid, ARP_LOG_GATEWAY_MAC, "%_T_4%hu%_T_6%_T_6%_VSID", &gatewayIp, int{vlanId}, &oldMac,
                 &newMac, vrId);
}

void ARP_EVENTLOG_AddRcvErrMsg(uint32_t msgType, uint32_t compType, uint32_t senderCid, const char *text,
                               ARP_COMP_CB *ctx)
{
    ARP_LOG_RCV_ERR_MSG wanted{.msgType = msgType, .compType = compType, .senderCid = senderCid, .count = 1};
    // The text is formatted before the search, so that new and stored messages are compared in the
    // same form, even when the text doesn't fit.
    ARP_TextWriter(wanted.text, sizeof wanted.text).Add("%s", text);
    for (ARP_LOG_RCV_ERR_MSG &message : RcvErrMsgs(ctx->log->rcvErrMsgs)) {
        if (message.msgType == msgType && message.compType == compType && message.senderCid == senderCid &&
            std::strcmp(message.text, wanted.text) == 0) {
            message.count++;
            return;
        }
    }
    // Checked after the search, so a full list still counts repeats of the messages it knows and
    // refuses only new ones.
    if (ctx->log->rcvErrMsgs.count >= RCV_ERR_MSG_MAX) {
        return;
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *message = ARP_New<ARP_LOG_RCV_ERR_MSG>(ARP_MEM_ALARM, ctx);
    if (!message) {
        return;
    }
    *message = wanted;
    // Linked only after the assignment above, which also copies the empty link of the local record
    // and would wipe out a link made earlier.
    ARP_LIST_Add(ctx->log->rcvErrMsgs, message->link);
}

void ARP_DIAGLOG_ResendMsgOvertime(uint32_t msgType, uint32_t compType, uint32_t pid, uint32_t attempts,
                                   ARP_COMP_CB *ctx)
{
    SSP_DiagLog(ctx->CompCid, ARP_LOG_NOT_GRANTED, "%u%u%u%u", msgType, compType, pid, attempts);
}

void ARP_DIAGLOG_SmthSeqErr(uint32_t msgType, uint32_t expectedNo, uint32_t reportedNo, uint32_t compType, uint32_t pid,
                            ARP_COMP_CB *ctx)
{
    SSP_DiagLog(ctx->CompCid, ARP_LOG_LOST_MESSAGE, "%u%u%u%u%u", msgType, expectedNo, reportedNo, compType, pid);
}

void ARP_DIAGLOG_LinkChg(uint32_t ifIndex, uint32_t state, ARP_COMP_CB *ctx)
{
    // Only 0 (down) and 1 (up) are logged; other states are ignored.
    if (state > 1) {
        return;
    }
    SSP_DiagLog(ctx->CompCid, ARP_LOG_LINK, "%_T_4%s", &ifIndex, state == 1 ? "UP" : "DOWN");
}

void ARP_AddVmacEntryLog(const ARP_STAT_HISTORY *change, ARP_COMP_CB *ctx)
{
    ARP_LOG_BLOCK &log = *ctx->log;
    const char *operation = OperationName(change->kind);
    if (!ARP_VRRP_IsVMac(change->mac) || !operation) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    // A window starts with the first change that comes 60 seconds or more after the last start,
    // not at fixed times. Changes without a virtual MAC, or of another kind, have returned already
    // and don't count.
    if (now - log.vmacLogSecond >= VMAC_LOG_SECONDS) {
        log.vmacLogSecond = now;
        log.vmacLogNum = 0;
    }
    // The number also grows for changes that aren't logged: the 30th of a window still passes, and
    // the 31st and later ones are dropped until a new window sets it to 0.
    if (log.vmacLogNum++ < VMAC_LOG_MAX) {
        SSP_DiagLog(ctx->CompCid, ARP_LOG_VIRTUAL_MAC, "%_ipv4%_T_6%_T_4%u%u%s%s", change->ipAddr, &change->mac,
                    &change->ifIndex, uint32_t{change->peVid}, uint32_t{change->ceVid}, operation,
                    ARP_TABLE_GetReasonName(change->reason));
    }
}

void ARP_RBP_ProcBufferLog(uint32_t waitingNum, ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    uint32_t &last = ctx->log->rbpBufferSecond;
    // With 399 waiting nothing is logged, with 400 it is. The time is noted only with a log, so a
    // short peak below the limit doesn't delay the next one.
    if (waitingNum >= RBP_BUFFER_LIMIT && (last == 0 || now - last >= SUPPRESS_SECONDS)) {
        SSP_DiagLog(ctx->CompCid, ARP_LOG_BACKUP_WAITS, "%u", waitingNum);
        last = now;
    }
}

void ARP_LOG_MsgFlowCtrl(uint32_t pid, uint32_t kind, ARP_COMP_CB *ctx)
{
    // A refusal that is already known keeps its beginSecond, so its length is measured from the
    // first refused message and not from the latest.
    for (const ARP_LOG_FLOWCTRL_NODE &refusal : FlowCtrls(ctx->log->flowCtrls)) {
        if (refusal.pid == pid && refusal.kind == kind) {
            return;
        }
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    if (auto *refusal = ARP_New<ARP_LOG_FLOWCTRL_NODE>(ARP_MEM_ALARM, ctx)) {
        refusal->pid = pid;
        refusal->kind = kind;
        refusal->beginSecond = ARP_TIMER_PUB_GetCurSecond();
        ARP_LIST_Add(ctx->log->flowCtrls, refusal->link);
    }
}

void ARP_LOG_FlowCtrlClearNotify(uint32_t pid, ARP_COMP_CB *ctx)
{
    // Goes through the whole list, since one pid may be noted under several kinds. Nodes are freed
    // while the loop stands on them, so ARP_LIST_Each has to allow that.
    for (ARP_LOG_FLOWCTRL_NODE &refusal : FlowCtrls(ctx->log->flowCtrls)) {
        if (refusal.pid == pid) {
            TellDuration(refusal, ctx);
            ARP_LIST_Free<&ARP_LOG_FLOWCTRL_NODE::link>(ctx->log->flowCtrls, refusal);
        }
    }
}

void ARP_LOG_FlowCtrlListFree(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_LOG_FLOWCTRL_NODE::link>(ctx->log->flowCtrls);
}

void ARP_LOG_RecordRcvMbufTime(uint32_t status, ARP_COMP_CB *ctx)
{
    // With another status the time of the last good arrival stays as it was.
    if (status == 0) {
        ZEL_SystimeGet(&ctx->log->rcvMbufTime);
    }
}
