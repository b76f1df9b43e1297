#pragma once

// Alarms that a new primary must neither lose nor raise once more: conflicts, and VRs with too many entries.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_MAC_CONFLICT_NODE;
struct ARP_VR_NODE;

/// The alarm on a conflict of MACs, and of MACs and addresses.
void ARP_HA_RealBackupMacConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupMacIpConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// Whether a VR has an alarm raised on its number of entries, and of domain hosts.
void ARP_HA_RealBackupVrDynEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupVrSuppEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Conflicts of MACs, and of MACs and addresses.
bool ARP_HA_BatchBackupMacConflictAlarm(ARP_COMP_CB *ctx);
bool ARP_HA_BatchBackupMacIpConflictAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcMacAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcMacIpAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops conflicts that the primary has no more.
void ARP_HA_DropGoneConflicts(ARP_COMP_CB *ctx);

/// Which VRs have an alarm raised on their number of entries, or of domain hosts.
bool ARP_HA_BatchBackupVrDynEntryExSpecAlarm(ARP_COMP_CB *ctx);
bool ARP_HA_BatchBackupVrSuppEntryExSpecAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcVrDynEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcVrSuppEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
