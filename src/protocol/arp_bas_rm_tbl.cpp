#include "protocol/arp_bas_rm_tbl.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/route_manager.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/own_packets.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t NO_ROUTE = 0x70001, NO_PACKET_MEMORY = 0x70002, SAME_INTERFACE = 0x80004;
constexpr uint32_t SUBSCRIBE = 2, UNSUBSCRIBE = 3;
constexpr uint32_t ANSWER_SECONDS = 3;       // for the route manager
constexpr uint32_t RESOLVED_SECONDS = 30;    // a route lives after its last request
constexpr uint32_t MAX_WAITING = 10;         // requests for one address
constexpr uint32_t MAX_SUBSCRIPTIONS = 500;  // a second

/// A request that waits for the route to its target.
struct ARP_RM_PKT_NODE {
    ARP_LINK link;
    ARP_PKT_HDR packet;
    ARP_LINK_INFO packetLink;
    ARP_MAC mac;  // to answer with
};

using Services = ARP_LIST_Each<&ARP_RM_APP_SER_NODE::link>;

// ---- requests that wait

uint32_t ARP_RM_StorePkt(ARP_RM_LOCAL_RT_ENTRY *route, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                         const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    auto *waiting = ARP_New<ARP_RM_PKT_NODE>(ARP_MEM_MAIN, ctx);
    if (!waiting) {
        return NO_PACKET_MEMORY;
    }
    waiting->packet = *packet;
    waiting->packetLink = *link;
    waiting->mac = mac;
    ARP_LIST_AddFirst(route->packets, waiting->link);
    return ARP_RESULT_OK;
}

/// The target sits behind the M-LAG peer, which doesn't answer for it.
bool ARP_RM_CheckPeerLink(const ARP_IFNET *ifnet, uint32_t targetIp, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF && ifnet->IfPhyType != ARP_IF_VLANIF) {
        return false;
    }
    const ARP_TBL_KEY key{targetIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDTable(ifnet, &key, ctx);
    return entry && (entry->Source & ARP_TBL_SOURCE_PEER_IF) &&
           ARP_DFS_CheckIsPeerlinkIf(ifnet->VrIndex, entry->WorkIfIndex, ctx);
}

/// Whoever asks on the interface that leads to the target can reach it without us.
bool MayAnswer(const ARP_RM_LOCAL_RT_ENTRY *route, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return route->outIfIndex != ifnet->IfIndex || ARP_RM_CheckPeerLink(ifnet, route->key.ipAddr, ctx);
}

uint32_t Answer(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_IF_POLICY source{.mac = mac};
    return ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, &source, ctx);
}

void ARP_RM_SendPkt(ARP_RM_LOCAL_RT_ENTRY *route, ARP_COMP_CB *ctx)
{
    for (ARP_RM_PKT_NODE &waiting : ARP_LIST_Each<&ARP_RM_PKT_NODE::link>(route->packets)) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(waiting.packetLink.uiIfIndex, ctx);
        if (ifnet && MayAnswer(route, ifnet, ctx)) {
            Answer(ifnet, &waiting.packet, &waiting.packetLink, waiting.mac, ctx);
        }
        ARP_LIST_Free<&ARP_RM_PKT_NODE::link>(route->packets, waiting);
    }
}

// ---- routes

void ARP_RM_ProcTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

uint32_t ARP_RM_CreatOrResetRmTblTimer(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ARP_RM_ProcTimeout, reinterpret_cast<uintptr_t>(route), 0, ARP_TIMER_ONCE,
                           &route->timer, ctx);
    return route->timer ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

/// Answers only note their time: a timer that they all restarted would cost more than the rest of the answer.
void ARP_RM_ProcTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *route = reinterpret_cast<ARP_RM_LOCAL_RT_ENTRY *>(argument);
    route->timer = 0;
    const uint32_t idle = ARP_TIMER_PUB_GetCurSecond() - route->answerSecond;
    if (route->state != ARP_RM_RT_RESOLVED || idle >= RESOLVED_SECONDS ||
        ARP_RM_CreatOrResetRmTblTimer(route, RESOLVED_SECONDS - idle, ctx) != 0) {
        ARP_RM_ProcDelLocalRTEntry(route, ctx);
    }
}

/// Gives up a resolved route for a new one; only the first ones are looked at.
bool ARP_RM_DelFirstRmTbl(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LOOKED_AT = 10;
    const DUX_RBT_TREE &routes = ctx->rm->routes;
    ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::First(routes);
    for (uint32_t i = 0; route && i < LOOKED_AT; i++, route = ARP_RM_ROUTE_TREE::Next(routes, *route)) {
        if (route->state == ARP_RM_RT_RESOLVED) {
            ARP_RM_ProcDelLocalRTEntry(route, ctx);
            return true;
        }
    }
    return false;
}

ARP_RM_LOCAL_RT_ENTRY *ARP_RM_AddLocalRTEntry(const ARP_RM_RT_KEY &key, ARP_COMP_CB *ctx)
{
    if (ctx->rm->routes.count >= ARP_RM_MAX_ROUTES) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_ROUTER_EXCEED, ARP_PADS_START, {ARP_RM_MAX_ROUTES}, ctx);
        if (!ARP_RM_DelFirstRmTbl(ctx)) {
            return nullptr;
        }
    }
    auto *route = ARP_New<ARP_RM_LOCAL_RT_ENTRY>(ARP_MEM_MAIN, ctx);
    if (route) {
        route->key = key;
        ARP_RM_ROUTE_TREE::Add(ctx->rm->routes, *route, key);
    }
    return route;
}

uint32_t ARP_RM_ProcEntryUnfound(const ARP_RM_RT_KEY &key, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                 const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (ctx->rm->subscribeCount >= MAX_SUBSCRIPTIONS) {
        return ARP_RESULT_FAIL;
    }
    const ARP_RM_SER_KEY serviceKey{key.vrfIndex, key.vrId};
    const ARP_RM_APP_SER_NODE *service = ARP_RM_FindAppSerNode(&serviceKey, ctx);
    if (!service) {
        ARP_RM_AddAppSerNode(&serviceKey, ctx);
        return ARP_RESULT_OK;
    }
    if (service->state != 1) {
        return ARP_RESULT_OK;
    }
    ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_AddLocalRTEntry(key, ctx);
    if (!route) {
        return NO_ROUTE;
    }
    if (const uint32_t result = ARP_RM_CreatOrResetRmTblTimer(route, ANSWER_SECONDS, ctx)) {
        ARP_RM_DeleteLocalRTEntry(route, ctx);
        return result;
    }
    if (const uint32_t result = ARP_RM_StorePkt(route, packet, link, mac, ctx)) {
        return result;
    }
    return ARP_MSG_PUB_SubscribeRm(route, SUBSCRIBE, ctx) == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_RM_ProcEntryResolved(ARP_RM_LOCAL_RT_ENTRY *route, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                  ARP_LINK_INFO *link, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (!MayAnswer(route, ifnet, ctx)) {
        return SAME_INTERFACE;
    }
    route->answerSecond = ARP_TIMER_PUB_GetCurSecond();
    Answer(ifnet, packet, link, mac, ctx);
    return ARP_RESULT_OK;
}

/// Deletes the routes of a VR, in one VRF or in all.
void DeleteRoutes(uint32_t vrId, const uint32_t *vrfIndex, ARP_COMP_CB *ctx)
{
    const ARP_RM_RT_KEY first{0, vrId, vrfIndex ? *vrfIndex : 0};
    ARP_RM_LOCAL_RT_ENTRY *route;
    while ((route = ARP_RM_ROUTE_TREE::AtOrAfter(ctx->rm->routes, first)) && route->key.vrId == vrId &&
           (!vrfIndex || route->key.vrfIndex == *vrfIndex)) {
        ARP_RM_DeleteLocalRTEntry(route, ctx);
    }
}

}  // namespace

uint32_t ARP_RM_Init(ARP_COMP_CB *ctx)
{
    *ctx->rm = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_RM_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RM_BLOCK &block = *ctx->rm;
    while (ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::First(block.routes)) {
        ARP_RM_DeleteLocalRTEntry(route, ctx);
    }
    ARP_LIST_FreeAll<&ARP_RM_APP_SER_NODE::link>(block.services);
    ARP_TIMER_PUB_RemoveTimer(&block.applyTimer, ctx);
    block.transaction = 0;
    return ARP_RESULT_OK;
}

// ---- services

ARP_RM_APP_SER_NODE *ARP_RM_FindAppSerNode(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx)
{
    for (ARP_RM_APP_SER_NODE &node : Services(ctx->rm->services)) {
        if (node.key.vrfIndex == key->vrfIndex && node.key.vrId == key->vrId) {
            return &node;
        }
    }
    return nullptr;
}

ARP_RM_APP_SER_NODE *ARP_RM_AddAppSerNode(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ROUTE_MANAGER = 1;
    auto *node = ARP_New<ARP_RM_APP_SER_NODE>(ARP_MEM_MAIN, ctx);
    if (!node) {
        return nullptr;
    }
    node->key = *key;
    node->ifCount = 1;
    ARP_LIST_Add(ctx->rm->services, node->link);
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return node;
    }
    ARP_MSG_PUB_ApplyServiceRm(key, ctx);
    if (!ctx->rm->applyTimer) {
        const ARP_MEM_HARMLESS harmless(ctx);  // ARP_MSG_PUB_MakeUpServicesRm
        ARP_TIMER_PUB_SetTimer(ARP_PUB_GetCurrTimeoutValue(ROUTE_MANAGER, ctx), ARP_MSG_PUB_ProcApplyServiceToRMTimeout,
                               0, 0, ARP_TIMER_ONCE, &ctx->rm->applyTimer, ctx);
    }
    return node;
}

void ARP_RM_DeleteAppSerNode(ARP_RM_APP_SER_NODE *node, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_ReleaseServiceRm(node, ctx);
    DeleteRoutes(node->key.vrId, &node->key.vrfIndex, ctx);
    ARP_LIST_Free<&ARP_RM_APP_SER_NODE::link>(ctx->rm->services, *node);
    if (ctx->rm->services.count == 0) {
        ARP_TIMER_PUB_RemoveTimer(&ctx->rm->applyTimer, ctx);
    }
}

bool ARP_RM_IsAllSerNodeApply(ARP_COMP_CB *ctx)
{
    for (const ARP_RM_APP_SER_NODE &node : Services(ctx->rm->services)) {
        if (node.state != 1) {
            return false;
        }
    }
    return true;
}

uint32_t ARP_RM_VrVpnChange(uint32_t oldVrId, uint32_t newVrId, uint32_t oldVrfIndex, uint32_t newVrfIndex,
                            ARP_COMP_CB *ctx)
{
    const ARP_RM_SER_KEY oldKey{oldVrfIndex, oldVrId}, newKey{newVrfIndex, newVrId};
    if (ARP_RM_APP_SER_NODE *node = ARP_RM_FindAppSerNode(&newKey, ctx)) {
        node->ifCount++;
    } else if (!ARP_RM_AddAppSerNode(&newKey, ctx)) {
        return ARP_RESULT_FAIL;
    }
    if (ARP_RM_APP_SER_NODE *node = ARP_RM_FindAppSerNode(&oldKey, ctx)) {
        if (node->ifCount > 1) {
            node->ifCount--;
        } else {
            ARP_RM_DeleteAppSerNode(node, ctx);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_RM_EndServices(uint32_t vrId, ARP_COMP_CB *ctx)
{
    DeleteRoutes(vrId, nullptr, ctx);
    for (ARP_RM_APP_SER_NODE &node : Services(ctx->rm->services)) {
        if (node.key.vrId == vrId) {
            node.state = 0;
        }
    }
}

uint32_t ARP_RM_DelByRmVrid(uint32_t vrId, ARP_COMP_CB *ctx)
{
    DeleteRoutes(vrId, nullptr, ctx);
    for (ARP_RM_APP_SER_NODE &node : Services(ctx->rm->services)) {
        if (node.key.vrId == vrId) {
            ARP_RM_DeleteAppSerNode(&node, ctx);
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RM_GetRmPidByVrID(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RM, ctx->LrID, vrId, ctx);
}

uint32_t ARP_RM_GetVrIDByRmPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetVrByPid(ARP_COMP_TYPE_RM, pid, ctx);
}

// ---- routes

uint32_t ARP_RM_ProcRequest(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, const ARP_MAC &mac,
                            ARP_COMP_CB *ctx)
{
    const ARP_RM_RT_KEY key{packet->uiDstIp, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::Find(ctx->rm->routes, key);
    if (!route) {
        return ARP_RM_ProcEntryUnfound(key, packet, link, mac, ctx);
    }
    if (route->state == ARP_RM_RT_RESOLVED) {
        return ARP_RM_ProcEntryResolved(route, ifnet, packet, link, mac, ctx);
    }
    return route->packets.count < MAX_WAITING ? ARP_RM_StorePkt(route, packet, link, mac, ctx) : ARP_RESULT_OK;
}

void ARP_RM_ResolveRoute(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t outIfIndex, ARP_COMP_CB *ctx)
{
    route->outIfIndex = outIfIndex;
    ARP_RM_SendPkt(route, ctx);
    if (route->state != ARP_RM_RT_RESOLVED) {
        route->state = ARP_RM_RT_RESOLVED;
        ARP_RM_CreatOrResetRmTblTimer(route, RESOLVED_SECONDS, ctx);
    }
}

void ARP_RM_ProcDelLocalRTEntry(ARP_RM_LOCAL_RT_ENTRY *route, ARP_COMP_CB *ctx)
{
    const bool isKnownThere = route->state >= ARP_RM_RT_UNSUBSCRIBE_PENDING && ARP_HA_IsPrimaryState(ctx);
    if (isKnownThere) {
        ARP_MSG_PUB_SubscribeRm(route, UNSUBSCRIBE, ctx);
    }
    if (!isKnownThere || ARP_RM_CreatOrResetRmTblTimer(route, ANSWER_SECONDS, ctx) != 0) {
        ARP_RM_DeleteLocalRTEntry(route, ctx);
    }
}

void ARP_RM_DeleteLocalRTEntry(ARP_RM_LOCAL_RT_ENTRY *route, ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_RM_PKT_NODE::link>(route->packets);
    ARP_RM_ROUTE_TREE::Remove(ctx->rm->routes, *route);
    ARP_TIMER_PUB_RemoveTimer(&route->timer, ctx);
    ARP_MEM_Free(route);
}
