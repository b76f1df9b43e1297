#pragma once

// Displays what waits to be sent: in the interfaces' send queues, and at a VR's constant rate.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// Shows all queues, one interface's, or the packets of one kind; "CLEAR" starts their counts anew.
uint32_t ARP_MNT_SendQueueInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The state of a VR's constant-rate sending; "schedule" begins or ends to keep what its last ticks sent.
uint32_t ARP_MNT_GetConSendInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
