#include "diagnostics/arp_bas_debug.h"

uint32_t ARP_Debug_IsOpenFor(const ARP_IFNET *, const ARP_VLAN_NODE *, const ARP_BD_NODE *, uint32_t, uint32_t,
                             ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Debug_IsOpenForExt(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Debug_GetVrIndexByIf(const ARP_IFNET *)
{
    return 0;
}

void ARP_Debug_Event(uint32_t, uint32_t, uint32_t, const char *, ARP_COMP_CB *) {}

void ARP_Debug_Error(uint32_t, uint32_t, uint32_t, const char *, ARP_COMP_CB *) {}

void ARP_Debug_Process(const ARP_IFNET *, const ARP_VLAN_NODE *, const ARP_BD_NODE *, uint32_t, const char *,
                       const char *, uint32_t, ARP_COMP_CB *)
{
}

void ARP_Debug_ProcessByIp(uint32_t, uint32_t, const char *, ARP_COMP_CB *) {}

void ARP_Debug_Packet(const ARP_IFNET *, const ARP_VLAN_NODE *, const ARP_BD_NODE *, uint32_t, const ARP_PKT_HDR *,
                      uint32_t, ARP_COMP_CB *)
{
}

void ARP_Debug_LinkPacket(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

void APR_Debug_Proxy(const ARP_IFNET *, uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_Out(uint32_t, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_PKT_STAT *, ARP_COMP_CB *) {}

void ARP_Debug_EventForMsg(uint32_t, uint32_t, const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_Debug_RB_Entry(uint32_t, const ARP_IFNET *, uint32_t, const ARP_MAC *, uint32_t, uint32_t, uint32_t,
                        ARP_COMP_CB *)
{
}

void ARP_Debug_RB_Msg(const char *, ARP_COMP_CB *) {}

ARP_VR_NODE *ARP_Debug_SetDbgAll(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_Debug_SetDbgByIp(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_SetDbgByVlan(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_SetDbgByIfIndex(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_SetDbgByBD(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_Debug_setDbgAllVr(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_PUB_DEBUG_Init(ARP_VR_NODE *)
{
    return 0;
}

uint32_t ARP_PUB_DEBUG_DeInit(ARP_VR_NODE *)
{
    return 0;
}
