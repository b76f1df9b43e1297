#include "statistics/arp_cor_ipconflict.h"

uint32_t ARP_IP_CONFLICT_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IP_CONFLICT_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_IP_CONFLICT_TRAP_NODE *ARP_IP_CONFLICT_SearchOrCreate(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_IS_IP_CONFLICT_TRAP_SUPP(const ARP_IP_CONFLICT_TRAP_NODE *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IP_CONFLICT_Trap(const ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, const ARP_IP_CONFLICT_HOLDER &,
                          uint32_t, ARP_COMP_CB *)
{
}

void ARP_IP_CONFLICT_TrapInfo(const ARP_IP_CONFLICT_TRACK *, ARP_COMP_CB *) {}

void ARP_IP_CONFLICT_TrackSet(ARP_IP_CONFLICT_TRACK *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, uint32_t,
                              ARP_COMP_CB *)
{
}

void ARP_IP_CONFLICT_TrackInsert(const ARP_IP_CONFLICT_TRACK *, ARP_COMP_CB *) {}

void ARP_IP_CONFLICT_TrackListFree(ARP_COMP_CB *) {}

uint32_t ARP_IP_CONFLICT_Check(const ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, const ARP_TBL_ENTRY *,
                               uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IP_CONFLICT_GetTrackInfo(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
