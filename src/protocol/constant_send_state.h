#pragma once

// What a VR keeps for constant-rate sending. arp_cor_constant_send sends by it, diagnostics/show_sending shows it.

#include "protocol/arp_bas_packet.h"

/// A request as it waits.
struct ARP_CONSTANT_SEND_REQUEST {
    ARP_PKT_HDR packet;
    ARP_LINK_INFO link;
};

/// What a tick sent, for the display.
struct ARP_CONSTANT_SEND_HISTORY {
    uint32_t time;  // milliseconds, low word
    uint32_t sent;
};

struct ARP_CONSTANT_SEND_CB {
    static constexpr uint32_t COMBINED_MAX = 20;

    uint32_t timer;
    uint32_t missQueue, ageQueue;  // of the platform's rate smoothing
    uint32_t requestKey;
    uint32_t missErrors, ageErrors;  // refused by the queues
    uint32_t inserted, released;
    uint16_t releasedInSecond, releasedLastSecond;
    uint8_t releasedInTick, releasedLastTick;
    uint8_t agingLeft;  // probes that this tick still releases
    uint8_t adjustedRate;
    uint64_t lastTickTime, lastLogTime;  // milliseconds; 0: never
    ARP_CONSTANT_SEND_HISTORY *history;  // null unless a display asked for it
    uint8_t historySize, historyIndex;
    uint8_t combinedCount;
    ARP_CONSTANT_SEND_REQUEST combined[COMBINED_MAX];  // probes that leave in one buffer
};
