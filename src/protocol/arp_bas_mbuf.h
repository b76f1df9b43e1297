#pragma once

// The buffers in which packets leave: the packet, what goes behind it, and the link information that tells its way.
// Whether and when one leaves is decided in arp_bas_msg_snd.

#include "frame/types.h"
#include "mbuf.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// The link information of an outgoing buffer: a head of 4 bytes {version 1, length of the rest} and typed records
/// {kind, length of the value, value} behind it, in host order.
struct ARP_MBUF_LINK_INFO {
    static constexpr uint32_t HEAD = 4, ROOM = 780, COMBINED_ROOM = 1300;

    ARP_MBUF_LINK_INFO() {}  // leaves the bytes as they are: each record clears its own when it is appended

    uint32_t length = HEAD;  // of what stands in it
    uint32_t last = HEAD;    // where the last record begins
    alignas(4) uint8_t bytes[COMBINED_ROOM];
};

/// A buffer with an ARP packet and the payload that goes behind it on this interface, or null.
MBUF *ARP_MBUF_CreateMbuf(uint32_t vrId, uint32_t ifIndex, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

inline void ARP_MBUF_DestoryMbuf(MBUF *buffer)
{
    MBUF_Destroy_fl(buffer);
}

inline void ARP_MBUF_SetProtoType(MBUF *buffer)
{
    constexpr uint32_t ARP = 11;
    MBUF_SetProtoType(buffer, ARP);
}

inline void ARP_MBUF_SetDirectionType(MBUF *buffer)
{
    constexpr uint32_t OUT = 1;
    MBUF_SetDirectionType(buffer, OUT);
}

inline void ARP_MBUF_SetPktPriority(MBUF *buffer)
{
    constexpr uint32_t HIGH = 6;
    MBUF_SetPktPriority(buffer, HIGH);
}

inline void ARP_MBUF_SetSendIf(MBUF *buffer, uint32_t ifIndex)
{
    MBUF_SetSendIfIndex(buffer, ifIndex);
}

inline void ARP_MBUF_SetVrId(MBUF *buffer, uint32_t vrId)
{
    MBUF_SetVrId(buffer, vrId);
}

/// Fills the common information, and marks the packet when its way is being traced.
void ARP_MBUF_SetCommonInfo(MBUF *buffer, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

constexpr uint32_t ARP_MBUF_NO_TOKEN = 0x120001;

/// 0, ARP_MBUF_NO_TOKEN or 0xFFFFFFFF; the buffer is gone in every case.
uint32_t ARP_MBUF_SendPkt(MBUF *buffer, uint32_t pipe, ARP_COMP_CB *ctx);

/// Attaches a finished block to the buffer.
void ARP_MBUF_CreateLinkInfo(MBUF *buffer, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx);

/// Build and attach the whole block: of a packet of our own, of a relayed one, of one with two tags that is flooded in
/// its VLAN, and of one for an access user. The first may set ARP_LINK_WORK_IF.
void ARP_MBUF_BuildLinkInfo(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, MBUF *buffer, uint32_t ifType,
                            ARP_COMP_CB *ctx);
void ARP_MBUF_BuildFwdLinkInfo(MBUF *buffer, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildSNPTag2LinkInfo(MBUF *buffer, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildBrasLinkInfo(const ARP_LINK_INFO *link, MBUF *buffer, ARP_COMP_CB *ctx);

/// Append one record: Ethernet of a relayed packet, two tags, one tag.
void ARP_MBUF_BuildFwdOE(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildOQLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildODLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx);

/// Several packets in one buffer: the buffer with the first of them, then in its block the list's head and a record for
/// each.
MBUF *ARP_MBUF_CreateCombinedPktMbuf(const ARP_PKT_HDR *first, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildCombinePktCopyList(uint32_t count, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx);
void ARP_MBUF_BuildCombinePktCopyArp(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block,
                                     ARP_COMP_CB *ctx);

/// Attaches the send parameters of a packet that goes out through an interface on its own.
void ARP_MBUF_BuildPktSndInfo(MBUF *buffer, uint32_t ifIndex, ARP_COMP_CB *ctx);
