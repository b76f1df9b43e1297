#include "diagnostics/arp_bas_debug_event.h"

void ARP_Debug_EventForLinkInfo(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_EventForLinkInfoEx(const ARP_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_Debug_EventLinkInfo(uint32_t, uint32_t, uint32_t, const uint8_t *, uint8_t, ARP_COMP_CB *) {}

void ARP_DEBUG_Bd_ReceivePacket(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_DEBUG_Bd_SendPacket(const ARP_PKT_HDR *, const ARP_LINK_INFO *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
