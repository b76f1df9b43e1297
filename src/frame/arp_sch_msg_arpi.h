#pragma once

#include "frame/message.h"

/// Messages to the component's own service: pushed data, redundancy events, alarm subscribers, packet service.
uint32_t ARP_SH_DISPATCH_ArpMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
