#pragma once

// Hosts that use a MAC or an address of ours, told to the standby.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_DUP_MAC_NODE;

/// A duplicate MAC.
enum ARP_HA_DUP_MAC_OPERATION : uint8_t { ARP_HA_DUP_MAC_KEPT = 1, ARP_HA_DUP_MAC_GONE = 2 };
void ARP_HA_RealBackupDupMac(const ARP_DUP_MAC_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// All of them. False when some found no message.
bool ARP_HA_BatchBackupDupMac(ARP_COMP_CB *ctx);
void ARP_HA_ProcDupMacBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops those that the primary has no more.
void ARP_HA_DropGoneDupMacs(ARP_COMP_CB *ctx);
