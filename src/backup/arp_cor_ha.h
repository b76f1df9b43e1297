#pragma once

#include "frame/wire.h"

struct HAF_LIST_HEAD;

/// 1 on the primary board, else 0. Periodic work, backup and announcements ask it.
uint32_t ARP_HA_IsPrimaryState(const ARP_COMP_CB *ctx);
uint32_t ARP_HA_Init(ARP_COMP_CB *ctx);
uint32_t ARP_HA_DeInit(ARP_COMP_CB *ctx);

/// The platform's role messages.
uint32_t ARP_HA_SspStartWorkMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspPromptPrimaryMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspStopPrimaryMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspNewBackupMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspBackupRdyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspBackupGoneMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspPartnerStatusMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspStopWorkMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Keeps a refused subscription (kind 1) or unsubscription (any other) and tries again every 5 seconds.
uint32_t ARP_HA_AddHaSubsInfo(uint32_t kind, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *ids,
                              ARP_COMP_CB *ctx);
