#include "access/arp_bas_dual.h"

uint32_t ARP_DUAL_PKT_Proc(uint32_t, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *) {}

void ARP_DUAL_BeginSecond(ARP_COMP_CB *) {}

uint32_t ARP_DUAL_Init(ARP_COMP_CB *)
{
    return 0;
}

void ARP_DUAL_CheckDel(ARP_COMP_CB *) {}

ARP_DUAL_ACIF *ARP_DUAL_ACIF_SearchOrCreate(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_DUAL_ACIF *ARP_DUAL_ACIF_GetNode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_DUAL_ACIF_CheckDel(ARP_DUAL_ACIF *, ARP_COMP_CB *) {}

void ARP_DUAL_ACIF_RenewPkts(ARP_DUAL_ACIF *, ARP_COMP_CB *) {}

void ARP_DUAL_PKT_Reset(uint32_t, uint32_t, ARP_COMP_CB *) {}
