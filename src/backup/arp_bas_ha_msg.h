#pragma once

// The format of messages between the two boards, and how records are packed into them.

#include <optional>

#include "frame/message.h"

/// What a message between the two boards carries.
enum ARP_HA_BACKUP_TYPE : uint16_t {
    ARP_HA_TYPE_ENTRY = 1,
    ARP_HA_TYPE_GATEWAY_MAC = 2,
    ARP_HA_TYPE_INTERFACE = 3,
    ARP_HA_TYPE_SNOOPING_DROPS = 4,
    ARP_HA_TYPE_SWIFT = 5,  // entries that moved
    ARP_HA_TYPE_DUAL_PACKET = 7,
    ARP_HA_TYPE_DROP_RESET = 9,
    ARP_HA_TYPE_DUP_MAC = 10,
    ARP_HA_TYPE_SUPP_HOST = 11,
    ARP_HA_TYPE_HOST_ALARM = 12,
    ARP_HA_TYPE_MAC_ALARM = 13,
    ARP_HA_TYPE_VR_DYN_ALARM = 14,
    ARP_HA_TYPE_MAC_IP_ALARM = 15,
    ARP_HA_TYPE_DFS = 16,
    ARP_HA_TYPE_MLAG = 17,
    ARP_HA_TYPE_VR_SUPP_ALARM = 18,
    ARP_HA_TYPE_SYNC_DATA = 19,
};

constexpr size_t ARP_HA_AT_TYPE = 12;             // where the head of every such message ends
constexpr uint32_t ARP_HA_SHORT_MESSAGE = 24640;  // the longest one of some types

/// Writes the type and the length behind the head of a message; its records follow.
void ARP_HA_BuildMsgTypeLen(const ARP_OutMessage &message, uint16_t type, uint16_t length);

/// Writes the head of a message of records and sends its first `length` bytes to the standby. 0: sent. It gets no
/// number: nothing makes up for it when it is lost.
[[nodiscard]] uint32_t ARP_HA_SendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length, ARP_COMP_CB *ctx);

/// The same for the numbered stream of entries.
[[nodiscard]] uint32_t ARP_HA_NewSendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length,
                                         uint32_t number, ARP_COMP_CB *ctx);

/// Packs records for the standby into messages, each sent when the next record doesn't fit:
///     ARP_HA_Records records({ARP_HA_TYPE_DUP_MAC, 48}, ctx);
///     if (uint8_t *place = records.Add(48)) ...
///     return records.Send() == 0;
class ARP_HA_Records {
public:
    static constexpr uint32_t FIRST = ARP_HA_AT_TYPE + 4;  // where records stand in most messages

    struct Kind {
        uint16_t type;             // ARP_HA_BACKUP_TYPE
        uint16_t recordLength;     // as the message tells it; 0: that of all its records together
        uint32_t longest = 65536;  // message
        bool isFlowControlled = true;
        size_t firstAt = FIRST;

        /// A message for one record, which flow control doesn't hold back.
        static constexpr Kind Single(uint16_t type, uint16_t recordLength)
        {
            return {type, recordLength, FIRST + recordLength, false};
        }
    };

    ARP_HA_Records(const Kind &kind, ARP_COMP_CB *ctx) : kind_(kind), next_(kind.firstAt), ctx_(ctx) {}

    /// Zeroed bytes for the next record, or null when no message is to be had: all earlier ones have left then.
    uint8_t *Add(size_t length);

    /// Sends what is packed. 0: this and all earlier messages left.
    [[nodiscard]] uint32_t Send();

    /// The same for a single change. When it can't leave, all that there is will be told instead.
    void SendChange();

private:
    const Kind kind_;
    size_t next_;
    std::optional<ARP_OutMessage> message_;
    uint32_t result_ = 0;
    ARP_COMP_CB *ctx_;
};

/// Hands every record of a received message to `apply`, `body` from offset 12 on. None when the length that the message
/// tells of each is out of bounds.
template <class Apply>
void ARP_HA_ForRecords(WireReader body, size_t shortest, size_t longest, Apply apply)
{
    constexpr size_t FIRST = 4;
    const uint16_t length = body.U16(2);
    if (length == 0 || length < shortest || length > longest || !body) {
        return;
    }
    for (size_t at = FIRST; body.Length() - at >= length; at += length) {
        apply(body.Part(at, length));
    }
}
