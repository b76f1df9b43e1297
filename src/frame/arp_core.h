#pragma once

// The component's life: built, handed its messages, and taken down again by the platform, one call at a time.
//
// The platform calls Arp_Construct for the stages 0, 1 and 2, and goes on while the result is 0:
//
//   0  The component makes its context in memory of the platform (ZEL_CompLocalCreate), who hands it to every later
//      call; here `ctx` isn't read. 0x22801075: no memory, nothing was made. 0xFFFFFFFF: no way in for packets.
//   1  Middleware, memory and all modules. 0xFFFFFFFF: one of them failed, and no module is left.
//   2  Reads the stored configuration. Always 0: the result of each record tells management what was refused.
//
// After a failure the platform calls Arp_Destroy, also where much is released already, frees the context, and may begin
// with stage 0 again. After stage 2 the component waits for the message that it starts work, which tells the board's
// role; messages that come earlier do no harm. `pid` is the process that messages are made for, `cid` the component's
// own id.

#include "frame/types.h"
#include "zel.h"

/// What the platform calls.
extern "C" {
[[gnu::visibility("default")]] uint32_t Arp_Construct(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx);
/// Every message, timers among them. It stays the platform's, which frees it after the call.
[[gnu::visibility("default")]] uint32_t Arp_MsgProcessor(const ZEL_MSG *message, ARP_COMP_CB *ctx);
/// Releases all but the context itself. 0xFFFFFFFF without one.
[[gnu::visibility("default")]] uint32_t Arp_Destroy(ARP_COMP_CB *ctx);
}

/// Releases every module, last one first, and the memory handles. Harmless when that is done already.
uint32_t ARP_CORE_PUB_DeInit(ARP_COMP_CB *ctx);

/// Takes all modules into the board's new role: what begins, rests or is forgotten with it stands in their table.
void ARP_CORE_PUB_ChangeRole(uint16_t role, ARP_COMP_CB *ctx);

/// Places for a hot patch to hook into.
uint32_t ARP_PAT_WillBePatchedFuncWhenPatchActive(ARP_COMP_CB *ctx);
uint32_t ARP_PAT_WillBePatchedFuncWhenPatchDeactive(ARP_COMP_CB *ctx);
