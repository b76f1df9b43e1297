#pragma once

#include "frame/wire.h"

struct ARP_DFS_CB;
struct ARP_PARTNER_ITEM;

/// Makes and ends the channel of a VR to its peer device.
ARP_DFS_CB *ARP_DFS_CreateDfsEntry(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_DFS_DeleteDfsEntry(uint32_t vrId, uint32_t dfsPid, ARP_COMP_CB *ctx);

/// The channel of a VR, or the one that a partner serves; null when there is none.
ARP_DFS_CB *ARP_DFS_GetDfsCbByVrId(uint32_t vrId, ARP_COMP_CB *ctx);
ARP_DFS_CB *ARP_DFS_FindDfsEntryByVrid(uint32_t vrId, ARP_COMP_CB *ctx);
ARP_DFS_CB *ARP_DFS_FindDfsEntry(uint32_t dfsPid, ARP_COMP_CB *ctx);
void ARP_DFS_FsmStatusHandle(ARP_DFS_CB *dfs, uint32_t event, WireReader data, ARP_COMP_CB *ctx);

/// 1 when the VR and its peer device keep their tables in step.
uint32_t ARP_DFS_CheckDfsIsAvailable(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_CheckIsPeerlinkIf(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// 1 when this device, and not its peer, sends probes and requests for an entry with these source bits.
uint32_t ARP_DFS_CheckTableCanSendPkt(uint32_t vrId, uint32_t source, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_CheckTableIsNeedToSendPkt(uint32_t vrId, uint32_t source, uint32_t workIfIndex, ARP_COMP_CB *ctx);

/// The job of the channels, and their work once a second.
void ARP_DFS_ProcJob(uintptr_t argument, ARP_COMP_CB *ctx);
void ARP_DFS_ScheduledTasks(ARP_COMP_CB *ctx);

/// How many table records a second a VR sends its peer device; 0: as the product has it.
void ARP_DFS_SetBackupRateLimit(uint32_t vrId, uint32_t limit, ARP_COMP_CB *ctx);
