/*
 * Declares the handlers that apply VLAN configuration records, all with one signature so that they
 * can be called alike. No length is passed: each handler reads a fixed layout, and the caller must
 * supply a record of that size. They return 0 also for a record that doesn't concern this board.
 */
#pragma once

// Configuration of VLANs and of the interfaces on them, with super VLANs and mux VLANs.

#include "cmf.h"

// The interface must already be known as a VLANIF; otherwise creating changes nothing and still
// returns 0.
uint32_t ARP_SH_CFG_Create_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VlanIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_SemiStatic(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_MultiPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
// Fails only if the VLAN can't be made; the deletion below fails if the VLAN is unknown.
uint32_t ARP_SH_CFG_Create_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Del_VlanCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_IfVlanUpdate(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Set_VlanIfMemDelMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Clear_VlanIfMemDelMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Super VLANs with their sub-VLANs, and mux VLANs.
uint32_t ARP_SH_CFG_Create_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VlanAggregation(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_SubVlanIpPool(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
// Fails if the VLAN and its principal are the same.
uint32_t ARP_SH_CFG_Create_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VlanMux(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
