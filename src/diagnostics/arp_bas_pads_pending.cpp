#include "diagnostics/arp_bas_pads.h"

uint32_t ARP_PADS_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_BuildRunStateNode(uint32_t, uint32_t, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_BuildSmoothStat(uint32_t, uint32_t, const char *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_BuildExcpNode(uint32_t, uint32_t, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_BuildExcpConflict(uint32_t, const ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *,
                                    ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_BuildExcpPacket(uint32_t, const ARP_PKT_HDR *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PADS_RegularCheck(ARP_COMP_CB *) {}

uint32_t ARP_PADS_CheckCacheTree(ARP_COMP_CB *)
{
    return 0;
}

void ARP_PADS_CheckFESVerifyTimeOver(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_PADS_DeleteAllHealthData(ARP_COMP_CB *) {}

void ARP_PADS_InitPadsSimulatePars(ARP_PADS_SIM_PARAM *) {}

const char *ARP_PADS_GetExcpType(uint32_t)
{
    return nullptr;
}
