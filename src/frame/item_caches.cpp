#include "frame/item_caches.h"

#include <tuple>

#include "forwarding/arp_bas_svr_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "protocol/duplicate_macs.h"

namespace {

uint32_t CompareGatewayMac(const ARP_MFF_CACHE_NODE &node, const ARP_GMAC_ITEM &key)
{
    const auto order = [](const ARP_GMAC_ITEM &item) { return std::tuple(item.VrId, item.VlanId, item.mac); };
    return ARP_RBT_CompareValue(order(node.item), order(key));
}

uint32_t CompareSession(const ARP_SESSION_CACHE_NODE &node, const ARP_SESSION_KEY &key)
{
    const auto order = [](const ARP_SESSION_KEY &session) {
        return std::tuple(session.kind, session.VrId, session.BdId, session.IfIndex);
    };
    return ARP_RBT_CompareValue(order(node.session), order(key));
}

uint32_t CompareDupMac(const ARP_DUPMAC_CACHE_NODE &node, const ARP_DUP_MAC_RECORD &key)
{
    const auto order = [](const ARP_DUP_MAC_RECORD &record) {
        return std::tuple(record.bridgeKind, record.vrId, record.vlanOrBdId, record.mac);
    };
    return ARP_RBT_CompareValue(order(node.record), order(key));
}

using GatewayMacTree = ARP_RBT<&ARP_MFF_CACHE_NODE::node, CompareGatewayMac>;
using SessionTree = ARP_RBT<&ARP_SESSION_CACHE_NODE::node, CompareSession>;
using DupMacTree = ARP_RBT<&ARP_DUPMAC_CACHE_NODE::node, CompareDupMac>;
using Caches = ARP_LIST_Each<&ARP_MSG_CACHE::link>;

template <class Tree, class Node, class Key>
Node *SearchOrCreate(DUX_RBT_TREE *tree, const Key &key, ARP_COMP_CB *ctx)
{
    return Tree::FindOrAdd(*tree, key, [&] { return ARP_New<Node>(ARP_MEM_CACHE, ctx); });
}

/// Calls `send(cache)` for every forwarding engine that takes one of the tables.
template <class Send>
void ForSubscribers(uint8_t tables, ARP_COMP_CB *ctx, Send send)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.MsgCacheType == ARP_TO_FES && (cache.TblType & tables)) {
            send(&cache);
        }
    }
}

}  // namespace

void ARP_CACHE_FreeItems(ARP_MSG_CACHE *cache)
{
    ARP_RBT_FreeAll<GatewayMacTree>(cache->gatewayMacs);
    ARP_RBT_FreeAll<SessionTree>(cache->sessions);
    ARP_RBT_FreeAll<DupMacTree>(cache->dupMacs);
}

ARP_MFF_CACHE_NODE *ARP_MFF_CACHE_AddOrRenewNode(DUX_RBT_TREE *tree, const ARP_GMAC_ITEM *item, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *node = SearchOrCreate<GatewayMacTree, ARP_MFF_CACHE_NODE>(tree, *item, ctx);
    if (node) {
        node->item = *item;
    }
    return node;
}

ARP_SESSION_CACHE_NODE *ARP_SESSION_CACHE_AddOrRenewNode(DUX_RBT_TREE *tree, const ARP_SESSION_KEY *session,
                                                         ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *node = SearchOrCreate<SessionTree, ARP_SESSION_CACHE_NODE>(tree, *session, ctx);
    if (node) {
        node->session = *session;
    }
    return node;
}

ARP_DUPMAC_CACHE_NODE *ARP_CACHE_DupMacInsertNode(DUX_RBT_TREE *tree, const ARP_DUP_MAC_RECORD *record,
                                                  uint8_t operation, ARP_COMP_CB *ctx)
{
    auto *node = SearchOrCreate<DupMacTree, ARP_DUPMAC_CACHE_NODE>(tree, *record, ctx);
    if (node) {
        node->record = *record;
        node->operation = operation;
    }
    return node;
}

void ARP_MFF_CACHE_DispatchGMac(const ARP_GMAC_ITEM *item, uint8_t operation, ARP_COMP_CB *ctx)
{
    ForSubscribers(ARP_CACHE_GATEWAY_MAC, ctx,
                   [&](ARP_MSG_CACHE *cache) { ARP_FES_DownloadMffMacToFes(cache, item, operation, ctx); });
}

void ARP_SESSION_CACHE_Dispatch(const ARP_SESSION_KEY *session, uint8_t operation, ARP_COMP_CB *ctx)
{
    ForSubscribers(ARP_CACHE_SESSION, ctx,
                   [&](ARP_MSG_CACHE *cache) { ARP_FES_SendSessionToFes(cache, session, operation, ctx); });
}

void ARP_CACHE_DispatchDupMac(const ARP_DUP_MAC_NODE *record, uint8_t operation, ARP_COMP_CB *ctx)
{
    ForSubscribers(ARP_CACHE_DUP_MAC, ctx,
                   [&](ARP_MSG_CACHE *cache) { ARP_FES_SendDupMacToFes(cache, record, operation, ctx); });
}

void ARP_CACHE_EventTbl_Dispatch(uint32_t operation, uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.MsgCacheType == ARP_TO_FES) {
            ARP_FES_SendEventTblToFes(&cache, operation, &portGroupId, 1, ctx);
        }
    }
}
