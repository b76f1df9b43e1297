#pragma once

// Sub-interfaces on which VLANs end, and which of them a pair of VLANs belongs to.

#include "dux.h"
#include "frame/tree.h"
#include "frame/types.h"

/// VLANs that end on a sub-interface: pairs of an outer and an inner one, or outer ones alone. All 0: untagged frames.
struct ARP_QINQ_MATCH {
    DUX_RBT_NODE node;
    uint16_t peFirst, peLast;
    uint16_t ceFirst, ceLast;  // 0: no inner VLAN is asked for
};

/// By the middle of the ranges; two with the same middle can't both be there.
inline uint32_t ARP_QINQ_CompareKey(const ARP_QINQ_MATCH &match, const ARP_QINQ_MATCH &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(match.peFirst + match.peLast, key.peFirst + key.peLast),
                         ARP_RBT_CompareValue(match.ceFirst + match.ceLast, key.ceFirst + key.ceLast));
}

using ARP_QINQ_MATCH_TREE = ARP_RBT<&ARP_QINQ_MATCH::node, ARP_QINQ_CompareKey>;

/// A sub-interface on which VLANs end.
struct ARP_QINQ_IFNET {
    DUX_RBT_NODE node;      // all of them, by index
    DUX_RBT_NODE mainNode;  // those of its main interface
    uint32_t ifIndex;
    uint32_t mainIfIndex;  // that it hangs under, or 0
    DUX_RBT_TREE matches;  // ARP_QINQ_MATCH
    uint32_t pairCount;
};

struct ARP_QINQ_BLOCK {
    DUX_RBT_TREE interfaces;      // ARP_QINQ_IFNET
    DUX_RBT_TREE mainInterfaces;  // with their termination sub-interfaces
};

uint32_t ARP_QINQ_IFNET_Init(ARP_COMP_CB *ctx);
uint32_t ARP_QINQ_IFNET_DeInit(ARP_COMP_CB *ctx);

/// The termination sub-interface with this index, or null.
ARP_QINQ_IFNET *ARP_QINQ_IFNET_GetIfnetByIfKey(const uint32_t *ifIndex, ARP_COMP_CB *ctx);

/// Adds VLANs to a sub-interface, which is made when it is missing, and takes them off. `mainIfIndex` may be 0.
uint32_t ARP_QINQ_AddQinqMatch(uint32_t ifIndex, uint32_t mainIfIndex, const ARP_QINQ_MATCH &match, ARP_COMP_CB *ctx);
uint32_t ARP_QINQ_DeleteQinqMatch(ARP_QINQ_IFNET *ifnet, const ARP_QINQ_MATCH &match, ARP_COMP_CB *ctx);

/// The sub-interface of a main interface that terminates this pair of VLANs, or 0.
uint32_t ARP_QINQ_IFNET_GetSubIf(uint32_t mainIfIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx);

/// True for an interface that has such sub-interfaces.
bool ARP_QINQ_IFNET_IsMainIf(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// How many pairs of VLANs a sub-interface terminates, and whether this one is among them.
uint32_t ARP_QINQ_CalcQinQMatchCount(const uint32_t *ifIndex, ARP_COMP_CB *ctx);
bool ARP_QINQ_IsQinQMatch(const uint32_t *ifIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx);
