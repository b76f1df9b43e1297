#pragma once

// Saved packets of dual-homed sites, told to the standby.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_DUAL_PKT;

/// A saved packet of a dual-homed site.
enum ARP_HA_DUAL_OPERATION : uint16_t { ARP_HA_DUAL_SAVED = 1, ARP_HA_DUAL_FORGOTTEN = 2 };
void ARP_HA_DUAL_RealBackup(uint16_t operation, const ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx);

/// Saved packets of dual-homed sites.
bool ARP_HA_DUAL_BatchBackup(ARP_COMP_CB *ctx);
void ARP_HA_DUAL_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops those that the primary has no more.
void ARP_HA_DUAL_DropGone(ARP_COMP_CB *ctx);
