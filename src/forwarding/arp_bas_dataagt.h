#pragma once

// Entries that the data agent and others push, and what they did, counted for each of them.

#include "frame/list.h"
#include "zel.h"

/// What a component that pushes entries did.
enum ARP_ENTRY_PUSH_COUNT : uint32_t {
    ARP_PUSH_RECEIVED = 0,      // messages
    ARP_PUSH_ACKNOWLEDGED = 1,  // messages
    ARP_PUSH_ITEMS = 2,
    ARP_PUSH_ADDED = 3,
    ARP_PUSH_DELETED = 4,
    ARP_PUSH_REFUSED = 5,
    ARP_PUSH_ADD_FAILED = 6,
    ARP_PUSH_DELETE_FAILED = 7,
    ARP_PUSH_COUNTS = 8,
};

struct ARP_ENTRY_PUSH_STAT {
    ARP_LINK link;
    uint32_t senderCid;
    uint32_t count[ARP_PUSH_COUNTS];
};

struct ARP_DATAAGT_BLOCK {
    ARP_LIST stats;  // ARP_ENTRY_PUSH_STAT, in the order in which they first pushed
};

/// The data agent pushes entries. False when some found no memory: it then has to repeat the message.
bool ARP_SH_DISPATCH_DataAgtNotifyArpTbl(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Counts one event (ARP_ENTRY_PUSH_COUNT) of a pushing component.
void ARP_STAT_EntryPushStat(uint32_t senderCid, uint32_t index, ARP_COMP_CB *ctx);

/// Forgets these counts.
void ARP_STAT_EntryPushStatDeInit(ARP_COMP_CB *ctx);
