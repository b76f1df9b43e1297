#include "forwarding/engine_verification.h"

#include <cstring>
#include <iterator>

#include "access/arp_bas_eum.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/duplicate_macs.h"
#include "table/arp_bas_table.h"

namespace {

using Tables = ARP_LIST_Each<&ARP_FES_TBL_NODE::link>;

constexpr uint8_t DATA_STOP = 42;
constexpr uint16_t REQUEST_ITEM = 25;
constexpr size_t BODY = 16;
constexpr uint32_t STOP_SECONDS = 1;

// ---- what is sent, a part every second

/// Goes on behind the key that the subscriber's cursor holds. `next(key)` moves the key on to the next item, false when
/// there is none; `send(key)` is true when it handed something on. True once all items had their turn.
template <class Key, class Next, class Send>
bool Walk(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx, Next next, Send send)
{
    static_assert(sizeof(Key) <= sizeof subscriber.verifyKey);
    Key key;
    std::memcpy(&key, subscriber.verifyKey, sizeof key);
    for (uint32_t sent = 0; sent < ctx->eum->uiMaxVerifyNum;) {
        if (!next(key)) {
            return true;
        }
        sent += send(key);
    }
    std::memcpy(subscriber.verifyKey, &key, sizeof key);
    return false;
}

bool VerifyTunnels(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    const ARP_VXLAN_TNL *tunnel = nullptr;
    return Walk<ARP_VXLAN_KEY>(
        subscriber, ctx,
        [&](ARP_VXLAN_KEY &key) {
            tunnel = ARP_VXLAN_GetNextVxlanTnlTbl(&key, ctx);
            if (tunnel) {
                key = tunnel->key;
            }
            return tunnel != nullptr;
        },
        [&](const ARP_VXLAN_KEY &) {
            ARP_VXLAN_FES_PushVxlan6ChgToFes(*tunnel, ARP_BUFF_ADD, ctx);
            return true;
        });
}

bool ARP_FES_SndArpTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->DelFlag != 1) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_VERIFY, ARP_TO_FES, nullptr, ctx);
    }
    return entry->DelFlag != 1;
}

template <bool ONLY_STATIC>
bool VerifyEntries(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = nullptr;
    return Walk<ARP_TBL_RESUME_KEY>(
        subscriber, ctx,
        [&](ARP_TBL_RESUME_KEY &key) {
            entry = ARP_TABLE_GetNextTblByKey(&key, ctx);
            return entry && (!ONLY_STATIC || entry->key.ArpType == ARP_TBL_TYPE_STATIC) &&
                   ARP_TABLE_GetKeyByTbl(entry, &key) == ARP_RESULT_OK;
        },
        [&](const ARP_TBL_RESUME_KEY &) { return ARP_FES_SndArpTbl(entry, ctx); });
}

template <uint16_t TABLE_ID>
bool VerifyAtOnce(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_FES_SmoothTableToFes(subscriber.CommPid, TABLE_ID, ctx);
    return true;
}

bool VerifySessions(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    return Walk<ARP_SESSION_KEY>(
        subscriber, ctx, [&](ARP_SESSION_KEY &key) { return ARP_STB_GetNextTblByKey(&key, ctx); },
        [&](const ARP_SESSION_KEY &key) {
            ARP_FES_SendSessionToFes(cache, key, ctx);
            return true;
        });
}

bool VerifyDupMacs(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    const ARP_DUP_MAC_NODE *node = nullptr;
    return Walk<ARP_DUP_MAC_RECORD>(
        subscriber, ctx,
        [&](ARP_DUP_MAC_RECORD &key) {
            node = ARP_DUP_GetNextTblByKey(key, ctx);
            if (node) {
                key = node->record;
            }
            return node != nullptr;
        },
        [&](const ARP_DUP_MAC_RECORD &) {
            ARP_FES_SendDupMacToFes(cache, *node, ctx);
            return true;
        });
}

struct VerifiedData {
    uint16_t tableId;
    bool (*send)(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);  // true: that was all
};

/// In the order in which they are sent; a subscriber's DataType is the place in this table.
constexpr VerifiedData DATA[] = {
    {ARP_FES_DATA_ARP, VerifyTunnels},
    {ARP_FES_DATA_ARP, VerifyEntries<false>},
    {ARP_FES_DATA_ARP, VerifyEntries<true>},  // static ones come first: some may have become static since
    {ARP_FES_DATA_EVENT, VerifyAtOnce<ARP_FES_DATA_EVENT>},
    {ARP_FES_DATA_GATEWAY_MAC, VerifyAtOnce<ARP_FES_DATA_GATEWAY_MAC>},
    {ARP_FES_DATA_SESSION, VerifySessions},
    {ARP_FES_DATA_DUP_MAC, VerifyDupMacs},
};
constexpr uint32_t ALL_SENT = std::size(DATA);

void SetDataType(ARP_FES_SUB_NODE &subscriber, uint32_t dataType)
{
    subscriber.DataType = dataType;
    std::memset(subscriber.verifyKey, 0, sizeof subscriber.verifyKey);
}

// ---- begin and end

void Begin(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&subscriber.VerifyStopTimer, ctx);  // or it would stop this one
    subscriber.ProcFlag |= ARP_FES_VERIFYING;
    SetDataType(subscriber, 0);
    for (ARP_FES_TBL_NODE &table : Tables(subscriber.tables)) {
        ARP_FES_SendSmoothMsgToFES(ARP_FES_BATCH_BEGIN, &subscriber, table.TblId, ctx);
        ARP_FES_UpdateSmoothStatus(&table, ARP_FES_BEGIN_SENT, ctx);
    }
}

void End(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    if (subscriber.VerifySndTimer) {
        ARP_PADS_CheckVerifyTimeOver(ARP_EXCP_ARPFES_VERIFY, subscriber.CommPid, subscriber.VerifySndSecond, ctx);
        ARP_TIMER_PUB_RemoveTimer(&subscriber.VerifySndTimer, ctx);
    }
    subscriber.ProcFlag &= ~ARP_FES_VERIFYING;
    subscriber.DataType = ALL_SENT;
}

/// The ends of the batches follow what still waits.
void Finish(ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, 0, ctx, "[ARP]Verify timeout over pid-%x, proFlag-%x", subscriber.CommPid,
                        subscriber.ProcFlag);
    End(subscriber, ctx);
    if (cache) {
        ARP_FES_FlushSendTree(cache, ctx);
    }
    ARP_FES_StartWaitAckTimer(ctx);
}

void SendDataStop(const ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 16;
    for (const ARP_FES_TBL_NODE &table : Tables(subscriber.tables)) {
        ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
        if (!message) {
            return;  // all of them are repeated
        }
        message.Write().U16(LENGTH).U8(ARP_FES_FLAG_OWN).U8(DATA_STOP);
        HostWriter(message.Get(), LENGTH).At(8).U16(table.TblId);
        ARP_FES_Send(message, LENGTH, subscriber.CommPid, ctx);
    }
}

/// Sends a request back, marked as answered.
void ARP_FES_SendAckMsg(const ZEL_MSG *request, uint32_t sender, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(request);
    const auto length = static_cast<uint32_t>(told.Length());
    ARP_OutMessage answer(length != 0 ? ZEL_MsgAlloc_F(ctx->CompPid, length) : nullptr);
    if (answer) {
        told.Copy(0, answer.Get(), length);
        answer.Get()[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK | ARP_FES_FLAG_OWN;
        ARP_FES_Send(answer, length, sender, ctx);
    }
}

}  // namespace

void ARP_FES_ProcFesVerifyReqMsg(const ZEL_MSG *message, uint32_t sender, ARP_COMP_CB *ctx)
{
    const uint16_t itemType = HostReader(message).U16(BODY);
    ARP_MNT_BB_AddBB_BMode(ARP_BB_FES_VERIFY_REQ, sender, &itemType, sizeof itemType, nullptr, 0, ctx);
    ARP_FES_SendAckMsg(message, sender, ctx);
    if (itemType != REQUEST_ITEM) {
        return;
    }
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (!subscriber) {
        return;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "[ARP]rcv verify req pid=0x%x, proFlag=0x%x", sender, subscriber->ProcFlag);
    if (!(subscriber->ProcFlag & (ARP_FES_SMOOTHING | ARP_FES_VERIFYING))) {
        Begin(*subscriber, ctx);
    }
}

void ARP_FES_ProcVerifyTimeout(uintptr_t subscriberAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto &subscriber = *reinterpret_cast<ARP_FES_SUB_NODE *>(subscriberAddress);
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(subscriber.CommPid, ctx);
    if (cache && subscriber.DataType < ALL_SENT) {
        const VerifiedData &data = DATA[subscriber.DataType];
        if (ARP_FES_LookTblNode(&subscriber, data.tableId) && !data.send(subscriber, cache, ctx)) {
            return;
        }
        SetDataType(subscriber, subscriber.DataType + 1);
        if (subscriber.DataType < ALL_SENT) {
            return;
        }
    }
    Finish(subscriber, cache, ctx);
}

void ARP_FES_ProcVerifyStopReqMsg(const ZEL_MSG *message, uint32_t sender, ARP_COMP_CB *ctx)
{
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx);
    if (!subscriber) {
        return;
    }
    constexpr char TEXT[] = "[ARP]rcv verify stop req pid=0x%x, proFlag=0x%x";
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, TEXT, sender, subscriber->ProcFlag);
    ARP_Debug_EventText(0, 0, 0, ctx, TEXT, sender, subscriber->ProcFlag);
    ARP_FES_SendAckMsg(message, sender, ctx);
    if ((subscriber->ProcFlag & (ARP_FES_SMOOTHING | ARP_FES_VERIFYING)) != ARP_FES_VERIFYING) {
        return;
    }
    SendDataStop(*subscriber, ctx);
    for (ARP_FES_TBL_NODE &table : Tables(subscriber->tables)) {
        ARP_FES_UpdateSmoothStatus(&table, ARP_FES_END_ACKED, ctx);
    }
    End(*subscriber, ctx);
    if (!subscriber->VerifyStopTimer) {
        ARP_TIMER_PUB_SetTimer(
            STOP_SECONDS,
            [](uintptr_t address, uintptr_t, ARP_COMP_CB *ctx) {
                SendDataStop(*reinterpret_cast<const ARP_FES_SUB_NODE *>(address), ctx);
            },
            reinterpret_cast<uintptr_t>(subscriber), 0, ARP_TIMER_PERIODIC, &subscriber->VerifyStopTimer, ctx);
    }
}

void ARP_FES_ProcVerifyDataStopAckMsg(const ZEL_MSG *, uint32_t sender, ARP_COMP_CB *ctx)
{
    if (ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(sender, ctx)) {
        constexpr char TEXT[] = "[ARP]rcv verify stop req ack pid=0x%x, proFlag=0x%x";
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, TEXT, sender, subscriber->ProcFlag);
        ARP_Debug_EventText(0, 0, 0, ctx, TEXT, sender, subscriber->ProcFlag);
        ARP_TIMER_PUB_RemoveTimer(&subscriber->VerifyStopTimer, ctx);
    }
}

void ARP_FES_StopThisVerify(ARP_FES_SUB_NODE *subscriber, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, 0, ctx, "[ARP]rcv smooth req and stop verify pid=0x%x, proFlag=0x%x", subscriber->CommPid,
                        subscriber->ProcFlag);
    End(*subscriber, ctx);
}
