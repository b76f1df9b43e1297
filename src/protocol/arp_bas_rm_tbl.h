#pragma once

// Routes that proxy ARP asks the route manager for, and the requests that wait for them.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

struct ARP_RM_SER_KEY {
    uint32_t vrfIndex;
    uint32_t vrId;
};

/// The route service of a VPN, asked of its VR's route manager.
struct ARP_RM_APP_SER_NODE {
    ARP_LINK link;
    ARP_RM_SER_KEY key;
    uint32_t ifCount;  // interfaces that need it
    uint8_t state;     // 1: applied
};

struct ARP_RM_RT_KEY {
    uint32_t ipAddr;
    uint32_t vrId;
    uint32_t vrfIndex;
};

enum ARP_RM_RT_STATE : uint16_t {
    ARP_RM_RT_NEW = 0,
    ARP_RM_RT_SUBSCRIBE_PENDING = 1,
    ARP_RM_RT_UNSUBSCRIBE_PENDING = 2,
    ARP_RM_RT_SUBSCRIBED = 3,
    ARP_RM_RT_UNSUBSCRIBED = 4,
    ARP_RM_RT_RESOLVED = 5,
};

/// The route to an address that somebody asked for.
struct ARP_RM_LOCAL_RT_ENTRY {
    DUX_RBT_NODE node;
    ARP_RM_RT_KEY key;
    uint32_t outIfIndex;
    uint16_t state;         // ARP_RM_RT_STATE
    uint32_t transaction;   // of its last subscription
    uint32_t answerSecond;  // when a request was last answered; 0: never
    ARP_LIST packets;       // ARP_RM_PKT_NODE: requests that wait for the route, newest first
    uintptr_t timer;
};

/// By VR, VRF and address, so that a service's routes stand together.
inline uint32_t ARP_RM_TBL_KeyCmp(const ARP_RM_LOCAL_RT_ENTRY &route, const ARP_RM_RT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(route.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(route.key.vrfIndex, key.vrfIndex),
                         ARP_RBT_CompareValue(route.key.ipAddr, key.ipAddr));
}

using ARP_RM_ROUTE_TREE = ARP_RBT<&ARP_RM_LOCAL_RT_ENTRY::node, ARP_RM_TBL_KeyCmp>;

constexpr uint32_t ARP_RM_MAX_ROUTES = 131072;

struct ARP_RM_BLOCK {
    ARP_LIST services;  // ARP_RM_APP_SER_NODE
    uint8_t applyRetryCount;
    uint16_t subscribeCount;  // subscriptions sent in this second
    uint32_t transaction;     // of the last subscription
    uintptr_t applyTimer;
    DUX_RBT_TREE routes;  // ARP_RM_LOCAL_RT_ENTRY
};

uint32_t ARP_RM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_RM_DeInit(ARP_COMP_CB *ctx);

ARP_RM_APP_SER_NODE *ARP_RM_FindAppSerNode(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx);

/// Applies for a service; the node counts one interface.
ARP_RM_APP_SER_NODE *ARP_RM_AddAppSerNode(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx);

/// Gives a service back, with its routes.
void ARP_RM_DeleteAppSerNode(ARP_RM_APP_SER_NODE *node, ARP_COMP_CB *ctx);

/// True when no service waits for the route manager.
bool ARP_RM_IsAllSerNodeApply(ARP_COMP_CB *ctx);

/// An interface that needs the service goes from one VPN to another. Without memory it keeps the old one's.
uint32_t ARP_RM_VrVpnChange(uint32_t oldVrId, uint32_t newVrId, uint32_t oldVrfIndex, uint32_t newVrfIndex,
                            ARP_COMP_CB *ctx);

/// The route manager of a VR has gone: its routes go, and its services must be applied for again.
void ARP_RM_EndServices(uint32_t vrId, ARP_COMP_CB *ctx);

/// The route manager of a VR, 0: none; and the other way round.
uint32_t ARP_RM_GetRmPidByVrID(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_RM_GetVrIDByRmPid(uint32_t pid, ARP_COMP_CB *ctx);

/// Answers a request with `mac` when the way to its target leads out by another interface. Until the route manager
/// told that, the request waits.
uint32_t ARP_RM_ProcRequest(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, const ARP_MAC &mac,
                            ARP_COMP_CB *ctx);

/// A route became known, is gone, or is no longer told of.
void ARP_RM_ResolveRoute(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t outIfIndex, ARP_COMP_CB *ctx);
void ARP_RM_ProcDelLocalRTEntry(ARP_RM_LOCAL_RT_ENTRY *route, ARP_COMP_CB *ctx);
void ARP_RM_DeleteLocalRTEntry(ARP_RM_LOCAL_RT_ENTRY *route, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// A VR has no route manager any more.
uint32_t ARP_RM_DelByRmVrid(uint32_t vrId, ARP_COMP_CB *ctx);
