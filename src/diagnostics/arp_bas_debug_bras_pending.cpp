#include "diagnostics/arp_bas_debug_bras.h"

void ARP_Debug_Bras_Out(uint32_t, const ARP_BRAS_IF *, const ARP_BRAS_USER *, ARP_COMP_CB *) {}

void ARP_Debug_Bras_Packet(uint32_t, const ARP_BRAS_IF *, uint32_t, const ARP_PKT_HDR *, ARP_COMP_CB *) {}
