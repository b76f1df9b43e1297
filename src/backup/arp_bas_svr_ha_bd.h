#pragma once

#include "frame/types.h"
#include "qmb.h"

struct ARP_BSUPP_NODE;
struct ARP_HOST_ALARM_NODE;

/// What the platform's backup middleware asks of suppression hosts: the order of two keys, and to take over one host.
uint32_t ARP_HA_BdSuppTlvCmp_(const void *element, const void *value);
uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *user, const uint8_t *tlv);

/// Tell the standby of a suppression host, and of an alarm on one that moves (ARP_HA_OPERATION).
void ARP_HA_RealBackupBdSupp(const ARP_BSUPP_NODE *host, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupHostChgAlarm(const ARP_HOST_ALARM_NODE *alarm, uint32_t operation, ARP_COMP_CB *ctx);
