#include "table/arp_bas_semitbl.h"

#include "frame/memory.h"
#include "frame/tree.h"

namespace {

struct Address {
    uint32_t vrId, vrfIndex, ipAddr;
};

uint32_t ARP_SEMITBL_KeyCmp(const ARP_SEMITBL_NODE &node, const Address &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.vrId, key.vrId), ARP_RBT_CompareValue(node.vrfIndex, key.vrfIndex),
                         ARP_RBT_CompareValue(node.ipAddr, key.ipAddr));
}

using Tree = ARP_RBT<&ARP_SEMITBL_NODE::node, ARP_SEMITBL_KeyCmp>;

}  // namespace

uint32_t ARP_SEMITBL_Init(ARP_COMP_CB *ctx)
{
    DUX_RBT_InitTree(&ctx->semitbl->nodes);
    return 0;
}

uint32_t ARP_SEMITBL_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<Tree>(ctx->semitbl->nodes);
    return 0;
}

ARP_SEMITBL_NODE *ARP_SEMITBL_Find(uint32_t ipAddr, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    return Tree::Find(ctx->semitbl->nodes, {vrId, vrfIndex, ipAddr});
}

void ARP_SEMITBL_Add(uint32_t ipAddr, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    auto *node = ARP_New<ARP_SEMITBL_NODE>(ARP_MEM_MAIN, ctx);
    if (!node) {
        return;
    }
    node->vrId = vrId;
    node->vrfIndex = vrfIndex;
    node->ipAddr = ipAddr;
    if (!Tree::Add(ctx->semitbl->nodes, *node, {vrId, vrfIndex, ipAddr})) {
        ARP_Free(node);
    }
}

void ARP_SEMITBL_Delete(ARP_SEMITBL_NODE *node, ARP_COMP_CB *ctx)
{
    if (node) {
        Tree::Remove(ctx->semitbl->nodes, *node);
        ARP_Free(node);
    }
}
