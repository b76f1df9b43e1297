#pragma once

#include "context.h"

struct ARP_BRAS_IF;
struct ARP_BRAS_USER;
struct ARP_PKT_HDR;

/// Counts and explains an event of an access user.
void ARP_Debug_Bras_Out(uint32_t code, const ARP_BRAS_IF *ifnet, const ARP_BRAS_USER *user, ARP_COMP_CB *ctx);

/// The fields of an access user's packet; direction as in ARP_Debug_Packet.
void ARP_Debug_Bras_Packet(uint32_t vrId, const ARP_BRAS_IF *ifnet, uint32_t direction, const ARP_PKT_HDR *packet,
                           ARP_COMP_CB *ctx);
