#pragma once

// Hosts that use an address or a MAC of ours: addresses are defended, and alarms tell of them.

#include "cmf.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// Another host claims an address of an interface. Lives until the host was silent for some seconds.
struct ARP_IP_CONFLICT_NODE {
    DUX_RBT_NODE node;  // the interface's, by address
    uint32_t ifIndex;
    uint32_t ipAddr;
    uint16_t peVid, ceVid;
    uint16_t hardType, protoType;  // of the last claim, as all that follows: the answer takes them over
    uint8_t hardLen, protoLen;
    ARP_MAC mac;
    uint32_t vlanOrBdId;
    uint32_t workIfIndex;
    uint32_t flowId;
    uint32_t lastSecond;
    uint32_t count;       // of claims
    uint32_t suppressed;  // those that were not answered at once
    uint32_t alarmSecond;
    uintptr_t timer;
};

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
};

constexpr uint32_t ARP_DUP_MAC_SECONDS = 180;

struct ARP_DUP_MAC_BLOCK {
    ARP_LIST nodes;  // ARP_DUP_MAC_NODE, oldest first; at most spec->dupMacBackupLimit
    DUX_RBT_TREE byKey;
};

uint32_t ARP_DupMac_Init(ARP_COMP_CB *ctx);
uint32_t ARP_DupMac_DeInit(ARP_COMP_CB *ctx);

/// Records that the packet's sender uses an address of ours.
uint32_t ARP_PROTOCOL_FUNC_DealDupMac(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
ARP_DUP_MAC_NODE *ARP_PROTOCOL_FUNC_GetMacDupRecord(const ARP_DUP_MAC_RECORD *record, ARP_COMP_CB *ctx);

/// The record behind this one in the order of their keys, whether this one still exists or not; null behind the last.
ARP_DUP_MAC_NODE *ARP_DUP_GetNextTblByKey(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx);

/// Keep and forget a record as the primary board told it: nobody else hears of it.
void ARP_PROTOCOL_FUNC_KeepDupMac(const ARP_DUP_MAC_RECORD &record, uint32_t remainingSeconds, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_ForgetDupMac(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx);

/// Forgets those of a VR.
uint32_t ARP_PROTOCOL_FUNC_DelVrDupItem(uint32_t vrId, ARP_COMP_CB *ctx);

/// Every second on the primary board; and once when a board becomes primary.
void ARP_PROTOCOL_FUNC_ExprireDupMac(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RenewDupMacTime(ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_FUNC_GetDupMacInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);

/// Alarms of too many entries, and of their end: in the component, dynamic ones, suppression hosts.
void ARP_PROTOCOL_FUNC_AlarmExceedEntries(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ARP_COMP_CB *ctx);

/// Another host claims an address of ours: the conflict when the caller has to defend it, or null. The caller then
/// announces the address and logs with `first` 1.
ARP_IP_CONFLICT_NODE *ARP_PROTOCOL_FUNC_CheckSendConflictPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                                             const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PUB_SendReplyGratisPkt(const ARP_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_LogIpConflict(uint32_t first, ARP_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx);

/// Reports a conflict that address detection found.
void ARP_PROTOCOL_FUNC_IP_CONFLICT_Check(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                         ARP_COMP_CB *ctx);

/// Raises the alarm of a packet that was dropped for the interface's own MAC; nothing for other reasons.
void ARP_PROTOCOL_FUNC_AlarmConflictProc(uint32_t dropCode, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                         const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Clear and forget conflicts over own addresses: those of an interface, all, and those of addresses that it lost.
void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RemoveAllConflictNodes(ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIpAddr(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ARP_IFNET *ifnet, uint32_t clearCause, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacIpConflictNode4IfIpChg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx);
