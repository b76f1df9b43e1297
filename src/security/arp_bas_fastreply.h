#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_USER_DYN_L2_USR;
struct ARP_VLAN_NODE;

/// Fast reply of one VLAN: the device answers for hosts that it knows.
struct ARP_FRPLY_VLAN_DATA {
    uint8_t enable;
    uint8_t LearnDynUsrDis;
    uint16_t agingTime;
    uint32_t maxHosts;
};

struct ARP_FRPLY_BLOCK {
    uint32_t snoopedHosts, dhcpUsers;  // in all VLANs with fast reply
};

uint32_t ARP_FRPLY_ReceiveArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                 ARP_COMP_CB *ctx);

/// The same where the network role of the sender decides; `ifnet` is null unless it came to the VLAN's interface.
uint32_t ARP_FRPLY_RcvArpPkt_WithRole(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet,
                                      ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_FRPLY_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// A user of the VLAN came or goes.
uint32_t ARP_FRPLY_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, uint32_t flag, ARP_COMP_CB *ctx);
uint32_t ARP_FRPLY_UnLoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, uint32_t flag, ARP_COMP_CB *ctx);

/// A host is about to be snooped in the VLAN: 0 lets it in. Then one came or went.
uint32_t ARP_FRPLY_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_FRPLY_ProcAddSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_FRPLY_ProcDelSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
