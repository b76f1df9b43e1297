#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_RBP_CB;

/// Queues a request for the entries of an interface, or of the whole profile with a null interface.
uint32_t ARP_RBPADP_AddReqNode(ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A full transfer of the interface's entries begins and ends anew.
void ARP_RBPADP_SetIfSmoothFlag(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
