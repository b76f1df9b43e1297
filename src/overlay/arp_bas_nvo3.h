#pragma once

// ARP packets of bridge domains: what is learnt from them, and whether they are answered or sent on to the members.

#include "dux.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;

// ---- packets

/// Sees every received packet of a bridge domain; the protocol engine goes on with it in any case.
void ARP_NVO3_ReceiveArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Sends a packet on to all members of its bridge domain but one.
void ARP_NVO3_BroadCastArpPkt(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, uint32_t excludedIfIndex,
                              const ARP_LINK_INFO *received, ARP_COMP_CB *ctx);

/// True when the bridge domain is a layer-2 proxy on a product that floods in hardware.
bool ARP_NVO3_IsForEVPNProxy(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// The resolved entry that the bridge domain's layer-3 interface has for an address, or null.
ARP_TBL_ENTRY *ARP_NVO3_FindGatewayEntry(const ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
