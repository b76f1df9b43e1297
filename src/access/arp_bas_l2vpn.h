#pragma once

#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// A gratuitous packet of a pseudowire, to be told to the application that asked for it.
void ARP_L2VPN_RcvGratisPkt(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_L2VPN_DelByPid(uint32_t pid, ARP_COMP_CB *ctx);
