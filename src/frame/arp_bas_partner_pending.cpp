#include "frame/arp_bas_partner.h"

uint32_t ARP_Partner_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Partner_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_PARTNER_ITEM *ARP_Partner_CreateNode(const ARP_PARTNER_INFO *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_PARTNER_ITEM *ARP_Partner_FindNode(const ARP_PARTNER_INFO *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_PARTNER_ITEM *ARP_Partner_SearchAndCreateNode(const ARP_PARTNER_INFO *, uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_Partner_DeleteNode(ARP_PARTNER_ITEM *, ARP_COMP_CB *)
{
    return 0;
}

ARP_PARTNER_ITEM *ARP_Partner_GetItemByPid(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_PARTNER_ITEM *ARP_Partner_GetItemByComTypeLrVr(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_Partner_GetPidByComTypeLrVr(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Partner_GetLLAPid(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Partner_GetVrByPid(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint16_t ARP_Partner_GetCompNumber(ARP_COMP_CB *)
{
    return 0;
}

ARP_PARTNER_CID_NODE *ARP_Partner_FindCidNode(ARP_PARTNER_ITEM *, uint32_t)
{
    return nullptr;
}

ARP_PARTNER_CID_NODE *ARP_Partner_SearchAndCreateCidNode(ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_Partner_DeleteCidNode(ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_Partner_IsMainboard(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Partner_GetPortGrpList(uint32_t **, ARP_COMP_CB *)
{
    return 0;
}

void ARP_Partner_ProcPortGrp(uint32_t, uint32_t, ARP_COMP_CB *) {}
