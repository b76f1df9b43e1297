#pragma once

// Where the host of an aged entry was last seen, so that it is asked there first.

#include "context.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_TBL_ENTRY;

/// Where the user of an aged entry was last seen, so that he is asked there first.
struct ARP_USER_TRACE {
    DUX_RBT_NODE node;
    ARP_LINK ifLink;  // of the interface's list
    uint32_t ipAddr;
    uint32_t ifIndex;
    uint32_t vlanOrBdId;
    uint16_t peVid, ceVid;
};

struct ARP_USER_TRACE_KEY {
    uint32_t ipAddr, ifIndex;
};

inline uint32_t ARP_USER_TRACE_RB_KeyCmp(const ARP_USER_TRACE &trace, const ARP_USER_TRACE_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(trace.ipAddr, key.ipAddr),
                         ARP_RBT_CompareValue(trace.ifIndex, key.ifIndex));
}

using ARP_USER_TRACE_TREE = ARP_RBT<&ARP_USER_TRACE::node, ARP_USER_TRACE_RB_KeyCmp>;

struct ARP_USER_TRACE_BLOCK {
    DUX_RBT_TREE tree;
};

uint32_t ARP_USER_TRACE_Init(ARP_COMP_CB *ctx);
uint32_t ARP_USER_TRACE_DeInit(ARP_COMP_CB *ctx);
uint32_t ARP_USER_TRACE_GetUsrTraceNum(ARP_COMP_CB *ctx);

/// Keeps the place of an entry that ages out.
void ARP_USER_TRACE_AddUsrTrace(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Aims the link at the user's last place and forgets it; 0xFFFFFFFF when none is known.
uint32_t ARP_USER_TRACE_SetLinkInfoByUsrTrace(uint32_t ipAddr, uint32_t ifIndex, ARP_LINK_INFO *link,
                                              const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Forget one place, those of an interface (address 0: all), any one, and all.
void ARP_USER_TRACE_DeleteUserTraceByKey(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_USER_TRACE_DelUsrTraceByIf(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_USER_TRACE_DelRandUserTrace(ARP_COMP_CB *ctx);
void ARP_USER_TRACE_DelAllUserTrace(ARP_COMP_CB *ctx);
