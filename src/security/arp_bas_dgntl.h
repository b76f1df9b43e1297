#pragma once

#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
uint32_t ARP_DGNTL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_DGNTL_DeInit(ARP_COMP_CB *ctx);

/// Sees every received reply: one may answer a probe.
uint32_t ARP_DGNTL_ProcArpReplyPktForSla(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A component asks for a probe.
uint32_t ARP_DGNTL_ProcSendPacket(const ZEL_MSG *message, ARP_COMP_CB *ctx);
