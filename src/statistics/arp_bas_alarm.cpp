#include "statistics/arp_bas_alarm.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "protocol/address_claims.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/notices.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint8_t ALARM_SERVICE = 8;  // message type
constexpr uint32_t LONGEST_MESSAGE = 24'640;
constexpr size_t ITEM_HEAD = 4, LONGEST_VALUE = 32;
constexpr uint32_t KEPT_SECONDS = 600;   // also how long an acknowledged notice is not repeated
constexpr uint32_t MOST_PENDING = 1024;  // of a subscription
constexpr uint32_t MOST_REMINDED = 129;  // in one go
constexpr uint32_t FIRST_REMINDER = 1;   // seconds
constexpr uint32_t BACK_OFF[] = {5, 10, 15, 20, 25, 30};

using Pids = ARP_LIST_Each<&ARP_ALARM_PID_NODE::link>;
using Subscriptions = ARP_LIST_Each<&ARP_ALARM_TYPE_NODE::link>;
using Notices = ARP_LIST_Each<&ARP_NOTICE::link>;

void NoteSwift(uint32_t pid, const ARP_NOTICE &notice, bool isReminder, ARP_COMP_CB *ctx)
{
    WireReader value = notice.value.Read();
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP send %s swift alarm msg, pid=0x%x, VrId=%u, VrfId=%u, VlanId=%u",
                       isReminder ? "batch" : "real", pid, value.U32(16), value.U32(20), value.U16(28));
}

void NoteIpConflict(uint32_t pid, const ARP_NOTICE &notice, bool isReminder, ARP_COMP_CB *ctx)
{
    WireReader value = notice.value.Read();
    if (isReminder) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP send batch IpConf alarm msg, pid=0x%x, PortIndex=%u, VlanId=%u", pid,
                           value.U32(0), value.U16(18));
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP send real IpConf alarm msg, pid=0x%x, PortIndex=%u, VlanId=%u, uiIpAddr=0x%x, uiVrId=%u "
                       "\r\nMAC=" ARP_MAC_FORMAT " \r\n",
                       pid, value.U32(0), value.U16(18), value.U32(4), value.U32(20), ARP_MAC_BYTES(value.Mac(12)));
}

void NoteDynExceed(uint32_t pid, const ARP_NOTICE &notice, bool isReminder, ARP_COMP_CB *ctx)
{
    WireReader value = notice.value.Read();
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP send %s DynEntryExceed alarm msg, pid=0x%x, vrId=%u, slotId=%u, specs=%u, dynEntries=%u, "
                       "nodeTranNo=%u%s",
                       isReminder ? "batch" : "real", pid, value.U32(0), value.U16(12), value.U32(4), value.U32(8),
                       notice.number, isReminder ? "" : " \r\n");
}

void NoteThresholdExceed(uint32_t pid, const ARP_NOTICE &notice, bool isReminder, ARP_COMP_CB *ctx)
{
    WireReader value = notice.value.Read();
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP send %s ThresholdExceed alarm msg, pid=0x%x, slotId=%u, %s=%u, dynEntries=%u, "
                       "statEntries=%u, nodeTranNo=%u%s",
                       isReminder ? "batch" : "real", pid, value.U16(16), isReminder ? "threshold" : "specs",
                       value.U32(4), value.U32(8), value.U32(12), notice.number, isReminder ? "" : " \r\n");
}

/// Two notices are the same when these parts of their values are.
struct Part {
    uint8_t at, length;
};

struct Kind {
    ARP_ALARM_TYPE type;
    uint16_t item;    // type of the item that carries it
    uint16_t length;  // of the value
    Part key[2];
    const char *name;  // in the debug text of a reminder
    void (*note)(uint32_t pid, const ARP_NOTICE &notice, bool isReminder, ARP_COMP_CB *ctx);
};

constexpr Kind KINDS[] = {
    {ARP_ALARM_SWIFT, 0x11, 32, {{16, 14}, {}}, "", NoteSwift},                 // VR, VPN, address, VLAN
    {ARP_ALARM_IP_CONFLICT, 0x12, 28, {{0, 18}, {20, 4}}, "", NoteIpConflict},  // port, address, flow, MAC; VR
    {ARP_ALARM_DYN_EXCEED, 0x22, 16, {{0, 8}, {12, 2}}, "DynEntryExceed ", NoteDynExceed},  // VR, limit; slot
    {ARP_ALARM_THRESHOLD_EXCEED, 0x25, 20, {{4, 4}, {16, 2}}, "ThresholdExceed ", NoteThresholdExceed},  // limit; slot
};

const Kind *KindOf(uint32_t type)
{
    return std::find_if(std::begin(KINDS), std::end(KINDS), [&](const Kind &kind) { return kind.type == type; });
}

bool IsSame(const Kind &kind, const ARP_NOTICE_VALUE &a, const ARP_NOTICE_VALUE &b)
{
    return std::all_of(std::begin(kind.key), std::end(kind.key), [&](const Part &part) {
        return std::memcmp(a.bytes + part.at, b.bytes + part.at, part.length) == 0;
    });
}

ARP_NOTICE *Find(const ARP_ALARM_TYPE_NODE &subscription, const Kind &kind, const ARP_NOTICE_VALUE &value)
{
    for (ARP_NOTICE &notice : Notices(subscription.notices)) {
        if (IsSame(kind, notice.value, value)) {
            return &notice;
        }
    }
    return nullptr;
}

// ---- subscriptions

void Free(ARP_ALARM_PID_NODE *subscriber, ARP_ALARM_TYPE_NODE &subscription, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&subscription.remindTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&subscription.ageTimer, ctx);
    ARP_LIST_FreeAll<&ARP_NOTICE::link>(subscription.notices);
    ARP_LIST_Free<&ARP_ALARM_TYPE_NODE::link>(subscriber->subscriptions, subscription);
}

void Free(ARP_ALARM_PID_NODE *subscriber, ARP_COMP_CB *ctx)
{
    for (ARP_ALARM_TYPE_NODE &subscription : Subscriptions(subscriber->subscriptions)) {
        Free(subscriber, subscription, ctx);
    }
    ARP_LIST_Free<&ARP_ALARM_PID_NODE::link>(ctx->alarm->pids, *subscriber);
}

// ---- what is no longer of interest

/// One notice less to be acknowledged; without any, nobody has to be reminded.
void Settle(ARP_ALARM_TYPE_NODE *subscription, ARP_COMP_CB *ctx)
{
    if (--subscription->pending == 0) {
        ARP_TIMER_PUB_RemoveTimer(&subscription->remindTimer, ctx);
        subscription->reminders = 0;
    }
}

void Drop(ARP_ALARM_TYPE_NODE *subscription, ARP_NOTICE &notice, ARP_COMP_CB *ctx)
{
    if (!notice.isAcknowledged) {
        Settle(subscription, ctx);
    }
    ARP_LIST_Free<&ARP_NOTICE::link>(subscription->notices, notice);
}

void ARP_ALARM_Node_TimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

/// Waits for the notice that expires next.
void StartAgeTimer(ARP_ALARM_TYPE_NODE *subscription, ARP_COMP_CB *ctx)
{
    if (subscription->ageTimer || subscription->notices.count == 0) {
        return;
    }
    uint32_t next = UINT32_MAX;
    for (const ARP_NOTICE &notice : Notices(subscription->notices)) {
        next = std::min(next, notice.expireSecond);
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    ARP_TIMER_PUB_SetTimer(next > now ? next - now : 1, ARP_ALARM_Node_TimeOut,
                           reinterpret_cast<uintptr_t>(subscription), 0, ARP_TIMER_ONCE, &subscription->ageTimer, ctx);
}

void ARP_ALARM_Node_TimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *subscription = reinterpret_cast<ARP_ALARM_TYPE_NODE *>(argument);
    subscription->ageTimer = 0;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    for (ARP_NOTICE &notice : Notices(subscription->notices)) {
        if (notice.expireSecond <= now) {
            Drop(subscription, notice, ctx);
        }
    }
    StartAgeTimer(subscription, ctx);
}

// ---- sending

void ARP_ALARM_SndMsg(ARP_OutMessage &message, size_t length, const ARP_ALARM_TYPE_NODE &subscription)
{
    message.Write().U16(static_cast<uint16_t>(length)).U8(0).U8(ALARM_SERVICE).U32(subscription.nodeTranNo);
    // What isn't acknowledged is sent again.
    static_cast<void>(message.Send(subscription.pid, ARP_SUBINTF_ARPI, static_cast<uint32_t>(length)));
}

void Append(WireWriter &out, const Kind &kind, const ARP_ALARM_TYPE_NODE &subscription, ARP_NOTICE *notice)
{
    notice->number = subscription.nodeTranNo;
    out.U16(kind.item).U16(kind.length).Bytes(notice->value.bytes, kind.length);
}

/// Reminds of all that is not acknowledged, as far as the subscriber takes messages.
void ARP_ALARM_BatchSnd(ARP_ALARM_TYPE_NODE *subscription, ARP_COMP_CB *ctx)
{
    const Kind &kind = *KindOf(subscription->type);
    const size_t itemLength = ITEM_HEAD + kind.length;
    const bool isSwift = subscription->type == ARP_ALARM_SWIFT;
    uint32_t left = isSwift ? UINT32_MAX : MOST_REMINDED;
    ARP_NOTICE *notice = ARP_LIST_First<&ARP_NOTICE::link>(subscription->notices);
    while (notice && left > 0) {
        ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, subscription->pid, LONGEST_MESSAGE));
        if (!message) {
            ARP_LOG_MsgFlowCtrl(subscription->pid, ARP_FLOWCTRL_L2VPN, ctx);
            ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MALLOCALL, ctx);
            return;
        }
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP Send BatchSnd %sMsg AppPid=0x%x.", kind.name, subscription->pid);
        WireWriter out = message.Write();
        out.At(ARP_SERVICE_HEAD);
        for (; notice && left > 0 && out.Room() >= itemLength;
             notice = ARP_LIST_Next<&ARP_NOTICE::link>(subscription->notices, notice)) {
            if (notice->isAcknowledged) {
                continue;
            }
            if (!isSwift || out.Length() == ARP_SERVICE_HEAD) {  // one note a message of moved entries
                kind.note(subscription->pid, *notice, true, ctx);
            }
            Append(out, kind, *subscription, notice);
            left--;
        }
        if (out.Length() > ARP_SERVICE_HEAD) {
            ARP_ALARM_SndMsg(message, out.Length(), *subscription);
        }
    }
    subscription->nodeTranNo++;
}

void ARP_ALARM_SendTimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

void StartRemindTimer(ARP_ALARM_TYPE_NODE *subscription, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ARP_ALARM_SendTimeOut, reinterpret_cast<uintptr_t>(subscription), 0, ARP_TIMER_ONCE,
                           &subscription->remindTimer, ctx);
    subscription->reminders++;
}

void ARP_ALARM_SendTimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *subscription = reinterpret_cast<ARP_ALARM_TYPE_NODE *>(argument);
    subscription->remindTimer = 0;
    ARP_ALARM_BatchSnd(subscription, ctx);
    StartRemindTimer(subscription, BACK_OFF[std::min<size_t>(subscription->reminders, std::size(BACK_OFF) - 1)], ctx);
}

/// Sends one notice at once.
void ARP_ALARM_RealSnd(ARP_ALARM_TYPE_NODE *subscription, const Kind &kind, ARP_NOTICE *notice, ARP_COMP_CB *ctx)
{
    const size_t length = ARP_SERVICE_HEAD + ITEM_HEAD + kind.length;
    if (notice->isAcknowledged) {
        notice->isAcknowledged = false;
        subscription->pending++;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, static_cast<uint32_t>(length)));
    if (message) {
        WireWriter out = message.Write();
        Append(out.At(ARP_SERVICE_HEAD), kind, *subscription, notice);
        kind.note(subscription->pid, *notice, false, ctx);
        ARP_ALARM_SndMsg(message, length, *subscription);
        subscription->nodeTranNo++;
    }
    if (!subscription->remindTimer) {
        StartRemindTimer(subscription, FIRST_REMINDER, ctx);
    }
}

/// The record of a notice, with what is true now; a new one is made. Null without memory, or when too many wait.
ARP_NOTICE *SearchOrCreate(ARP_ALARM_TYPE_NODE *subscription, const Kind &kind, const ARP_NOTICE_VALUE &value,
                           uint32_t lifetime, ARP_COMP_CB *ctx)
{
    ARP_NOTICE *notice = Find(*subscription, kind, value);
    if (!notice) {
        const bool isFull = kind.type != ARP_ALARM_SWIFT && subscription->pending >= MOST_PENDING;
        notice = isFull ? nullptr : ARP_New<ARP_NOTICE>(ARP_MEM_ALARM, ctx);
        if (!notice) {
            return nullptr;
        }
        notice->createSecond = ARP_TIMER_PUB_GetCurSecond();
        notice->expireSecond = notice->createSecond + lifetime;
        ARP_LIST_AddFirst(subscription->notices, notice->link);
        subscription->pending++;
        if (kind.type == ARP_ALARM_SWIFT) {  // this one may be the next to expire: each VR has a time of its own
            ARP_TIMER_PUB_RemoveTimer(&subscription->ageTimer, ctx);
        }
        StartAgeTimer(subscription, ctx);
    }
    notice->value = value;
    return notice;
}

/// True when that was at most so many seconds ago.
bool IsRecent(uint32_t second, uint32_t seconds)
{
    return second != 0 && ARP_TIMER_PUB_GetCurSecond() - second <= seconds;
}

/// Tells every subscriber of a notice that has not heard of it lately.
void Raise(ARP_ALARM_TYPE type, const ARP_NOTICE_VALUE &value, ARP_COMP_CB *ctx)
{
    const Kind &kind = *KindOf(type);
    for (const ARP_ALARM_PID_NODE &subscriber : Pids(ctx->alarm->pids)) {
        ARP_ALARM_TYPE_NODE *subscription = ARP_ALARM_SearchNode(&subscriber, type);
        ARP_NOTICE *notice = subscription ? SearchOrCreate(subscription, kind, value, KEPT_SECONDS, ctx) : nullptr;
        if (notice && !IsRecent(notice->ackSecond, KEPT_SECONDS)) {
            ARP_ALARM_RealSnd(subscription, kind, notice, ctx);
        }
    }
}

bool Acknowledge(ARP_ALARM_TYPE_NODE *subscription, const Kind &kind, const ARP_NOTICE_VALUE &value, uint32_t number,
                 ARP_COMP_CB *ctx)
{
    if (!subscription) {
        return false;
    }
    ARP_NOTICE *notice = Find(*subscription, kind, value);
    if (!notice || notice->number != number || notice->isAcknowledged) {
        return true;  // it has been sent again since, or was answered already
    }
    if (kind.type == ARP_ALARM_SWIFT) {
        Drop(subscription, *notice, ctx);
    } else {
        notice->isAcknowledged = true;
        notice->ackSecond = ARP_TIMER_PUB_GetCurSecond();
        Settle(subscription, ctx);
    }
    return true;
}

}  // namespace

ARP_ALARM_PID_NODE *ARP_ALARM_SearchPidNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_ALARM_PID_NODE &subscriber : Pids(ctx->alarm->pids)) {
        if (subscriber.pid == pid) {
            return &subscriber;
        }
    }
    return nullptr;
}

ARP_ALARM_TYPE_NODE *ARP_ALARM_SearchNode(const ARP_ALARM_PID_NODE *subscriber, uint32_t type)
{
    if (subscriber) {
        for (ARP_ALARM_TYPE_NODE &subscription : Subscriptions(subscriber->subscriptions)) {
            if (subscription.type == type) {
                return &subscription;
            }
        }
    }
    return nullptr;
}

uint32_t ARP_ALARM_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_ALARM_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_ALARM_PID_NODE *subscriber = ARP_LIST_First<&ARP_ALARM_PID_NODE::link>(ctx->alarm->pids)) {
        Free(subscriber, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_Alarm_ReqSrv(uint32_t pid, uint32_t type, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP Rcv ReqSrv AppPid = 0x%x, Type = 0x%x.", pid, type);
    ARP_ALARM_PID_NODE *subscriber = ARP_ALARM_SearchPidNode(pid, ctx);
    if (ARP_ALARM_SearchNode(subscriber, type)) {
        return ARP_RESULT_OK;
    }
    auto *subscription = ARP_New<ARP_ALARM_TYPE_NODE>(ARP_MEM_ALARM, ctx);
    if (subscription && !subscriber) {
        subscriber = ARP_New<ARP_ALARM_PID_NODE>(ARP_MEM_ALARM, ctx);
        if (subscriber) {
            subscriber->pid = pid;
            ARP_LIST_AddFirst(ctx->alarm->pids, subscriber->link);
        }
    }
    if (!subscription || !subscriber) {
        ARP_MEM_Free(subscription);
        return ARP_RESULT_FAIL;
    }
    subscription->pid = pid;
    subscription->type = type;
    subscription->nodeTranNo = 1;
    ARP_LIST_AddFirst(subscriber->subscriptions, subscription->link);
    return ARP_RESULT_OK;
}

uint32_t ARP_Alarm_UnReqSrv(uint32_t pid, uint32_t type, ARP_COMP_CB *ctx)
{
    ARP_ALARM_PID_NODE *subscriber = ARP_ALARM_SearchPidNode(pid, ctx);
    if (ARP_ALARM_TYPE_NODE *subscription = ARP_ALARM_SearchNode(subscriber, type)) {
        Free(subscriber, *subscription, ctx);
        if (subscriber->subscriptions.count == 0) {
            Free(subscriber, ctx);
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_ALARM_DelByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_ALARM_PID_NODE *subscriber = ARP_ALARM_SearchPidNode(pid, ctx);
    if (!subscriber) {
        return ARP_RESULT_FAIL;
    }
    Free(subscriber, ctx);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP Alarm UnSubByPid AppPid = 0x%x", pid);
    return ARP_RESULT_OK;
}

uint32_t ARP_ALARM_RcvAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(message, ARP_SERVICE_HEAD);
    const uint32_t pid = DMS_MsgSendCidGet(message), number = told.U32(4);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP Alarm Rcv Ack Msg, pid = 0x%x, msgNo = 0x%x, msgLen = 0x%zx.", pid, number,
                        told.Length());
    if (told.Length() < ARP_SERVICE_HEAD + ITEM_HEAD) {
        return ARP_RESULT_FAIL;
    }
    const ARP_ALARM_PID_NODE *subscriber = ARP_ALARM_SearchPidNode(pid, ctx);
    bool isKnown = true;
    WireItems items(told.From(ARP_SERVICE_HEAD));
    while (items.Next()) {
        for (const Kind &kind : KINDS) {
            if (kind.item == items.type && items.value.Length() >= kind.length) {
                ARP_NOTICE_VALUE value{};
                items.value.Copy(0, value.bytes, kind.length);
                isKnown &= Acknowledge(ARP_ALARM_SearchNode(subscriber, kind.type), kind, value, number, ctx);
            }
        }
    }
    if (items.Broken()) {
        ZEL_Assert("arp_bas_alarm", __LINE__, false);
    }
    return isKnown ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_ALARM_AddSwiftInfo(const ARP_STAT_SWIFT_NODE *swift, ARP_COMP_CB *ctx)
{
    const Kind &kind = *KindOf(ARP_ALARM_SWIFT);
    const uint32_t silence = ARP_VR_GetSuppTime(swift->key.vrId, ctx);
    ARP_NOTICE_VALUE value{};
    WireWriter(value.bytes, sizeof value.bytes)
        .U32(swift->last.oldIfIndex)
        .U32(swift->last.newIfIndex)
        .U32(swift->last.oldFlowId)
        .U32(swift->last.newFlowId)
        .U32(swift->key.vrId)
        .U32(swift->key.vrfIndex)
        .U32(swift->key.ipAddr)
        .U16(swift->peVid);
    for (const ARP_ALARM_PID_NODE &subscriber : Pids(ctx->alarm->pids)) {
        ARP_ALARM_TYPE_NODE *subscription = ARP_ALARM_SearchNode(&subscriber, ARP_ALARM_SWIFT);
        if (!subscription || IsRecent(subscription->lastSwift, silence)) {
            continue;
        }
        if (ARP_NOTICE *notice = SearchOrCreate(subscription, kind, value, silence, ctx)) {
            ARP_ALARM_RealSnd(subscription, kind, notice, ctx);
            subscription->lastSwift = ARP_TIMER_PUB_GetCurSecond();
        }
    }
}

void ARP_ALARM_AddIpConflict(const ARP_IP_CONFLICT_NODE *conflict, uint32_t flowId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(conflict->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_NOTICE_VALUE value{};
    WireWriter(value.bytes, sizeof value.bytes)
        .U32(conflict->workIfIndex)
        .U32(conflict->ipAddr)
        .U32(flowId)
        .Mac(conflict->mac)
        .U16(conflict->peVid)
        .U32(ifnet->VrIndex);
    Raise(ARP_ALARM_IP_CONFLICT, value, ctx);
}

void ARP_ALARM_AddDynEntryExceed(uint32_t vrId, uint32_t specification, ARP_COMP_CB *ctx)
{
    ARP_NOTICE_VALUE value{};
    WireWriter(value.bytes, sizeof value.bytes)
        .U32(vrId)
        .U32(specification)
        .U32(ARP_TABLE_GetLearntEntryNum(ctx))
        .U16(static_cast<uint16_t>(ctx->spec->slot))
        .U8(specification == ctx->table->maxDynamic);
    Raise(ARP_ALARM_DYN_EXCEED, value, ctx);
}

void ARP_ALARM_AddThresholdExceed(uint32_t threshold, ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    const uint64_t limit = (uint64_t{table.maxDynamic} + table.maxStatic) * 80 / 100;
    ARP_NOTICE_VALUE value{};
    WireWriter(value.bytes, sizeof value.bytes)
        .U32(0)
        .U32(threshold)
        .U32(table.dynamicCount + table.backupCount + table.redirectCount)
        .U32(table.staticCount)
        .U16(static_cast<uint16_t>(ctx->spec->slot))
        .U8(threshold == limit);
    Raise(ARP_ALARM_THRESHOLD_EXCEED, value, ctx);
}
