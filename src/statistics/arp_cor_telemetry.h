#pragma once

#include "context.h"

struct ARP_BUFF_TBL;
struct ARP_MSG_CACHE;
struct ARP_VR_NODE;

/// Telemetry stays off where its library is missing.
uint32_t ARP_TLMT_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TLMT_DeInit(ARP_COMP_CB *ctx);
void ARP_TLMT_VrMngInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_TLMT_VrMngDeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Non-zero for a configuration message that is the telemetry library's; and hands it over.
uint32_t ARP_TLMT_IsTelmAppMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_TLMT_OnMsgToTelmLib(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Store changes of entries in the telemetry cache, and report what waits there within the budget of one turn.
void ARP_TLMT_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);
void ARP_TLMT_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// The library's own timer fired.
void ARP_TLMT_OnTimeout(ARP_COMP_CB *ctx);
