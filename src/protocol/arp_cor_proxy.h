#pragma once

// Proxy ARP, where it is switched on: answers in the place of hosts in other VLANs, in the same one, or behind a route
// by another interface. Of devices that share a virtual address only the master does.

#include "frame/types.h"

struct ARP_IF_POLICY;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VRRP_VIP_NODE;

/// For whom an interface answers in their place.
enum ARP_PROXY_KIND : uint8_t {
    ARP_PROXY_BETWEEN_VLANS = 0x1,
    ARP_PROXY_WITHIN_VLAN = 0x2,
    ARP_PROXY_ROUTED = 0x4,
    ARP_PROXY_BD = 0x8,
    ARP_PROXY_ANYWAY = 0x10,  // for every address, also those of known hosts on the same wire
};

constexpr uint32_t ARP_PROXY_IS_SET = 0x80005, ARP_PROXY_NOT_SET = 0x80006;

/// 0 when the target of a request within a subnet is known, answered for or not; else it is asked for.
uint32_t ARP_PROXY_PUB_CheckARPTbl(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                   ARP_IF_POLICY *source, ARP_COMP_CB *ctx);

/// Answers a request for a routed address, or lets it wait for the route manager.
uint32_t ARP_PROXY_PUB_CheckRMTbl(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// False when the VRRP group shares its load and this device isn't its master.
bool ARP_PROXY_PUB_IsLbrgMasterVrrp(const ARP_IFNET *ifnet, uint8_t vrrpId, ARP_COMP_CB *ctx);

/// Switch kinds of an interface on and off. ARP_PROXY_IS_SET, ARP_PROXY_NOT_SET: they all were.
uint32_t ARP_PROXY_PUB_SetProxyType(uint32_t ifIndex, uint8_t kinds, ARP_COMP_CB *ctx);
uint32_t ARP_PROXY_PUB_ResetProxyType(uint32_t ifIndex, uint8_t kinds, ARP_COMP_CB *ctx);

/// The first virtual address that was configured in a network of the interface, whoever holds it; null: in any network.
const ARP_VRRP_VIP_NODE *ARP_PROXY_PUB_FindVip(const ARP_IFNET *ifnet, const ARP_IF_POLICY *network);

/// Proxy kinds of an interface switched on and off.
uint32_t ARP_SH_CFG_SetArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx);
uint32_t ARP_SH_CFG_ClearArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx);
