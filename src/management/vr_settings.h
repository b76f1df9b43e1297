#pragma once

// The settings of a VR, and the VR's own coming and going.

#include "cmf.h"

/// The settings of a VR. What is configured for a VR makes its record.
uint32_t ARP_SH_CFG_Create_ArpSysSecurity(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_GlobalCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Global(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_VrSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VrSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_VsDynSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VsDynSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_MstpConvergeMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_MstpConvergeMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_ArpDifLearn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_ArpDifLearn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// A VR comes, goes down, and goes with all its data.
uint32_t ARP_SH_CFG_Create_VS(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_VsStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VS(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Accepted, and nothing to do.
uint32_t ARP_SH_CFG_ProcPatResCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// How long the packets of an attachment circuit are kept for the pseudowires.
uint32_t ARP_SH_CFG_Create_L2vpnDualExpTime(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_L2vpnDualExpTime(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Whether an interface announces its NAT addresses.
uint32_t ARP_SH_CFG_Create_NatARPCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_NatARPCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
