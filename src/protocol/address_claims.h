#pragma once

// Hosts that use an address or a MAC of ours.
//
// A packet with one of our addresses as its sender is dropped (ARP_PKT_PUB_L3_CheckIPAddrConflict). We announce the
// address anew, at once for the first five claims and then every 5 seconds, raise ARP_ALARM_ADDRESS_CLAIMED and tell
// subscribers. It is over when nobody claimed the address for 7 seconds, or when it isn't ours any more. Forwarding
// engines hear of the host's MAC from duplicate_macs.
//
// Two hosts with one address are logged when one takes over the other's entry, where ARP_SETTING_VR_SECURITY or the
// product wants it (statistics/arp_cor_ipconflict). ARP_QUERY_IP_CONFLICTS tells both of these conflicts.

#include "dux.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// Another host claims an address of an interface. Lives until the host was silent for some seconds.
struct ARP_IP_CONFLICT_NODE {
    DUX_RBT_NODE node;  // the interface's, by address
    uint32_t ifIndex;
    uint32_t ipAddr;
    uint16_t peVid, ceVid;
    ARP_MAC firstMac;              // of the first claim, as the tags: the alarm begins and ends with them
    uint16_t hardType, protoType;  // of the last claim, as all that follows: the answer takes them over
    uint8_t hardLen, protoLen;
    ARP_MAC mac;
    uint32_t vlanOrBdId;
    uint32_t workIfIndex;
    uint32_t flowId;
    uint32_t lastSecond;
    uint32_t count;       // of claims
    uint32_t suppressed;  // those that were not answered at once
    uint32_t alarmSecond;
    uintptr_t timer;
};

/// Another host claims an address of ours: announces it again, unless that was done often, and tells of it.
void ARP_PROTOCOL_FUNC_Defend(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Reports a host that asks whether an address of ours is free.
void ARP_PROTOCOL_FUNC_IP_CONFLICT_Check(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                         ARP_COMP_CB *ctx);

/// Raises the alarm of a packet that was dropped for the interface's own MAC; nothing for other reasons.
void ARP_PROTOCOL_FUNC_AlarmConflictProc(uint32_t dropCode, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                         const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Clear and forget conflicts over own addresses: those of an interface, all, and those of addresses that it lost.
void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RemoveAllConflictNodes(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIpAddr(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ARP_IFNET *ifnet, uint32_t clearCause, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacIpConflictNode4IfIpChg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx);
