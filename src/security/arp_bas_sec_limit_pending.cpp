#include "security/arp_bas_sec_limit.h"

uint32_t ARP_SEC_PROTOCOL_PUB_CheckArpLimit(const ARP_TBL_DATA *, uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PUB_CheckArpSpec(uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PUB_CheckArpDynamicEntrySpec(uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PUB_CheckArpComponentEntrySpec(uint32_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PUB_CheckArpSpecForMngIf(ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

ARP_IF_TBL_LIMIT *ARP_SEC_PUB_GetArpLimit(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_SEC_PUB_CalLimitLearnNum(uint32_t, uint32_t, uint16_t, ARP_COMP_CB *) {}

uint32_t ARP_SEC_PUB_UpdateBDTbl_CheckLimit(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PUB_UpdateBDTbl_CalLimit(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_IFNET *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_GetArpLimitAlarmValue(uint32_t, uint32_t limit, ARP_COMP_CB *)
{
    return limit;
}

uint32_t ARP_SEC_GetArpLimitRecoverValue(uint32_t, uint32_t limit)
{
    return limit;
}
