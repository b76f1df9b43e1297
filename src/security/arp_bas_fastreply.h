#pragma once

// Fast reply: the device answers for the hosts of a VLAN that it knows.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_USER_DYN_L2_USR;
struct ARP_VLAN_KEY;
struct ARP_VLAN_NODE;

constexpr uint8_t ARP_PORT_FAST_REPLY = 0x4;  // role of a port: its hosts don't hear each other

/// Fast reply of one VLAN: the device answers for hosts that it knows.
struct ARP_FRPLY_VLAN_DATA {
    uint8_t enable;
    uint8_t LearnDynUsrDis;  // 1: no hosts are snooped
    uint16_t agingTime;      // seconds; 0: snooped hosts don't age
    uint32_t maxHosts;       // snooped ones
};

struct ARP_FRPLY_BLOCK {
    uint32_t snoopedHosts, dhcpUsers;  // in all VLANs with fast reply
};

/// Answers for users and hosts of the VLAN, and floods what it can't answer. It only learns from a packet that has been
/// answered or passed on.
void ARP_FRPLY_ReceiveArpPkt(ARP_VLAN_NODE *vlan, bool isDone, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                             ARP_COMP_CB *ctx);

/// The same where the network role of the sender decides; `ifnet` is null unless it came to the VLAN's interface.
bool ARP_FRPLY_RcvArpPkt_WithRole(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_LINK_INFO *link,
                                  ARP_COMP_CB *ctx);

/// Switches it on with its defaults, unless it is on, and off.
uint32_t ARP_FRPLY_Enable(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_FRPLY_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Settings of a VLAN that has it. 0 seconds: snooped hosts don't age; maximum 0: the default.
void ARP_FRPLY_SetAgingTime(ARP_VLAN_NODE *vlan, uint16_t seconds);
void ARP_FRPLY_LearnDynUser_Enable(ARP_VLAN_NODE *vlan, uint32_t disabled, ARP_COMP_CB *ctx);
void ARP_FRPLY_SetMaxUser(ARP_VLAN_NODE *vlan, uint32_t maximum);

/// A user of the VLAN came or goes.
void ARP_FRPLY_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_FRPLY_UnLoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// True when there is room for another snooped host in the VLAN.
bool ARP_FRPLY_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
