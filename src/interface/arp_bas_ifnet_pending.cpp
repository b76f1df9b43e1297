#include "interface/arp_bas_ifnet.h"

uint32_t ARP_IFNET_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_IFNET *ARP_IFNET_GetIfByIfIndex(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_GetIfnetByIfKey(const uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_CreateIfnet(const uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_SearchOrCreateIfnet(const uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_SearchOrCreatePort(const uint32_t *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_DelIfnet(ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFNET *ARP_IFNET_DeletePort(ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_IFNET_GetIfnetDataInfo(const uint32_t *, ARP_IFNET_SETTINGS *, ARP_COMP_CB *)
{
    return 0x30004;
}

uint32_t ARP_IFNET_IsUp(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_GetIfType(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_GetIfVrId(const uint32_t *, uint32_t *, ARP_COMP_CB *)
{
    return 1;
}

uint8_t ARP_IFNET_GetIfServerType(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_IFNET_GetIfProxyType(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_SetIfProxyType(ARP_IFNET *, uint8_t, ARP_COMP_CB *) {}

uint8_t ARP_IFNET_GetArpFixType(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_GetPktPayloadLen(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 24;
}

ARP_PKT_STAT *ARP_IFNET_GetPktStat(ARP_IFNET *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IF_DBG_INFO *ARP_IFNET_GetIfnetDbgInfo(const uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_IFNET_GetIfDetectInfo(const ARP_IFNET *, ARP_IF_DETECT_INFO *, ARP_COMP_CB *) {}

void ARP_IFNET_ModifyDetectInfo(const ARP_TBL_ENTRY *, const ARP_IFNET *, ARP_IF_DETECT_INFO *, ARP_COMP_CB *) {}

uint32_t ARP_IFNET_GetIfArpProbeTime(const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *)
{
    return detect->ArpExpireTime;
}

uint32_t ARP_IFNET_GetIfArpAgingTime(const ARP_IFNET *, uint32_t *probeTime, uint32_t *expireTime, ARP_COMP_CB *)
{
    *probeTime = *expireTime = 1200;
    return 0;
}

uint32_t ARP_IFNET_IsUserTraceIf(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_IsMuxVlanIf(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

ARP_IFNET *ARP_IFNET_GetNextIfByIfIndex(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_IFNET_ProcIfByCond(const ARP_IF_SCAN_COND *, ARP_IF_SCAN_PROC, uintptr_t, uintptr_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFNET_AddSpreadIf(uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_DelSpreadIf(uint32_t, ARP_COMP_CB *) {}

void ARP_IFNET_DelAllSpreadIf(ARP_COMP_CB *) {}

uint32_t ARP_IFNET_CheckDot1qMatchByVlanInfo(const ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_IF_DOT1Q_RANGE *ARP_IFNET_GetDot1qMatchByVlanInfo(const ARP_IFNET *, uint16_t, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_IFNET_Free_Dot1qMatch(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_RAND(uint32_t, ARP_COMP_CB *)
{
    return 0;
}
