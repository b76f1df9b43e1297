#pragma once

// The packets that the component sends of its own accord: requests, replies and announcements.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_IF_POLICY;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;

/// Asks for an address on the link's interface: broadcast, or to the link's destination MAC. 0: sent or queued.
uint32_t ARP_PROTOCOL_PUB_SendRequestPkt(uint32_t targetIp, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Answers a request, once; the MAC and the VRRP id come from `source`.
uint32_t ARP_PROTOCOL_PUB_SendReplyPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *request, ARP_LINK_INFO *link,
                                       const ARP_IF_POLICY *source, ARP_COMP_CB *ctx);

/// Announces an own address; 0 also when the interface is not to announce it.
uint32_t ARP_PROTOCOL_PUB_SendGratisPkt(ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC &mac, ARP_COMP_CB *ctx);

/// Probes the host of an entry.
void ARP_PROTOCOL_PUB_SendAck(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
