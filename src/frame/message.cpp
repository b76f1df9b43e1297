/*
 * Reads, checks and sends the component's messages. On the way in, ARP_MSG_IsFromPartner looks the
 * sender up in a table of rules by sub-interface, and ARP_MSG_Read and ARP_BlockWalk cut the bytes
 * to the lengths that the heads tell, so that handlers read no further. On the way out,
 * ARP_OutMessage owns a zeroed message until Send hands it to the platform through ARP_MSG_Send.
 */
#include "frame/message.h"

#include <algorithm>

#include "backup/arp_cor_ha.h"
#include "context.h"
#include "frame/partner_changes.h"
#include "overlay/arp_bas_vstm_msg.h"

namespace {

/// Known: also the last words of one that went. A standby hears neither of these two.
enum class Sender : uint8_t { Anybody, Known, Live, Standby };

// Fills unused places in registrations; a 0 there would let message type 0 through.
constexpr uint8_t NO_MESSAGE = 0xFF;

struct SenderRule {
    uint8_t subInterface;
    Sender who;
    uint32_t type;                                        // 0: any
    bool isService = false;                               // only who serves is heard there,
    uint8_t registrations[2] = {NO_MESSAGE, NO_MESSAGE};  // but for these messages
};

constexpr SenderRule SENDERS[] = {
    {ARP_SUBINTF_RM, Sender::Known, ARP_COMP_TYPE_RM, true},
    {ARP_SUBINTF_IFM, Sender::Known, ARP_COMP_TYPE_IFM, true},
    {ARP_SUBINTF_FES, Sender::Live, 0},
    {ARP_SUBINTF_ARPI, Sender::Live, 0},
    {ARP_SUBINTF_ARP_HA, Sender::Standby, 0},
    {ARP_SUBINTF_LDM, Sender::Live, ARP_COMP_TYPE_LDM},
    {ARP_SUBINTF_L2VPN, Sender::Live, 0},
    {ARP_SUBINTF_EUM, Sender::Live, 0, true, {0, 11}},
    {ARP_SUBINTF_RBS, Sender::Live, 0, true},
    {ARP_SUBINTF_LLA, Sender::Live, ARP_COMP_TYPE_LLA},
    {ARP_SUBINTF_VSTM, Sender::Live, ARP_COMP_TYPE_VSTM, true, {ARP_VSTM_MSG_COLLECT_PRODUCER, NO_MESSAGE}},
    {ARP_SUBINTF_DFS, Sender::Live, ARP_COMP_TYPE_DFS, true, {100, 100}},
};

}  // namespace

WireReader ARP_MSG_Read(const ZEL_MSG *message, size_t shortest)
{
    WireReader all(message);
    size_t told = all.U16(0);
    // Only here does 0 stand for 65536, which wraps to 0 in two bytes; elsewhere it makes an empty
    // reader.
    if (told == 0 && message && DMS_ZEL_MSG_GET_SUB_INTF(message) == ARP_SUBINTF_ARP_HA) {
        told = 0x10000;  // the longest message of this channel doesn't fit its own head
    }
    return told < 4 || told < shortest ? WireReader() : all.Part(0, told);
}

bool ARP_BlockWalk::Next()
{
    constexpr size_t HEAD = 8;
    if (rest_.Length() < HEAD) {
        return false;
    }
    const size_t told = rest_.U16(0);
    // A told length of 0 would leave rest_ where it is and the walk would never end. With 20 bytes
    // left, a block of 12 is taken; if the next one tells 16 of the remaining 8, the walk is
    // broken.
    if (told < HEAD || told > rest_.Length()) {
        broken_ = true;
        return false;
    }
    block = rest_.Part(0, told);
    rest_ = rest_.From(told);
    return true;
}

bool ARP_MSG_IsFromPartner(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint8_t subInterface = DMS_ZEL_MSG_GET_SUB_INTF(message);
    const uint32_t sender = DMS_MsgSendCidGet(message);
    for (const SenderRule &rule : SENDERS) {
        if (rule.subInterface != subInterface) {
            continue;
        }
        if (rule.who == Sender::Standby) {  // a standby learns its primary's id from these messages
            return ctx->CompWorkMode != 0 || ctx->SlaveCompCid == 0 || ctx->SlaveCompCid == sender;
        }
        const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(sender, ctx);
        const uint8_t type = WireReader(message).U8(ARP_MSG_AT_TYPE);
        // A partner that doesn't serve gets through only with a registration: type 11 from a
        // second EUM passes while another one serves, type 5 doesn't.
        if (partner && rule.isService && std::ranges::count(rule.registrations, type) == 0 &&
            !ARP_Partner_IsHeard(partner, ctx)) {
            return false;
        }
        // Known accepts a partner already marked gone, but only while we are primary; Live goes by
        // its status alone.
        return partner && (rule.type == 0 || partner->ComType == rule.type) &&
               (rule.who == Sender::Known ? ARP_HA_IsPrimaryState(ctx) : partner->CompStatus != ARP_PARTNER_GONE);
    }
    return true;
}

uint32_t ARP_MSG_Send(ZEL_MSG *message, uint32_t destination, uint8_t subInterface, uint32_t length, uint32_t kind)
{
    DMS_ZEL_MSG_SET_INTF(message, ARP_MSG_INTF_CTL);
    DMS_ZEL_MSG_SET_SUB_INTF(message, subInterface);
    return ZEL_SEND_MSG(destination, kind, ARP_MSG_IID(subInterface), message, length);
}

ARP_OutMessage::ARP_OutMessage(ZEL_MSG *allocated) : message_(allocated)
{
    if (message_) {
        std::memset(message_, 0, DMS_MsgLenGet(message_));
    }
}

ARP_OutMessage::~ARP_OutMessage()
{
    if (message_) {
        DMS_MsgFree(message_);
    }
}

uint32_t ARP_OutMessage::Send(uint32_t destination, uint8_t subInterface, uint32_t length, uint32_t kind)
{
    // Let go before sending, so that the destructor doesn't free what the platform has taken.
    ZEL_MSG *message = message_;
    message_ = nullptr;
    return ARP_MSG_Send(message, destination, subInterface, length ? length : DMS_MsgLenGet(message), kind);
}
