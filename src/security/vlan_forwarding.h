#pragma once

// Packets that are passed on within their VLAN, past the table.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;

/// The Ethernet addresses of a packet that is passed on: those of the frame it came in, if any, or those it tells.
constexpr uint32_t ARP_SNP_AS_RECEIVED = 0, ARP_SNP_AS_TOLD = 1;

/// Sends a packet out of one port; in a frame from another MAC, if told.
void ARP_SNP_UniCastArpPkt(uint32_t kind, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                           uint32_t outPort, ARP_COMP_CB *ctx, const ARP_MAC *from = nullptr);

/// Floods a packet in its VLAN, but not back to `inPort`.
void ARP_SNP_BroadCastArpPkt(uint32_t kind, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                             uint32_t flowId, ARP_COMP_CB *ctx);

/// Passes a double-tagged packet on within its VLAN.
uint32_t ARP_SNP_BCastTag2Pkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              ARP_COMP_CB *ctx);

/// Sends a packet to the VLAN's ports with one of these roles, but not back to `inPort`.
void ARP_SNP_ForwardArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint8_t roles, uint32_t inPort,
                           ARP_COMP_CB *ctx);

enum ARP_FWD_KIND : uint32_t {
    ARP_FWD_L2VPN = 0,
    ARP_FWD_TWO_TAGS = 1,
    ARP_FWD_VLAN = 2,
};

/// Sends a packet on as its link tells; interface and VLAN, under which it is counted, may be null.
uint32_t ARP_SH_TRANS_FwdPkt(uint32_t kind, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                             ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
