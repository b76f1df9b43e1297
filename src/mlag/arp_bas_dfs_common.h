#pragma once

#include "cmf.h"
#include "frame/wire.h"

struct ARP_PARTNER_ITEM;

/// Every message of the channel to the peer device.
void ARP_DFS_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_DFS_FlowCtlEnd(uint32_t dfsPid, ARP_COMP_CB *ctx);
void ARP_DFS_FlowCtrlRelease(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// Sends one entry to the peer device on command.
uint32_t ARP_SH_ACT_DfsSync(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
