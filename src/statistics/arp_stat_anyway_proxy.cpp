#include "statistics/arp_stat_anyway_proxy.h"

#include "frame/memory.h"
#include "frame/tree.h"

namespace {

constexpr uint32_t HOST_MAX = 4096;

uint32_t ARP_STAT_AnywayProxy_KeyCmp(const ARP_STAT_ANYWAY_PROXY &host, const ARP_ANYWAY_PROXY_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(host.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(host.key.vrfIndex, key.vrfIndex),
                         ARP_RBT_CompareValue(host.key.srcIp, key.srcIp));
}

using HostTree = ARP_RBT<&ARP_STAT_ANYWAY_PROXY::node, ARP_STAT_AnywayProxy_KeyCmp>;

void Unlink(ARP_STAT_ANYWAY_PROXY &host, ARP_COMP_CB *ctx)
{
    HostTree::Remove(ctx->anywayProxy->tree, host);
    ARP_LIST_Remove(ctx->anywayProxy->nodes, host.ageLink);
}

/// A record in no tree or list: a new one, or that of the host answered least recently when there are enough.
ARP_STAT_ANYWAY_PROXY *TakeRecord(ARP_COMP_CB *ctx)
{
    const ARP_LIST &hosts = ctx->anywayProxy->nodes;
    if (hosts.count < HOST_MAX) {
        const ARP_MEM_HARMLESS harmless(ctx);
        return ARP_New<ARP_STAT_ANYWAY_PROXY>(ARP_MEM_MAIN, ctx);
    }
    auto *oldest = ARP_LIST_Last<&ARP_STAT_ANYWAY_PROXY::ageLink>(hosts);
    Unlink(*oldest, ctx);
    return oldest;
}

}  // namespace

void ARP_STAT_AnywayProxy_Stat(const ARP_ANYWAY_PROXY_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (!key) {
        return;
    }
    ARP_ANYWAY_PROXY_BLOCK &block = *ctx->anywayProxy;
    ARP_STAT_ANYWAY_PROXY *host = HostTree::Find(block.tree, *key);
    if (host) {
        ARP_LIST_Remove(block.nodes, host->ageLink);
    } else {
        host = TakeRecord(ctx);
        if (!host) {
            return;
        }
        *host = {.key = *key, .ifIndex = ifIndex};
        if (!HostTree::Add(block.tree, *host, *key)) {
            ARP_Free(host);
            return;
        }
    }
    host->count++;
    ZEL_SystimeGet(&host->time);
    ARP_LIST_AddFirst(block.nodes, host->ageLink);
}

void ARP_STAT_AnywayProxyStatFreeByIfIndex(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    for (auto &host : ARP_LIST_Each<&ARP_STAT_ANYWAY_PROXY::ageLink>(ctx->anywayProxy->nodes)) {
        if (host.ifIndex == ifIndex) {
            Unlink(host, ctx);
            ARP_MEM_Free(&host);
        }
    }
}

void ARP_STAT_AnywayProxyStat_DeInit(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_STAT_ANYWAY_PROXY::ageLink>(ctx->anywayProxy->nodes);
    DUX_RBT_ClearTree(&ctx->anywayProxy->tree);
}
