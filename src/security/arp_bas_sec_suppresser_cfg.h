#pragma once

// Configuration of the packet rates: for each source or target, and for one VLAN, address, MAC, VR or port.

#include "cmf.h"

/// Whether a rate is for this board: it names a group of the board's ports, or none on a board that serves them all.
bool ARP_SH_CFG_IsRateOurs(uint32_t portGroupId, ARP_COMP_CB *ctx);

uint32_t ARP_SH_CFG_Create_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
