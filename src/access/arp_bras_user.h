#pragma once

#include "frame/types.h"

struct ARP_BRAS_IF;
struct ARP_BRAS_USER;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// Whose packet is being handled; null for none.
struct ARP_BRAS_BLOCK {
    ARP_BRAS_IF *basIf;
    ARP_BRAS_USER *user;
};

/// 0 when the packet belonged to an access user and was dealt with; otherwise it goes its normal way.
uint32_t ARP_BRAS_ProcArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
