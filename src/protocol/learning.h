#pragma once

// What a checked packet does to the table, and whether it is answered. Which new MACs wait: security/arp_bas_sec_table.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;
enum ARP_UPDATE_MODE : uint32_t { ARP_UPDATE_ROUTED = 0, ARP_UPDATE_L2VPN = 1 };

/// Brings the entry of the packet's sender in line with the packet. `entryFound` tells whether there is one, so that
/// the sender needs no learning. Not 0: the packet ends here.
uint32_t ARP_PROTOCOL_CheckAndUpdateArp(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                        uint32_t *entryFound, ARP_UPDATE_MODE mode, ARP_COMP_CB *ctx);

/// Makes an entry for a sender that has none, where the interface learns.
uint32_t ARP_PROTOCOL_PUB_LearnArpEntry(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                        ARP_COMP_CB *ctx);

/// True when a gratuitous packet may make an entry.
bool ARP_PROTOCOL_CanLearnGratisArp(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// Answer a request or hand a reply on; and learn the sender when the packet concerns us.
uint32_t ARP_PROTOCOL_PRI_ProcArpRequestPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                            uint32_t entryFound, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PRI_ProcArpReplyPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                          uint32_t entryFound, ARP_COMP_CB *ctx);

/// True when the packet is for the M-LAG peer's interface address and may be answered in its place.
bool ARP_PROTOCOL_CanProcByPeerProxy(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// Completes a static entry without a port from what a packet or a pushed record told.
uint32_t ARP_PROTOCOL_PUB_UpdateShortStaticArp(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_TBL_DATA *data,
                                               uint32_t isReply, ARP_COMP_CB *ctx);
