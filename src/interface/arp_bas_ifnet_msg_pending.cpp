#include "interface/arp_bas_ifnet_msg.h"

uint32_t ARP_IFNET_RealUpdateMAC_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_RealUpdateMAC_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_MacChange(uint32_t, const ARP_MAC *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_DeleteMacUpdNodeByIfIndex(uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_WaitSentTimersInit(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_IFNET_WaitSendGratisArp(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_IFNET_WaitSendGratisArpForTime(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_WaitSendGratisArpForODUK(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_ResetSendTimer(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_SendGratisPktByIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_GraSend_TimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

void ARP_IFNET_WaitSndGrat_TimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_CheckIfGraSendFlag(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_VCStateUp(ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_VCStateDown(ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_CheckVCDown(const ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_CreateRbpCb(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_SetAuthFlag(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_DelIfTable(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_SetIfBridgeId(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_BDMemStateChk(const ARP_IFNET *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_DelSubIfInfoByMainIf(uint32_t, ARP_COMP_CB *) {}
