#pragma once

// Alarms of monitored next hops that have no entry. Which ones are monitored is kept in arp_bas_te.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;
struct ARP_TE_NODE;

/// Raises the alarm of a monitored next hop without an entry, on the primary board, unless it is raised.
void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx);

/// Clears and forgets it; nothing when there is none.
void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx);

/// Raises all of them again.
void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx);

/// Forgets them, but clears none.
void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx);

/// The raised alarms of next hops, and those that an application subscribed to.
uint32_t ARP_MNT_GetAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
