#pragma once

// Configuration of inspection by VLAN, and of the VLANs and ports whose packets are trusted.

#include "cmf.h"

uint32_t ARP_INSPECT_CFG_Create_InspectVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_INSPECT_CFG_Delete_InspectVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_INSPECT_CFG_Create_DhcpVlanTr(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_INSPECT_CFG_Delete_DhcpVlanTr(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_INSPECT_CFG_Create_DhcpTrIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_INSPECT_CFG_Delete_DhcpTrIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
