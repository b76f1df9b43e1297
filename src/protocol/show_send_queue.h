#pragma once

// What "display arp inner-data send-queue" shows of the interfaces' send queues.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// Shows all queues, one interface's, or the packets of one kind; "CLEAR" starts their counts anew.
uint32_t ARP_MNT_SendQueueInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
