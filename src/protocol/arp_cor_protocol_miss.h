#pragma once

// Traffic for an address without a usable entry: its host is asked for, unless too much of that comes.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_MISS_MSG_INFO;

constexpr uint32_t ARP_MISS_OWN_ADDRESS = 0x40003;

/// The forwarding engine has traffic for an address without a usable entry.
void ARP_PROTOCOL_PUB_ProcArpMiss(const ARP_MISS_MSG_INFO *miss, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Prepares the link of a request for a missed address.
void ARP_PROTOCOL_PRI_SetLinkInfoForArpMiss(uint32_t targetIp, uint32_t ifIndex, ARP_LINK_INFO *link, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx);
