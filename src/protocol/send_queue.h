#pragma once

// What waits on an interface to be sent, by kinds. arp_cor_pkt_send decides when it leaves, diagnostics/show_sending
// shows it.

#include <iterator>

#include "frame/list.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"

enum ARP_PKT_SND_PRIORITY : uint8_t {
    ARP_PKT_SND_ANY = 0,
    ARP_PKT_SND_LOW = 1,
    ARP_PKT_SND_MIDDLE = 2,
    ARP_PKT_SND_HIGH = 3
};

struct ARP_PKT_SND_QUEUE_ATTR {
    uint8_t type;  // ARP_PKT_SND_TYPE
    uint8_t priority;
    uint16_t maximum;
    const char *name;
};

inline constexpr ARP_PKT_SND_QUEUE_ATTR g_astArpPktSndQueueAttr[] = {
    {ARP_PKT_SND_VRRP_M, ARP_PKT_SND_HIGH, 4096, "VRRP_M"},
    {ARP_PKT_SND_IF_MAC, ARP_PKT_SND_HIGH, 4096, "IF_MAC"},
    {ARP_PKT_SND_IF_UP, ARP_PKT_SND_MIDDLE, 4096, "IF_UP"},
    {ARP_PKT_SND_L2_TOPO, ARP_PKT_SND_MIDDLE, 4096, "L2_TOPO"},
    {ARP_PKT_SND_APP_DCT, ARP_PKT_SND_MIDDLE, 4096, "APP_DCT"},
    {ARP_PKT_SND_MISS, ARP_PKT_SND_MIDDLE, 4096, "MISS"},
    {ARP_PKT_SND_AGE, ARP_PKT_SND_LOW, 4096, "AGE"},
    {ARP_PKT_SND_R_MISS, ARP_PKT_SND_LOW, 4096, "R_MISS"},
};

/// A place among the VLANs of an interface: in which of its ranges, and the first VLANs that are still to come.
struct ARP_PKT_SND_POSITION {
    uint16_t peFirst, peLast, ceFirst, ceLast;
    uint16_t nextPeVid, nextCeVid;  // both 0: at the start of everything
};

struct ARP_PKT_SND_NODE {
    ARP_LINK link;
    ARP_PKT_HDR packet;
    ARP_LINK_INFO info;
    bool isUnderWay;  // it went to some of the interface's VLANs
    ARP_PKT_SND_POSITION position;
};

/// What waits on an interface for one purpose.
struct ARP_PKT_SND_SUBQUEUE {
    ARP_LINK link;  // of its priority, whose turn it is first
    const ARP_PKT_SND_QUEUE_ATTR *attribute;
    ARP_LIST packets;
    uint32_t accepted, refused;
};

struct ARP_PKT_SND_QUEUE {
    ARP_PKT_SND_SUBQUEUE kinds[std::size(g_astArpPktSndQueueAttr)];
    ARP_LIST priorities[ARP_PKT_SND_HIGH + 1];  // of the kinds
    uint32_t tick;                              // when it sent last
    uint32_t sentInTick;
};
