/*
 * Answers the calls about virtual routers with constants and keeps no state: no node is found or
 * made, counts stay where they are and the timer calls do nothing. Ids, modes and maximums passed
 * in are ignored, so the answers are the same for every VR, and the order of calls makes no
 * difference.
 */
#include "table/arp_bas_vr.h"

uint32_t ARP_VR_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_PUB_Destroy(ARP_COMP_CB *)
{
    return 0;
}

ARP_VR_NODE *ARP_VR_GetVrNode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

// The answer is null even when asked to create, so a caller has to take null as an ordinary
// result.
ARP_VR_NODE *ARP_VR_SearchOrCreateVrNode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_VR_Delete(uint32_t, ARP_COMP_CB *) {}

void ARP_VR_DeleteDataByVrDown(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_VR_SetMaxArpEntrySpec(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_ResetMaxArpEntrySpec(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_SetConvergeMode(uint32_t, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsStrictLearningEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsTopoDetectEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_GetGlobalArpFixType(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsDropGratArpPktEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsSrcMacCheckEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsDstMacCheckEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsTopoChgDisable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsRemoteIpConfEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

// 2 is ARP_CONVERGE_USUAL, also after a call that asked for ARP_CONVERGE_FAST, because the setter
// stores nothing.
uint32_t ARP_VR_GetConvergeMode(uint32_t, ARP_COMP_CB *)
{
    return 2;
}

uint32_t ARP_VR_IsPassiveEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_GetLogTrapTime(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_GetEvnCacheDis(uint32_t, ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_VR_GetEvnExpireTime(uint32_t, ARP_COMP_CB *)
{
    return 240;
}

uint32_t ARP_VR_GetSnpLimitNum(uint32_t, ARP_COMP_CB *)
{
    return 1024;
}

uint32_t ARP_VR_GetEvnCacheVrrpFilterEn(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsLooseLearnEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_IsGratSndEnable(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_GetSuppTime(uint32_t, ARP_COMP_CB *)
{
    return 86400;
}

// ARP_ENTRY_Store calls this for an entry of a counted type and ARP_ENTRY_TakeOut calls its
// counterpart; neither changes a number here.
uint32_t ARP_VR_IncArpEntryCnt(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_DecArpEntryCnt(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

// 0 means that the maximum of the VR leaves room, so no host is turned down on this account.
uint32_t ARP_VR_CheckSpec(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VR_UpdateGraSendTimer(ARP_VR_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VR_StartGraTimer(ARP_COMP_CB *) {}

void ARP_VR_StartHostAlarmSendTimer(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_VR_StartHostAlarmTimer(ARP_COMP_CB *) {}
