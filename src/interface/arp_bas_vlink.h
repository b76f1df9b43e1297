#pragma once

#include "cmf.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;
struct ARP_VR_NODE;

/// Which virtual addresses are detected; interfaces refer to it.
struct ARP_VLINK_POLICY {
    ARP_LINK link;
    uint32_t policyId;
    uint32_t references;
};

/// The virtual addresses that an interface detects.
struct ARP_VIPDETCT_BLOCK {
    DUX_RBT_TREE nodes;  // ARP_VIPDETCT_NODE, by address
};

struct ARP_VIPDETCT_NODE {
    DUX_RBT_NODE node;
    uint32_t ipAddr;
    uint8_t requests;
    uintptr_t timer;
};

uint32_t ARP_VLINK_POLICY_DeletePolicy(uint32_t vrId, uint32_t policyId, ARP_COMP_CB *ctx);
uint32_t ARP_VLINK_POLICY_DeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
uint32_t ARP_VLINK_VIPDETCT_Init(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_DelInit(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Detects an entry's address, at once or by and by; forgets a deleted one; starts with every entry of a port.
void ARP_VLINK_VIPDETCT_Add(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t immediately, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_ProcTblDel(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_ProcPortDetctEn(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_RecvPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Configuration of host routes: by interface, and for a whole VR.
uint32_t ARP_SH_CFG_Create_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Info_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
