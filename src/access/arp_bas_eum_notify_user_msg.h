#pragma once

// What user management says about the hosts that were reported to it: answers, and its own wishes.

#include "frame/types.h"
#include "zel.h"

/// Applies the items of a message about hosts that were reported.
void ARP_EUM_QinQUserDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
