#pragma once

// Strict learning: hosts are believed only when they answer the device's own requests. What a VR counts of packets
// stands here, too.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_PKT_HDR;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// Whether hosts are believed on an interface only when they answer.
bool ARP_STRICT_IsOn(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// An address was asked for that may have no entry: where only answers teach, its answer does.
void ARP_STRICT_ExpectAnswer(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Whether a reply or an announcement may update an entry: 0 yes, 0x4000C kept for later, 0x50038 no.
uint32_t ARP_SEC_PROTOCOL_CheckReplyStrictLearn(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry,
                                                const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx);

/// Whether a packet's sender may be learnt: yes, no, only as the answer to an own request.
constexpr uint32_t ARP_STRICT_LEARN = 0x40006, ARP_STRICT_REFUSE = 0x40007, ARP_STRICT_ANSWERS_ONLY = 0x4000B;
uint32_t ARP_SEC_PROTOCOL_CheckStrictLearn(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Asks the sender of a packet back, so that its answer can be learnt. Where an entry is held, its holder is probed
/// first. The entry may be gone afterwards.
void ARP_SEC_PROTOCOL_SndRqstForStrictLearn(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_TBL_ENTRY *entry,
                                            const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx);

/// What a VR counts.
enum ARP_SEC_STAT_KIND : uint32_t {
    ARP_SEC_STAT_RCV = 1,
    ARP_SEC_STAT_MISS = 2,
    ARP_SEC_STAT_LEARNT = 3,
    ARP_SEC_STAT_NO_ROOM = 4,  // an entry that a limit refused
    ARP_SEC_STAT_PKT_LIMIT = 5,
    ARP_SEC_STAT_BAD_PKT = 7,
    ARP_SEC_STAT_DROP = 8,
    ARP_SEC_STAT_MISS_LIMIT = 9,
    ARP_SEC_STAT_MISS_DROP = 10,
    ARP_SEC_STAT_SND_REQUEST = 11,
    ARP_SEC_STAT_SND_REPLY = 12,
    ARP_SEC_STAT_SND_GRATUITOUS = 13,
    ARP_SEC_STAT_SND = 14,
    ARP_SEC_STAT_MAC_MISMATCH = 15,
    ARP_SEC_STAT_RCV_REQUEST = 16,
    ARP_SEC_STAT_RCV_REPLY = 17,
    ARP_SEC_STAT_RCV_GRATUITOUS = 18,
};

void ARP_SEC_PROTOCOL_PUB_CntArpStat(uint32_t vrId, uint32_t kind, ARP_COMP_CB *ctx);
void ARP_SEC_PROTOCOL_PUB_ResetArpStat(uint32_t vrId, ARP_COMP_CB *ctx);

/// True when a host with this outer VLAN may be learnt on the interface.
bool ARP_SEC_PUB_CheckIfnetEthTag(const ARP_IFNET *ifnet, uint16_t peVlan, ARP_COMP_CB *ctx);
