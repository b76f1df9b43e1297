#include "protocol/arp_cor_proxy.h"

uint32_t ARP_PROXY_PUB_CheckARPTbl(ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_IF_POLICY *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PROXY_PUB_CheckRMTbl(ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PROXY_PUB_IsLbrgMasterVrrp(const ARP_IFNET *, uint8_t, ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_PROXY_PUB_SetProxyType(uint32_t, uint8_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PROXY_PUB_ResetProxyType(uint32_t, uint8_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
