#pragma once

// The exchange with each tunnel service: applying, subscribing, a batch of all tunnels, then changes one by one.

#include "frame/wire.h"

struct ARP_PARTNER_ITEM;
struct HAF_PARTNER;

constexpr uint32_t ARP_VXLAN_NO_EVENT = 10;

/// One block of a received message; both are needed to acknowledge it.
struct ARP_VXLAN_RECEIVED {
    const ZEL_MSG *message;
    WireReader block;
};

/// A partner that serves tunnels came to be, or is about to go.
void ARP_VXLAN_StartFsm(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_VXLAN_StopFsm(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// Comes every few seconds: asks for all tunnels again when some found no memory.
void ARP_VXLAN_MakeUp(ARP_COMP_CB *ctx);
void ARP_MSG_PUB_ProcNVO3StatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// The event that a message type stands for, ARP_VXLAN_NO_EVENT for none, and its name.
uint32_t ARP_VXLAN_GetInnerEvt(uint32_t messageType, ARP_COMP_CB *ctx);
const char *ARP_VXLAN_GetInnerEventStr(uint32_t event);

/// Runs one event of a partner's tunnel service.
void ARP_VXLAN_FsmHandle(uint32_t event, ARP_PARTNER_ITEM *partner, const ARP_VXLAN_RECEIVED &received,
                         ARP_COMP_CB *ctx);
