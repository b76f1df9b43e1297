#pragma once

// The addresses that the device serves on each interface: its own, the networks around them and those of VRRP. What an
// address may do to entries is decided in validity and removal_causes.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

enum ARP_POLICY_MATCH : uint32_t { ARP_POLICY_MATCH_ADDRESS = 1, ARP_POLICY_MATCH_NETWORK = 2 };
enum ARP_POLICY_TYPE : uint32_t { ARP_POLICY_TYPE_IF = 1, ARP_POLICY_TYPE_VRRP = 4 };

/// An address or network that the device serves on an interface. Lists are sorted by address. In an answer the links
/// are empty.
struct ARP_IF_POLICY {
    ARP_LINK link;
    DUX_RBT_NODE node;  // linked in the first one of its address
    uint32_t ipAddr;
    uint32_t ipMask;
    ARP_MAC mac;
    uint16_t references;  // addresses in a network
    uint8_t vrrpId;
    uint8_t primary;
    uint8_t FlushFilterFlag;  // receivers that never hear of the address
    uint32_t matchType;       // ARP_POLICY_MATCH
    uint32_t policyType;      // ARP_POLICY_TYPE
    uint32_t toldBy;          // on the standby: the primary's last message that named it
};

/// An address as the interface manager and the primary board tell it.
struct ARP_IF_IPADDR {
    uint32_t ipAddr;
    uint32_t ipMask;
    uint8_t vrrpId;
    uint8_t unnumbered;
    uint8_t primary;
};

constexpr uint32_t ARP_IF_MAX_IP = 272, ARP_IF_MAX_VRRP_IP = 4096;  // addresses told of one interface

constexpr uint32_t ARP_POLICY_NULL = 0x20001, ARP_POLICY_EXISTS = 0x20002, ARP_POLICY_NO_MEMORY = 0x20003,
                   ARP_POLICY_NOT_FOUND = 0x20005, ARP_POLICY_NO_IF = 0x30004;

uint32_t ARP_POLICY_Init(ARP_COMP_CB *ctx);
uint32_t ARP_POLICY_DeInit(ARP_COMP_CB *ctx);

/// An interface gets an own address or a VRRP address, and loses one. An address that is there already is no failure.
[[nodiscard]] uint32_t ARP_POLICY_AddPolicyByAddIpAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address,
                                                       ARP_COMP_CB *ctx);

/// A known own address becomes the primary one, or ceases to be; false when it was so already.
bool ARP_POLICY_SetPrimary(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address);
uint32_t ARP_POLICY_DelPolicyByIPAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx);
[[nodiscard]] uint32_t ARP_POLICY_AddPolicyByAddVrrpIpAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address,
                                                           ARP_COMP_CB *ctx);
uint32_t ARP_POLICY_DelPolicyByIPAddrForVrrp(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx);

/// Forgets one record of an interface.
void ARP_POLICY_DelPolicy(ARP_IFNET *ifnet, ARP_IF_POLICY *policy, ARP_COMP_CB *ctx);

/// Forgets every address of an interface.
void ARP_POLICY_DelPolicyByIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// What decides about `policy->ipAddr` on an interface: a VRRP address, an own one, or the network it lies in, which
/// has matchType ARP_POLICY_MATCH_NETWORK. ARP_POLICY_NO_IF, ARP_POLICY_NOT_FOUND: nothing does.
uint32_t ARP_POLICY_GetPolicyByIPAddr(uint32_t ifIndex, ARP_IF_POLICY *policy, ARP_COMP_CB *ctx);
uint32_t ARP_POLICY_GetPolicyByIPAddr(const ARP_IFNET *ifnet, ARP_IF_POLICY *policy);

/// The largest network of the interface's own addresses that holds `ipAddr`, or null.
const ARP_IF_POLICY *ARP_POLICY_GetLargestNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr);

/// The lowest VRRP address in such a network, or with null in any; null when there is none.
const ARP_IF_POLICY *ARP_POLICY_GetFirstVrrp(const ARP_IFNET *ifnet, const ARP_IF_POLICY *network);

/// The own and the VRRP address that equal `ipAddr`; an output without one stays as it is.
void ARP_POLICY_GetAllMatchPolicyByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_IF_POLICY **own,
                                      const ARP_IF_POLICY **vrrp);

/// The own address to send from towards a target. Start from a zeroed one: an unnumbered interface without any address
/// gives 0 and leaves it.
uint32_t ARP_POLICY_GetIpAddrByNet(uint32_t ifIndex, uint32_t targetIp, ARP_IF_POLICY *source, ARP_COMP_CB *ctx);

/// The VRRP address to send from towards a target, when this device holds one in its network.
uint32_t ARP_POLICY_GetSrcVrrpIpByDstIp(const ARP_IFNET *ifnet, uint32_t targetIp, ARP_IF_POLICY *source,
                                        ARP_COMP_CB *ctx);

/// The lowest own address; the output stays as it is without one.
void ARP_POLICY_GetFirstIpByIfnet(const ARP_IFNET *ifnet, uint32_t *ipAddr);

/// The own addresses (at most ARP_IF_MAX_IP), the VRRP addresses (at most ARP_IF_MAX_VRRP_IP), and their numbers.
uint32_t ARP_POLICY_GetAllIpByIfnet(const ARP_IFNET *ifnet, ARP_IF_IPADDR *address, uint32_t *count);
uint32_t ARP_POLICY_GetAllVrrpIpByIfnet(const ARP_IFNET *ifnet, ARP_IF_IPADDR *address, uint32_t *count);
uint32_t ARP_POLICY_GetAllIfIpCnt(const ARP_IFNET *ifnet);
uint32_t ARP_POLICY_GetAllVrrpIpCnt(const ARP_IFNET *ifnet);

/// True when the address is the device's own on the interface; the second leaves VRRP addresses out.
bool ARP_POLICY_IsIfIpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);
bool ARP_POLICY_IsIfNormalIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Whether a host may have the address: 0, or ARP_DROP_NET_OR_BROADCAST, or ARP_DROP_NOT_SAME_NET outside all networks.
uint32_t ARP_POLICY_CheckIpAddrBelongSubnet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The same by the interface's networks alone: 1, or 0; some products answer 2 for network and broadcast addresses.
uint32_t ARP_POLICY_CheckIPBelongNet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// True when the address was configured as a virtual one, whoever holds it now.
bool ARP_POLICY_CheckVipByIPAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, uint8_t *vrrpId, ARP_COMP_CB *ctx);

/// True when it is a virtual address in either sense.
bool ARP_POLICY_CheckIpAddrBelongVrrpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Puts in the virtual MAC of a VRRP address; leaves it for an ordinary address. 0xFFFFFFFF: another device holds it.
uint32_t ARP_POLICY_GetVMacByVIP(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_MAC *mac, ARP_COMP_CB *ctx);

/// Whether a MAC is the virtual one of any VRRP group.
inline bool ARP_VRRP_IsVMac(const ARP_MAC &mac)
{
    constexpr uint8_t PREFIX[] = {0x00, 0x00, 0x5E, 0x00, 0x01};
    return std::memcmp(mac.byte, PREFIX, sizeof PREFIX) == 0;
}

/// 00-00-5E-00-01-id, and whether a MAC is that one.
void ARP_VRRP_GetVMacByVid(uint8_t vrrpId, ARP_MAC *mac);
bool ARP_POLICY_CheckVMacByVrrpId(uint8_t vrrpId, const ARP_MAC &mac, ARP_COMP_CB *ctx);

/// Tells these receivers of every VRRP address of an interface.
void ARP_POLICY_TellVrrp(ARP_IFNET *ifnet, uint32_t change, uint8_t receivers, ARP_COMP_CB *ctx);

/// The same for user management and the host-route service; 0xFFFFFFFF when `ipAddr` is one of them.
uint32_t ARP_POLICY_SendAllVrrpIpToEum(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Tells both of one address; false when no VRRP group of a gateway has it.
bool ARP_POLICY_TellVrrpAddress(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// The smallest network that holds `policy->ipAddr`.
uint32_t ARP_POLICY_GetMaxMatchPolicyByIPAddr(const ARP_IFNET *ifnet, ARP_IF_POLICY *policy);
