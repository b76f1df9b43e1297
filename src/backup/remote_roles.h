#pragma once

// What the device does for a backup profile, and what becomes of the backup peer's entries when that changes.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_RBP_CB;
struct ARP_TBL_ENTRY;

/// Gives a profile another role (ARP_RBP_STATE).
void ARP_RBP_ChangeRole(ARP_RBP_CB *profile, uint8_t role, ARP_COMP_CB *ctx);

/// The role that the redundancy manager told last of a profile, which may be configured later, or anew.
void ARP_RBP_KeepRole(uint32_t profileIndex, uint8_t role, ARP_COMP_CB *ctx);
uint8_t ARP_RBP_GetKeptRole(uint32_t profileIndex, ARP_COMP_CB *ctx);
void ARP_RBP_ForgetRoles(ARP_COMP_CB *ctx);

/// The channel to the backup peer came up, or went down (ARP_RBP_CHANNEL_UP, ARP_RBP_CHANNEL_DOWN).
void ARP_RBP_NotifyTcpState(ARP_RBP_CB *profile, uint8_t state, ARP_COMP_CB *ctx);

/// An entry of the backup peer becomes one of our own. It gets the time of its interface, or its host is probed in a
/// second.
void ARP_RBP_TakeOverEntry(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, bool lives, ARP_COMP_CB *ctx);

/// The same for all of the backup peer's entries on an interface, with the times that the interface gives its hosts.
void ARP_RBP_UpdateRBEntryAttrByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The backup peer knows another MAC for the entry's host, which is being asked: packets may go to a wrong one.
bool ARP_RBP_IsDoubted(const ARP_TBL_ENTRY *entry);

/// Clears the alarms of failing transfers: of one interface, of those of a profile, and all.
void ARP_RBP_ClearAlarmByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBP_ClearAlarmByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
void ARP_RBP_ClearAllAlarms(ARP_COMP_CB *ctx);
