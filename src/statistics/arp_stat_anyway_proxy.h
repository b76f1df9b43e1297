#pragma once

// Hosts that got answers from a proxy for whatever they asked, and how many.

#include "context.h"
#include "dux.h"
#include "frame/list.h"

struct ARP_ANYWAY_PROXY_KEY {
    uint32_t srcIp;
    uint32_t vrId;
    uint32_t vrfIndex;
};

/// A host that got answers for whatever it asked.
struct ARP_STAT_ANYWAY_PROXY {
    DUX_RBT_NODE node;
    ARP_LINK ageLink;
    ARP_ANYWAY_PROXY_KEY key;
    uint32_t ifIndex;
    uint32_t count;
    ZEL_SYSTIME time;  // of the last answer
};

struct ARP_ANYWAY_PROXY_BLOCK {
    DUX_RBT_TREE tree;
    ARP_LIST nodes;  // answered last comes first
};

/// Counts one such answer.
void ARP_STAT_AnywayProxy_Stat(const ARP_ANYWAY_PROXY_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Forget those of an interface, and all.
void ARP_STAT_AnywayProxyStatFreeByIfIndex(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_STAT_AnywayProxyStat_DeInit(ARP_COMP_CB *ctx);
