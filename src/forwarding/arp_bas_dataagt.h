#pragma once

#include "frame/wire.h"

/// The data agent pushes entries.
void ARP_SH_DISPATCH_DataAgtNotifyArpTbl(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Counts one event (0 to 7) of a pushing component.
void ARP_STAT_EntryPushStat(uint32_t senderCid, uint32_t index, ARP_COMP_CB *ctx);

/// Forgets these counts.
void ARP_STAT_EntryPushStatDeInit(ARP_COMP_CB *ctx);
