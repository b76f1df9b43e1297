#pragma once

// The alarms of too many entries. Each is raised again while it lasts, at most every 5 minutes, and ends some way below
// where it began.

#include "frame/types.h"

/// Alarms of too many entries, and of their end: in the component, dynamic ones, domain hosts.
void ARP_PROTOCOL_FUNC_AlarmExceedEntries(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ARP_COMP_CB *ctx);
