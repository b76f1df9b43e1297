#pragma once

#include "context.h"

struct ARP_MAC_CONFLICT_NODE;
struct ARP_MAC_IP_CONFLICT_NODE;
struct ARP_TBL_ENTRY;

/// The alarms of conflict records, raised and cleared: 0, or the platform's refusal.
uint32_t ARP_ALARM_MacConflict(const ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_MacConflictResolved(const ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_MacIpConflict(const ARP_MAC_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_MacIpConflictResolved(const ARP_MAC_IP_CONFLICT_NODE *conflict, uint32_t clearCause,
                                         ARP_COMP_CB *ctx);

/// A static entry's address was seen with another MAC; it is right again; it was configured anew.
uint32_t ARP_ALARM_MacMismatchAdd(const ARP_TBL_ENTRY *entry, const ARP_MAC &mac, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchDel(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchForStaticModify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Raise these alarms again or end them, every minute.
void ARP_ALARM_MacConflictTimeout(uint32_t now, ARP_COMP_CB *ctx);
void ARP_ALARM_MacIpConflictTimeout(uint32_t now, ARP_COMP_CB *ctx);
void ARP_ALARM_MacMismatchTimeout(uint32_t now, ARP_COMP_CB *ctx);
