#pragma once

#include "overlay/arp_bas_vxlan.h"

/// The table of tunnels, empty, and its end.
uint32_t ARP_TNL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TNL_DeInit(ARP_COMP_CB *ctx);

/// The IPv6 tunnel between these ends, or null.
ARP_VXLAN_TNL *ARP_VXLAN_SearchSipDipEntry(const ARP_VXLAN_KEY *key, ARP_COMP_CB *ctx);

/// Sees to it that an IPv6 tunnel has an index: on the primary board a free one, on the standby the one that the
/// primary chose.
void ARP_VXLAN_Number(ARP_VXLAN_TNL *tunnel, uint32_t chosen, ARP_COMP_CB *ctx);

/// Changes a tunnel's index, of which the forwarding plane learns; 0 takes it away.
void ARP_VXLAN_SetIndex(ARP_VXLAN_TNL *tunnel, uint32_t index, ARP_COMP_CB *ctx);
