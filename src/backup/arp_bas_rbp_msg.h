#pragma once

#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_RBP_CB;
struct ARP_TBL_ENTRY;

/// The messages of the remote backup service; its answers about services are in arp_rbp_service.h.
void ARP_RBP_RegisterMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_RBP_StateNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_RBP_BackupDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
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

/// The redundancy manager gives a profile another role. 0xFFFFFFFF when no interface is bound to it.
uint32_t ARP_RBP_NotifyDeAssert(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyBackupData(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyReceiveData(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyEqualMode(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);

/// An interface came up: asks the peer for its entries where both devices are equal.
void ARP_RBP_AddReqNodeByEqualType(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Counts what was received for the profile whose message is being handled, and what is sent for a profile.
void ARP_RBP_RCV_MSG_Stat(uint32_t index, uint32_t amount, ARP_COMP_CB *ctx);
void ARP_RBP_SND_MSG_Stat(ARP_RBP_CB *profile, uint32_t index, uint32_t amount, ARP_COMP_CB *ctx);

/// Asks for all entries of every profile again.
void ARP_RBP_ReqBackupByAll(ARP_COMP_CB *ctx);

/// Send the entries of an interface, or of a whole profile, once more from the start. Where both devices are equal,
/// deletions still wait to be sent: there, the peer doesn't take what a transfer leaves out for gone.
void ARP_RBP_SmoothByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBP_SmoothByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);

/// An entry of the peer becomes one of our own: its host is asked after `interval` seconds.
void ARP_RBP_TakeOverEntry(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, uint32_t interval, uint32_t expireSecond,
                           ARP_COMP_CB *ctx);

/// The same for all of the peer's entries on an interface, with the times that the interface gives its hosts.
void ARP_RBP_UpdateRBEntryAttrByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Clears the alarms of failing transfers: of one interface, and of all of a profile.
void ARP_RBP_ClearAlarmByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBP_ClearAlarmByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
