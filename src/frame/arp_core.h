#pragma once

// The component's life: built, handed its messages, and taken down again by the platform.

#include "frame/types.h"
#include "zel.h"

/// What the platform calls.
extern "C" {
[[gnu::visibility("default")]] uint32_t Arp_Construct(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] uint32_t Arp_MsgProcessor(const ZEL_MSG *message, ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] uint32_t Arp_Destroy(ARP_COMP_CB *ctx);
}

/// Releases every module, last one first, and the memory handles. Harmless when that is done already.
uint32_t ARP_CORE_PUB_DeInit(ARP_COMP_CB *ctx);

/// Takes all modules into the board's new role: what begins, rests or is forgotten with it stands in their table.
void ARP_CORE_PUB_ChangeRole(uint16_t role, ARP_COMP_CB *ctx);

/// Places for a hot patch to hook into.
uint32_t ARP_PAT_WillBePatchedFuncWhenPatchActive(ARP_COMP_CB *ctx);
uint32_t ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ARP_COMP_CB *ctx);
