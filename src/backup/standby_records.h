#pragma once

// What the standby gets beside entries: all of it when it joins, then every change (arp_bas_svr_ha.h). Received
// messages are handed in from offset 12 on. A batch answers false when it found no message and must be sent once more.

#include "frame/wire.h"

struct ARP_MSG_CACHE;
struct QMB_HA_USER;

/// Interfaces. A refused batch goes on with those that wait.
uint32_t ARP_HA_IF_BatchBackup(ARP_COMP_CB *ctx);
void ARP_HA_IF_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
void ARP_HA_IF_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Gateways of VLANs with MAC-forced forwarding.
bool ARP_HA_BatchBackupMffMac(ARP_COMP_CB *ctx);
void ARP_HA_ProcMffBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Duplicate MACs. Those that find no message wait until they are flushed.
bool ARP_HA_BatchBackupDupMac(ARP_COMP_CB *ctx);
void ARP_HA_ProcDupMacBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_DupMacFlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Entries that moved.
bool ARP_HA_BatchSndSwiftNode(ARP_COMP_CB *ctx);
void ARP_HA_ProcSwiftBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Saved packets of dual-homed sites.
bool ARP_HA_DUAL_BatchBackup(ARP_COMP_CB *ctx);
void ARP_HA_DUAL_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// The drop records of a VR were reset.
void ARP_HA_PKT_DROP_ProcBackupRstMsg(WireReader body, ARP_COMP_CB *ctx);

/// Forgets all drop records when the last time is more than 200 s ago; the first call only starts that time.
uint32_t ARP_HA_PKT_ClearDropNode(ARP_COMP_CB *ctx);

/// Suppression hosts, at most a message a second; the standby counts as ready after the last one. A batch that was
/// interrupted goes on where it was; one that belongs to a standby that went must be stopped.
bool ARP_HA_BatchBackupBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_ContinueBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_StopBDSuppData(ARP_COMP_CB *ctx);
/// A board that stepped down keeps its hosts until the new primary tells all that there are.
void ARP_HA_DropOldBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_ProcBDSuppDataBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Alarms on hosts that move.
bool ARP_HA_BatchBackupHostAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcHostAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Conflicts of MACs, and of MACs and addresses.
bool ARP_HA_BatchBackupMacConflictAlarm(ARP_COMP_CB *ctx);
bool ARP_HA_BatchBackupMacIpConflictAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcMacAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcMacIpAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Which VRs have an alarm raised on their number of entries, or of suppression hosts.
bool ARP_HA_BatchBackupVrDynEntryExSpecAlarm(ARP_COMP_CB *ctx);
bool ARP_HA_BatchBackupVrSuppEntryExSpecAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcVrDynEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcVrSuppEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// What the platform's backup middleware asks of suppression hosts: the order of two keys, and to take over one host.
uint32_t ARP_HA_BdSuppTlvCmp_(const void *element, const void *value);
uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *user, const uint8_t *tlv);
