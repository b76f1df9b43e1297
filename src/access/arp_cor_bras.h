#pragma once

// Packets of access users: what is answered, for whom, and how users are probed.

#include "frame/wire.h"

struct ARP_BRAS_USER;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// 0 when the packet came in on an interface with access users and was dealt with; otherwise it goes its normal way.
uint32_t ARP_BRAS_ProcArpPkt(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Starts the probes of a user that is to be probed, unless they run.
void ARP_BRAS_StartDetect(ARP_BRAS_USER *user, ARP_COMP_CB *ctx);
void ARP_BRAS_StopDetect(ARP_BRAS_USER *user, ARP_COMP_CB *ctx);

/// An item of a manager: start or stop the probes of one or all of its users, or leave some out.
uint32_t ARP_BRAS_RcvUserDetect(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
