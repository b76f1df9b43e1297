#pragma once

// Probes for other components: does an address answer on an interface?

#include "frame/list.h"
#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

struct ARP_DGNTL_BLOCK {
    ARP_LIST requests;  // ARP_DGNTL_SLA_REQ, newest first
};

uint32_t ARP_DGNTL_Init(ARP_COMP_CB *ctx);
uint32_t ARP_DGNTL_DeInit(ARP_COMP_CB *ctx);

/// A component that waits for answers has gone.
void ARP_DGNTL_DelByPid(uint32_t pid, ARP_COMP_CB *ctx);

/// Who still waits for an answer hears that this board asks nobody any more.
void ARP_DGNTL_StepDown(ARP_COMP_CB *ctx);

/// Whether a component waits for an answer of this address.
bool ARP_DGNTL_IsAsked(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Sees every received reply: one may answer a probe.
void ARP_DGNTL_ProcArpReplyPktForSla(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A component asks whether an address answers on an interface, and hears so within three seconds.
uint32_t ARP_DGNTL_ProcSendPacket(const ZEL_MSG *message, ARP_COMP_CB *ctx);
