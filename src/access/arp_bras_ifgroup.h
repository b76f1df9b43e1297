#pragma once

// Groups of interfaces whose access users share one gateway MAC.

#include "dux.h"
#include "frame/list.h"
#include "frame/wire.h"

/// Interfaces whose users share one gateway MAC.
struct ARP_BRAS_IF_GROUP {
    DUX_RBT_NODE node;
    ARP_LINK ownerLink;
    uint32_t uiIfGroup;
    uint32_t uiOwnerId;  // component id of its manager
    uint32_t uiVerNo;    // of the manager, when it told the group last
    ARP_MAC MacAddr;
    uint8_t ucDetectEnable;  // only shown
};

ARP_BRAS_IF_GROUP *ARP_BRAS_FindUserIfGroup(uint32_t groupId, ARP_COMP_CB *ctx);

/// Items of a manager: a group comes or changes, or goes. Users keep the number of one that went.
uint32_t ARP_BRAS_RcvAddUserIfGroup(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_BRAS_RcvDelUserIfGroup(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);

void ARP_BRAS_DelUserIfGroup(ARP_BRAS_IF_GROUP *group, ARP_COMP_CB *ctx);
