#pragma once

// Groups of VLANs whose hosts are snooped, so that the device can answer for them.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;

struct ARP_EVN_KEY {
    uint32_t evnId;
    uint32_t vrId;
    auto operator<=>(const ARP_EVN_KEY &) const = default;
};

/// A group of VLANs whose hosts are snooped, so that requests for them can be answered here.
struct ARP_EVN_NODE {
    DUX_RBT_NODE node;
    ARP_EVN_KEY key;
    ARP_LIST vlans;  // ARP_VLAN_NODE, by id
};

struct ARP_EVN_BLOCK {
    DUX_RBT_TREE evns;   // ARP_EVN_NODE
    uint32_t hostCount;  // snooped in all of them
};

uint32_t ARP_EVN_Init(ARP_COMP_CB *ctx);
uint32_t ARP_EVN_DeInit(ARP_COMP_CB *ctx);

ARP_EVN_NODE *ARP_EVNTBL_Find(uint32_t evnId, uint32_t vrId, ARP_COMP_CB *ctx);
ARP_EVN_NODE *ARP_EVN_SearchOrCreate(uint32_t evnId, uint32_t vrId, ARP_COMP_CB *ctx);

/// Makes these VLANs (one bit each, 512 bytes) the EVN's, and no others; those that stay keep their hosts.
void ARP_EVN_SetVlanList(ARP_EVN_NODE *evn, const uint8_t *bitmap, ARP_COMP_CB *ctx);
void ARP_EVN_Delete(ARP_EVN_NODE *evn, ARP_COMP_CB *ctx);

/// Deletes every EVN of a VR.
void ARP_BAS_DestroyEvnByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Takes a VLAN out of its EVN.
void ARP_EVN_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// True when the VLAN's EVN answers the packet or passes it on itself: requests, while it keeps hosts.
bool ARP_EVN_PassesOn(const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// Forget the snooped hosts of a VLAN and of an EVN.
void ARP_EVN_ResetCacheByVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ResetCacheByEvn(ARP_EVN_NODE *evn, ARP_COMP_CB *ctx);

/// The VR keeps the hosts of its EVNs from now on, no longer, or for another time from when they are heard of next.
void ARP_EVN_FollowCacheSettings(uint32_t vrId, ARP_COMP_CB *ctx);

/// How many hosts are snooped in a VLAN and in an EVN.
uint32_t ARP_EVN_GetCacheNumByVlan(const ARP_VLAN_NODE *vlan);
uint32_t ARP_EVN_GetCacheNumByEvn(const ARP_EVN_NODE *evn);

/// True when there is room for another snooped host in the VLAN.
bool ARP_EVN_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// What came to an EVN through a tunnel is not sent on: it has reached the VLAN's ports already.
bool ARP_EVN_IsFromTunnel(const ARP_VLAN_NODE *vlan, const ARP_LINK_INFO *link);

/// Sees every packet of a VLAN in an EVN. It only learns from one that another service has answered or passed on.
void ARP_EVN_ReceiveArpPkt(ARP_VLAN_NODE *vlan, bool isDone, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                           ARP_COMP_CB *ctx);
