#pragma once

// What "display arp inner-data" shows of tunnels. A page holds whole lines, and goes on where the last one ended.

#include "frame/types.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// Show the tunnels with their VNIs, and the numbers of the IPv6 tunnels.
uint32_t ARP_MNT_VxlanInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_VxlanTnlInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
