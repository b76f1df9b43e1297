#include "mlag/arp_dfs_active_base.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"

namespace {

uint32_t ARP_DFS_ActiveKeyCmp(const ARP_DFS_ACTIVE_NODE &node, const ARP_DFS_ACTIVE_KEY &key)
{
    return ARP_RBT_CompareValue(node.key, key);
}

using RequestTree = ARP_RBT<&ARP_DFS_ACTIVE_NODE::node, ARP_DFS_ActiveKeyCmp>;

void ARP_DFS_ActiveFree(ARP_DFS_CB *dfs, ARP_DFS_ACTIVE_NODE &node)
{
    RequestTree::Remove(dfs->active.requests, node);
    ARP_LIST_Free<&ARP_DFS_ACTIVE_NODE::link>(dfs->active.sendOrder, node);
}

/// What the M-LAG peer knows the interface's VLAN or bridge domain by. A bridge id of 0: nothing.
ARP_DFS_ACTIVE_KEY KeyOf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isDomain = ifnet->IfPhyType == ARP_IF_VBDIF;
    const bool isVni = isDomain && ctx->spec->syncInVniMode == 1;
    return {.type = ARP_DFS_ACTIVE_IF,
            .bridgeType = isDomain ? ARP_LINK_KIND_BD : uint8_t{0},
            .bridgeId = isVni ? ARP_BD_GetVniIdByBd(ifnet->VrIndex, ifnet->IfVlanID, ctx) : ifnet->IfVlanID};
}

const ARP_IFNET *FindShared(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet && ARP_DFS_CheckDfsSupportIfType(ifnet) ? ifnet : nullptr;
}

}  // namespace

void ARP_DFS_ActiveRequest(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_DFS_ACTIVE_NODE *node = RequestTree::FindOrAdd(dfs->active.requests, key, [&] {
        auto *created = ARP_New<ARP_DFS_ACTIVE_NODE>(ARP_MEM_DFS, ctx);
        if (created) {
            created->key = key;
            ARP_LIST_Add(dfs->active.sendOrder, created->link);
        }
        return created;
    });
    if (!node) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "[ARP_DFS]Failed to create req entry ret:%u", ARP_RESULT_FAIL);
        return;
    }
    node->isSent = false;
}

void ARP_DFS_ActiveDelByKey(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key)
{
    if (ARP_DFS_ACTIVE_NODE *node = RequestTree::Find(dfs->active.requests, key)) {
        ARP_DFS_ActiveFree(dfs, *node);
    }
}

void ARP_DFS_ActiveDelAnswered(ARP_DFS_CB *dfs, ARP_DFS_ACTIVE_KEY key)
{
    const DUX_RBT_TREE &requests = dfs->active.requests;
    key.vrfIndex = 0;
    for (ARP_DFS_ACTIVE_NODE *node = RequestTree::AtOrAfter(requests, key), *next; node; node = next) {
        next = RequestTree::Next(requests, *node);
        key.vrfIndex = node->key.vrfIndex;  // the M-LAG peer is not told the tunnel's VPN
        if (node->key != key) {
            return;
        }
        if (node->isSent) {
            ARP_DFS_ActiveFree(dfs, *node);
        }
    }
}

void ARP_DFS_ActiveDeInit(ARP_DFS_CB *dfs)
{
    for (ARP_DFS_ACTIVE_NODE &node : ARP_LIST_Each<&ARP_DFS_ACTIVE_NODE::link>(dfs->active.sendOrder)) {
        ARP_DFS_ActiveFree(dfs, node);
    }
}

void ARP_DFS_ActiveSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_HA_IsPrimaryState(ctx) ? FindShared(ifIndex, ctx) : nullptr;
    if (!ifnet) {
        return;
    }
    ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx);
    const char *refusal = !ARP_IFNET_IsUp(ifnet, ctx) ? "[ARP_DFS]Interface is down"
                          : !dfs                      ? "[ARP_DFS]Failed to get dfsInfo"
                          : dfs->pair.PeerLinkState != 1 || dfs->pair.Status == 0
                              ? "[ARP_DFS]Peer-link down or dfs down"
                              : nullptr;
    if (refusal) {
        ARP_Debug_ProcessVrText(nullptr, ifnet->VrIndex, 0, "DFS_Active", ctx, "%s", refusal);
        return;
    }
    const ARP_DFS_ACTIVE_KEY key = KeyOf(ifnet, ctx);
    if (key.bridgeId == 0) {
        ARP_Debug_ErrorText(ifIndex, 0, ifnet->VrIndex, ctx, "[ARP_DFS]Snd Failed cause bdId invalid bridgeId:%u",
                            ifnet->IfVlanID);
        return;
    }
    ARP_Debug_ProcessVrText(nullptr, ifnet->VrIndex, 0, "DFS_Active", ctx,
                            "[ARP_DFS]Snd IfReq msg bridgeType = %u bridgeId = %u", key.bridgeType, key.bridgeId);
    ARP_DFS_ActiveRequest(dfs, key, ctx);
}

void ARP_DFS_ActiveDelSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = FindShared(ifIndex, ctx);
    if (ARP_DFS_CB *dfs = ifnet ? ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx) : nullptr) {
        ARP_DFS_ActiveDelByKey(dfs, KeyOf(ifnet, ctx));
    }
}
