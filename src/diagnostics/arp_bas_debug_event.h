#pragma once

// Debug lines on the link information of packets, and on packets of bridge domains.

#include "context.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// The extension blocks of an outgoing packet's link information.
enum ARP_LINK_EXT_KIND : uint8_t {
    ARP_LINK_EXT_TUNNEL = 0,
    ARP_LINK_EXT_TUNNEL6 = 1,
    ARP_LINK_EXT_OC = 2,
    ARP_LINK_EXT_OT = 3,
    ARP_LINK_EXT_OE = 4,
    ARP_LINK_EXT_ON = 5,
    ARP_LINK_EXT_OV = 6,
    ARP_LINK_EXT_OD = 7,
    ARP_LINK_EXT_OB = 8,
    ARP_LINK_EXT_OQ = 9,
    ARP_LINK_EXT_OVSI = 10,
    ARP_LINK_EXT_OEVPN = 11,
    ARP_LINK_EXT_TAG_LIST = 12,
    ARP_LINK_EXT_PKT_LIST = 13,
    ARP_LINK_EXT_PKT_COPY = 14,
};

/// Event lines on the link information of a packet: that it was read or built, its VLANs, and one built extension.
void ARP_Debug_EventForLinkInfo(uint32_t ifIndex, uint32_t direction, ARP_COMP_CB *ctx);
void ARP_Debug_EventForLinkInfoEx(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_Debug_EventLinkInfo(uint32_t ifIndex, uint32_t vlanId, uint32_t vrId, const uint8_t *block, uint8_t kind,
                             ARP_COMP_CB *ctx);

/// Event lines on a packet of a bridge domain; the second gives the result of the sending back.
void ARP_DEBUG_Bd_ReceivePacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_DEBUG_Bd_SendPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t sendResult,
                             ARP_COMP_CB *ctx);
