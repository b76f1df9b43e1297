#pragma once

// An entry's timer fires: its host is probed, usually three times, 5 seconds apart and at last by broadcast, and the
// entry ages when nobody answers; an incomplete one goes at once. Probes are late when the CPU is loaded, which is
// decided here, or when they wait to be sent: at a VR's constant rate (arp_cor_constant_send), or, as broadcasts, in
// the queue of their interface (arp_cor_pkt_send).

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_TBL_ENTRY;

/// The callback of every entry's timer (the entry, 0): probes the entry, or ages it. The entry may be gone afterwards.
void ARP_PROTOCOL_PUB_ProcTimeout(uintptr_t entry, uintptr_t, ARP_COMP_CB *ctx);

/// Lets an entry's timer fire now; and lets one last probe decide about it, of `probeTimes` that others would get.
void ARP_PROTOCOL_TimeOutNow(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_ProbeOnce(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, uint8_t timeoutType, uint32_t probeTimes,
                            ARP_COMP_CB *ctx);

/// A request for an address found no way out when its turn came: it doesn't count, and there is another in a second.
void ARP_PROTOCOL_RequestNotSent(uint32_t ipAddr, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Seconds that an incomplete entry waits for its answer. Counts a miss unless `noPenalty` is 1: ask once per entry.
uint32_t ARP_PROTOCOL_PRI_GetArpFakeExpireTime(ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t noPenalty, ARP_COMP_CB *ctx);
