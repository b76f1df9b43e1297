/*
 * Answers bridge-domain calls as if there were no bridge domains: lookups give null or 0, actions
 * do nothing, and configuration handlers return 0. No argument is read and no state is kept, so
 * the calls can come in any order. A program can hold only one definition of each of these
 * functions, so they exclude fuller ones of the same signature.
 */
#include "overlay/arp_bas_bd.h"

// Null is the regular answer for an unknown domain, so callers take the path they have for that.
ARP_BD_NODE *ARP_BD_GetBD(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_BD_NODE *ARP_BD_GetBDFromLink(const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return nullptr;
}

// 0 stands for a VLAN that is bound to no domain.
uint32_t ARP_BD_GetBdIdByVlanId(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BD_GetVniIdByBd(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

// 0 stands for no tunnel end of this device.
uint32_t ARP_BD_GetLocalVtepIPv4(const ARP_BD_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BD_IsBdMember(const ARP_BD_NODE *, uint32_t)
{
    return 0;
}

// The interface is left as it is, with no domain set on it.
void ARP_BD_SetBdIf(uint32_t, ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_BD_DelBdIf(ARP_COMP_CB *, ARP_IFNET *) {}

void ARP_BD_GetBdMemDataAndSubIf(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_BD_GetBdBindVlanAndSubPV(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_BD_DelAllBDMember(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_BD_DelAllBDVlan(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_BD_DelByVr(ARP_VR_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_Check_IsPortVlan(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

// This and the handlers below return 0 without looking at the record, so its contents and length
// don't matter.
uint32_t ARP_BD_CFG_Delete_Bd(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDConfig(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Delete_BDConfig(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDL2Proxy(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDMember(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Delete_BDMember(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_GlbConfig(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Delete_GlbConfig(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_BDVni(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Delete_BDVni(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Create_NveEntry(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_BD_CFG_Delete_NveEntry(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_BdbindVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_BdbindVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

// The query isn't touched; no rows are added to it.
uint32_t ARP_BD_CFG_ProcGetBdUser(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
