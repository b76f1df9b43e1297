#pragma once

// Messages from the remote backup service, and the registration with it. Its answers about services are in
// remote_service.

#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_RBP_CB;

/// The messages of the remote backup service; its answers about services are in remote_service.h.
void ARP_RBP_RegisterMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_RBP_StateNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_RBP_BackupNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_RBP_ProcErrorNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Registers with the remote backup service, and again every 5 seconds until it answered.
void ARP_RBP_RegisterTimeOut(uintptr_t arg1, uintptr_t arg2, ARP_COMP_CB *ctx);

/// What is done every second: requests and changes are sent.
void ARP_RBP_BackupTimeOut(uintptr_t arg1, uintptr_t arg2, ARP_COMP_CB *ctx);

/// The remote backup service went away: everything that waited for it is dropped.
void ARP_RBP_ProcRbsUnaviable(ARP_COMP_CB *ctx);
void ARP_RBP_ProcFlowctrlNotifyMsg(ARP_COMP_CB *ctx);

/// Once a second: the counters of the present second start anew.
void ARP_RBP_RefreshBackupRate(ARP_COMP_CB *ctx);

/// An interface came up: asks the backup peer for its entries where both devices are equal.
void ARP_RBP_AddReqNodeByEqualType(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Counts what was received for the profile whose message is being handled, and what is sent for a profile.
void ARP_RBP_RCV_MSG_Stat(uint32_t index, uint32_t amount, ARP_COMP_CB *ctx);
void ARP_RBP_SND_MSG_Stat(ARP_RBP_CB *profile, uint32_t index, uint32_t amount, ARP_COMP_CB *ctx);

/// Asks for all entries of every profile again.
void ARP_RBP_ReqBackupByAll(ARP_COMP_CB *ctx);
