#include "overlay/arp_bas_vxlan_fes.h"

#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "protocol/arp_bas_packet.h"

namespace {

uint32_t ARP_TNL_CacheNodeKeyCmp(const ARP_TNL_CACHE_NODE &node, const uint32_t &index)
{
    return ARP_RBT_CompareValue(node.item.index, index);
}

using CacheTree = ARP_RBT<&ARP_TNL_CACHE_NODE::node, ARP_TNL_CacheNodeKeyCmp>;

/// Queues a change for one destination, if it takes entries.
void ARP_VXLAN_DispatchTnlCache(ARP_MSG_CACHE &cache, const ARP_VXLAN_TNL &tunnel, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (cache.MsgCacheType != ARP_TO_FES || !(cache.TblType & ARP_CACHE_ARP) || tunnel.index == 0) {
        return;
    }
    ARP_TNL_CACHE_ITEM item = {operation, tunnel.key.vrId, tunnel.key.vrfIndex, tunnel.index};
    std::memcpy(item.source, tunnel.key.source, sizeof item.source);
    std::memcpy(item.destination, tunnel.key.destination, sizeof item.destination);
    if (!ARP_TNL_InsertCacheNode(&cache.tunnels, &item, ctx)) {
        ARP_CACHE_NoteLoss(&cache, ctx);
    }
}

}  // namespace

ARP_TNL_CACHE_NODE *ARP_TNL_InsertCacheNode(DUX_RBT_TREE *tree, const ARP_TNL_CACHE_ITEM *item, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);  // who misses it gets everything anew
    ARP_TNL_CACHE_NODE *node =
        CacheTree::FindOrAdd(*tree, item->index, [&] { return ARP_New<ARP_TNL_CACHE_NODE>(ARP_MEM_CACHE, ctx); });
    if (node) {
        node->item = *item;
    }
    return node;
}

void ARP_TNL_ClearCacheTree(DUX_RBT_TREE *tree)
{
    ARP_RBT_FreeAll<CacheTree>(*tree);
}

void ARP_VXLAN_FES_PushVxlan6ChgToFes(const ARP_VXLAN_TNL &tunnel, uint32_t operation, ARP_COMP_CB *ctx)
{
    for (ARP_MSG_CACHE &cache : ARP_LIST_Each<&ARP_MSG_CACHE::link>(ctx->cache->caches)) {
        ARP_VXLAN_DispatchTnlCache(cache, tunnel, operation, ctx);
    }
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
}

void ARP_VXLAN_FES_FlushVxlanTnlToCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_KEY key = {};
    while (const ARP_VXLAN_TNL *tunnel = ARP_VXLAN_GetNextVxlanTnlTbl(&key, ctx)) {
        ARP_VXLAN_DispatchTnlCache(*cache, *tunnel, ARP_BUFF_ADD, ctx);
        key = tunnel->key;
    }
    if (ctx->vxlan->tunnels.count != 0) {
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    }
}

ARP_VXLAN_TNL *ARP_VXLAN_GetNextVxlanTnlTbl(const ARP_VXLAN_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VXLAN_BASE_INFO info = {.key = *key, .tunnelType = ARP_TUNNEL_VXLAN6};
    ARP_VXLAN_TNL *next = ARP_VXLAN_TREE::After(ctx->vxlan->tunnels, info);
    return next && next->tunnelType == ARP_TUNNEL_VXLAN6 ? next : nullptr;
}

uint32_t ARP_VXLAN_GetTnlIdByArpCacheData(const ARP_BUFF_TBL *change, ARP_COMP_CB *ctx)
{
    if (change->TunnelType != ARP_TUNNEL_VXLAN6) {
        return 0;
    }
    const ARP_VXLAN_KEY key =
        ARP_VXLAN_KeyOf(change->VrIndex, change->TunnelVrfId, change->TunnelSrcIpv6, change->TunnellDstIpv6);
    const ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchSipDipEntry(&key, ctx);
    return tunnel ? tunnel->index : 0;
}
