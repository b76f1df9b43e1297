#pragma once

// Alarms of other hosts that use an interface's own MAC, or its MAC and address.

#include "context.h"
#include "frame/list.h"
#include "frame/tree.h"

struct ARP_TBL_ENTRY;

/// Another host uses an interface's own MAC, or both its MAC and one of its addresses.
enum ARP_CONFLICT_KIND : uint8_t { ARP_CONFLICT_MAC = 0, ARP_CONFLICT_MAC_IP = 1 };

/// The alarm of a conflict: on the platform, or refused by it.
enum ARP_CONFLICT_STATE : uint8_t {
    ARP_CONFLICT_NEW = 0,
    ARP_CONFLICT_RAISED = 1,
    ARP_CONFLICT_NOT_RAISED = 2,
    ARP_CONFLICT_NOT_CLEARED = 4,
};

/// What tells one conflict from the others.
struct ARP_CONFLICT_KEY {
    uint8_t kind;  // ARP_CONFLICT_KIND
    uint32_t ifIndex;
    uint32_t srcIp;
    ARP_MAC mac;
};

/// How the other host was seen.
struct ARP_CONFLICT_SIGHTING {
    uint16_t peVid, ceVid;
    uint32_t workIfIndex;
    uint32_t vrId;
    ARP_MAC dstMac;  // these two only of ARP_CONFLICT_MAC_IP
    uint32_t dstIp;

    bool operator==(const ARP_CONFLICT_SIGHTING &) const = default;
};

struct ARP_MAC_CONFLICT_NODE {
    ARP_LINK link;      // of ctx->log->conflicts[kind], oldest first
    DUX_RBT_NODE node;  // of ctx->log->conflictsByKey
    ARP_CONFLICT_KEY key;
    ARP_CONFLICT_SIGHTING seen;
    uint32_t updateSecond;
    uint8_t state;    // ARP_CONFLICT_STATE
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

inline uint32_t ARP_CONFLICT_Compare(const ARP_MAC_CONFLICT_NODE &conflict, const ARP_CONFLICT_KEY &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(conflict.key.kind, key.kind), ARP_RBT_CompareValue(conflict.key.ifIndex, key.ifIndex),
        ARP_RBT_CompareValue(conflict.key.srcIp, key.srcIp), ARP_RBT_CompareValue(conflict.key.mac, key.mac));
}

/// Finds conflicts in ctx->log->conflictsByKey, where those of an interface stand together.
using ARP_CONFLICT_TREE = ARP_RBT<&ARP_MAC_CONFLICT_NODE::node, ARP_CONFLICT_Compare>;

/// The record of a conflict, now the newest of its kind and of this second; made when it is missing, null without
/// memory. Raises nothing and tells nobody: so the standby board keeps the primary's records.
ARP_MAC_CONFLICT_NODE *ARP_ALARM_KeepConflict(const ARP_CONFLICT_KEY &key, ARP_COMP_CB *ctx);
void ARP_ALARM_ForgetConflict(ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);
void ARP_ALARM_ForgetAllConflicts(ARP_COMP_CB *ctx);

/// Raises the alarm of a conflict: 0, or the platform's refusal.
uint32_t ARP_ALARM_RaiseConflict(const ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);

/// Clears the alarm of a conflict, forgets it and tells the standby board. False when the platform refuses: the record
/// then stays, and is tried again every minute.
bool ARP_ALARM_EndConflict(ARP_MAC_CONFLICT_NODE *conflict, uint32_t clearCause, ARP_COMP_CB *ctx);

/// Tells the standby board of a record: operation 0 new or changed, 1 gone.
void ARP_ALARM_BackupConflict(const ARP_MAC_CONFLICT_NODE *conflict, uint32_t operation, ARP_COMP_CB *ctx);

/// A static entry's address was seen with another MAC; it is right again; it was configured anew.
void ARP_ALARM_MacMismatchAdd(const ARP_TBL_ENTRY *entry, const ARP_MAC &mac, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchDel(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchForStaticModify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_ALARM_EndAllMismatches(ARP_COMP_CB *ctx);
void ARP_ALARM_ForgetAllMismatches(ARP_COMP_CB *ctx);

/// A packet has the right MAC: that ends the alarm, and there is no other one in the same second.
void ARP_ALARM_RightMacSeen(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Raise these alarms again or end them, every minute.
void ARP_ALARM_ConflictTimeout(uint8_t kind, uint32_t now, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchTimeout(uint32_t now, ARP_COMP_CB *ctx);
