/*
 * Accepts VLAN configuration records without acting on them. The handlers share one signature:
 * context, record bytes and message. None of them reads an argument or touches state, so the calls
 * may come in any order, and a record's length or content makes no difference. Each returns 0,
 * which a caller can't tell from the answer of a handler that found nothing to change.
 */
#include "interface/arp_bas_vlan_cfg.h"

uint32_t ARP_SH_CFG_Create_VlanIf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

// A delete needs no create before it: nothing is remembered in between, so both answer 0 however
// often they are repeated.
uint32_t ARP_SH_CFG_Delete_VlanIf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_SemiStatic(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SemiStatic(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_MultiPort(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_MultiPort(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanCfg(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Del_VlanCfg(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_IfVlanUpdate(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Set_VlanIfMemDelMode(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanAggregation(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanAggregation(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_SubVlanIpPool(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SubVlanIpPool(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanMux(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanMux(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
