#pragma once

// Groups of VLANs whose hosts are snooped, so that the device can answer for them.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;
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

/// Forget the snooped hosts of a VLAN, of an EVN, and of all EVNs of a VR.
void ARP_EVN_ResetCacheByVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ResetCacheByEvn(ARP_EVN_NODE *evn, ARP_COMP_CB *ctx);
void ARP_EVN_ResetCacheByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// How long hosts live in the EVNs of a VR, from when they are heard of next.
void ARP_EVN_UpdateExpireTimeByVr(uint32_t vrId, uint32_t seconds, ARP_COMP_CB *ctx);

/// How many hosts are snooped in a VLAN and in an EVN.
uint32_t ARP_EVN_GetCacheNumByVlan(const ARP_VLAN_NODE *vlan);
uint32_t ARP_EVN_GetCacheNumByEvn(const ARP_EVN_NODE *evn);

/// A host is about to be snooped in the VLAN: 0 lets it in. Then one came or went.
uint32_t ARP_EVN_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ProcAddSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_EVN_ProcDelSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Sees every packet of a VLAN in an EVN; `ifnet` is null unless it came to the VLAN's interface.
void ARP_EVN_ReceiveArpPkt(ARP_VLAN_NODE *vlan, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                           ARP_COMP_CB *ctx);
