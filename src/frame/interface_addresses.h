#pragma once

// Addresses of interfaces, as the interface manager lists them: what came, and what went. A new own address is
// announced by ARP_POLICY_AddPolicyByAddIpAddr, where the product wants that.

#include "frame/types.h"

struct ARP_IFM_UPDATE_ITEM;
struct ARP_IF_IPADDR;

struct ARP_IP_SET {
    ARP_IF_IPADDR *item;
    uint32_t count;
};

/// What a new list of own or VRRP addresses adds to the present one, and what it lacks. The outputs have room for their
/// source.
void ARP_MSG_PRI_GetIpSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *added, ARP_IP_SET *removed,
                          ARP_COMP_CB *ctx);
void ARP_MSG_PRI_GetVrrpIpAddSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *added,
                                 ARP_COMP_CB *ctx);
void ARP_MSG_PRI_GetVrrpIpDelSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *removed,
                                 ARP_COMP_CB *ctx);

/// Apply an address list to an interface: its own addresses, VRRP addresses, VRRP addresses with masks.
uint32_t ARP_MSG_PUB_ProcIp(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_ProcVrrpIp(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_ProcVrrpIpMask(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx);
