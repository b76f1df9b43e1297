#pragma once

// How long an entry lives: a quiet time, then probes, together the ArpExpireTime of ARP_IFNET_GetIfDetectInfo. Where
// that isn't longer than the probes take, they only begin when it is over. Silent hosts stay until the table is 80%
// full where ARP_SETTING_VR_ARP (else ARP_SETTING_PRODUCT) doesn't let them go. Whoever learns, confirms or takes over
// an entry sets its time here; the timer is in entry_timers, the probes are in protocol/probing.

#include "table/arp_bas_table.h"

struct ARP_IF_DETECT_INFO;

/// Gives an entry its full time again: that of its interface, or of remote backup for the backup peer's entries.
void ARP_ENTRY_StartLife(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The same for an entry whose probe is only put off: it keeps why it is probed, and how often that was put off.
void ARP_ENTRY_PutOff(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx);

/// The same for one that was probed, is silent and stays all the same: it isn't doubted any more.
void ARP_ENTRY_LiveOn(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx);

/// Gives a host one last chance: it is probed after `seconds`, and its entry goes unless it answers. `cause`:
/// ARP_TBL_TIMEOUT. False for one that is being probed already, which is left alone.
bool ARP_ENTRY_ProbeSoon(ARP_TBL_ENTRY *entry, uint32_t seconds, uint8_t cause, ARP_COMP_CB *ctx);

/// An address that is being resolved has `seconds` until its incomplete entry goes.
void ARP_ENTRY_StartWait(ARP_TBL_ENTRY *entry, uint32_t seconds, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The life of entries on an interface is another one now, and begins anew. `change`: ARP_TABLE_WHEEL_CHANGE.
void ARP_ENTRY_ChangeLife(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, uint32_t change, ARP_COMP_CB *ctx);

/// After how many seconds an entry is looked at: an address that is still being resolved sooner than a known host.
uint32_t ARP_ENTRY_QuietTime(const ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx);

/// Notes whether an entry lives so shortly that it is timed apart and probed with all that is known of its place.
void ARP_ENTRY_SetShortLife(ARP_TBL_ENTRY *entry, uint32_t seconds);
bool ARP_ENTRY_IsShortLife(uint32_t seconds);
