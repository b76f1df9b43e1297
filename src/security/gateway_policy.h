#pragma once

// Which hosts of an interface are asked whether they use its virtual gateway.

#include "frame/types.h"

struct ARP_IFNET;

/// 2 when the host is to be asked whether it uses the virtual gateway of the interface.
uint32_t ARP_SEC_PROTOCOL_AutoDetectChk(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);
