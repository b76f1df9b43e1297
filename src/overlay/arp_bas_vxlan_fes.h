#pragma once

// Changes of IPv6 tunnels on their way to the forwarding engines.

#include "overlay/arp_bas_tunnel.h"

struct ARP_BUFF_TBL;
struct ARP_MSG_CACHE;

/// A change of an IPv6 tunnel that waits for a forwarding engine.
struct ARP_TNL_CACHE_ITEM {
    uint32_t operation;  // ARP_BUFF_ADD or ARP_BUFF_DELETE
    uint32_t vrId, vrfIndex;
    uint32_t index;  // the key; unique in the component
    uint32_t source[4], destination[4];
};

struct ARP_TNL_CACHE_NODE {
    DUX_RBT_NODE node;
    ARP_TNL_CACHE_ITEM item;
};

/// Queues a change in a send cache's tree, in place of an earlier one of the same tunnel; null without memory. And
/// empties the tree.
ARP_TNL_CACHE_NODE *ARP_TNL_InsertCacheNode(DUX_RBT_TREE *tree, const ARP_TNL_CACHE_ITEM *item, ARP_COMP_CB *ctx);
void ARP_TNL_ClearCacheTree(DUX_RBT_TREE *tree);

/// Tells every subscriber of entries that an IPv6 tunnel is there (ARP_BUFF_ADD), or goes (ARP_BUFF_DELETE).
void ARP_VXLAN_FES_PushVxlan6ChgToFes(const ARP_VXLAN_TNL &tunnel, uint32_t operation, ARP_COMP_CB *ctx);

/// Queues every IPv6 tunnel for one subscriber.
void ARP_VXLAN_FES_FlushVxlanTnlToCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// The next IPv6 tunnel after a key, from a zeroed one the first; null behind the last.
ARP_VXLAN_TNL *ARP_VXLAN_GetNextVxlanTnlTbl(const ARP_VXLAN_KEY *key, ARP_COMP_CB *ctx);

/// The index of the tunnel that an entry leads through, or 0.
uint32_t ARP_VXLAN_GetTnlIdByArpCacheData(const ARP_BUFF_TBL *change, ARP_COMP_CB *ctx);
