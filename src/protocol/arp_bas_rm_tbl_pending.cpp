#include "protocol/arp_bas_rm_tbl.h"

uint32_t ARP_RM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_RM_APP_SER_NODE *ARP_RM_FindAppSerNode(const ARP_RM_SER_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_RM_APP_SER_NODE *ARP_RM_AddAppSerNode(const ARP_RM_SER_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_RM_DeleteAppSerNode(ARP_RM_APP_SER_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_RM_IsAllSerNodeApply(ARP_COMP_CB *)
{
    return 0;
}

void ARP_RM_VrVpnChange(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_RM_DelByRmVrid(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_GetRmPidByVrID(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_GetVrIDByRmPid(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_ProcRouteRspMsg(WireReader, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_ProcRouteUnSubRspMsg(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RM_SendRmRealUpdateAckMsg(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
