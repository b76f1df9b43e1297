#pragma once

// Gateways that applications have watched.

#include "frame/types.h"

struct ARP_PKT_SRV_REQ;
struct ARP_PKT_SRV_REQUESTER;

/// Watches the appended gateways until one series of requests stays unanswered; without any it ends the watch.
uint32_t ARP_PKT_SRV_GateWayReq(const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_DelGateWayReqNode(const ARP_PKT_SRV_REQ &request, const ARP_PKT_SRV_REQUESTER &from,
                                       ARP_COMP_CB *ctx);
void ARP_PKT_SRV_ProcGateWayReply(uint32_t ifIndex, uint32_t senderIp, ARP_COMP_CB *ctx);

/// Ends the watches of an application, or with 0 of all.
void ARP_PKT_SRV_FreeGateways(uint32_t pid, ARP_COMP_CB *ctx);
