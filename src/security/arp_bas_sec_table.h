#pragma once

// Guards learnt entries. A host's new MAC counts at once, unless the interface holds on to the old one (ARP_FIX) or
// learns strictly (strict_learning). One that believes replies only to its own requests keeps others back while it
// probes the old MAC.

#include "table/arp_bas_table.h"

/// A reply that strict learning holds back until the entry's probing ends.
struct ARP_SEC_REPLY_PKT_NODE {
    DUX_RBT_NODE node;  // by interface, then address
    uint32_t ifIndex;
    uint32_t ipAddr;
    ARP_TBL_DATA data;
};

/// How firmly an interface holds on to what was learnt. Other values refuse every change.
enum ARP_FIX : uint8_t {
    ARP_FIX_OFF = 0,
    ARP_FIX_ALL = 1,
    ARP_FIX_MAC = 2,
    ARP_FIX_SEND_ACK = 3,  // after a change none for a minute; then replies count, and requests have the holder probed
};

struct ARP_SEC_TABLE_BLOCK {
    ARP_LIST waitAcks;  // ARP_SEC_WAIT_ACK_NODE, oldest first
    uintptr_t waitAckTimer;
    DUX_RBT_TREE replies;  // ARP_SEC_REPLY_PKT_NODE
};

uint32_t ARP_SEC_TL_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SEC_TL_PUB_DeInit(ARP_COMP_CB *ctx);
void ARP_SEC_ForgetWaitAcks(ARP_COMP_CB *ctx);
uint32_t ARP_SEC_ReplyPkt_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SEC_ReplyPkt_DeInit(ARP_COMP_CB *ctx);

/// Forgets who wants the address of an entry: it was settled.
void ARP_SEC_DelWaitAckNodeByKey(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Another place or MAC claims the address of an entry. Its holder is probed as for its age, and then everybody: while
/// it answers it keeps the entry, which may else be gone afterwards. Only what was learnt here can be probed so.
bool ARP_SEC_CanAskHolder(const ARP_TBL_ENTRY *entry);
void ARP_SEC_AskHolder(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Probes an entry's old MAC before a new one takes its place, and then the new one.
void ARP_SEC_Confirm(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx);

/// 1 when the interface's fixing rules let the entry change, else 0.
uint32_t ARP_SEC_CheckArpFixCfg(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData,
                                uint32_t isPlainReply, ARP_COMP_CB *ctx);

/// The reply that is kept for an address, or null; the first of an interface, or else one of a later interface.
ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_Search(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);
ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_GetFirstMatchNode(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Keeps a reply for an entry; null when one is kept already, or without memory.
ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_Create(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData,
                                                ARP_COMP_CB *ctx);
void ARP_SEC_ReplyPkt_Delete(ARP_SEC_REPLY_PKT_NODE *reply, ARP_COMP_CB *ctx);

/// Drops the reply that is kept for an address or entry.
void ARP_SEC_ReplyPkt_SearchAndDelete(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_SEC_ReplyPkt_DeleteByUpdatingArpTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
