#include "access/arp_bas_nat.h"

uint32_t ARP_BAS_NAT_ProcUpdate(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAS_Batch_NAT_ProcUpdate(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAR_NAT_ProcDel(WireReader, ARP_COMP_CB *)
{
    return 0;
}

void ARP_BAS_NAT_CheckByVer(const ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}

void ARP_BAS_NAT_DestroyNatList(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_BAS_NAT_DestroyNatListByVr(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_BAS_NAT_CheckDstIPIsIn(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_BAS_NAT_IfnetUp_SendGra(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_BAS_NAT_Time_SendGra(ARP_COMP_CB *) {}

void ARP_BAS_NAT_DeleteNatGraByVr(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_COR_NAT_ProcIfStateOrDel(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_BAS_NAT_IsGraIf(const ARP_VR_NODE *, uint32_t)
{
    return 0;
}

uint32_t ARP_BAS_NAT_SndNatGra(ARP_COMP_CB *, const uint8_t *)
{
    return 0;
}
