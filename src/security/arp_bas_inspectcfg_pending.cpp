#include "security/arp_bas_inspectcfg.h"

uint32_t ARP_INSPECT_CFG_Create_InspectVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_INSPECT_CFG_Delete_InspectVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_INSPECT_CFG_Create_DhcpVlanTr(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_INSPECT_CFG_Delete_DhcpVlanTr(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_INSPECT_CFG_Create_DhcpTrIntf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_INSPECT_CFG_Delete_DhcpTrIntf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
