#pragma once

// What "display arp inner-data" shows of VRs.

#include "frame/types.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// Display of the inner data.
uint32_t ARP_MNT_GetVrInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
