#pragma once

// Data that partners push: a version begins, comes in numbered batches and ends; single changes follow at any time.

#include "frame/types.h"
#include "zel.h"

/// Those by which partners push their data, with sequence numbers.
uint32_t ARP_SH_DISPATCH_ArpPushMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Every few seconds: has partners push anew whose data found no memory.
void ARP_SH_DISPATCH_MakeUpPushes(ARP_COMP_CB *ctx);
