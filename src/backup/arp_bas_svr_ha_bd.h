#pragma once

#include "frame/types.h"
#include "qmb.h"

/// What the platform's backup middleware asks of suppression hosts: the order of two keys, and to take over one host.
uint32_t ARP_HA_BdSuppTlvCmp_(const void *element, const void *value);
uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *user, const uint8_t *tlv);
