/*
 * Answers questions about VLANs as if none were known, and ignores changes to them. Lookups return
 * null, flags and counts are 0, and the functions without a result have empty bodies. No state is
 * kept, so an addition isn't seen by a later lookup and the order of calls doesn't matter.
 */
#include "interface/arp_bas_vlan.h"

ARP_VLAN_NODE *ARP_VLAN_GetVlan(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

// Gives null although its name promises a node, so a caller has to test the result as it would
// after a failed allocation.
ARP_VLAN_NODE *ARP_VLAN_SearchOrCreateVlan(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_VLAN_NODE *ARP_VLAN_AddVlanByAttr(const ARP_VLAN_KEY *, uint16_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_VLAN_DelVlanByAttr(const ARP_VLAN_KEY *, uint16_t, ARP_COMP_CB *) {}

void ARP_VLAN_AddVlanIfVlan(const ARP_VLAN_KEY *, uint32_t, ARP_COMP_CB *) {}

void ARP_VLAN_DelVlanIfVlan(const ARP_VLAN_KEY *, ARP_COMP_CB *) {}

uint32_t ARP_VLAN_CheckAndDelVlan(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLAN_DestoryVlanByKey(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VLAN_DestoryVlanByVr(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_VLAN_DestoryVlanByVrDown(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_VLAN_DestoryAllPVForVlan(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_VLAN_SetSubIfmStatus(const ARP_VLAN_KEY *, uint8_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLAN_IsNeedSubIfm(const ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VLAN_SubIfm(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_VLAN_UnSubIfm(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

// The one function here that writes through its arguments: both outputs are cleared, so a caller
// that loops over `count` ports does nothing. Neither pointer may be null.
uint32_t ARP_VLAN_GetSpecTypePortList(const ARP_VLAN_NODE *, uint8_t, uint32_t **ports, uint32_t *count, ARP_COMP_CB *)
{
    *ports = nullptr;
    *count = 0;
    return 0;
}

// With null here, a caller such as ResetEntries in arp_bas_vlan_mac.cpp returns before it walks
// any entries.
ARP_IFNET *ARP_VLAN_GetVlanIfByVlan(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_VLAN_TimeoutDynArpTable(const ARP_VLAN_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_PKT_STAT *ARP_VLAN_GetPktStat(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_VLAN_GetFirstPortbyVlan(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_VLAN_GetProxyType(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_VLAN_GetSpfFlag(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_VLAN_GetFastReplyFlag(uint32_t, uint16_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLAN_IsSubVlan(const ARP_VLAN_KEY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLAN_ReleaseSubVlanFromVlan(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLAN_ReleaseAllSubVlan(ARP_VLAN_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VLAN_SubIfmSubVlanList(ARP_VLAN_NODE *, ARP_COMP_CB *) {}

void ARP_VLAN_UnSubIfmSubVlanList(ARP_VLAN_NODE *, ARP_COMP_CB *) {}
