#pragma once

// Configuration of the VLANs that end on a sub-interface.

#include "cmf.h"

uint32_t ARP_SH_CFG_Create_QinqIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_QinqIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_MinQinqMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Del_MinQinqMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Dot1q(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_Dot1q(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Dot1qMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_Dot1qMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_QinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_QinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Dot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_Dot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Dot1qPolicyCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_Dot1qPolicyCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_EvcQinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_EvcQinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_EvcDot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_EvcDot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_EvcUntagMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_EvcUntagMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
