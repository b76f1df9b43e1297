#pragma once

// Entries that move between ports: how often, from where to where, and who is told.

#include "context.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"

struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

struct ARP_SWIFT_KEY {
    uint32_t ipAddr;
    uint32_t vrId;
    uint32_t vrfIndex;
};

struct ARP_SWIFT_MOVE {
    ARP_MAC oldMac, newMac;
    uint32_t oldIfIndex, newIfIndex;
    uint32_t oldFlowId, newFlowId;
    ZEL_SYSTIME time;
};

/// An entry that moves between ports.
struct ARP_STAT_SWIFT_NODE {
    DUX_RBT_NODE node;
    ARP_LINK ageLink;
    ARP_SWIFT_KEY key;
    uint16_t peVid;  // of the first move
    uint16_t moveNum;
    ARP_SWIFT_MOVE first, last;
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

inline uint32_t ARP_STAT_Swift_GlobalKeyCmp(const ARP_STAT_SWIFT_NODE &swift, const ARP_SWIFT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(swift.key.ipAddr, key.ipAddr),
                         ARP_RBT_CompareValue(swift.key.vrfIndex, key.vrfIndex),
                         ARP_RBT_CompareValue(swift.key.vrId, key.vrId));
}

using ARP_SWIFT_TREE = ARP_RBT<&ARP_STAT_SWIFT_NODE::node, ARP_STAT_Swift_GlobalKeyCmp>;

struct ARP_SWIFT_BLOCK {
    DUX_RBT_TREE tree;
    ARP_LIST nodes;          // moved last comes first
    ARP_LIST changes, ends;  // ARP_STAT_TRACE_NODE of entries that changed their way and that aged, oldest first
};

/// Counts an entry's move and tells the subscribers to such notices.
void ARP_STAT_Swift_ArpTable(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx);

/// Forgets the moves of a VR, on the standby too.
uint32_t ARP_STAT_DelSwiftByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Releases all of them.
void ARP_STAT_Swift_DeInit(ARP_COMP_CB *ctx);
