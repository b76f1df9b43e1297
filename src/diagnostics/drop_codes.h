#pragma once

// Dropped packets: why, and everything that they count under.

#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_PKT_STAT;

/// Why a packet was dropped. Each code but the first has its text and counters in drop_codes.cpp.
enum ARP_DEBUG_ERR_CODE : uint32_t {
    ARP_DROP_NULL = 0x50001,
    ARP_DROP_NO_COMMON_INFO = 0x50002,
    ARP_DROP_NO_IF = 0x50003,
    ARP_DROP_IF_DOWN = 0x50004,
    ARP_DROP_NO_PV = 0x50005,
    ARP_DROP_PV_DOWN = 0x50006,
    ARP_DROP_DATA_LENGTH = 0x50007,
    ARP_DROP_NO_DATA = 0x50008,
    ARP_DROP_NO_MEMORY = 0x50009,
    ARP_DROP_LINK_LENGTH = 0x5000A,
    ARP_DROP_HARD_TYPE = 0x5000B,
    ARP_DROP_PROTO_TYPE = 0x5000C,
    ARP_DROP_HARD_LENGTH = 0x5000D,
    ARP_DROP_PROTO_LENGTH = 0x5000E,
    ARP_DROP_OPCODE = 0x5000F,
    ARP_DROP_SRC_MAC_BROADCAST = 0x50010,
    ARP_DROP_SRC_MAC_ZERO = 0x50011,
    ARP_DROP_SRC_MAC_MULTICAST = 0x50012,
    ARP_DROP_SRC_MAC_OWN = 0x50013,
    ARP_DROP_IP_INVALID = 0x50014,
    ARP_DROP_GRATUITOUS = 0x50015,
    ARP_DROP_IP_POOL = 0x50016,
    ARP_DROP_NO_MEMBER_PORT = 0x50017,
    ARP_DROP_NO_MAIN_IF = 0x50018,
    ARP_DROP_MAC_MISMATCH = 0x50019,
    ARP_DROP_SPEED_LIMIT = 0x50020,
    ARP_DROP_NO_LOCAL_CE = 0x50021,
    ARP_DROP_NO_REMOTE_CE = 0x50022,
    ARP_DROP_IP_CONFLICT = 0x50023,
    ARP_DROP_NET_OR_BROADCAST = 0x50024,
    ARP_DROP_NOT_SAME_NET = 0x50025,
    ARP_DROP_NO_VLAN = 0x50028,
    ARP_DROP_INSPECTION = 0x50029,
    ARP_DROP_MAC_IP_CONFLICT = 0x5002A,
    ARP_DROP_CE_VLAN = 0x5002B,
    ARP_DROP_NO_BUFFER = 0x5002C,
    ARP_DROP_NO_PIPE = 0x5002D,
    ARP_DROP_NO_TOKEN = 0x5002E,
    ARP_DROP_SEND_FAIL = 0x5002F,
    ARP_DROP_NO_OWN_MAC = 0x50030,
    ARP_DROP_FLOW = 0x50031,
    ARP_DROP_VNI = 0x50032,
    ARP_DROP_AUTH = 0x50033,
    ARP_DROP_VTEP = 0x50034,
    ARP_DROP_NOT_LOCAL = 0x50035,
    ARP_DROP_VLAN_NOT_BOUND = 0x50036,
    ARP_DROP_NO_TUNNEL = 0x50037,
    ARP_DROP_STRICT_LEARN = 0x50038,
};

/// Explains a dropped packet and counts it everywhere it counts. `ifStat` is the interface's counter set, or null; the
/// packet may be missing.
void ARP_Debug_Out(uint32_t dropCode, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_PKT_STAT *ifStat,
                   ARP_COMP_CB *ctx);
