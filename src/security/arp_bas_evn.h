#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;
uint32_t ARP_EVN_Init(ARP_COMP_CB *ctx);
uint32_t ARP_EVN_DeInit(ARP_COMP_CB *ctx);

/// Sees every packet of a VLAN in an EVN; `ifnet` is null unless it came to the VLAN's interface.
uint32_t ARP_EVN_ReceiveArpPkt(ARP_VLAN_NODE *vlan, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                               ARP_COMP_CB *ctx);

/// A host is about to be snooped in the VLAN: 0 lets it in. Then one came or went.
uint32_t ARP_EVN_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ProcAddSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ProcDelSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Takes a VLAN out of its EVN.
uint32_t ARP_EVN_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Deletes every EVN of a VR.
void ARP_BAS_DestroyEvnByVr(uint32_t vrId, ARP_COMP_CB *ctx);
