#pragma once

// Users of bridge domains, with the tunnel that each sits behind.

#include "dux.h"
#include "frame/types.h"
#include "frame/wire.h"

struct ARP_USER_BD_KEY {
    uint32_t vrId, bdId;
    auto operator<=>(const ARP_USER_BD_KEY &) const = default;
};

struct ARP_USER_BD_USR {
    DUX_RBT_NODE node;    // the bridge domain's users, by MAC
    DUX_RBT_NODE ipNode;  // the same, by address and then MAC
    ARP_MAC mac;
    uint32_t vrId, bdId;
    uint16_t word;  // as user management told it
    uint32_t hostIfIndex;
    uint32_t hostIp;
    uint32_t vni;  // the tunnel that it sits behind
    uint32_t tunnelSrcIp, tunnelDstIp;
    uint32_t version;
};

struct ARP_USER_BD_NODE {
    DUX_RBT_NODE node;
    ARP_USER_BD_KEY key;
    DUX_RBT_TREE users;  // ARP_USER_BD_USR
    DUX_RBT_TREE usersByIp;
};

/// User management's items: their values.
void ARP_USER_ProcAddBdUsrMsg(WireReader value, ARP_COMP_CB *ctx);
void ARP_USER_ProcDelBdUsrMsg(WireReader value, ARP_COMP_CB *ctx);

ARP_USER_BD_NODE *ARP_USER_FindBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
ARP_USER_BD_USR *ARP_USER_GetBdUserNodeByIp(uint32_t vrId, uint32_t bdId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Forgets those that don't have this version; and all, when the component ends.
void ARP_USER_AgeBdUsers(uint32_t version, ARP_COMP_CB *ctx);
void ARP_USER_FreeBdUsers(ARP_COMP_CB *ctx);
