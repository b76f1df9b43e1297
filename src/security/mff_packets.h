#pragma once

// The packets of VLANs with MAC-forced forwarding.

#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_SNP_HOST;
struct ARP_VLAN_NODE;

/// Handles a packet of a VLAN with MAC-forced forwarding: whoever a user asks for, it hears the MAC of a gateway.
void ARP_MFF_ReceiveArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A snooped host is new, or has a new MAC: tells the network where it is.
void ARP_MFF_ProcUserRenew(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx);
