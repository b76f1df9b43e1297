/*
 * Keeps no multi-port MACs: lookups give null, the count is 0 even after an addition, and the
 * changes have no effect.
 */
#include "interface/arp_bas_vlan_mac.h"

ARP_MULTIPORT_MAC *ARP_MAC_GetMultiP(uint32_t, uint16_t, const ARP_MAC &, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_MAC_AddMultiP(uint32_t, uint16_t, const ARP_MAC &, ARP_COMP_CB *) {}

void ARP_MAC_DelMultiP(uint32_t, uint16_t, const ARP_MAC &, ARP_COMP_CB *) {}

uint32_t ARP_MAC_GetMultiPNum(uint32_t, uint16_t, const ARP_MAC &, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MAC_DestoryMultiPByVr(ARP_VR_NODE *, ARP_COMP_CB *) {}
