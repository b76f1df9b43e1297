#pragma once

// What the forwarding engine tells of known hosts: their MAC moved, or they were heard of. Their ARP packets: learning.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_IFNET;
struct ARP_MAC_UPD_INFO;
struct ARP_VLAN_NODE;
struct MBUF;

/// A host's MAC moved to another port: its entry follows. A bridge type of 0 takes the VLAN from the record's bridge
/// id, any other its outer VLAN. 0 also when there is no such entry.
void ARP_PROTOCOL_ProcUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, uint32_t bridgeType,
                                   uint32_t reason, ARP_COMP_CB *ctx);

/// The same for the snooped hosts of a VLAN, for an entry of a bridge domain, and for all hosts with the MAC there.
void ARP_PROTOCOL_ProcUpdateArpSnpMsg(ARP_VLAN_NODE *vlan, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_ProcBdUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_ProcBdRarpUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_BD_NODE *bd,
                                         ARP_COMP_CB *ctx);

/// Traffic used these entries: their aging starts again.
void ARP_PROTOCOL_ProcTimeUpdateMsg(const MBUF *buffer, ARP_COMP_CB *ctx);
