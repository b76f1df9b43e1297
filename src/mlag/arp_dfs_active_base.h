#pragma once

// What this device asks its peer for: addresses in a VLAN or bridge domain that came up, and entries on a tunnel.
// A request is repeated until the M-LAG peer has returned it.

#include "mlag/arp_bas_dfs_fsm.h"

enum ARP_DFS_ACTIVE_TYPE : uint8_t {
    ARP_DFS_ACTIVE_VXLAN = 1,   // the entries on a tunnel
    ARP_DFS_ACTIVE_VXLAN6 = 2,  // the same over IPv6
    ARP_DFS_ACTIVE_IF = 3,      // the M-LAG peer's own addresses in a VLAN or bridge domain
};

/// What is asked for; zeroed before it is filled.
struct ARP_DFS_ACTIVE_KEY {
    uint8_t type;  // ARP_DFS_ACTIVE_TYPE
    uint8_t bridgeType, entryType;
    uint32_t bridgeId;
    uint32_t source[4], destination[4];
    uint32_t vrfIndex;  // of the tunnel; the M-LAG peer is not told

    auto operator<=>(const ARP_DFS_ACTIVE_KEY &) const = default;
};

struct ARP_DFS_ACTIVE_NODE {
    DUX_RBT_NODE node;
    ARP_LINK link;
    ARP_DFS_ACTIVE_KEY key;
    bool isSent;  // since it was last asked for
};

/// Asks for something, or asks anew; stops asking; stops when the M-LAG peer has answered what was sent.
void ARP_DFS_ActiveRequest(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key, ARP_COMP_CB *ctx);
void ARP_DFS_ActiveDelByKey(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key);
void ARP_DFS_ActiveDelAnswered(ARP_DFS_CB *dfs, ARP_DFS_ACTIVE_KEY key);
void ARP_DFS_ActiveDeInit(ARP_DFS_CB *dfs);

/// Asks the M-LAG peer for the entries of an interface, and stops asking.
void ARP_DFS_ActiveSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_DFS_ActiveDelSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx);
