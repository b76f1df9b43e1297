#pragma once

#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// 0 when a packet of a dual-homed pseudowire was dealt with.
uint32_t ARP_DUAL_PKT_Proc(uint32_t instance, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Once a second: the packets of a second are counted anew, and the send rate follows what was sent.
void ARP_DUAL_BeginSecond(ARP_COMP_CB *ctx);
void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *ctx);
