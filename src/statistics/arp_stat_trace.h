#pragma once

// Traces of entries: where their packets went before a move and after it, and which entries ended.

#include "context.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// Where an entry's packets left before a change and after it.
struct ARP_STAT_TRACE_NODE {
    ARP_LINK link;
    uint32_t ipAddr, vrId;
    ARP_MAC mac;
    uint16_t vlanId;                  // 0 in a bridge domain
    uint32_t oldIfIndex, newIfIndex;  // ports; 0 for none
    uint16_t oldNickName, newNickName;
    ZEL_SYSTIME time;
    bool isOldTunnel, isNewTunnel;
    uint32_t bdId;
    uint16_t oldPeVid, newPeVid;  // of a port and VLAN in a bridge domain
};

/// Records where an entry moved to, or that it ended (without data), when it is worth a trace.
void ARP_STAT_Trace_ArpTable(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

/// Releases all traces.
void ARP_STAT_Trace_DeInit(ARP_COMP_CB *ctx);
