#include "security/arp_bas_mffcfg.h"

uint32_t ARP_MFF_CFG_Create_MffVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_Create_MffPort(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffPort(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_Create_MffServer(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffServer(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_ProcGetMffPort(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_ProcGetMffVlan(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

uint32_t ARP_MFF_CFG_ResetUser(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
