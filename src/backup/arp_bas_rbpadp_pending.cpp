#include "backup/arp_bas_rbpadp.h"

uint32_t ARP_RBPADP_AddReqNode(ARP_RBP_CB *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_RBPADP_SetIfSmoothFlag(ARP_IFNET *, ARP_COMP_CB *) {}
