#include "overlay/arp_bas_vstm_msg.h"

#include <iterator>
#include <utility>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "statistics/arp_bas_log.h"

namespace {

/// What begins for the health records when such a message has left.
constexpr struct {
    uint8_t type;
    uint32_t runState;
} BEGINNINGS[] = {
    {ARP_VSTM_MSG_APPLY_SERVICE, ARP_RUN_VSTM_SRV_REG_S},
    {ARP_VSTM_MSG_SUBSCRIBE, ARP_RUN_VSTM_SUB_S},
    {ARP_VSTM_MSG_UNSUBSCRIBE, ARP_RUN_VSTM_UNSUB_S},
};

}  // namespace

void ARP_VSTM_Note(uint32_t event, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *ctx)
{
    const auto length = static_cast<uint32_t>(numbers.size() * sizeof(uint32_t));
    ARP_MNT_BB_AddBBoxNode(event, ARP_VSTM_GetJournal(ctx), std::data(numbers), length, nullptr, 0, ctx);
}

ZEL_MSG *ARP_VSTM_NewMsg(uint32_t destination, uint32_t length, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, destination, length);
    if (!message) {
        ARP_LOG_MsgFlowCtrl(destination, ARP_FLOWCTRL_VSTM, ctx);
        ARP_VSTM_Note(ARP_BB_MSG_NO_MEMORY, {}, ctx);
    }
    return message;
}

uint32_t ARP_VSTM_SendMsg(ARP_OutMessage &message, uint32_t destination, ARP_COMP_CB *ctx)
{
    WireReader head(message.Get());
    const uint8_t type = head.U8(ARP_MSG_AT_TYPE);
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, destination, message.Get(), ctx);
    if (message.Send(destination, ARP_SUBINTF_VSTM, head.U16(0)) != 0) {
        ARP_VSTM_Note(ARP_BB_MSG_SEND_FAIL, {}, ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_PADS_CountMsg(ARP_MSG_TO_VSTM, ctx);
    for (const auto &beginning : BEGINNINGS) {
        if (beginning.type == type) {
            ARP_PADS_BuildRunStateNode(beginning.runState, ARP_PADS_START, {destination}, ctx);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_VSTM_StartTimer(uintptr_t *timer, uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t subject, ARP_COMP_CB *ctx)
{
    if (*timer == 0) {
        ARP_TIMER_PUB_SetTimer(seconds, proc, subject, 0, ARP_TIMER_ONCE, timer, ctx);
    }
}

void ARP_VSTM_WriteSubscription(WireWriter &out, const ARP_VSTM_SUBSCRIPTION &subscription)
{
    out.U16(ARP_VSTM_TLV_SUBSCRIPTION).U16(ARP_VSTM_SUBSCRIPTION_ITEM - 4);
    out.U32(subscription.vrId).U16(0).U8(subscription.mode).U8(0).U32(subscription.vni).U32(subscription.bdId).U32(0);
}

uint32_t ARP_VSTM_SendSeqNumError(uint32_t vrId, uint32_t vni, uint8_t type, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 52, EXT_HEAD = 16, SEQUENCE_ERROR = 8;
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    ARP_OutMessage message(service ? ZEL_MsgAlloc_F(ctx->CompPid, LENGTH) : nullptr);
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    WireWriter out = message.Write();
    ARP_VSTM_WriteHead(out, {.length = LENGTH, .type = ARP_VSTM_MSG_NOTIFY, .usExtHeaderNum = 1})
        .U16(ARP_VSTM_TLV_EXT_HEAD)
        .U16(EXT_HEAD)
        .U32(vrId)
        .U32(0)
        .U32(vni)
        .U32(0)
        .U16(ARP_VSTM_TLV_SEQUENCE_ERROR)
        .U16(SEQUENCE_ERROR)
        .U32(0)
        .U8(type)
        .U8(0)
        .U16(ARP_VSTM_SERVICE_SUBSCRIBER);
    ARP_MNT_BB_AddText(service, ctx,
                       "ARP send batch/real seq error Msg, msg type:(%d), msg len:(%d), extHead len:(%d), SeqErr "
                       "len:(%d)",
                       type, LENGTH, EXT_HEAD, SEQUENCE_ERROR);
    return ARP_VSTM_SendMsg(message, service, ctx);
}

WireWriter *ARP_VSTM_ItemMessages::Add()
{
    if (items_ == mostItems_) {
        Finish();
    }
    if (items_ == 0) {
        const uint32_t service = ARP_VSTM_GetPid(ctx_);
        const uint32_t room = ARP_VSTM_MSG_HEAD::SIZE + mostItems_ * itemLength_;
        message_.emplace(service ? ARP_VSTM_NewMsg(service, room, ctx_) : nullptr);
        if (!*message_) {
            return nullptr;
        }
        out_ = message_->Write();
    }
    out_.At(ARP_VSTM_MSG_HEAD::SIZE + items_++ * itemLength_);
    return &out_;
}

uint32_t ARP_VSTM_ItemMessages::Finish()
{
    if (items_ == 0) {
        return ARP_RESULT_OK;
    }
    head_.length = static_cast<uint16_t>(ARP_VSTM_MSG_HEAD::SIZE + items_ * itemLength_);
    ARP_VSTM_WriteHead(out_.At(0), head_);
    const uint32_t items = std::exchange(items_, 0), service = ARP_VSTM_GetPid(ctx_);
    const uint32_t result = ARP_VSTM_SendMsg(*message_, service, ctx_);
    if (head_.type != ARP_VSTM_MSG_NOTIFY) {
        return result;
    }
    if (result != ARP_RESULT_OK) {
        ARP_MNT_BB_AddText(service, ctx_, "ARP send hostnochange to vstm failed, ret = %u", result);
    }
    ARP_MNT_BB_AddText(service, ctx_, "ARP send hostnochange to vstm, uiSendNum = %u", items);
    return result;
}
