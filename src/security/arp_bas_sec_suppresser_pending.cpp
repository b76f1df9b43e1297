#include "security/arp_bas_sec_suppresser.h"

uint32_t ARP_SEC_SUPP_ProcSpeedLimit(const ARP_SEC_SUPP_RULE *, uint32_t *result, uint32_t, uint32_t, uint32_t,
                                     ARP_COMP_CB *)
{
    *result = ARP_SUPP_PASS;
    return 0;
}

uint32_t ARP_SEC_SUPP_GET_SameCnt(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

ARP_SEC_SUPP_DATA *ARP_SEC_SUPP_GetSuppData(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_SEC_SUPP_InitSuppObjsList(uint32_t, ARP_SEC_SUPP_DATA *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_SEC_SUPP_DestroySuppDataByVr(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_SEC_SUPP_SetSuppValByGlobal(uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_SUPP_SetSuppValBySlot(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_SUPP_SetSuppValBySpecifyKey(const ARP_SEC_SUPP_RULE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
