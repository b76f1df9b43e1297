#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;

/// The hosts of a VLAN that were learnt from their ARP packets.
struct ARP_SNP_VLAN_DATA {
    uint32_t hostCount;
    uint32_t conflictCount;
    uint32_t agingTime;     // seconds; 0: hosts do not age
    uint32_t conflictMode;  // 1: the first binding of an address wins
    DUX_RBT_TREE hosts;     // by address
    DUX_RBT_TREE macs;      // by MAC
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
    uint8_t conflict;
    uint8_t reserved8;
    uint32_t reserved;
    uint32_t expireTime;
    uintptr_t ageTimer;
    uint8_t tunnelFlag;
    uint8_t tunnelKind;
    uint32_t tunnelWord;
    uint32_t portIfIndex;
};

/// Passes a double-tagged packet on within its VLAN.
uint32_t ARP_SNP_BCastTag2Pkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              ARP_COMP_CB *ctx);

/// Floods a packet in its VLAN, but not back to `inPort`.
uint32_t ARP_SNP_BroadCastArpPkt(uint32_t kind, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                                 uint32_t flowId, ARP_COMP_CB *ctx);

/// Forgets a snooped host; its timer is the caller's to stop.
uint32_t ARP_SNP_DeleteHost(ARP_SNP_HOST *host, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Stops snooping in a VLAN and forgets its hosts.
uint32_t ARP_SNP_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// The snooped hosts with this MAC, or null.
ARP_SNP_MAC_NODE *ARP_SNP_MAC_FindHost(const ARP_SNP_VLAN_DATA *data, const ARP_MAC &mac);

/// A port left a VLAN: forgets the hosts behind it.
uint32_t ARP_SNP_ProcPVDelete(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx);
