#pragma once

// The checks of a received packet. Each answers 0 to let it go on, or the ARP_DEBUG_ERR_CODE under which it is dropped,
// and has counted the drop then.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;

/// Types and lengths; the opcode; both with the sender's MAC and address.
uint32_t ARP_PKT_PUB_CheckArpPktHeader(const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_PUB_CheckArpPktType(const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_PUB_CheckArpPktBasic(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                      ARP_COMP_CB *ctx);

/// Whether the interface takes packets with this VLAN or bridge domain at all.
uint32_t ARP_PKT_PUB_CheckMbufInfo(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// The MACs in the packet and in its Ethernet frame, where the interface wants them equal.
uint32_t ARP_PKT_PUB_MacValidateChk(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                    ARP_COMP_CB *ctx);

/// On a VLAN interface: inspection, flooding and the port the packet came in on.
uint32_t ARP_PKT_PUB_CheckForVlanIF(ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                                    ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// In a bridge domain: the VLAN is bound to it, and the tunnel's VNI and ends are its own.
uint32_t ARP_PKT_PUB_CheckForBdBindVlan(ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_LINK_INFO *link,
                                        ARP_COMP_CB *ctx);
uint32_t ARP_PKT_PUB_CheckArpBdVni(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// 0 when the frame was meant for this device.
uint32_t ARP_PKT_PUB_L3_CheckEthDstMac(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx);

/// The sender's address: in conflict with an own one, in a subnet of the interface, in the pool of its sub-VLAN.
uint32_t ARP_PKT_PUB_L3_CheckSrcIPAddr(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx);

/// Answers a host that asks whether an own address is free before it takes it. Not 0 when the packet was such a
/// question.
uint32_t ARP_PKT_PUB_Probe_CheckIPAddrConflict(ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                                               ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// False when proxy ARP keeps the device from answering in the M-LAG peer's place.
bool ARP_PKT_PUB_IsNeedPeerProxy(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// 0 when a host may have the address at all.
uint32_t ARP_PKT_PUB_CheckArpSrcIPAddr(uint32_t ipAddr, ARP_COMP_CB *ctx);

/// True when the MAC (and address) is a virtual one that the interface holds now.
bool ARP_PKT_PUB_CheckVMacWithIf(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx);
bool ARP_PKT_PUB_CheckVIpAndVMacWithIf(const ARP_IFNET *ifnet, const ARP_MAC &mac, uint32_t ipAddr, ARP_COMP_CB *ctx);
