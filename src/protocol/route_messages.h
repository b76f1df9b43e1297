#pragma once

// What the route manager tells of routes, and how its updates are acknowledged.

#include "frame/types.h"
#include "frame/wire.h"

/// What the route manager tells of routes, as answer (0) or by itself (1), and of subscriptions that ended. A block
/// reaches from its head to the end that it tells.
uint32_t ARP_RM_ProcRouteRspMsg(WireReader block, uint32_t senderPid, uint32_t isUpdate, ARP_COMP_CB *ctx);
uint32_t ARP_RM_ProcRouteUnSubRspMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx);
void ARP_RM_SendRmRealUpdateAckMsg(WireReader update, uint32_t senderPid, ARP_COMP_CB *ctx);
