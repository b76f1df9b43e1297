#pragma once

// Addresses, mostly of routing peers, whose entries don't expire. They may be learnt where an interface is full, too.

#include "cmf.h"
#include "dux.h"
#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;
struct ARP_IF_DETECT_INFO;
struct ARP_TBL_ENTRY;

/// Addresses whose entries must survive, each with the peers that named it.
struct ARP_WHITELIST_BLOCK {
    DUX_RBT_TREE addresses;
};

uint32_t ARP_Whitelist_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Whitelist_DeInit(ARP_COMP_CB *ctx);

/// 0 when the entry's address is whitelisted and was renewed; otherwise the caller lets it expire.
uint32_t ARP_Whitelist_Tbl_DynNotExpire(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx);

/// 1 when the address is whitelisted on the interface.
uint32_t ARP_WhiteList_CanAdd(uint32_t ipAddr, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Configuration of the addresses whose entries don't expire.
uint32_t ARP_Whitelist_CMF_Set(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_Whitelist_CMF_Del(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Display of the addresses.
uint32_t ARP_MNT_WhitelistInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
