#pragma once

// Host routes for the hosts behind an interface: route policies, and who of them uses the virtual gateway.

#include "cmf.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_VR_NODE;

/// A route policy that describes the hosts behind interfaces.
struct ARP_VLINK_POLICY {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t policyId;
    uint32_t references;  // interfaces bound to it
};

/// The hosts of an interface that are being asked whether they use the virtual gateway.
struct ARP_VIPDETCT_BLOCK {
    DUX_RBT_TREE nodes;
};

constexpr uint32_t ARP_VLINK_NO_POLICY = 0xFFFFFFFF;

/// `VlinkFlag` of an interface.
enum ARP_VLINK : uint8_t { ARP_VLINK_OFF, ARP_VLINK_ON, ARP_VLINK_WITH_POLICY };

/// An interface no longer refers to a policy; a VR goes with all of its policies.
void ARP_VLINK_POLICY_DeletePolicy(uint32_t vrId, uint32_t policyId, ARP_COMP_CB *ctx);
void ARP_VLINK_POLICY_DeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Configuration of the policies of interfaces, and of the feature in a VR.
uint32_t ARP_SH_CFG_Create_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Info_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
