#pragma once

// The way out for every packet of our own: at once, or through the queues of arp_cor_pkt_send or arp_cor_constant_send.
// Received messages are acknowledged here too.

#include "frame/types.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

struct ARP_MSG_SND_BLOCK {
    uint64_t noTokenTime;  // milliseconds; when a packet last found no token of its pipe, 0: never
};

/// What the constant-rate list answers for a probe of an aging entry.
constexpr uint32_t ARP_SEND_LISTED = 0xFE, ARP_SEND_NOT_LISTED = 0xFF;

/// There was no pipe, or no token of it: the packet was not sent, and may be a moment later.
constexpr uint32_t ARP_SEND_NO_WAY = 0xFD;

constexpr uint32_t ARP_SEND_NULL = 0x40001;  // a sender without its argument

/// The way out for every packet of our own: the VR's constant-rate list, the interface's queue, or at once.
/// 0: sent or queued. A reply that left marks its link.
uint32_t ARP_SH_TRANS_PUB_SendArpPacket(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// The same for access users, at once and along their work interface.
uint32_t ARP_SH_TRANS_PUB_SendBrasArpPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// True while packets don't leave for want of tokens.
bool ARP_SH_TRANS_PUB_CheckPktSendFail(ARP_COMP_CB *ctx);

/// Fills a packet for IPv4 over Ethernet.
void ARP_PACKET_Build(ARP_PKT_HDR *packet, uint16_t opcode, uint32_t targetIp, uint32_t senderIp,
                      const ARP_MAC &targetMac, const ARP_MAC &senderMac);

/// Asks for an address on an interface in the name of the given sender; 0 when the request left or waits to.
uint32_t ARP_PACKET_SendRequest(const ARP_IFNET *ifnet, uint32_t targetIp, uint32_t senderIp, const ARP_MAC &senderMac,
                                ARP_COMP_CB *ctx);

/// Counts and reports a packet that left in a buffer of the caller's.
void ARP_SH_TRANS_PUB_CountSent(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t pipe, ARP_COMP_CB *ctx);

/// Count and report a packet that found no pipe, or could not be sent on it.
void ARP_SH_TRANS_PUB_DebugPipeInfo(const ARP_LINK_INFO *link, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet,
                                    ARP_COMP_CB *ctx);
void ARP_SH_TRANS_PUB_DebugMbufInfo(const ARP_LINK_INFO *link, const ARP_PKT_HDR *packet, uint32_t sendResult,
                                    ARP_COMP_CB *ctx);

constexpr uint32_t ARP_ACK_NO_MESSAGE = 0xB0001, ARP_ACK_NO_MEMORY = 0xB0002;

/// Acknowledges a block of a received message: its copy goes back with bit 0x80 of byte 2 set. 0: sent.
uint32_t ARP_SH_TRANS_PUB_ReplyAckMsg(const ZEL_MSG *message, const uint8_t *block, ARP_COMP_CB *ctx);

inline uint32_t ARP_SH_TRANS_PUB_ReplyAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    return ARP_SH_TRANS_PUB_ReplyAckMsg(message, message, ctx);
}

/// A block whose message is not at hand, and where its acknowledgement goes.
struct ARP_ACK_DEST {
    const uint8_t *block;  // checked: as long as it tells
    uint8_t subInterface;
    uint32_t senderCid;
};

void ARP_SH_TRANS_PUB_ReplyAckMsg_n(const ARP_ACK_DEST *destination, ARP_COMP_CB *ctx);
