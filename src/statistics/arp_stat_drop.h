#pragma once

// Dropped packets by the two hosts that they were between, and why they were dropped.

#include "context.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/wheels.h"
#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_PKT_HDR;

/// Why a packet was dropped, as the drop records tell it.
enum ARP_STAT_DROP_REASON : uint8_t {
    ARP_DROP_STAT_SUPPRESSION = 1,
    ARP_DROP_STAT_IF_DOWN = 2,
    ARP_DROP_STAT_HEADER = 3,
    ARP_DROP_STAT_OPCODE = 4,
    ARP_DROP_STAT_SUBNET = 6,
    ARP_DROP_STAT_SOURCE_IP = 7,
    ARP_DROP_STAT_REMOTE_CE = 9,
    ARP_DROP_STAT_VLAN = 10,
    ARP_DROP_STAT_DAI = 11,
    ARP_DROP_STAT_MAC_IP_CONFLICT = 12,
    ARP_DROP_STAT_MAC = 13,
    ARP_DROP_STAT_OTHER = 15,
    ARP_DROP_STAT_BD_DAI = 16,
    ARP_DROP_STAT_GRATUITOUS = 17,
};

struct ARP_STAT_DROP_KEY {
    uint32_t vrId;
    uint32_t srcIp;
    uint32_t dstIp;
    ARP_MAC srcMac;
    ARP_MAC dstMac;
};

/// The packets between two hosts that were dropped.
struct ARP_STAT_DROP_NODE {
    DUX_RBT_NODE node;
    ARP_LINK ageLink;
    ARP_STAT_DROP_KEY key;
    ZEL_SYSTIME time;  // of the last one
    uint32_t ifIndex;
    uint32_t count;
    uint8_t reason;  // of the last one, ARP_STAT_DROP_REASON
};

struct ARP_STAT_DROP_CB {
    ARP_TWL_TIMER timer;
    uint32_t cleanSecond;  // when the standby last cleaned up
    DUX_RBT_TREE tree;
    ARP_LIST nodes;  // dropped last comes first
};

struct ARP_DROP_BLOCK {
    ARP_STAT_DROP_CB *cb;  // made at the first drop
};

/// Records a dropped packet between its two hosts.
void ARP_STAT_PKT_DROP_Stat(const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, uint32_t vrId, uint8_t reason,
                            ARP_COMP_CB *ctx);

/// Forgets the drops of a VR on both boards. Not 0 when the standby could not be told.
uint32_t ARP_STAT_DestroyDropStatByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Makes room for the records: 0, or 0xFFFFFFFF without memory. And releases all of it.
uint32_t ARP_STAT_DROP_Init(ARP_COMP_CB *ctx);
void ARP_STAT_DROP_DeInit(ARP_COMP_CB *ctx);

/// A record as the boards exchange it. An import goes behind all others, and is lost when its key is there already.
constexpr size_t ARP_STAT_DROP_VALUE_LENGTH = 48;
void ARP_STAT_PKT_DROP_HA_DeCode(WireReader value, ARP_STAT_DROP_NODE *record);
uint32_t ARP_STAT_PKT_DROP_HA_Stat(const ARP_STAT_DROP_NODE &decoded, ARP_COMP_CB *ctx);

/// Sends every record to the standby, dropped last first, as items of this type; 0xFFFFFFFF without memory.
uint32_t ARP_STAT_PKT_DROP_SendBatchNotify(uint16_t type, ARP_COMP_CB *ctx);

/// Forgets the drops of a VR on this board alone.
void ARP_STAT_PKT_DROP_DeleteByVr(uint32_t vrId, ARP_COMP_CB *ctx);
