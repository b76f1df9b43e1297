#include "protocol/arp_cor_protocol_packet.h"

uint32_t ARP_PKT_PUB_CheckArpPktHeader(const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckArpPktType(const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckArpPktBasic(ARP_IFNET *, const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckMbufInfo(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_MacValidateChk(ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckForVlanIF(ARP_IFNET *, ARP_VLAN_NODE *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckForBdBindVlan(ARP_IFNET *, ARP_VLAN_NODE *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckArpBdVni(const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_L3_CheckEthDstMac(ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_L3_CheckSrcIPAddr(ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_Probe_CheckIPAddrConflict(ARP_IFNET *, const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_IsNeedPeerProxy(ARP_IFNET *, const ARP_PKT_HDR *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckVMacWithIf(const ARP_IFNET *, const ARP_MAC &, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_PUB_CheckVIpAndVMacWithIf(const ARP_IFNET *, const ARP_MAC &, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
