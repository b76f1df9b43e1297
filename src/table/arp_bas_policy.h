#pragma once

#include "frame/list.h"
#include "frame/types.h"

enum ARP_POLICY_MATCH : uint32_t { ARP_POLICY_MATCH_ADDRESS = 1, ARP_POLICY_MATCH_NETWORK = 2 };
enum ARP_POLICY_TYPE : uint32_t { ARP_POLICY_TYPE_IF = 1, ARP_POLICY_TYPE_VRRP = 4 };

/// An address or network that the device serves on an interface. Lists are sorted by address.
struct ARP_IF_POLICY {
    ARP_LINK link;
    uint32_t ipAddr;
    uint32_t ipMask;
    ARP_MAC mac;
    uint8_t references;  // addresses in a network
    uint8_t vrrpId;
    uint32_t matchType;   // ARP_POLICY_MATCH
    uint32_t policyType;  // ARP_POLICY_TYPE
    uint8_t primary;
    uint8_t FlushFilterFlag;  // receivers that never hear of the address
};

uint32_t ARP_POLICY_Init(ARP_COMP_CB *ctx);
uint32_t ARP_POLICY_DeInit(ARP_COMP_CB *ctx);

struct ARP_IFNET;

/// Forgets every address of an interface.
uint32_t ARP_POLICY_DelPolicyByIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
