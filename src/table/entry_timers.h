#pragma once

// The timer of an entry, and why its host is probed when it fires. For how long it is set is decided in lifetime; what
// happens then, in protocol/probing.

#include "table/arp_bas_table.h"

/// `TimeoutType`: what an entry's next time-out means.
enum ARP_TBL_TIMEOUT : uint8_t {
    ARP_TBL_TIMEOUT_AGING = 0,
    ARP_TBL_TIMEOUT_LAST_PROBE = 1,
    ARP_TBL_TIMEOUT_PV_DISCARD = 2,
    ARP_TBL_TIMEOUT_FLUSH = 4,
    ARP_TBL_TIMEOUT_TOPOLOGY = 5,
    ARP_TBL_TIMEOUT_HOST_UPDATE = 6,  // another device announced the host
    ARP_TBL_TIMEOUT_MAC_MOVED = 7,
    ARP_TBL_TIMEOUT_BD_MEMBER_DOWN = 8,
    ARP_TBL_TIMEOUT_BROADCAST = 9,
    ARP_TBL_TIMEOUT_HOST_GONE = 10,
    ARP_TBL_TIMEOUT_DFS = 11,
    ARP_TBL_TIMEOUT_CLAIMED = 12,  // another MAC claims the address
};

constexpr uint32_t ARP_TABLE_FLUSH_PROBES = 50;  // entries probed at once, the others by and by

/// Arms an entry's timer: it fires after `interval` seconds; `expireSecond` 0 leaves the expiry as it is.
void ARP_TABLE_UpdateTableTimer(ARP_TBL_ENTRY *entry, uint32_t interval, uint32_t expireSecond, ARP_COMP_CB *ctx);
void ARP_TABLE_RemoveTableTimer(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Entries that live less than 30 seconds have a wheel of their own, where the product wants one.
enum ARP_TABLE_WHEEL_CHANGE : uint32_t {
    ARP_TABLE_TO_SHORT_WHEEL = 1,
    ARP_TABLE_TO_MAIN_WHEEL = 2,
    ARP_TABLE_WITHIN_SHORT_WHEEL = 3,
};

/// Moves an entry's timer, if it has one, as the life of entries on its interface changes.
void ARP_TABLE_SwitchTableTimer(ARP_TBL_ENTRY *entry, uint32_t interval, uint32_t change, ARP_COMP_CB *ctx);

/// Makes entries time out now: one, those on a layer-3 interface, those of a port's VLANs.
void ARP_TABLE_TimeoutDynArpTable(ARP_TBL_ENTRY *entry, uint32_t cause, ARP_COMP_CB *ctx);
void ARP_TABLE_TimeoutDynArpByL3IfFlush(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_TimeoutDynArpTableForL2TopoDetect(ARP_IFNET *port, ARP_COMP_CB *ctx);

/// Ages an entry out, when it may.
void ARP_TABLE_ExpireTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
bool ARP_TABLE_IS_ExpireTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
