/*
 * Fixed answers about M-LAGs, ports and VLANs: calls with a result give 0, which for the id
 * lookups means no M-LAG, and the others do nothing. The arguments are not read, so the answer is
 * the same for each VR and port.
 */
#include "mlag/arp_bas_dfs_mlag_proc.h"

uint32_t ARP_DFS_GetMlagIdByMlagIfindex(const ARP_DFS_CB *, uint32_t)
{
    return 0;
}

uint32_t ARP_DFS_GetMlagIdByVrAndMlagIfindex(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(ARP_DFS_CB *, ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_MLAG_ExpirePeerLinkARPTblByPvMlag(ARP_PV *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_MLAG_CheckPvState(const ARP_PV *, uint32_t, const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MLAG_UpdateARPToPeerlinkByEVC(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MLAG_UpdateARPToPeerlinkByPV(ARP_PV *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MLAG_UpdateAllARPToPeerlinkByEVC(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_MLAG_UpdateAllARPToPeerlinkByBdVlan(ARP_BD_NODE *, uint16_t, ARP_COMP_CB *) {}
