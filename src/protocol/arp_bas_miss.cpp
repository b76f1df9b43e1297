#include "protocol/arp_bas_miss.h"

#include <algorithm>

#include "frame/memory.h"
#include "frame/text.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"

namespace {

constexpr uint32_t MAX_PENALTIES = 0x20000;
constexpr uint32_t FREE_MISSES = 3;  // these wait no longer than the first
constexpr uint32_t FIRST_WAIT = 3;   // seconds, as everything here

constexpr uint32_t CEILING = 60;

// An interface that ends many VLAN pairs has many hosts to ask for: its requests are spread further.
constexpr uint32_t MANY_VLAN_PAIRS = 3072;
constexpr uint32_t HIGH_CEILING = 180;
constexpr uint32_t DEFAULT_STEP = 5, HIGH_DEFAULT_STEP = 15;

uint32_t ARP_MISS_Amer_RB_KeyCmp(const ARP_MISS_AMER_NODE &node, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(node.IpAddr, ipAddr);
}

using Penalties = ARP_RBT<&ARP_MISS_AMER_NODE::node, ARP_MISS_Amer_RB_KeyCmp>;

/// `ifnet` may be null when the interface is gone already.
void ARP_MISS_Amer_DeleteNode(ARP_MISS_AMER_NODE *node, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->miss->penalties, node->globalLink);
    if (ifnet) {
        Penalties::Remove(ifnet->penalties, *node);
    }
    ARP_Free(node);
}

void DeleteOldest(ARP_COMP_CB *ctx)
{
    if (ARP_MISS_AMER_NODE *oldest = ARP_LIST_First<&ARP_MISS_AMER_NODE::globalLink>(ctx->miss->penalties)) {
        ARP_MISS_Amer_DeleteNode(oldest, ARP_IFNET_GetIfByIfIndex(oldest->IfIndex, ctx), ctx);
    }
}

ARP_MISS_AMER_NODE *ARP_MISS_Amer_SearchOrCreateNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_MISS_AMER_NODE *node = ARP_MISS_Amer_LookupNode(ifnet, ipAddr, ctx)) {
        return node;
    }
    if (ctx->miss->penalties.count >= MAX_PENALTIES) {
        DeleteOldest(ctx);
    }
    const ARP_MEM_HARMLESS harmless(ctx);  // who keeps missing only waits no longer than others
    auto *node = ARP_New<ARP_MISS_AMER_NODE>(ARP_MEM_MAIN, ctx);
    if (!node) {
        return nullptr;
    }
    node->IpAddr = ipAddr;
    node->IfIndex = ifnet->IfIndex;
    node->AmerceTime = ARP_MISS_FIRST_PENALTY;
    Penalties::Add(ifnet->penalties, *node, ipAddr);
    ARP_LIST_Add(ctx->miss->penalties, node->globalLink);
    return node;
}

}  // namespace

uint32_t ARP_MISS_Amer_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MISS_Amer_DeInit(ARP_COMP_CB *ctx)
{
    while (ctx->miss->penalties.count != 0) {
        DeleteOldest(ctx);
    }
    return 0;
}

ARP_MISS_AMER_NODE *ARP_MISS_Amer_LookupNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    return Penalties::Find(ifnet->penalties, ipAddr);
}

uint32_t ARP_MISS_Amer_GetMissAmerceTime(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_MISS_AMER_NODE *node = ARP_MISS_Amer_SearchOrCreateNode(ifnet, ipAddr, ctx);
    if (!node) {
        return FIRST_WAIT;
    }
    node->before = {node->AmerceTime, node->AmerceCnt, node->ForceSendFlag};
    if (node->AmerceCnt < FREE_MISSES) {
        node->AmerceCnt++;
        return FIRST_WAIT;
    }
    uint32_t step, ceiling;
    ARP_MISS_Amer_GetMissAmerceTimeSpec(ifnet, &step, &ceiling, ctx);
    const uint32_t penalty = std::min<uint32_t>(node->AmerceTime, ceiling);
    const uint32_t next = penalty + step;
    if (penalty == ceiling || next > ceiling) {
        node->ForceSendFlag = 0;
    }
    node->AmerceTime = static_cast<uint16_t>(std::min(next, ceiling));
    return penalty;
}

void ARP_MISS_Amer_TakeBack(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_MISS_AMER_NODE *node = ARP_MISS_Amer_LookupNode(ifnet, ipAddr, ctx);
    if (!node) {
        return;
    }
    node->AmerceTime = node->before.AmerceTime;
    node->AmerceCnt = node->before.AmerceCnt;
    node->ForceSendFlag = node->before.ForceSendFlag;
    if (node->AmerceCnt == 0) {
        ARP_MISS_Amer_DeleteNode(node, ifnet, ctx);
    }
}

void ARP_MISS_Amer_GetMissAmerceTimeSpec(ARP_IFNET *ifnet, uint32_t *step, uint32_t *ceiling, ARP_COMP_CB *ctx)
{
    const uint32_t vlanPairs = ARP_QINQ_CalcQinQMatchCount(&ifnet->IfIndex, ctx);
    const bool hasMany = vlanPairs > MANY_VLAN_PAIRS;
    *step = hasMany && ifnet->MissAmerStep == DEFAULT_STEP ? HIGH_DEFAULT_STEP : ifnet->MissAmerStep;
    *ceiling = hasMany ? HIGH_CEILING : CEILING;
}

void ARP_MISS_Amer_DelAmerceNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_MISS_AMER_NODE *node = ARP_MISS_Amer_LookupNode(ifnet, ipAddr, ctx)) {
        ARP_MISS_Amer_DeleteNode(node, ifnet, ctx);
    }
}

void ARP_MISS_Amer_DelAmerNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    while (ARP_MISS_AMER_NODE *node = Penalties::First(ifnet->penalties)) {
        ARP_MISS_Amer_DeleteNode(node, ifnet, ctx);
    }
}
