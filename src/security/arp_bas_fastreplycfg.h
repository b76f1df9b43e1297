#pragma once

// Configuration of fast reply by VLAN and by port, and the display of a VLAN's hosts.

#include "cmf.h"

uint32_t ARP_FRPLY_CFG_Create_FastReplyVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FRPLY_CFG_Delete_FastReplyVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FRPLY_CFG_Create_Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FRPLY_CFG_Delete_Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Shows the hosts of a VLAN, and forgets them.
uint32_t ARP_FRPLY_CFG_ProcGetFastReplyVlan(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_FRPLY_CFG_ResetUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
