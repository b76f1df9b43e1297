#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_LINK_INFO;
struct ARP_TBL_ENTRY;

struct ARP_VXLAN_KEY {
    uint32_t vrId, vrfIndex;
    uint32_t source[4], destination[4];  // an IPv4 address is the first word alone
};

/// A tunnel, or one VNI on it.
struct ARP_VXLAN_BASE_INFO {
    uint32_t vni;
    uint32_t tunnelId;
    ARP_VXLAN_KEY key;
    uint8_t tunnelType;  // 23 and 39 IPv4, 42 IPv6
    uint8_t status;      // 1 up
};

struct ARP_VXLAN_TNL_VNI {
    DUX_RBT_NODE node;
    uint32_t vni;
    uint8_t deleteMark;
    uint8_t reported;  // 0: only entries need it
    ARP_LIST entries;
};

uint32_t ARP_TNL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TNL_DeInit(ARP_COMP_CB *ctx);

/// Empties a send cache's tree of tunnel changes.
void ARP_TNL_ClearCacheTree(DUX_RBT_TREE *tree);

/// 0 when the tunnel and VNI that a packet came through are known.
uint32_t ARP_VXLAN_CheckVxlanVniForPkt(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// The record of this VNI on the tunnel with this key, or null.
ARP_VXLAN_TNL_VNI *ARP_VXLAN_FindVxlanTnl(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx);

/// Keeps a tunnel index, which the primary board gave, from being given again here.
void ARP_VXLAN_SpecifyAllocOneResId(uint32_t index, ARP_COMP_CB *ctx);
