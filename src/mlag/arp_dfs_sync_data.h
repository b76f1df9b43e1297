#pragma once

#include "frame/types.h"

struct ARP_IFNET;

/// 1 when a packet asks for the address or MAC that the peer device has on the same interface.
uint32_t ARP_DFS_CheckIsPeerVifIpAndMac(const ARP_IFNET *ifnet, uint32_t operation, uint32_t ipAddr,
                                        const ARP_MAC &mac, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_CheckIsPeerVifMac(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_GetPeerVifMac(const ARP_IFNET *ifnet, ARP_MAC *mac, ARP_COMP_CB *ctx);
