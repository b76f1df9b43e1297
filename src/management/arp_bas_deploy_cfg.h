#pragma once

#include "frame/list.h"
#include "frame/types.h"

/// One interface group that the deployment gave this instance.
struct ARP_IF_GRP_NODE {
    ARP_LINK link;
    int32_t groupId;  // negative on the main board
    uint32_t portGroupId;
};

struct ARP_DEPLOY_BLOCK {
    ARP_LIST ifGroups;  // ARP_IF_GRP_NODE, oldest first
};

/// Forgets one interface group, or all of them.
void ARP_SH_CFG_DeleteIfGrp(int32_t groupId, uint32_t all, ARP_COMP_CB *ctx);
