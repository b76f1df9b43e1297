#pragma once

#include "context.h"

struct ARP_TE_NODE;

/// A monitored next hop has no entry, or no longer needs one: its alarm.
void ARP_ALARM_ArpFailureAdd(ARP_TE_NODE *nextHop, ARP_COMP_CB *ctx);
void ARP_ALARM_ArpFailureDel(ARP_TE_NODE *nextHop, uint32_t clearCause, ARP_COMP_CB *ctx);
void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx);
