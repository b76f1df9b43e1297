/*
 * Packs records for the standby into messages and sends them. ARP_HA_Records::Add hands out places
 * in one buffer and calls Send when the next record doesn't fit; that writes type and length, then
 * the shared Send puts the 12-byte head in front and counts the outcome. Numbers run on from
 * backup->sent.last, which moves only when a message has left, so after a failure the next message
 * takes the same number.
 */
#include "backup/arp_bas_ha_msg.h"

#include "backup/arp_bas_ha.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_cache.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint8_t RECORDS = 3, ENTRIES = 4;  // the two streams

uint32_t Send(uint32_t destination, ARP_OutMessage &message, uint32_t length, uint8_t stream, uint32_t number,
              ARP_COMP_CB *ctx)
{
    message.Write().U16(static_cast<uint16_t>(length)).U8(0).U8(stream).Zeros(4).U32(number);
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, destination, message.Get(), ctx);
    const uint32_t result = message.Send(destination, ARP_SUBINTF_ARP_HA, length);
    ARP_CACHE_SetMsgInfoByPid(destination, result == 0 ? ARP_CACHE_CNT_SENT : ARP_CACHE_CNT_SEND_FAIL, ctx);
    return result;
}

}  // namespace

void ARP_HA_BuildMsgTypeLen(const ARP_OutMessage &message, uint16_t type, uint16_t length)
{
    message.Write().At(ARP_HA_AT_TYPE).U16(type).U16(length);
}

uint32_t ARP_HA_SendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length, ARP_COMP_CB *ctx)
{
    return Send(destination, message, length, RECORDS, 0, ctx);
}

uint32_t ARP_HA_NewSendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length, uint32_t number,
                           ARP_COMP_CB *ctx)
{
    return Send(destination, message, length, ENTRIES, number, ctx);
}

uint8_t *ARP_HA_Records::Add(size_t length)
{
    // A record may end exactly at the limit: with 48-byte records from offset 16 in 65536 bytes,
    // 1365 fit (16 + 65520), and the next one starts a new message.
    if (message_ && next_ + length > kind_.longest) {
        static_cast<void>(Send());  // the last one tells of all
    }
    if (!message_) {
        message_.emplace(kind_.isFlowControlled
                             ? ARP_CACHE_FlowCtrlMalloc(ctx_->CompPid, ctx_->SlaveCompCid, kind_.longest, ctx_)
                             : ZEL_MsgAlloc_F(ctx_->CompPid, kind_.longest));
        if (!*message_) {
            // An empty optional lets a later Send return the result of the earlier messages
            // instead of sending a null buffer.
            message_.reset();
            if (!kind_.isFlowControlled) {
                ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MALLOCALL, ctx_);
            }
            return nullptr;
        }
    }
    next_ += length;
    return message_->Get() + next_ - length;
}

uint32_t ARP_HA_Records::Send()
{
    if (!message_) {
        return result_;
    }
    const size_t records = next_ - kind_.firstAt;
    ARP_HA_BuildMsgTypeLen(*message_, kind_.type,
                           kind_.recordLength ? kind_.recordLength : static_cast<uint16_t>(records));
    ARP_HA_SENT &sent = ctx_->backup->sent;
    const uint32_t number = ARP_HA_NumberAfter(sent.last);
    if (::Send(ctx_->SlaveCompCid, *message_, static_cast<uint32_t>(next_), RECORDS, number, ctx_) == 0) {
        sent.last = number;
    } else {
        // Stays set for the life of the object, so one lost message makes the final Send report
        // failure.
        result_ = ARP_RESULT_FAIL;
    }
    message_.reset();
    next_ = kind_.firstAt;
    return result_;
}

void ARP_HA_Records::SendChange()
{
    if (!message_ || Send() != 0) {
        ARP_HA_NoteLostChange(ctx_);
    }
}
