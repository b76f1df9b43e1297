#pragma once

// Configuration of the groups of VLANs in arp_bas_evn, and the display of their snooped hosts.

#include "cmf.h"

uint32_t ARP_EVN_CFG_Create_VlanList(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_EVN_CFG_Delete_VlanList(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_EVN_CFG_Create_CacheInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_EVN_CFG_Delete_CacheInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Shows the cache, and empties it.
uint32_t ARP_EVN_CFG_ProcGetCacheInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_EVN_CFG_ResetEvnUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
