#pragma once

// Verification: a subscriber compares its tables with ours, which are sent to it little by little.

#include "zel.h"

struct ARP_FES_SUB_NODE;

/// A destination asks for a comparison of its tables with ours, or for its end. `sender` sent the whole message.
void ARP_FES_ProcFesVerifyReqMsg(const ZEL_MSG *message, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcVerifyStopReqMsg(const ZEL_MSG *message, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcVerifyDataStopAckMsg(const ZEL_MSG *message, uint32_t sender, ARP_COMP_CB *ctx);

/// Every second of a verification, with its subscriber: sends the next items.
void ARP_FES_ProcVerifyTimeout(uintptr_t subscriber, uintptr_t, ARP_COMP_CB *ctx);

/// Gives a verification up, because the tables are sent in full.
void ARP_FES_StopThisVerify(ARP_FES_SUB_NODE *subscriber, ARP_COMP_CB *ctx);
