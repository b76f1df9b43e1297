#include "diagnostics/arp_bas_debug_pktrec.h"

void ARP_Debug_StampPktRec(uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_InitPktRec(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_DelInitPktRec(ARP_COMP_CB *) {}
