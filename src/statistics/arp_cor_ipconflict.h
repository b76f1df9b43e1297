#pragma once

// Addresses that two hosts use: how often it was seen, who they are, and when it is reported. A packet that
// gives a known host another MAC shows it (ARP_IP_CONFLICT_Check); claims to our own addresses are noticed in
// protocol/arp_cor_protocol_packet.

#include "cmf.h"
#include "context.h"
#include "frame/list.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;

enum ARP_IP_CONFLICT_TYPE : uint32_t {
    ARP_IP_CONFLICT_LOCAL = 1,   // with an address of ours
    ARP_IP_CONFLICT_REMOTE = 2,  // between two hosts
    ARP_IP_CONFLICT_CE = 3,
    ARP_IP_CONFLICT_PROBE = 4,  // found by address detection
};

/// An address in conflict, and how often it was seen and reported.
struct ARP_IP_CONFLICT_TRAP_NODE {
    ARP_LINK link;
    uint32_t type;  // ARP_IP_CONFLICT_TYPE
    uint32_t ipAddr;
    uint32_t lastTrapSecond;  // 0: none yet
    uint32_t lastSeenSecond;
    uint32_t vrId;
    uint32_t vrfIndex;
    uint32_t count;
    uint32_t suppressed;
};

/// One sighting of a conflict: who had the address, and who claims it.
struct ARP_IP_CONFLICT_TRACK {
    ARP_LINK link;
    uint8_t type;
    uint32_t vrId;
    uint32_t ipAddr;
    uint32_t count;  // of the conflict so far
    uint32_t suppressed;
    uint16_t oldPeVid, oldCeVid;
    uint16_t newPeVid, newCeVid;
    uint32_t oldIfIndex, newIfIndex;
    ZEL_SYSTIME time;
    ARP_MAC srcMac, dstMac;  // of the Ethernet frame
    ARP_MAC oldMac, newMac;
};

struct ARP_IP_CONFLICT_BLOCK {
    ARP_LIST traps;       // ARP_IP_CONFLICT_TRAP_NODE, newest first
    uint32_t trapNum[5];  // written in this window, by type
    uintptr_t timer;      // end of the window
    ARP_LIST tracks;      // ARP_IP_CONFLICT_TRACK, the last 200, oldest first
};

uint32_t ARP_IP_CONFLICT_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IP_CONFLICT_DeInit(ARP_COMP_CB *ctx);

/// Fill a track from a packet, all but who had the address; and keep a copy of it for display.
void ARP_IP_CONFLICT_TrackSet(ARP_IP_CONFLICT_TRACK *track, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              uint32_t type, ARP_COMP_CB *ctx);
void ARP_IP_CONFLICT_TrackInsert(const ARP_IP_CONFLICT_TRACK *track, ARP_COMP_CB *ctx);
void ARP_IP_CONFLICT_TrackListFree(ARP_COMP_CB *ctx);

/// True when conflicts between hosts are looked for: some products always do, the others where the VR is configured to.
bool ARP_IP_CONFLICT_IsRemoteChecked(uint32_t vrId, ARP_COMP_CB *ctx);

/// Counts a conflict that its track describes, and reports it unless that was done lately. False when too many others
/// of its type are counted. The second keeps the track, too.
bool ARP_IP_CONFLICT_Count(ARP_IP_CONFLICT_TRACK *track, uint32_t vrfIndex, ARP_COMP_CB *ctx);
void ARP_IP_CONFLICT_Report(ARP_IP_CONFLICT_TRACK *track, uint32_t vrfIndex, ARP_COMP_CB *ctx);

/// Reports a host that claims another's entry.
void ARP_IP_CONFLICT_Check(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                           const ARP_TBL_ENTRY *entry, uint32_t fromL2vpn, ARP_COMP_CB *ctx);

/// The query of the tracks.
uint32_t ARP_IP_CONFLICT_GetTrackInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
