#pragma once

// Local layer-2 hosts live as long as they say something, or answer when they are probed.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;

/// Gives a local host its full time; does nothing for others, and on the standby.
void ARP_NVO3_BSUPP_AddorUpdAgeTimer(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Looks again in five seconds whether a host that was announced elsewhere is local.
void ARP_NVO3_CreateDetectTimer(const ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Probes a local host. False when there is no way out now.
bool ARP_NVO3_L2Proxy_ArpDetectPkt(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// A probe left the VR's constant-rate list, or found no way out there. It may be the gateway's for a layer-2 host.
void ARP_NVO3_QuestionLeftList(const ARP_IFNET *gateway, uint32_t hostIp, bool wasSent, ARP_COMP_CB *ctx);

/// Probes the layer-2 hosts behind an interface that came up or got an address.
void ARP_NVO3_DetectL2LocalBSuppTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
