#include "diagnostics/arp_bas_blackbox.h"

uint32_t ARP_MNT_BB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_BB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_BBOX_NODE *ARP_MNT_BB_AddBBoxNode(uint32_t, uint32_t, const void *, uint32_t, const void *, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_BBOX_NODE *ARP_MNT_BB_AddBB_BMode(uint32_t, uint32_t, const void *, uint32_t, const void *, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_BBOX_NODE *ARP_MNT_BB_AddText(uint32_t, ARP_COMP_CB *, const char *, ...)
{
    return nullptr;
}

void ARP_MNT_BB_DelBBoxNode(uint32_t, ARP_BBOX_NODE *, ARP_COMP_CB *) {}

void ARP_MNT_BB_DeletePidNode(uint32_t, ARP_COMP_CB *) {}

void ARP_MNT_BB_FreeAll(ARP_COMP_CB *) {}

void ARP_MNT_BB_SetMode(uint32_t, ARP_COMP_CB *) {}

ARP_BB_PID_NODE *ARP_MNT_BB_LookupPidNode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_MNT_BB_GetBBox(char *, char *, uint32_t, uint32_t *, const ARP_BBOX_NODE *)
{
    return 0;
}
