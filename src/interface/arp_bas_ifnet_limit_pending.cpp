#include "interface/arp_bas_ifnet_limit.h"

void ARP_IFNET_DelTblLimitAllRule(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_TouchAlarm(ARP_IF_TBL_LIMIT *, uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_CFG_SetArpProxy(const uint32_t *, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_CFG_ClearArpProxy(const uint32_t *, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_IFNET_GRA_CFG *ARP_IFNET_GetGraCfg(const ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_IFNET_RemoveIfGraCfg(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_IFNET_DestoryIfGraCfg(ARP_VR_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_Update_IfGraTimer(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_SetIfGraTimer(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_IFNET_Reset_GraSendTimer(ARP_IFNET *, ARP_COMP_CB *) {}

ARP_IF_CE_LOCAL *ARP_IFNET_GetOrCreateCeLocal(ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_IFNET_DeleteCeLocal(ARP_IFNET *, ARP_COMP_CB *) {}
