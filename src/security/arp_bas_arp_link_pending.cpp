#include "security/arp_bas_arp_link.h"

uint32_t ARP_LINK_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_LINK_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_LINK_IsDetectEnable(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_LINK_ProcArpPkt(uint32_t, const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_LINK_ProcSrvAck(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_SH_CFG_Create_StatusDetect(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Set_StatusDetect(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_StatusDetect(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
