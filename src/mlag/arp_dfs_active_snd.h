#pragma once

// Requests for the M-LAG peer's entries behind a VXLAN tunnel, and the timer that repeats all such requests.

#include "frame/types.h"

struct ARP_DFS_CB;
struct ARP_VXLAN_TNL;

/// Asks the M-LAG peer for the entries behind a tunnel whose state or VNIs changed, and stops asking.
void ARP_DFS_ActiveSndUpdateForTnl(const ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx);
void ARP_DFS_ActiveSndDelForTnl(const ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx);

/// Sends the open requests; every second.
void ARP_DFS_ActiveSndTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
