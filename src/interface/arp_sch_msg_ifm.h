#pragma once

#include "frame/wire.h"

struct ARP_LINK_NODE;

/// Every message of the interface manager.
uint32_t ARP_SH_DISPATCH_IfmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
