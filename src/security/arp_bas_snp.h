#pragma once

// ARP snooping: the hosts of a VLAN, as their packets tell of them. Hosts that others tell of are in arp_bas_user.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wheels.h"

struct ARP_USER_MATCH_KEY;
struct ARP_VLAN_NODE;

// ---- snooped hosts

/// The services that go by snooped hosts.
enum ARP_SNP_SERVICE : uint8_t { ARP_SNP_FAST_REPLY, ARP_SNP_MFF, ARP_SNP_EVN, ARP_SNP_SERVICES };

/// How a service wants the hosts of a VLAN to be kept.
struct ARP_SNP_WISH {
    uint32_t agingTime;  // seconds; 0: hosts do not age
    uint8_t firstWins;   // 1: the first binding of an address holds
    uint8_t isOn;
};

/// The hosts of a VLAN that were learnt from their ARP packets. They belong to all services that snoop there, live as
/// long as one of them wants, and are bound as firmly.
struct ARP_SNP_VLAN_DATA {
    uint32_t hostCount;
    uint32_t conflictCount;
    ARP_SNP_WISH wishes[ARP_SNP_SERVICES];
    DUX_RBT_TREE hosts;  // by address
    DUX_RBT_TREE macs;   // by MAC
};

/// All snooped hosts with one MAC.
struct ARP_SNP_MAC_NODE {
    DUX_RBT_NODE node;
    ARP_LIST hosts;
    ARP_MAC mac;
};

struct ARP_SNP_HOST {
    DUX_RBT_NODE node;
    ARP_LINK macLink;
    uint32_t ipAddr;
    ARP_MAC mac;
    uint8_t conflict;  // 1: others claim the address; is renewed no more
    uint32_t expireTime;
    ARP_TWL_TIMER ageTimer;
    uint8_t tunnelFlag;
    uint8_t tunnelKind;
    uint32_t tunnelWord;
    uint32_t portIfIndex;
};

inline uint32_t ARP_SNP_RB_KeyCmp(const ARP_SNP_HOST &host, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(host.ipAddr, ipAddr);
}

inline uint32_t ARP_SNP_MAC_RB_KeyMacCmp(const ARP_SNP_MAC_NODE &node, const ARP_MAC &mac)
{
    return ARP_RBT_CompareValue(node.mac, mac);
}

using ARP_SNP_HOST_TREE = ARP_RBT<&ARP_SNP_HOST::node, ARP_SNP_RB_KeyCmp>;
using ARP_SNP_MAC_TREE = ARP_RBT<&ARP_SNP_MAC_NODE::node, ARP_SNP_MAC_RB_KeyMacCmp>;

/// A service snoops in a VLAN from now on, or wants it done otherwise.
void ARP_SNP_Enable(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t agingTime, bool firstWins, ARP_COMP_CB *ctx);

/// A service snoops no more: the hosts go with the last one.
void ARP_SNP_Disable(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, ARP_COMP_CB *ctx);

/// For hosts that are heard of from now on.
void ARP_SNP_SetAgingTime(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t seconds);

/// Whether a service snoops in the VLAN. Only then the hosts are there for it.
bool ARP_SNP_IsFor(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service);
uint32_t ARP_SNP_GetHostCnt(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service);
ARP_SNP_HOST *ARP_SNP_FindHostFor(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t ipAddr);
ARP_SNP_HOST *ARP_SNP_GetFirstHost(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service);

/// A host that any service snoops, or null.
ARP_SNP_HOST *ARP_SNP_FindHost(const ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Until the host is forgotten unless it is heard of; displays tell whole minutes.
uint32_t ARP_SNP_GetMinutesLeft(const ARP_SNP_HOST &host);

/// The snooped hosts with this MAC, or null.
ARP_SNP_MAC_NODE *ARP_SNP_MAC_FindHost(const ARP_SNP_VLAN_DATA *data, const ARP_MAC &mac);

constexpr uint32_t ARP_SNP_IS_OFF = 2;

/// Learns a host or renews it; 0xFFFFFFFF when it is refused, ARP_SNP_IS_OFF in a VLAN without snooping.
uint32_t ARP_SNP_AddHost(ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *key, ARP_COMP_CB *ctx);

/// Takes over what a packet tells of a known host, and lets it live on.
uint32_t ARP_SNP_RenewHost(ARP_VLAN_NODE *vlan, ARP_SNP_HOST *host, const ARP_USER_MATCH_KEY *key, ARP_COMP_CB *ctx);

/// Forgets a snooped host, and the one with an address.
void ARP_SNP_DeleteHost(ARP_SNP_HOST *host, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_SNP_DeleteHostByIp(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Forgets those behind a port, and with port 0 all of them.
void ARP_SNP_DeleteHostUnderPort(ARP_VLAN_NODE *vlan, uint32_t portIfIndex, ARP_COMP_CB *ctx);

/// Forgets the snooped hosts of all VLANs.
void ARP_SNP_DeleteAllHosts(ARP_COMP_CB *ctx);

/// A port left a VLAN: forgets the hosts behind it.
void ARP_SNP_ProcPVDelete(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx);
