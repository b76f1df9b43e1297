#pragma once

// Packets that applications ask for: built from their requests, sent at once or in their turn.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_PKT_SRV_REQ;

/// All requests of a message together may send so many packets before it is done; the first one of each always leaves.
constexpr uint32_t ARP_PKT_SRV_MOST_AT_ONCE = 200;

/// Sends a request's packets in their turn when it wants so and there is memory, otherwise as many as may leave at
/// once: then anything but 0 tells that one could not leave.
uint32_t ARP_PKT_SRV_TrySendArpPkt(const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx);

struct ARP_PKT_SRV_SENDER {
    uint32_t ipAddr;
    ARP_MAC mac;
};

/// The steps to a packet: its way, its sender, and the packet.
void ARP_PKT_SRV_BuildLinkInfo(const ARP_PKT_SRV_REQ &request, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_BuildPktSrcAddrInfo(const ARP_PKT_SRV_REQ &request, ARP_PKT_SRV_SENDER *sender, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_BuildArpPkt(const ARP_PKT_SRV_REQ &request, const ARP_PKT_SRV_SENDER &sender, ARP_PKT_HDR *packet);

/// True when a message asks for paced packets while too many wait.
bool ARP_PKG_SRV_IsCacheOverflow(WireReader message, ARP_COMP_CB *ctx);

/// Drops all packets that wait.
void ARP_PKG_SRV_FreeCache(ARP_COMP_CB *ctx);

/// 0 for an address that a host may have.
uint32_t ARP_PKT_SRV_CheckIPAddr(uint32_t ipAddr);
