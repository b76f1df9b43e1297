#pragma once

// Messages to the component's own service: pushed data, redundancy events, subscribers to notices, packet service.

#include "frame/message.h"

void ARP_SH_DISPATCH_ArpMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

constexpr size_t ARP_SERVICE_HEAD = 20;  // of such a message; its items follow
