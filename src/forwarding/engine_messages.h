#pragma once

// Messages for a forwarding engine, filled item by item and sent when full.

#include <optional>
#include <utility>

#include "forwarding/arp_bas_fes.h"
#include "forwarding/engine_items.h"
#include "frame/arp_bas_cache.h"

/// What can be sent: its numbers, the lengths of its items, and where they are counted.
struct ARP_FES_DATA_KIND {
    uint16_t tableId, code;
    uint16_t addLength, deleteLength;
    uint32_t ARP_FES_SUB_NODE::*added, ARP_FES_SUB_NODE::*deleted;
    bool verifies;                         // its messages are verification data unless an item in them says otherwise
    DUX_RBT_TREE ARP_MSG_CACHE::*waiting;  // items of a small table; null: others
};

// clang-format off
constexpr ARP_FES_DATA_KIND ARP_FES_ENTRIES = {ARP_FES_DATA_ARP, 7, 84, 8,
    &ARP_FES_SUB_NODE::UpdateArpCnt, &ARP_FES_SUB_NODE::DelArpCnt, true, nullptr};
constexpr ARP_FES_DATA_KIND ARP_FES_TUNNELS = {ARP_FES_DATA_ARP, 1431, 48, 4,
    &ARP_FES_SUB_NODE::UpdateTnlCnt, &ARP_FES_SUB_NODE::DelTnlCnt, true, nullptr};
constexpr ARP_FES_DATA_KIND ARP_FES_EVENTS = {ARP_FES_DATA_EVENT, 508, 28, 28,
    nullptr, nullptr, false, &ARP_MSG_CACHE::events};
constexpr ARP_FES_DATA_KIND ARP_FES_GATEWAY_MACS = {ARP_FES_DATA_GATEWAY_MAC, 164, 12, 12,
    &ARP_FES_SUB_NODE::UpdatMffMacCnt, &ARP_FES_SUB_NODE::DelMffMacCnt, false, &ARP_MSG_CACHE::gatewayMacs};
constexpr ARP_FES_DATA_KIND ARP_FES_SESSIONS = {ARP_FES_DATA_SESSION, 765, 72, 72,
    &ARP_FES_SUB_NODE::UpdateSessionCnt, &ARP_FES_SUB_NODE::DelSessionCnt, false, &ARP_MSG_CACHE::sessions};
constexpr ARP_FES_DATA_KIND ARP_FES_DUP_MACS = {ARP_FES_DATA_DUP_MAC, 1114, 16, 16,
    &ARP_FES_SUB_NODE::UpdateDupMacCnt, &ARP_FES_SUB_NODE::DelDupMacCnt, false, &ARP_MSG_CACHE::dupMacs};
// clang-format on

constexpr uint32_t ARP_FES_HEAD_LENGTH = 20, ARP_FES_ITEM_HEAD_LENGTH = 4;
constexpr uint32_t ARP_FES_FULL_LENGTH = 24640;

/// Messages with items of one kind for one subscriber, one after the other.
///     ARP_FES_DataMessages messages(ARP_FES_SESSIONS, subscriber, cache, ctx);
///     while (something waits && messages.MakeRoom()) write(messages.Item(isAdd));
///     messages.Send();
class ARP_FES_DataMessages {
public:
    ARP_FES_DataMessages(const ARP_FES_DATA_KIND &kind, ARP_FES_SUB_NODE &subscriber, ARP_MSG_CACHE &cache,
                         ARP_COMP_CB *ctx, uint32_t length = ARP_FES_FULL_LENGTH)
        : kind_(kind), subscriber_(subscriber), cache_(cache), ctx_(ctx), length_(length)
    {
    }

    /// Makes room for an item, if need be in a new message; false while the subscriber takes none.
    bool MakeRoom();

    /// The value of one more item, to be filled.
    HostWriter Item(bool isAdd);

    /// The message holds more than verification data. True when it didn't before.
    bool ClearVerifies()
    {
        return std::exchange(verifies_, false);
    }

    /// Sends what was written since the last message left.
    uint32_t Send();

    /// True once a message could not be sent: what it held is gone.
    bool IsAnyLost() const
    {
        return isAnyLost_;
    }

private:
    uint32_t ARP_FES_SendEntryToFes();

    const ARP_FES_DATA_KIND &kind_;
    ARP_FES_SUB_NODE &subscriber_;
    ARP_MSG_CACHE &cache_;
    ARP_COMP_CB *const ctx_;
    const uint32_t length_;
    std::optional<ARP_OutMessage> message_;  // the one that is being filled
    uint32_t fill_ = 0;
    bool verifies_ = false;
    bool isAnyLost_ = false;
};
