#pragma once

// Suppression hosts of bridge domains and the alarms on those that move, told to the standby.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_BSUPP_NODE;
struct ARP_HOST_ALARM_NODE;
struct QMB_HA_USER;

/// A domain host, and the alarm on one that moves.
void ARP_HA_RealBackupBdSupp(const ARP_BSUPP_NODE *host, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupHostChgAlarm(const ARP_HOST_ALARM_NODE *alarm, uint32_t operation, ARP_COMP_CB *ctx);

/// Suppression hosts, at most a message a second; the standby counts as ready after the last one. A batch that was
/// interrupted goes on where it was; one that belongs to a standby that went must be stopped.
bool ARP_HA_BatchBackupBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_ContinueBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_StopBDSuppData(ARP_COMP_CB *ctx);

/// A board that stepped down keeps its hosts until the new primary tells all that there are.
void ARP_HA_DropOldBDSuppData(ARP_COMP_CB *ctx);
void ARP_HA_ProcBDSuppDataBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops hosts that the primary has no more.
void ARP_HA_DropGoneBDSuppData(ARP_COMP_CB *ctx);

/// Alarms on hosts that move.
bool ARP_HA_BatchBackupHostAlarm(ARP_COMP_CB *ctx);
void ARP_HA_ProcHostAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops alarms that the primary has no more.
void ARP_HA_DropGoneHostAlarms(ARP_COMP_CB *ctx);

/// What the platform's backup middleware asks of domain hosts: the order of two keys, and to take over one host.
uint32_t ARP_HA_BdSuppTlvCmp_(const void *element, const void *value);
uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *user, const uint8_t *tlv);
