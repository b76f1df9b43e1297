#include "frame/pushed_data.h"

#include "access/arp_bas_dual_pw.h"
#include "access/arp_bas_nat.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "forwarding/arp_bas_dataagt.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/partner_changes.h"
#include "protocol/arp_bas_msg_snd.h"
#include "statistics/arp_bas_te.h"

namespace {

enum MessageType : uint8_t {
    REGISTER = 9,
    UNREGISTER = 10,
    BEGIN = 11,
    END = 12,
    BATCH = 13,
    CHANGE = 14,
    SEQUENCE_ERROR = 15,  // our notice and its acknowledgement
};

constexpr uint32_t FIRST_BATCH = 2;  // the number behind a begin

/// One push message and who sent it.
struct Push {
    const ZEL_MSG *message;
    WireReader told;
    ARP_PARTNER_ITEM *partner;
    ARP_COMP_CB *ctx;
};

// ---- items

/// Hands the items to the step as long as `shortest` bytes are left, the head of 4 counted in. What is too short for
/// the `needed` bytes of its value is passed over.
template <class Step>
void ForEachItem(WireReader area, size_t shortest, size_t needed, Step step)
{
    while (area.Length() >= shortest) {
        const uint16_t type = area.U16(0), length = area.U16(2);
        const WireReader value = area.Part(4, length);
        area = area.From(size_t{4} + length);
        if (value.Length() >= needed) {
            step(type, value);
        }
    }
}

void ARP_SH_DISPATCH_L2vpnNotifyPW(WireReader area, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    constexpr uint16_t UPDATE = 23, DELETE = 24;
    ForEachItem(area, 24, 20, [&](uint16_t type, WireReader value) {
        if (type == UPDATE) {
            ARP_DUAL_PW_ProcUpdate(value, partner, ctx);
        } else if (type == DELETE) {
            ARP_DUAL_PW_ProcDel(value, partner, ctx);
        }
    });
}

void ARP_SH_DISPATCH_NatNotifyAddr(WireReader area, const ARP_PARTNER_ITEM *partner, MessageType kind, ARP_COMP_CB *ctx)
{
    constexpr uint16_t UPDATE = 21, DELETE = 22;
    ForEachItem(area, 20, 16, [&](uint16_t type, WireReader value) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Pro NatNotify NotifyType = 0x%x, Vr = 0x%x, Vrf = 0x%x,startIp = 0x%x, endIp = 0x%x\r\n",
                           type, value.U32(0), value.U32(4), value.U32(8), value.U32(12));
        if (type == UPDATE) {
            (kind == BATCH ? ARP_BAS_Batch_NAT_ProcUpdate : ARP_BAS_NAT_ProcUpdate)(value, partner, ctx);
        } else if (type == DELETE) {
            ARP_BAR_NAT_ProcDel(value, partner, ctx);
        }
    });
}

void ARP_SH_DISPATCH_TeNotifyAddr(WireReader area, const ARP_PARTNER_ITEM *partner, MessageType kind, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ADD = 27, DELETE = 28;
    ForEachItem(area, 28, 20, [&](uint16_t type, WireReader value) {
        const ARP_TE_NODE nextHop{.vrId = value.U32(4),
                                  .vrfIndex = value.U32(8),
                                  .ipAddr = value.U32(16),
                                  .instanceId = value.U32(0),
                                  .ifIndex = value.U32(12)};
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Pro NatNotify NotifyType = 0x%x, Vr = 0x%x, Vrf = 0x%x,NextHopAddr = 0x%x, InstanceId = "
                           "0x%x, uiOutIfIndex = 0x%x\r\n",
                           type, nextHop.vrId, nextHop.vrfIndex, nextHop.ipAddr, nextHop.instanceId, nextHop.ifIndex);
        if (type == ADD) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Arp failure alarm, Vr = 0x%x, Vrf = 0x%x.", nextHop.vrId,
                               nextHop.vrfIndex);
            ARP_COR_TE_Counter(ADD, kind, ctx);
            ARP_COR_TE_ProcMsgAdd(&nextHop, partner, ctx);
        } else if (type == DELETE) {
            ARP_COR_TE_Counter(DELETE, kind, ctx);
            ARP_COR_TE_ProcMsgDel(&nextHop, partner, ctx);
        }
    });
}

/// Changes of pseudowires come in blocks, each with its own head and acknowledgement.
void ARP_SH_DISPATCH_L2vpnNotifyPwMsg(const Push &push)
{
    constexpr size_t SHORTEST = 8;
    ARP_COMP_CB *ctx = push.ctx;
    WireReader rest(push.message);
    while (rest.Length() != 0) {
        const uint16_t told = rest.U16(0);
        if (told < SHORTEST || told > rest.Length()) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "RECV: ZEL message len is too %s", told < SHORTEST ? "small" : "big");
            return;
        }
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "L2VPN:get pw state change!");
        WireReader block = rest.Part(0, told);
        ARP_SH_DISPATCH_L2vpnNotifyPW(block.From(ARP_SERVICE_HEAD), push.partner, ctx);
        const ARP_ACK_DEST sender{block.Data(), ARP_SUBINTF_ARPI, DMS_MsgSendCidGet(push.message)};
        ARP_SH_TRANS_PUB_ReplyAckMsg_n(&sender, ctx);
        rest = rest.From(told);
    }
}

// ---- sequence errors

void ARP_SH_DISPATCH_ArpNotifySeqNumError(uint32_t destination, ARP_COMP_CB *ctx)
{
    ARP_OutMessage notice(ZEL_MsgAlloc_F(ctx->CompPid, ARP_SERVICE_HEAD));
    if (!notice) {
        return;
    }
    notice.Write().U16(ARP_SERVICE_HEAD).U8(0).U8(SEQUENCE_ERROR);
    static_cast<void>(notice.Send(destination, ARP_SUBINTF_ARPI));  // it is repeated until the partner answers
}

/// Tells the partner, and again every 3 seconds until it answers.
void NotifySequenceError(uintptr_t partner, uintptr_t, ARP_COMP_CB *ctx)
{
    constexpr uint32_t REPEAT_SECONDS = 3;
    auto *item = reinterpret_cast<ARP_PARTNER_ITEM *>(partner);
    item->seqErrTimer = 0;
    ARP_SH_DISPATCH_ArpNotifySeqNumError(item->Pid, ctx);
    ARP_TIMER_PUB_SetTimer(REPEAT_SECONDS, NotifySequenceError, partner, 0, ARP_TIMER_ONCE, &item->seqErrTimer, ctx);
}

/// A batch got lost: nothing more is taken until the partner has begun anew.
void ARP_SH_DISPATCH_ArpSeqNumError(const Push &push)
{
    push.partner->SeqErrAckState = 1;
    if (push.partner->ComType == ARP_COMP_TYPE_VSM) {
        ARP_BAS_NAT_DeleteByTeller(push.partner->Pid, push.ctx);
    }
    if (push.partner->seqErrTimer) {
        ARP_SH_DISPATCH_ArpNotifySeqNumError(push.partner->Pid, push.ctx);
    } else {
        NotifySequenceError(reinterpret_cast<uintptr_t>(push.partner), 0, push.ctx);
    }
}

bool IsNextNumber(const Push &push)
{
    constexpr size_t AT_SEQUENCE = 12;
    return WireReader(push.told).U32(AT_SEQUENCE) == push.partner->BatchSeqNo;
}

// ---- the messages

void Acknowledge(const Push &push)
{
    ARP_SH_TRANS_PUB_ReplyAckMsg(push.message, push.ctx);
}

void ARP_SH_DISPATCH_ArpRegMsg(const Push &push)
{
    if (push.partner->PushState == 0) {
        Acknowledge(push);
    }
}

void ARP_SH_DISPATCH_ArpUnRegMsg(const Push &push)
{
    if (push.partner->PushState != 1) {
        return;
    }
    ARP_Partner_Unregister(push.partner, push.ctx);
    Acknowledge(push);
}

void ARP_SH_DISPATCH_ArpPushBeginMsg(const Push &push)
{
    push.partner->BatchSeqNo = FIRST_BATCH;
    push.partner->PushState = 1;
    push.partner->ItemVer++;
    push.partner->missing.Begin();
    Acknowledge(push);
}

void ARP_SH_DISPATCH_ArpPushEndMsg(const Push &push)
{
    if (push.partner->PushState != 1) {
        return;
    }
    Acknowledge(push);
    if (!IsNextNumber(push)) {
        ARP_SH_DISPATCH_ArpSeqNumError(push);
        return;
    }
    push.partner->missing.End();
    if (push.partner->ComType == ARP_COMP_TYPE_L2VPN) {
        ARP_DUAL_PW_AgingByVer(push.partner, push.ctx);
    } else if (push.partner->ComType == ARP_COMP_TYPE_VSM) {
        ARP_BAS_NAT_CheckByVer(push.partner, push.ctx);
    } else if (push.partner->ComType == ARP_COMP_TYPE_LSC) {
        ARP_COR_TE_CheckByVer(push.partner, push.ctx);
    }
}

bool TakesData(const ARP_PARTNER_ITEM *partner)
{
    return partner->PushState == 1 && partner->SeqErrAckState != 1;
}

void ARP_SH_DISPATCH_ArpBatchPushDataMsg(const Push &push)
{
    if (!TakesData(push.partner)) {
        return;
    }
    if (!IsNextNumber(push)) {
        ARP_SH_DISPATCH_ArpSeqNumError(push);
        return;
    }
    const WireReader items = WireReader(push.told).From(ARP_SERVICE_HEAD);
    switch (push.partner->ComType) {
    case ARP_COMP_TYPE_L2VPN:
        ARP_SH_DISPATCH_L2vpnNotifyPW(items, push.partner, push.ctx);
        break;
    case ARP_COMP_TYPE_VSM:
        ARP_SH_DISPATCH_NatNotifyAddr(items, push.partner, BATCH, push.ctx);
        break;
    case ARP_COMP_TYPE_LSC:
        ARP_SH_DISPATCH_TeNotifyAddr(items, push.partner, BATCH, push.ctx);
        break;
    default:
        break;
    }
    push.partner->BatchSeqNo++;
}

void ARP_SH_DISPATCH_ArpRealPushDataMsg(const Push &push)
{
    constexpr uint32_t PUSHED = 1;
    if (!TakesData(push.partner)) {
        return;
    }
    const WireReader items = WireReader(push.told).From(ARP_SERVICE_HEAD);
    switch (push.partner->ComType) {
    case ARP_COMP_TYPE_L2VPN:
        ARP_SH_DISPATCH_L2vpnNotifyPwMsg(push);
        break;
    case ARP_COMP_TYPE_VSM:
        ARP_SH_DISPATCH_NatNotifyAddr(items, push.partner, CHANGE, push.ctx);
        Acknowledge(push);
        break;
    case ARP_COMP_TYPE_LSC:
        ARP_SH_DISPATCH_TeNotifyAddr(items, push.partner, CHANGE, push.ctx);
        Acknowledge(push);
        break;
    case ARP_COMP_TYPE_DATAAGT:
        if (ARP_SH_DISPATCH_DataAgtNotifyArpTbl(push.message, push.ctx) &&
            ARP_SH_TRANS_PUB_ReplyAckMsg(push.message, push.ctx) == 0) {
            ARP_STAT_EntryPushStat(DMS_MsgSendCidGet(push.message), PUSHED, push.ctx);
        }
        break;
    default:
        break;
    }
}

void ARP_SH_DISPATCH_ArpSeqNumErrorAckMsg(const Push &push)
{
    ARP_Partner_EndPush(push.partner, push.ctx);
}

using PushProc = void (*)(const Push &push);

/// Keeps what there is memory for; the rest is asked for again.
template <PushProc Proc>
void TakeItems(const Push &push)
{
    const uint32_t refused = push.ctx->memRefused;
    Proc(push);
    if (push.ctx->memRefused != refused) {
        push.partner->missing.NoteMissing();
    }
}

constexpr ARP_MSG_PROC<PushProc> PUSH_MESSAGES[] = {
    {REGISTER, ARP_SH_DISPATCH_ArpRegMsg},
    {UNREGISTER, ARP_SH_DISPATCH_ArpUnRegMsg},
    {BEGIN, ARP_SH_DISPATCH_ArpPushBeginMsg},
    {END, ARP_SH_DISPATCH_ArpPushEndMsg},
    {BATCH, TakeItems<ARP_SH_DISPATCH_ArpBatchPushDataMsg>},
    {CHANGE, TakeItems<ARP_SH_DISPATCH_ArpRealPushDataMsg>},
    {SEQUENCE_ERROR, ARP_SH_DISPATCH_ArpSeqNumErrorAckMsg},
};

}  // namespace

uint32_t ARP_SH_DISPATCH_ArpPushMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t sender = DMS_MsgSendCidGet(message);
    ARP_Debug_EventForMsg(ARP_DEBUG_RECEIVED, sender, message, ctx);
    if (!ARP_MSG_IsFromPartner(message, ctx)) {
        return ARP_RESULT_OK;
    }
    const Push push{message, ARP_MSG_Read(message, ARP_SERVICE_HEAD), ARP_Partner_GetItemByPid(sender, ctx), ctx};
    const uint8_t type = WireReader(message).U8(ARP_MSG_AT_TYPE);
    const bool hasBlocks = type == CHANGE && push.partner->ComType == ARP_COMP_TYPE_L2VPN;  // each is checked
    const PushProc proc = ARP_FindProc(PUSH_MESSAGES, type);
    if (proc && (hasBlocks || push.told.Length() != 0)) {
        proc(push);
    }
    return ARP_RESULT_OK;
}

void ARP_SH_DISPATCH_MakeUpPushes(ARP_COMP_CB *ctx)
{
    for (ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        const bool canBeAsked = partner.ComType != ARP_COMP_TYPE_DATAAGT;  // which repeats what isn't acknowledged
        if (canBeAsked && TakesData(&partner) && partner.missing.IsDue()) {
            ARP_SH_DISPATCH_ArpNotifySeqNumError(partner.Pid, ctx);  // no gap, though: what comes meanwhile is taken
        }
    }
}
