#pragma once

// Dropped packets: why, and everything that they count under.

#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_PKT_STAT;

/// Explains a dropped packet and counts it everywhere it counts. `ifStat` is the interface's counter set, or null; the
/// packet may be missing.
void ARP_Debug_Out(uint32_t dropCode, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_PKT_STAT *ifStat,
                   ARP_COMP_CB *ctx);
