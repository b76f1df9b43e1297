#pragma once

// Alarms of too many entries, of remote backup that keeps failing, and of addresses in conflict.

#include "context.h"
#include "frame/list.h"

struct ARP_IFNET;

/// Why the alarm of an interface's entry limit ends.
enum ARP_LIMIT_ALARM_CLEAR : uint8_t {
    ARP_LIMIT_CLEAR_COUNT = 1,
    ARP_LIMIT_CLEAR_DISABLED = 2,
    ARP_LIMIT_CLEAR_RAISED = 3,  // the limit was
    ARP_LIMIT_CLEAR_TIMEOUT = 4,
};

/// An interface that learnt nearly as many entries as it may; at most one an interface, in the log block's list.
struct ARP_IF_LIMIT_ALARM {
    ARP_LINK link;
    uint32_t ifIndex;
    uint32_t limit;
    uint32_t learntNum;   // when it was raised
    uint8_t clearReason;  // ARP_LIMIT_ALARM_CLEAR
    uint32_t percent;     // of the limit
    uint32_t vrId;
};

/// The platform alarms of too many entries, raised and cleared: in all, dynamic ones of a VR, domain hosts of a
/// VR.
void ARP_ALARM_ExceedEntries(ARP_COMP_CB *ctx);
void ARP_ALARM_ExceedEntriesResolved(ARP_COMP_CB *ctx);
void ARP_ALARM_ExceedSpecsEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_ALARM_ExceedSpecsEntriesResolved(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_ALARM_ExceedSuppEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_ALARM_ExceedSuppEntriesResolved(uint32_t vrId, ARP_COMP_CB *ctx);

/// The remote backup of an interface keeps failing, or works again.
void ARP_ALARM_BatchFail(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_ALARM_BatchFailResv(uint32_t ifIndex, uint32_t clearCause, ARP_COMP_CB *ctx);

/// Raises the alarm of an interface's limit, on the primary board.
void ARP_ALARM_ArpLimitThreshold(ARP_IF_LIMIT_ALARM *alarm, ARP_COMP_CB *ctx);

/// Clears the alarm of an interface's limit and forgets it; nothing when there is none.
void ARP_ALARM_DleArpLimitAlarm(uint32_t ifIndex, uint32_t clearReason, ARP_COMP_CB *ctx);

/// Another host uses an address of the device, or stopped it.
void ARP_ALARM_ArpConfilct(uint32_t ipAddr, uint32_t ifIndex, uint32_t vrId, const ARP_MAC &mac, uint16_t peVid,
                           uint16_t ceVid, ARP_COMP_CB *ctx);
void ARP_ALARM_ArpConfilctResolved(uint32_t ipAddr, uint32_t ifIndex, uint32_t vrId, const ARP_MAC &mac, uint16_t peVid,
                                   uint16_t ceVid, ARP_COMP_CB *ctx);

/// Raises alarms again that last, every minute.
void ARP_ALARM_Timeout(ARP_COMP_CB *ctx);
