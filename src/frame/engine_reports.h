#pragma once

// What the forwarding engine noticed: missing entries, moved and aged MACs, and used entries.

#include "frame/wire.h"

/// What the forwarding engine noticed: `items` of misses, moved or aged MACs, and used entries.
void ARP_SH_DISPATCH_ProcFesNotifyMsg(WireReader items, ARP_COMP_CB *ctx);
