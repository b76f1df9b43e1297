#pragma once

#include "dux.h"
#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// 0 when a packet of a dual-homed pseudowire was dealt with.
uint32_t ARP_DUAL_PKT_Proc(uint32_t instance, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Once a second: the packets of a second are counted anew, and the send rate follows what was sent.
void ARP_DUAL_BeginSecond(ARP_COMP_CB *ctx);
void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *ctx);

/// An attachment circuit whose packets are kept for the pseudowires.
struct ARP_DUAL_ACIF {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint32_t vrId;
    uint32_t AcExpireTime;  // seconds that a packet is kept; 0: no end
    DUX_RBT_TREE pkts;
    uint32_t pktCount;
    uint8_t ArpDualEbl;  // 2: nothing goes to the standby pseudowire
};

/// Makes the data of dual homing, when they are missing; and frees them when nothing is left in them.
uint32_t ARP_DUAL_Init(ARP_COMP_CB *ctx);
void ARP_DUAL_CheckDel(ARP_COMP_CB *ctx);

/// The attachment circuit of an interface, or null; the first one makes it. It goes when nothing needs it.
ARP_DUAL_ACIF *ARP_DUAL_ACIF_SearchOrCreate(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);
ARP_DUAL_ACIF *ARP_DUAL_ACIF_GetNode(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_DUAL_ACIF_CheckDel(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx);

/// Another expire time: every kept packet counts as received now, and its timer runs out within a second.
void ARP_DUAL_ACIF_RenewPkts(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx);

/// Forgets the packets that are kept for an attachment circuit; with interface 0 for all of the VR.
void ARP_DUAL_PKT_Reset(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);
