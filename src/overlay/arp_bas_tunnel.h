#pragma once

// The indexes of IPv6 tunnels, by which the forwarding engine knows them. The tunnels themselves are in arp_bas_vxlan.

#include "overlay/arp_bas_vxlan.h"

/// The table of tunnels, empty, and its end.
uint32_t ARP_TNL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TNL_DeInit(ARP_COMP_CB *ctx);

/// The board is primary from now on: gives an index to the IPv6 tunnels of which no primary board told one.
void ARP_VXLAN_StepUp(ARP_COMP_CB *ctx);

/// The IPv6 tunnel between these ends, or null.
ARP_VXLAN_TNL *ARP_VXLAN_SearchSipDipEntry(const ARP_VXLAN_KEY *key, ARP_COMP_CB *ctx);

/// Sees to it that an IPv6 tunnel has an index: on the primary board a free one, on the standby the one that the
/// primary chose.
void ARP_VXLAN_Number(ARP_VXLAN_TNL *tunnel, uint32_t chosen, ARP_COMP_CB *ctx);

/// Changes a tunnel's index, of which the forwarding engine learns; 0 takes it away. Another tunnel that has it loses
/// it.
void ARP_VXLAN_SetIndex(ARP_VXLAN_TNL *tunnel, uint32_t index, ARP_COMP_CB *ctx);
