#pragma once

// Notices that subscribers were sent and have to acknowledge. arp_bas_alarm sends them, diagnostics/show_statistics
// shows them.

#include "frame/list.h"
#include "frame/wire.h"

/// A notice as it travels.
struct ARP_NOTICE_VALUE {
    uint8_t bytes[32];

    WireReader Read() const
    {
        return {bytes, sizeof bytes};
    }
};

struct ARP_NOTICE {
    ARP_LINK link;
    uint32_t number;  // of the message that carried it last
    ARP_NOTICE_VALUE value;
    bool isAcknowledged;
    uint32_t createSecond, ackSecond;
    uint32_t expireSecond;
};

/// What an application subscribed to.
struct ARP_ALARM_TYPE_NODE {
    ARP_LINK link;
    uint32_t pid;
    uint32_t type;          // ARP_ALARM_TYPE
    uintptr_t remindTimer;  // while something is not acknowledged
    uintptr_t ageTimer;     // for the notice that expires next
    uint32_t reminders;
    uint32_t nodeTranNo;  // of the next message
    uint32_t pending;     // notices that are not acknowledged
    uint32_t lastSwift;   // second in which a moved entry was last told; 0: never
    ARP_LIST notices;     // newest first
};

struct ARP_ALARM_PID_NODE {
    ARP_LINK link;
    uint32_t pid;
    ARP_LIST subscriptions;  // ARP_ALARM_TYPE_NODE
};

/// Null when there is none, also of a subscriber that is null.
ARP_ALARM_PID_NODE *ARP_ALARM_SearchPidNode(uint32_t pid, ARP_COMP_CB *ctx);
ARP_ALARM_TYPE_NODE *ARP_ALARM_SearchNode(const ARP_ALARM_PID_NODE *subscriber, uint32_t type);
