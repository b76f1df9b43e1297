#pragma once

#include "dux.h"

struct ARP_BUFF_TBL;
struct ARP_MSG_CACHE;

/// A change of an IPv6 tunnel that waits for a forwarding-entry service.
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

/// The index of the tunnel that an entry leads through, or 0.
uint32_t ARP_VXLAN_GetTnlIdByArpCacheData(const ARP_BUFF_TBL *change, ARP_COMP_CB *ctx);

/// Queues every IPv6 tunnel for one subscriber.
void ARP_VXLAN_FES_FlushVxlanTnlToCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// 1 while the component knows no tunnel.
uint32_t ARP_VXLAN_isNoVxlanTnl(const ARP_COMP_CB *ctx);
