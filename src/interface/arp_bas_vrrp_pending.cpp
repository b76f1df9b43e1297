/*
 * Keeps no virtual addresses or load-balancing groups. Lookups return null and the rest return 0
 * without reading their arguments, so repeated or unordered calls make no difference.
 */
#include "interface/arp_bas_vrrp.h"

uint32_t ARP_IFNET_DestoryVipCfg(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFNET_DestoryLbrgEntry(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

// Null even for a group that was just configured, as creating one stores nothing; callers take the
// path for an unknown group.
ARP_LBRG_ENTRY *ARP_IFNET_LookUpLbrgNode(const ARP_IFNET *, uint8_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_LBRG_MEMBER *ARP_IFNET_GetLbrgMemNodeByNum(const ARP_LBRG_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_SH_CFG_Create_VrrpVip(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VrrpVip(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_LbrgEntry(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_LbrgEntry(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_LbrgMem(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_LbrgMem(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
