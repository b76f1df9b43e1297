#pragma once

#include "frame/types.h"

/// What an outgoing packet is for; decides its priority in the interface's send queue. There is no type 5.
enum ARP_PKT_SND_TYPE : uint8_t {
    ARP_PKT_SND_MISS = 1,
    ARP_PKT_SND_AGE = 2,
    ARP_PKT_SND_VRRP_M = 3,
    ARP_PKT_SND_IF_MAC = 4,
    ARP_PKT_SND_IF_UP = 6,
    ARP_PKT_SND_L2_TOPO = 7,
    ARP_PKT_SND_APP_DCT = 8,
    ARP_PKT_SND_R_MISS = 9,
};
