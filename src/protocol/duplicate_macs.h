#pragma once

// The MACs of hosts that claim an address of ours, for the forwarding engine to act on.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct CMF_QUERY;

/// A host that claimed one of our addresses. Two are the same when vlanOrBdId, vrId, bridgeKind and mac are.
struct ARP_DUP_MAC_RECORD {
    uint32_t vrId;
    uint32_t workIfIndex;
    uint32_t ipAddr;
    ARP_MAC mac;
    uint8_t bridgeKind;  // 1 VLAN, 2 bridge domain, 0 others
    uint32_t vlanOrBdId;
    uint32_t encapId;
    uint32_t tunnelSrcIp;
    uint32_t tunnelDstIp;

    bool operator==(const ARP_DUP_MAC_RECORD &) const = default;
};

struct ARP_DUP_MAC_NODE {
    ARP_LINK link;
    DUX_RBT_NODE node;  // by what makes two the same
    ARP_DUP_MAC_RECORD record;
    uint32_t startSecond;  // when the next one was right
    uint32_t remainingSeconds;
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

constexpr uint32_t ARP_DUP_MAC_SECONDS = 180;

struct ARP_DUP_MAC_BLOCK {
    ARP_LIST nodes;  // ARP_DUP_MAC_NODE, oldest first; at most spec->dupMacBackupLimit
    DUX_RBT_TREE byKey;
};

uint32_t ARP_DupMac_Init(ARP_COMP_CB *ctx);
uint32_t ARP_DupMac_DeInit(ARP_COMP_CB *ctx);

/// Records that the packet's sender uses an address of ours.
void ARP_PROTOCOL_FUNC_DealDupMac(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
ARP_DUP_MAC_NODE *ARP_PROTOCOL_FUNC_GetMacDupRecord(const ARP_DUP_MAC_RECORD *record, ARP_COMP_CB *ctx);

/// The record behind this one in the order of their keys, whether this one still exists or not; null behind the last.
ARP_DUP_MAC_NODE *ARP_DUP_GetNextTblByKey(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx);

/// Keep and forget a record as the primary board told it: nobody else hears of it.
void ARP_PROTOCOL_FUNC_KeepDupMac(const ARP_DUP_MAC_RECORD &record, uint32_t remainingSeconds, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_ForgetDupMac(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx);

/// Forgets those of a VR.
void ARP_PROTOCOL_FUNC_DelVrDupItem(uint32_t vrId, ARP_COMP_CB *ctx);

/// Every second on the primary board; and once when a board becomes primary.
void ARP_PROTOCOL_FUNC_ExprireDupMac(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RenewDupMacTime(ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_FUNC_GetDupMacInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
