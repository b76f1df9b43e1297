#pragma once

// Displays metrics, next hops without entries, alarms, and where hosts moved. Counters of packets: show_table.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// How many interfaces report metrics and may, or which ones do.
uint32_t ARP_MNT_GetKpiInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The next hops of a VR: twenty, from the position that the command names.
uint32_t ARP_MNT_GetTeInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The first and the last move of an entry.
uint32_t ARP_MNT_GetSwiftInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The place that is kept of an address on an interface.
uint32_t ARP_MNT_GetUsrTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The raised alarms of next hops, and the notices that a subscriber was sent about an address.
uint32_t ARP_MNT_GetAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
