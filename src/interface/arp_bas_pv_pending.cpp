#include "interface/arp_bas_pv.h"

ARP_PV *ARP_PV_GetPV(const ARP_PV_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_PV *ARP_PV_SearchOrCreatePV(const ARP_PV_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_PV_Destory(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_DelAllPVFromPortIfnet(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_SetState(ARP_PV *, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_CheckPV(const ARP_PV_KEY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_TimeoutDynArpTable(ARP_PV *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_ProcPVMsg(const ARP_PV_KEY *, const ARP_PV_MEMBER *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PV_GetPVBitmap(const ARP_IFNET *, uint8_t, uint8_t *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PV_DelPVNotInBitmap(ARP_IFNET *, const uint8_t *, ARP_COMP_CB *) {}

void ARP_PV_SetPVByBitmap(ARP_IFNET *, const uint8_t *, const uint8_t *, const uint8_t *, const uint8_t *,
                          ARP_COMP_CB *)
{
}

void ARP_PV_FastDelUnderPVDown(ARP_PV *, ARP_COMP_CB *) {}

uint32_t ARP_PV_ClearAllArpTableFromPV(ARP_PV *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PV_UpdateStaticArpTable(ARP_PV *, ARP_COMP_CB *) {}

void ARP_PV_CountMLagPort(uint32_t, uint32_t, ARP_VLAN_NODE *, uint32_t, ARP_COMP_CB *) {}
