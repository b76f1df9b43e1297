#include "backup/arp_cor_ha.h"

uint32_t ARP_HA_IsPrimaryState(const ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_HA_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspStartWorkMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspPromptPrimaryMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspStopPrimaryMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspNewBackupMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspBackupRdyMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspBackupGoneMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspPartnerStatusMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_SspStopWorkMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_AddHaSubsInfo(uint32_t, const HAF_LIST_HEAD *, uint32_t, const uint32_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_HA_CanBackup(const ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_HA_CanRealBackup(const ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_HA_AddSspMsgInfo(uint32_t, ARP_COMP_CB *)
{
    return 0;
}
