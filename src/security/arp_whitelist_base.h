#pragma once

// Addresses, mostly of routing peers, whose entries don't expire. They may be learnt where an interface is full, too.

#include "cmf.h"
#include "dux.h"
#include "frame/types.h"

struct ARP_IF_DETECT_INFO;
struct ARP_TBL_ENTRY;

struct ARP_PEER_KEY {
    uint32_t vrId, peerIndex;
};

/// A peer that named an address.
struct ARP_PEER_INDEX {
    DUX_RBT_NODE node;
    ARP_PEER_KEY key;
};

/// An address whose entries must survive.
struct ARP_PEER_ADDR {
    DUX_RBT_NODE node;
    uint32_t ipAddr;
    DUX_RBT_TREE peers;  // ARP_PEER_INDEX; never empty
};

struct ARP_WHITELIST_BLOCK {
    DUX_RBT_TREE addresses;  // ARP_PEER_ADDR
};

uint32_t ARP_Whitelist_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Whitelist_DeInit(ARP_COMP_CB *ctx);

/// 0 when the entry's address is whitelisted and was renewed; otherwise the caller lets it expire.
uint32_t ARP_Whitelist_Tbl_DynNotExpire(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx);

/// True when the address is whitelisted on the interface.
bool ARP_WhiteList_CanAdd(uint32_t ipAddr, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Configuration of the addresses whose entries don't expire.
uint32_t ARP_Whitelist_CMF_Set(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_Whitelist_CMF_Del(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
