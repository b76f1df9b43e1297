#pragma once

// The way of a received packet through its interface, from the first check to the answer. The checks are in
// arp_cor_protocol_packet, and what it does to the table is in learning.

#include "frame/types.h"
#include "mbuf.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

constexpr uint16_t ARP_FORWARD_REPLY = 6;  // usAnValue of every answer

struct ARP_PROTOCOL_BLOCK {
    uint32_t CurSuppVerdict;  // on the packet that is being handled: ARP_SUPP_SUPPRESS or ARP_SUPP_PASS
    uint16_t TimeoutRate;     // probes allowed in a second under CPU load
    uint16_t TimeoutNum;      // probes sent in this second
    uint16_t tickProbeNum;    // probes sent since the tick began
};

uint32_t ARP_PROTOCOL_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PUB_DeInit(ARP_COMP_CB *ctx);

/// Handles one received packet on the interface of its link; all counting is done when it returns.
uint32_t ARP_PROTOCOL_PUB_ProcArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Offers a reply to the applications that wait for one; `l2vpn` is 1 for a packet with L2VPN information.
void ARP_PROTOCOL_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t l2vpn, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                     ARP_COMP_CB *ctx);
