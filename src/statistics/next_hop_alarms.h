#pragma once

// Alarms of monitored next hops that have no entry. Which ones are monitored is kept in arp_bas_te.

#include "frame/tree.h"
#include "statistics/arp_bas_te.h"

/// The raised alarms: ARP_LOG_BLOCK::failures.
uint32_t ARP_ALARM_ArpFailure_CmpNodeKey(const ARP_TE_NODE &nextHop, const ARP_TE_NODE &key);
using ARP_FAILURE_TREE = ARP_RBT<&ARP_TE_NODE::alarmNode, ARP_ALARM_ArpFailure_CmpNodeKey>;

/// Raises the alarm of a monitored next hop without an entry, on the primary board, unless it is raised.
void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx);

/// Clears and forgets it; nothing when there is none.
void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx);

/// Raises all of them again, or clears those that the platform refused to clear.
void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx);

/// Forgets them, but clears none.
void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx);
