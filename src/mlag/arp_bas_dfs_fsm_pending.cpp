#include "mlag/arp_bas_dfs_fsm.h"

ARP_DFS_CB *ARP_DFS_CreateDfsEntry(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_DFS_DeleteDfsEntry(uint32_t, uint32_t, ARP_COMP_CB *) {}

ARP_DFS_CB *ARP_DFS_GetDfsCbByVrId(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_DFS_CB *ARP_DFS_FindDfsEntryByVrid(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_DFS_CB *ARP_DFS_FindDfsEntry(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_DFS_FsmStatusHandle(ARP_DFS_CB *, uint32_t, WireReader, ARP_COMP_CB *) {}

uint32_t ARP_DFS_CheckDfsIsAvailable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DFS_CheckIsPeerlinkIf(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DFS_CheckTableCanSendPkt(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_DFS_CheckTableIsNeedToSendPkt(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 1;
}

void ARP_DFS_ProcJob(uintptr_t, ARP_COMP_CB *) {}

void ARP_DFS_ScheduledTasks(ARP_COMP_CB *) {}

void ARP_DFS_SetBackupRateLimit(uint32_t, uint32_t, ARP_COMP_CB *) {}
