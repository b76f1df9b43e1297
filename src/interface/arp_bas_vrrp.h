#pragma once

// Virtual addresses that were configured on interfaces, and groups whose members answer in turn. Which of them we
// answer for now, and with which MAC: table/arp_bas_policy.

#include "cmf.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

/// A virtual address that was configured on an interface.
struct ARP_VRRP_VIP_NODE {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t ipAddr;
    uint8_t vrrpId;
};

/// A load-balancing group: its members answer in turn.
constexpr uint8_t ARP_LBRG_MASTER = 2;

struct ARP_LBRG_ENTRY {
    ARP_LINK link;
    uint8_t groupId;
    uint8_t state;     // ARP_LBRG_MASTER, others: another device is it
    ARP_LIST members;  // ARP_LBRG_MEMBER, newest first
};

struct ARP_LBRG_MEMBER {
    ARP_LINK link;
    uint8_t vrrpId;
};

/// The virtual address that was configured on the interface, or null.
const ARP_VRRP_VIP_NODE *ARP_IFNET_FindVip(const ARP_IFNET *ifnet, uint32_t ipAddr);
void ARP_IFNET_DestoryVipCfg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_DestoryLbrgEntry(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
ARP_LBRG_ENTRY *ARP_IFNET_LookUpLbrgNode(const ARP_IFNET *ifnet, uint8_t groupId, ARP_COMP_CB *ctx);

/// The n-th member, counted from 1; null beyond the last one.
ARP_LBRG_MEMBER *ARP_IFNET_GetLbrgMemNodeByNum(const ARP_LBRG_ENTRY *group, uint32_t number, ARP_COMP_CB *ctx);

/// Configuration of virtual addresses and load-balancing groups.
uint32_t ARP_SH_CFG_Create_VrrpVip(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_VrrpVip(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_LbrgEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_LbrgEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_LbrgMem(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_LbrgMem(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
