#include "security/arp_bas_sec_suppresser_cfg.h"

uint32_t ARP_SH_CFG_Create_ArpSpeedLimit(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_ArpSpeedLimit(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_VlanSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VlanSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_IpSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_IpSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_MacSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_MacSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_GlobalSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_GlobalSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_PortSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_PortSuppress(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
