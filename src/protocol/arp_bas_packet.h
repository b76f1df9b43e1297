#pragma once

// An ARP packet and the way that it came or goes, and how both are read from a received buffer. The checks of what was
// read are in arp_cor_protocol_packet.

#include "frame/bridge.h"
#include "frame/types.h"
#include "mbuf.h"

constexpr uint16_t ARP_HARD_ETHERNET = 1, ARP_PROTO_IPV4 = 0x0800;
constexpr uint16_t ARP_OP_REQUEST = 1, ARP_OP_REPLY = 2;
constexpr size_t ARP_WIRE_LENGTH = 28;  // an ARP packet for IPv4 over Ethernet
constexpr uint32_t ARP_NO_FLOW = 0xFFFFFFFF;
constexpr uint8_t ARP_TUNNEL_IPV4 = 23, ARP_TUNNEL_VXLAN = 39, ARP_TUNNEL_VXLAN6 = 42;
constexpr uint32_t ARP_PROTO_SPECIAL =
    0xFF000024;  // a product protocol type with rules of its own in the address checks

/// An ARP packet in host order.
struct ARP_PKT_HDR {
    uint16_t usHardType;
    uint16_t usProtoType;
    uint8_t ucHardLen;
    uint8_t ucProtoLen;
    uint16_t usOpCode;
    ARP_MAC aucSrcMac;
    ARP_MAC aucDstMac;
    uint32_t uiSrcIp;
    uint32_t uiDstIp;
};

inline bool ARP_PKT_IsGratuitous(const ARP_PKT_HDR *packet)
{
    return packet->uiSrcIp == packet->uiDstIp;
}

/// What the link flags of a packet ask of its sending.
enum ARP_LINK_FLAG : uint16_t {
    ARP_LINK_ETH_4 = 0x1,          // bit 0x4 of the Ethernet record
    ARP_LINK_BUFFER_2 = 0x2,       // MBUF_FLAG2_LINK_2
    ARP_LINK_KNOWN_UNICAST = 0x4,  // MBUF_FLAG2_LINK_4
    ARP_LINK_DST_MAC = 0x8,        // to the descriptor's destination MAC, whatever the packet says
    ARP_LINK_BRIDGE = 0x10,
    ARP_LINK_L2VPN = 0x20,
    ARP_LINK_PRIORITY = 0x40,  // the two priorities are valid
    ARP_LINK_TAG_FLAG = 0x80,
    ARP_LINK_FLOOD = 0x100,
    ARP_LINK_TO_PORT = 0x200,
    ARP_LINK_VSI = 0x400,
    ARP_LINK_ETH_20 = 0x800,  // bit 0x20 of the forwarding Ethernet record
    ARP_LINK_EVPN = 0x1000,
    ARP_LINK_MAC_FORWARD = 0x2000,  // along the MAC table, to the target's MAC
    ARP_LINK_WORK_IF = 0x4000,      // the tag record names the work interface
    ARP_LINK_INSPECTED = 0x8000,    // passed the inspection of its bridge domain
};

/// How an outgoing packet may wait.
enum ARP_SEND_FLAG : uint8_t {
    ARP_SEND_CONSTANT = 0x1,  // in the VR's constant-rate list
    ARP_SEND_QUEUE = 0x2,     // in the interface's priority queue
    ARP_SEND_PAYLOAD = 0x4,   // a probe of a short-lived entry, with ucPayloadLen bytes behind it
};

/// Where a packet came from, or where it leaves and how. Start from a zeroed one.
struct ARP_LINK_INFO {
    uint32_t uiIfIndex;
    uint32_t uiPortIfIndex;  // stands in for uiIfIndex in some bridge domains
    uint32_t uiWorkIfIndex;  // the member port or physical interface
    uint32_t uiWorkMainIfIndex;
    uint16_t usCeVid;          // inner VLAN; 0: none
    uint16_t usPeVid;          // outer VLAN
    ARP_MAC aucSrcMac;         // of the Ethernet frame, as the next one
    ARP_MAC aucDstMac;         // on send also the target MAC of a request
    ARP_MAC aucVirtualSrcMac;  // on send instead of the sender MAC, unless zero
    uint32_t uiVlanOrBdId;
    uint16_t usOvValue;  // a VLAN left out of a flood
    uint16_t usMissVlan1;
    uint16_t usEgressNickName;  // 0: no TRILL link
    uint16_t usMissVlan2;
    uint16_t usLinkFlags;  // ARP_LINK_FLAG
    uint8_t ucReplySent;
    uint8_t ucTunnelFlag;
    uint32_t uiVrId;
    uint32_t uiVsiWord;
    uint32_t uiEvpnIndex;
    uint32_t uiPruneIfIndex;
    uint32_t uiRcvIfIndexForSend;
    uint32_t uiVsiWord2;
    uint8_t ucPePriority;
    uint8_t ucCePriority;
    uint8_t ucBridgeType;  // ARP_LINK_KIND_BD, ARP_LINK_KIND_DUAL; others: VLAN or routed
    uint8_t ucTunnelType;  // ARP_TUNNEL_IPV4 and so on
    uint32_t uiTunnelId;
    uint32_t uiTulVrfId;
    uint32_t uiTulEncapId;  // of a VXLAN tunnel the VNI
    uint32_t uiTnlSrcIp;
    uint32_t uiTnlDstIp;
    uint8_t aucL2vpnInfo[24];
    uint32_t uiCommonWord;  // echoed into what is sent for this packet
    uint32_t uiFlowId;      // ARP_NO_FLOW: none
    uint16_t usAnValue;
    uint8_t ucNetworkRole;
    uint8_t ucAnFlag;
    uint8_t ucDhcpUser;  // the sender is a dynamic user of a snooped VLAN
    uint32_t uiSrcPort;
    uint32_t uiSpecialTlv;
    uint8_t aucTnlSrcIp6[16];
    uint8_t aucTnlDstIp6[16];
    uint8_t ucSendFlags;  // ARP_SEND_FLAG
    uint8_t ucSendType;   // ARP_PKT_SND_TYPE
    uint8_t ucMplsFlag;
    uint8_t ucSrv6Flag;
    uint16_t usTagNum;
    uint8_t ucTagKind;  // 16-bit numbers a tag takes: 1 outer VLAN, 2 outer and inner
    uint16_t ucPayloadLen;
    const uint16_t *pTagList;
};

inline uint16_t ARP_LINK_Vlan(const ARP_LINK_INFO *link)
{
    return ARP_BRIDGE_Vlan(link->ucBridgeType, link->uiVlanOrBdId);
}

inline uint32_t ARP_LINK_Domain(const ARP_LINK_INFO *link)
{
    return ARP_BRIDGE_Domain(link->ucBridgeType, link->uiVlanOrBdId);
}

/// The interfaces on which a received packet is to be handled.
struct ARP_PKT_POLICY_LIST {
    uint8_t count;
    uint32_t ifIndex[64];
};

enum ARP_PKT_FLAG : uint8_t {
    ARP_PKT_REQUEST = 0x1,
    ARP_PKT_REPLY = 0x2,
    ARP_PKT_GRATUITOUS = 0x4,
};

struct ARP_PACKET_BLOCK {
    /// The packet that is being handled; all zero between two packets.
    struct {
        const uint8_t *data;
        uint32_t length;
        uint32_t productProtoType;
        ARP_LINK_INFO *link;
        uint8_t flags;  // ARP_PKT_FLAG
    } current;

    /// While the length is not 0, goes out behind every packet.
    struct {
        const uint8_t *data;
        uint32_t length;
    } extension;

    uint8_t forwardReason;  // told with what is passed on in a VLAN, while it is not 0
};

/// The steps that turn a received buffer into its two records, in this order; 0 or an ARP_DEBUG_ERR_CODE.
uint32_t ARP_PKT_PUB_GetMbufInfo(const MBUF *buffer, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_PUB_GetLinkInfoFromMBuf(const MBUF *buffer, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_PUB_GetPktFromMBuf(const MBUF *buffer, ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// 0xFFFFFFFF without a list, or with one that holds none or more than 64; the output then stays as it is.
uint32_t ARP_PKT_PUB_GetPolicyInfoFromMBuf(const MBUF *buffer, ARP_PKT_POLICY_LIST *list, ARP_COMP_CB *ctx);

/// Sets `present` and hands on a relayed gratuitous packet when the buffer came over an L2VPN.
uint32_t ARP_PKT_PUB_GetL2VpnInfoFromMBuf(const MBUF *buffer, ARP_LINK_INFO *link, uint32_t *present,
                                          const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// The extension {type 1, length, value} behind the packet that is being handled, or null.
const uint8_t *ARP_PKT_PUB_GetPktExt(ARP_COMP_CB *ctx);

/// Writes a packet as the ARP_WIRE_LENGTH bytes that go over the wire, and reads it from them.
void ARP_PROTOCOL_PRI_TransPktHTON(const ARP_PKT_HDR *packet, uint8_t *wire);
void ARP_PROTOCOL_PRI_TransPktNTOH(const uint8_t *wire, ARP_PKT_HDR *packet);

/// The answer to a request: `mac` is what it asked for.
void ARP_PKT_PUB_BuildReplyPkt(const ARP_PKT_HDR *request, ARP_PKT_HDR *reply, const ARP_MAC &mac);

/// A request with the addresses of another packet, towards `mac`.
void ARP_PKT_PUB_BuildRequstPkt(const ARP_PKT_HDR *packet, ARP_PKT_HDR *request, const ARP_MAC &mac);
