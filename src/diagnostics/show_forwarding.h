#pragma once

// Displays what the forwarding engines dropped, and what a controller pushed.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// What was counted of pushed entries, each sender on a page.
uint32_t ARP_MNT_EntryPushStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The dropped packets of a VR and their alarms, by interface, VLAN or both.
uint32_t ARP_MNT_GetDhcpAlarm(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
