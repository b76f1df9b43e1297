#pragma once

// What the component asks of the route manager: host routes in its name, and which services may have them.

#include "frame/types.h"
#include "zel.h"

struct ARP_RM_APP_SER_NODE;
struct ARP_RM_LOCAL_RT_ENTRY;
struct ARP_RM_SER_KEY;

/// Messages of the route manager.
void ARP_MSG_PUB_ProcRmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Apply for a route service, give it back, and subscribe (kind 2) to the route of one address or end it.
void ARP_MSG_PUB_ApplyServiceRm(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx);
void ARP_MSG_PUB_ReleaseServiceRm(const ARP_RM_APP_SER_NODE *service, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_SubscribeRm(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t kind, ARP_COMP_CB *ctx);

/// The route manager of a VR came back, or is gone: applies for its services again, or drops what was granted. The
/// second one leaves it to the timer.
void ARP_MSG_PUB_ReApplyServiceRmByVr(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_MSG_PUB_RetryServicesRm(ARP_COMP_CB *ctx);
void ARP_MSG_PUB_ReleaseApplySerRmByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Every few seconds: starts that timer where it was refused.
void ARP_MSG_PUB_MakeUpServicesRm(ARP_COMP_CB *ctx);

/// The timer that applies again for what was not granted.
void ARP_MSG_PUB_ProcApplyServiceToRMTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx);
