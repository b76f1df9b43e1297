#include "forwarding/engine_messages.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_cache.h"

namespace {

constexpr uint16_t ADD = 3, DELETE = 5;

}  // namespace

bool ARP_FES_DataMessages::MakeRoom()
{
    if (message_ && fill_ + ARP_FES_ITEM_HEAD_LENGTH + kind_.addLength > length_) {
        Send();
    }
    if (message_) {
        return true;
    }
    message_.emplace(ARP_CACHE_FlowCtrlMalloc(ctx_->CompPid, cache_.DstPid, length_, ctx_));
    if (!*message_) {
        message_.reset();
        return false;
    }
    fill_ = ARP_FES_HEAD_LENGTH;
    verifies_ = kind_.verifies;
    return true;
}

HostWriter ARP_FES_DataMessages::Item(bool isAdd)
{
    const uint16_t valueLength = isAdd ? kind_.addLength : kind_.deleteLength;
    uint8_t *item = message_->Get() + fill_;
    WireWriter(item, ARP_FES_ITEM_HEAD_LENGTH).U16(isAdd ? ADD : DELETE);
    HostWriter(item, ARP_FES_ITEM_HEAD_LENGTH).At(2).U16(valueLength);
    fill_ += ARP_FES_ITEM_HEAD_LENGTH + valueLength;
    if (const auto count = isAdd ? kind_.added : kind_.deleted) {
        (subscriber_.*count)++;
    }
    return HostWriter(item + ARP_FES_ITEM_HEAD_LENGTH, valueLength);
}

uint32_t ARP_FES_DataMessages::Send()
{
    if (!message_) {
        return ARP_RESULT_OK;
    }
    const uint32_t result = ARP_FES_SendEntryToFes();
    isAnyLost_ |= result != ARP_RESULT_OK;
    message_.reset();
    return result;
}

/// Completes the message and sends it. The number counts on even when that fails, so that the subscriber notices.
uint32_t ARP_FES_DataMessages::ARP_FES_SendEntryToFes()
{
    const bool isVerification = verifies_ && (subscriber_.ProcFlag & ARP_FES_VERIFYING);
    const uint8_t type = isVerification ? ARP_FES_VERIFICATION_DATA : ARP_FES_ENTRY_DATA;
    if (isVerification) {
        ARP_Debug_EventText(0, 0, 0, ctx_, "ARP FES SendEntryToFes, ucProcessFlag=%u, msgType=%u", subscriber_.ProcFlag,
                            type);
    }
    uint32_t &next = isVerification ? subscriber_.BatchSeqNo : subscriber_.RealSeqNo;
    const ARP_PADS_SIM_PARAM &simulation = ctx_->pads->simulation;
    const uint32_t number = simulation.ucEnable == 1 && simulation.ucSeqNo != 0 ? simulation.ucSeqNo : next;
    next++;

    message_->Write().U16(static_cast<uint16_t>(fill_)).U8(ARP_FES_FLAG_OWN).U8(type);
    HostWriter head(message_->Get(), ARP_FES_HEAD_LENGTH);
    head.At(8).U16(kind_.tableId).At(12).U32(number);
    head.U16(kind_.code).U16(static_cast<uint16_t>(fill_ - ARP_FES_HEAD_LENGTH));
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, cache_.DstPid, message_->Get(), ctx_);
    const uint32_t result = ARP_FES_Send(*message_, fill_, cache_.DstPid, ctx_);
    ARP_CACHE_SetMsgInfo(&cache_, result == ARP_RESULT_OK ? ARP_CACHE_CNT_SENT : ARP_CACHE_CNT_SEND_FAIL);
    return result;
}
