#include "interface/arp_bas_qinq_ifnet.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"

namespace {

/// A main interface as long as it has termination sub-interfaces.
struct ARP_QINQ_MAINIF {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    DUX_RBT_TREE subInterfaces;  // ARP_QINQ_IFNET
};

template <class Record>
uint32_t CompareIndex(const Record &record, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(record.ifIndex, ifIndex);
}

using IfTree = ARP_RBT<&ARP_QINQ_IFNET::node, CompareIndex<ARP_QINQ_IFNET>>;
using SubIfTree = ARP_RBT<&ARP_QINQ_IFNET::mainNode, CompareIndex<ARP_QINQ_IFNET>>;
using MainIfTree = ARP_RBT<&ARP_QINQ_MAINIF::node, CompareIndex<ARP_QINQ_MAINIF>>;
using Matches = ARP_RBT_Each<&ARP_QINQ_MATCH::node>;

uint32_t PairsOf(const ARP_QINQ_MATCH &match)
{
    const uint32_t inner = match.ceFirst == 0 ? 1U : match.ceLast - match.ceFirst + 1U;
    return (match.peLast - match.peFirst + 1U) * inner;
}

bool Covers(const ARP_QINQ_IFNET &ifnet, uint16_t peVid, uint16_t ceVid)
{
    for (const ARP_QINQ_MATCH &match : Matches(ifnet.matches)) {
        if (peVid >= match.peFirst && peVid <= match.peLast &&
            (match.ceFirst == 0 || (ceVid >= match.ceFirst && ceVid <= match.ceLast))) {
            return true;
        }
    }
    return false;
}

void TakeOffMain(ARP_QINQ_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    ARP_QINQ_MAINIF *main = MainIfTree::Find(ctx->qinq->mainInterfaces, ifnet.mainIfIndex);
    ifnet.mainIfIndex = 0;
    if (!main) {
        return;
    }
    SubIfTree::Remove(main->subInterfaces, ifnet);
    if (main->subInterfaces.count == 0) {
        MainIfTree::Remove(ctx->qinq->mainInterfaces, *main);
        ARP_Free(main);
    }
}

bool PutUnderMain(ARP_QINQ_IFNET &ifnet, uint32_t mainIfIndex, ARP_COMP_CB *ctx)
{
    if (mainIfIndex == 0 || mainIfIndex == ifnet.mainIfIndex) {
        return true;
    }
    ARP_QINQ_MAINIF *main = MainIfTree::Find(ctx->qinq->mainInterfaces, mainIfIndex);
    if (!main) {
        main = ARP_New<ARP_QINQ_MAINIF>(ARP_MEM_IFNET, ctx);
        if (!main) {
            return false;
        }
        main->ifIndex = mainIfIndex;
        MainIfTree::Add(ctx->qinq->mainInterfaces, *main, mainIfIndex);
    }
    TakeOffMain(ifnet, ctx);
    SubIfTree::Add(main->subInterfaces, ifnet, ifnet.ifIndex);
    ifnet.mainIfIndex = mainIfIndex;
    return true;
}

void FreeMatch(ARP_QINQ_IFNET &ifnet, ARP_QINQ_MATCH *match)
{
    ifnet.pairCount -= PairsOf(*match);
    ARP_QINQ_MATCH_TREE::Remove(ifnet.matches, *match);
    ARP_Free(match);
}

void DeleteInterface(ARP_QINQ_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    while (ARP_QINQ_MATCH *match = ARP_QINQ_MATCH_TREE::First(ifnet->matches)) {
        FreeMatch(*ifnet, match);
    }
    TakeOffMain(*ifnet, ctx);
    IfTree::Remove(ctx->qinq->interfaces, *ifnet);
    ARP_Free(ifnet);
}

ARP_QINQ_IFNET *FindOrMake(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_QINQ_IFNET *ifnet = IfTree::Find(ctx->qinq->interfaces, ifIndex);
    if (!ifnet) {
        ifnet = ARP_New<ARP_QINQ_IFNET>(ARP_MEM_IFNET, ctx);
        if (ifnet) {
            ifnet->ifIndex = ifIndex;
            IfTree::Add(ctx->qinq->interfaces, *ifnet, ifIndex);
        }
    }
    return ifnet;
}

}  // namespace

uint32_t ARP_QINQ_IFNET_Init(ARP_COMP_CB *ctx)
{
    DUX_RBT_InitTree(&ctx->qinq->interfaces);
    DUX_RBT_InitTree(&ctx->qinq->mainInterfaces);
    return 0;
}

uint32_t ARP_QINQ_IFNET_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_QINQ_IFNET *ifnet = IfTree::First(ctx->qinq->interfaces)) {
        DeleteInterface(ifnet, ctx);
    }
    return 0;
}

ARP_QINQ_IFNET *ARP_QINQ_IFNET_GetIfnetByIfKey(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    return ifIndex ? IfTree::Find(ctx->qinq->interfaces, *ifIndex) : nullptr;
}

uint32_t ARP_QINQ_AddQinqMatch(uint32_t ifIndex, uint32_t mainIfIndex, const ARP_QINQ_MATCH &match, ARP_COMP_CB *ctx)
{
    ARP_QINQ_IFNET *ifnet = FindOrMake(ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    if (ARP_QINQ_MATCH_TREE::Find(ifnet->matches, match)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARP QINQ] ARP_QINQ_AddQinqMatchNode, uiIfIndex=%u, QINQ{{%d, %d} {%d, %d}} is exist.\r\n",
                           ifIndex, match.peFirst, match.peLast, match.ceFirst, match.ceLast);
        return 0;
    }
    auto *added = ARP_New<ARP_QINQ_MATCH>(ARP_MEM_IFNET, ctx);
    if (!added) {
        if (ifnet->matches.count == 0) {
            DeleteInterface(ifnet, ctx);
        }
        return ARP_RESULT_FAIL;
    }
    *added = match;
    ARP_QINQ_MATCH_TREE::Add(ifnet->matches, *added, match);
    ifnet->pairCount += PairsOf(match);
    if (!PutUnderMain(*ifnet, mainIfIndex, ctx)) {
        ARP_QINQ_DeleteQinqMatch(ifnet, match, ctx);
        return ARP_RESULT_FAIL;
    }
    return 0;
}

uint32_t ARP_QINQ_DeleteQinqMatch(ARP_QINQ_IFNET *ifnet, const ARP_QINQ_MATCH &match, ARP_COMP_CB *ctx)
{
    ARP_QINQ_MATCH *stored = ARP_QINQ_MATCH_TREE::Find(ifnet->matches, match);
    if (!stored) {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx,
            "[ARP QINQ] ARP_QINQ_DeleteQinqMatchNode, uiIfIndex=%u, QINQ{{%d, %d} {%d, %d}} is't exist.\r\n",
            ifnet->ifIndex, match.peFirst, match.peLast, match.ceFirst, match.ceLast);
        return 0;
    }
    FreeMatch(*ifnet, stored);
    if (ifnet->matches.count == 0) {
        DeleteInterface(ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_QINQ_IFNET_GetSubIf(uint32_t mainIfIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx)
{
    const ARP_QINQ_MAINIF *main = MainIfTree::Find(ctx->qinq->mainInterfaces, mainIfIndex);
    if (!main) {
        return 0;
    }
    for (const ARP_QINQ_IFNET &ifnet : ARP_RBT_Each<&ARP_QINQ_IFNET::mainNode>(main->subInterfaces)) {
        if (Covers(ifnet, peVid, ceVid)) {
            return ifnet.ifIndex;
        }
    }
    return 0;
}

bool ARP_QINQ_IFNET_IsMainIf(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return MainIfTree::Find(ctx->qinq->mainInterfaces, ifIndex) != nullptr;
}

uint32_t ARP_QINQ_CalcQinQMatchCount(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    return ifnet ? ifnet->pairCount : 0;
}

bool ARP_QINQ_IsQinQMatch(const uint32_t *ifIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx)
{
    const ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    return ifnet && Covers(*ifnet, peVid, ceVid);
}
