#pragma once

// Records of dropped packets: the standby forgets them with the primary.

#include "frame/types.h"
#include "frame/wire.h"

/// The drop records of a VR were reset.
void ARP_HA_PKT_DROP_ProcBackupRstMsg(WireReader body, ARP_COMP_CB *ctx);

/// Forgets all drop records when the last time is more than 200 s ago; the first call only starts that time.
uint32_t ARP_HA_PKT_ClearDropNode(ARP_COMP_CB *ctx);
