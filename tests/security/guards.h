#pragma once

#include "lab.h"
#include "security/arp_bas_sec_table.h"

namespace lab {

/// How an interface holds on to what it learnt.
struct Guard {
    const char *name;
    uint8_t strict, fix, keepsReplies;

    /// Its record of ARP_SETTING_IF_SECURITY.
    board::Record On(uint32_t ifIndex) const
    {
        return board::Record(33).U32(0, ifIndex).U32(12, fix).U32(20, strict).U8(32, keepsReplies);
    }
};

/// Interfaces that do so in more than one way: a host keeps its MAC as long as it answers, and no longer.
constexpr Guard GUARDS[] = {
    {"strict and asking the old host", 2, ARP_FIX_SEND_ACK, 0},
    {"strict and keeping replies back", 2, ARP_FIX_OFF, 1},
    {"asking the old host and keeping replies back", 1, ARP_FIX_SEND_ACK, 1},
    {"all three", 2, ARP_FIX_SEND_ACK, 1},
};

/// One that never changes a MAC.
constexpr Guard KEEPS_MACS = {"keeping MACs", 1, ARP_FIX_MAC, 0};

}  // namespace lab
