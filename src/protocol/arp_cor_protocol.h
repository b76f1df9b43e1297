#pragma once

// The way of a received packet through its interface, from the first check to the answer. The checks are in
// arp_cor_protocol_packet, and what it does to the table is in learning.

#include "frame/types.h"
#include "mbuf.h"

struct ARP_BD_NODE;
struct ARP_IF_POLICY;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_MAC_UPD_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;
struct ARP_VLAN_NODE;

constexpr uint16_t ARP_FORWARD_REPLY = 6;  // usAnValue of every answer

struct ARP_PROTOCOL_BLOCK {
    uint32_t CurSuppVerdict;  // on the packet that is being handled: ARP_SUPP_SUPPRESS or ARP_SUPP_PASS
    uint16_t TimeoutRate;     // probes allowed in a second under CPU load
    uint16_t TimeoutNum;      // probes sent in this second
    uint16_t tickProbeNum;    // probes sent since the tick began
};

uint32_t ARP_PROTOCOL_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PUB_DeInit(ARP_COMP_CB *ctx);

/// Handles one received packet on the interface of its link; all counting is done when it returns.
uint32_t ARP_PROTOCOL_PUB_ProcArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Offers a reply to the applications that wait for one; `l2vpn` is 1 for a packet with L2VPN information.
uint32_t ARP_PROTOCOL_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t l2vpn, const ARP_PKT_HDR *packet,
                                         ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// 1 when rate suppression applies to the packet, and then its verdict: ARP_SUPP_SUPPRESS or ARP_SUPP_PASS.
uint32_t ARP_PROTOCOL_PRI_IsNeedToSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PRI_SecSuppressArpPkt(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                            ARP_COMP_CB *ctx);

/// 0, or ARP_DROP_SPEED_LIMIT when the verdict on the packet that is being handled drops it; then it is counted too.
uint32_t ARP_PROTOCOL_PRI_CheckCurrSecSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                               ARP_COMP_CB *ctx);

/// 1 when the packet is for the M-LAG peer's interface address and may be answered in its place.
uint32_t ARP_PROTOCOL_CanProcByPeerProxy(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// Asks for an address on the link's interface: broadcast, or to the link's destination MAC. 0: sent or queued.
uint32_t ARP_PROTOCOL_PUB_SendRequestPkt(uint32_t targetIp, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Answers a request, once; the MAC and the VRRP id come from `source`.
uint32_t ARP_PROTOCOL_PUB_SendReplyPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *request, ARP_LINK_INFO *link,
                                       const ARP_IF_POLICY *source, ARP_COMP_CB *ctx);

/// Announces an own address; 0 also when the interface is not to announce it.
uint32_t ARP_PROTOCOL_PUB_SendGratisPkt(ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC &mac, ARP_COMP_CB *ctx);

/// Asks the host of an entry to confirm it.
uint32_t ARP_PROTOCOL_PUB_SendAck(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Completes a static entry without a port from what a packet or a pushed record told.
uint32_t ARP_PROTOCOL_PUB_UpdateShortStaticArp(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_TBL_DATA *data,
                                               uint32_t isReply, ARP_COMP_CB *ctx);

/// The callback of every entry's timer (the entry, 0): probes the entry, or ages it. The entry may be gone afterwards.
void ARP_PROTOCOL_PUB_ProcTimeout(uintptr_t entry, uintptr_t, ARP_COMP_CB *ctx);

/// Lets an entry's timer fire now; and lets one last probe decide about it, of `probeTimes` that others would get.
void ARP_PROTOCOL_TimeOutNow(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_ProbeOnce(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, uint8_t timeoutType, uint32_t probeTimes,
                            ARP_COMP_CB *ctx);

/// A question for an entry found no way out when its turn came: it does not count, and there is another in a second.
void ARP_PROTOCOL_AskAgainSoon(uint32_t ipAddr, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Seconds that an incomplete entry waits for its answer. Counts a miss unless `noPenalty` is 1: ask once per entry.
uint32_t ARP_PROTOCOL_PRI_GetArpFakeExpireTime(ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t noPenalty, ARP_COMP_CB *ctx);

/// A host's MAC moved to another port: its entry follows. A bridge type of 0 takes the VLAN from the record's bridge
/// id, any other its outer VLAN. 0 also when there is no such entry.
uint32_t ARP_PROTOCOL_ProcUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, uint32_t bridgeType,
                                       uint32_t reason, ARP_COMP_CB *ctx);

/// The same for the snooped hosts of a VLAN, for an entry of a bridge domain, and for all hosts with the MAC there.
uint32_t ARP_PROTOCOL_ProcUpdateArpSnpMsg(ARP_VLAN_NODE *vlan, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_ProcBdUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_ProcBdRarpUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_BD_NODE *bd,
                                             ARP_COMP_CB *ctx);

/// Traffic used these entries: their aging starts again.
uint32_t ARP_PROTOCOL_ProcTimeUpdateMsg(const MBUF *buffer, ARP_COMP_CB *ctx);
