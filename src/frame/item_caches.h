#pragma once

// What waits for a forwarding engine beside changes of entries: gateways, sessions and duplicate MACs.

#include "frame/arp_bas_cache.h"
#include "protocol/duplicate_macs.h"

/// A gateway's MAC in a VLAN; `operation` is that of a queued one, ARP_BUFF_ADD or ARP_BUFF_DELETE, as in the next
/// ones.
struct ARP_GMAC_ITEM {
    uint32_t VrId;
    uint16_t VlanId;
    ARP_MAC mac;
    uint8_t operation;
};

struct ARP_MFF_CACHE_NODE {
    DUX_RBT_NODE node;
    ARP_GMAC_ITEM item;
};

enum ARP_SESSION_KIND : uint8_t { ARP_SESSION_BD = 1, ARP_SESSION_IF = 2 };

/// A bridge domain or interface whose packets the forwarding engine is to bring up.
struct ARP_SESSION_KEY {
    uint8_t kind;  // ARP_SESSION_KIND
    uint32_t VrId;
    uint32_t BdId;
    uint32_t IfIndex;
    uint8_t operation;
};

struct ARP_SESSION_CACHE_NODE {
    DUX_RBT_NODE node;
    ARP_SESSION_KEY session;
};

struct ARP_DUPMAC_CACHE_NODE {
    DUX_RBT_NODE node;
    ARP_DUP_MAC_RECORD record;
    uint8_t operation;
};

/// Drops all such items of a cache.
void ARP_CACHE_FreeItems(ARP_MSG_CACHE *cache);

/// Queue one item in its tree of a cache, in place of an earlier one with the same key.
ARP_MFF_CACHE_NODE *ARP_MFF_CACHE_AddOrRenewNode(DUX_RBT_TREE *tree, const ARP_GMAC_ITEM *item, ARP_COMP_CB *ctx);
ARP_SESSION_CACHE_NODE *ARP_SESSION_CACHE_AddOrRenewNode(DUX_RBT_TREE *tree, const ARP_SESSION_KEY *session,
                                                         ARP_COMP_CB *ctx);
ARP_DUPMAC_CACHE_NODE *ARP_CACHE_DupMacInsertNode(DUX_RBT_TREE *tree, const ARP_DUP_MAC_RECORD *record,
                                                  uint8_t operation, ARP_COMP_CB *ctx);

/// Tell every forwarding engine that takes such items that one came (ARP_BUFF_ADD) or went (ARP_BUFF_DELETE).
void ARP_MFF_CACHE_DispatchGMac(const ARP_GMAC_ITEM *item, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_SESSION_CACHE_Dispatch(const ARP_SESSION_KEY *session, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_CACHE_DispatchDupMac(const ARP_DUP_MAC_NODE *record, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_CACHE_EventTbl_Dispatch(uint32_t operation, uint32_t portGroupId, ARP_COMP_CB *ctx);
