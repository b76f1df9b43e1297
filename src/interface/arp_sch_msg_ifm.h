#pragma once

// The messages of the interface manager, each led to its handler.

#include "frame/wire.h"

void ARP_SH_DISPATCH_IfmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
