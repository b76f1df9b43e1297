#pragma once

// Entries that moved, told to the standby.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_STAT_SWIFT_NODE;

/// An entry that moved.
enum ARP_HA_SWIFT_OPERATION : uint8_t { ARP_HA_SWIFT_FORGOTTEN = 1, ARP_HA_SWIFT_KEPT = 2 };
void ARP_HA_RealBackUpSwiftNode(const ARP_STAT_SWIFT_NODE *swift, uint32_t operation, ARP_COMP_CB *ctx);

/// Entries that moved.
bool ARP_HA_BatchSndSwiftNode(ARP_COMP_CB *ctx);
void ARP_HA_ProcSwiftBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops those that the primary has no more.
void ARP_HA_DropGoneMoves(ARP_COMP_CB *ctx);
