#include "table/arp_bas_policy.h"

uint32_t ARP_POLICY_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_POLICY_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_POLICY_DelPolicyByIfnet(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}
