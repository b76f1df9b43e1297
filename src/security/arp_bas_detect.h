#pragma once

// Next hops that management wants to be resolved at all times.

#include "cmf.h"
#include "frame/tree.h"

struct ARP_IFNET;

/// Where a next hop is: by interface, then address.
struct ARP_DETECT_KEY {
    uint32_t IfIndex, IpAddr;
};

/// A next hop that is kept resolved.
struct ARP_DETECT_NODE {
    DUX_RBT_NODE node;
    ARP_DETECT_KEY key;
    uint32_t VrID, VrfIndex;
    uint8_t BackoffInterval;  // seconds between the last request and the next
    uint8_t SecondLeft;       // until the next request
};

inline uint32_t ARP_DETECT_IFNET_RB_KeyCmp(const ARP_DETECT_NODE &node, const ARP_DETECT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.IfIndex, key.IfIndex),
                         ARP_RBT_CompareValue(node.key.IpAddr, key.IpAddr));
}

using ARP_DETECT_TREE = ARP_RBT<&ARP_DETECT_NODE::node, ARP_DETECT_IFNET_RB_KeyCmp>;

struct ARP_DETECT_BLOCK {
    DUX_RBT_TREE nextHops;  // ARP_DETECT_NODE
    uintptr_t timer;
    ARP_DETECT_KEY current;  // the last one that a full tick asked for, or zero
    uint32_t sent;           // requests of this tick
    uint32_t period;         // seconds between two ticks
};

uint32_t ARP_Detect_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Detect_DeInit(ARP_COMP_CB *ctx);

/// All next hops that are missing are asked for at once.
void ARP_Detect_StepUp(ARP_COMP_CB *ctx);

/// Whether a next hop has its entry, learnt or configured.
bool ARP_DETECT_HasEntry(const ARP_DETECT_NODE &node, ARP_COMP_CB *ctx);

/// An address lost its entry on this interface: a next hop is asked for at once.
void ARP_DETECT_AskAgain(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// True for a next hop that was asked for and has not answered yet.
bool ARP_DETECT_IsAsked(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Configuration of the next hops that are kept resolved.
uint32_t ARP_SH_CFG_Create_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
