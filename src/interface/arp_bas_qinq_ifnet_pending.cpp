/*
 * Answers each QinQ interface call with 0 and changes nothing, so callers get no sub-interface and
 * a match count of zero.
 */
#include "interface/arp_bas_qinq_ifnet.h"

uint32_t ARP_QINQ_IFNET_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_QINQ_IFNET_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_QINQ_IFNET_GetSubIf(uint32_t, uint16_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_QINQ_CalcQinQMatchCount(const uint32_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_QINQ_IsQinQMatch(const uint32_t *, uint16_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}
