#pragma once

// Configuration of MAC-forced forwarding: its VLANs, its network ports and its servers.

#include "cmf.h"

uint32_t ARP_MFF_CFG_Create_MffVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_MFF_CFG_Delete_MffVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_MFF_CFG_Create_MffPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_MFF_CFG_Delete_MffPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_MFF_CFG_Create_MffServer(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_MFF_CFG_Delete_MffServer(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Show its ports and the users and gateways of a VLAN; and forget users.
uint32_t ARP_MFF_CFG_ProcGetMffPort(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_MFF_CFG_ProcGetMffVlan(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_MFF_CFG_ResetUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
