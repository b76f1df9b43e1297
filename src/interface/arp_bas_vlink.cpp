/*
 * Binds interfaces to route policies and keeps the policies of a VR as long as an interface refers
 * to them. A configuration record is read into IfVlink or VrVlink; the interface handlers then go
 * through AddPolicy and Unbind, which count references. Each policy is in two containers of its
 * VR, the list `vlinkPolicies` and the tree `vlinkIndex`, and must enter and leave both together.
 * The first policy of a VR opens the route-policy library for it and the last one closes it. All
 * VRs share one access-list handle, which is stored in VR 0.
 */
#include "interface/arp_bas_vlink.h"

#include "acl.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_vr.h"

namespace {

using Policies = ARP_LIST_Each<&ARP_VLINK_POLICY::link>;

uint32_t ComparePolicy(const ARP_VLINK_POLICY &policy, const uint32_t &policyId)
{
    return ARP_RBT_CompareValue(policy.policyId, policyId);
}

using PolicyTree = ARP_RBT<&ARP_VLINK_POLICY::node, ComparePolicy>;

ARP_VLINK_POLICY *FindPolicy(uint32_t vrId, uint32_t policyId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr ? PolicyTree::Find(vr->vlinkIndex, policyId) : nullptr;
}

/// The VR's instance of the route-policy library, when the machine has that, with the access lists that all share.
bool OpenLibrary(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // The shared handle lives in VR 0 whichever VR asks, so that VR is created if need be; without
    // it no policy can be opened.
    ARP_VR_NODE *first = ARP_VR_SearchOrCreateVrNode(0, ctx);
    if (!first) {
        return false;
    }
    const uint32_t memory = ctx->memHandle[ARP_MEM_VLINK];
    if (first->ACLHandle == 0) {
        first->ACLHandle = ACL_Init(memory, ctx->CompCid, "ARP");
        if (first->ACLHandle == 0) {
            return false;
        }
    }
    // A machine without `Initialize` still counts as success: policies are then only counted, and
    // `routePolicy` stays 0. An instance that is already open is kept.
    if (ctx->routePolicy->Initialize && vr->routePolicy == 0) {
        const RTP_PARA parameter = {vr->vrId, first->ACLHandle, memory, ctx->CompCid, 1};
        vr->routePolicy = ctx->routePolicy->Initialize(&parameter);
        return vr->routePolicy != 0;
    }
    return true;
}

void CloseLibrary(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (vr->routePolicy != 0 && ctx->routePolicy->Deinitialize) {
        ctx->routePolicy->Deinitialize(vr->routePolicy);
    }
    vr->routePolicy = 0;
    // The access lists go only when no VR has a policy left. The caller must have emptied its own
    // list before, as this VR is checked like the others.
    for (const ARP_VR_NODE &other : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (other.vlinkPolicies.count != 0) {
            return;
        }
    }
    ARP_VR_NODE *first = ARP_VR_GetVrNode(0, ctx);
    // Zeroing the handle lets the next OpenLibrary call create a new one.
    if (first && first->ACLHandle != 0) {
        ACL_DestroyAll(first->ACLHandle);
        first->ACLHandle = 0;
    }
}

void Report(const char *change, uint32_t result, const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, vr->vrId, ctx, "[ARP]%s Vlink Policy, RetCode = 0x%x", change, result);
}

void CreatePolicyConfig(const ARP_VR_NODE *vr, uint32_t policyId, ARP_COMP_CB *ctx)
{
    const auto create = ctx->routePolicy->CreateConfig;
    // Without an instance there is nobody to tell, and the policy exists only in our own
    // containers. The result is just reported; a failure doesn't undo the policy.
    if (create && vr->routePolicy) {
        Report("Create", create(vr->routePolicy, 0, policyId), vr, ctx);
    }
}

void UpdatePolicyConfig(const ARP_VR_NODE *vr, uint32_t policyId, ARP_COMP_CB *ctx)
{
    const auto update = ctx->routePolicy->UpdateConfig;
    if (update && vr->routePolicy) {
        Report("Update", update(vr->routePolicy, 0, policyId, 1), vr, ctx);
    }
}

void FreePolicy(ARP_VR_NODE *vr, ARP_VLINK_POLICY &policy, ARP_COMP_CB *ctx)
{
    // The library is told while the policy still exists, because its ID is read from the node that
    // is freed below.
    if (ctx->routePolicy->DestroyConfig && vr->routePolicy != 0) {
        Report("Destroy", ctx->routePolicy->DestroyConfig(vr->routePolicy, 0, policy.policyId, 1), vr, ctx);
    }
    PolicyTree::Remove(vr->vlinkIndex, policy);
    ARP_LIST_Free<&ARP_VLINK_POLICY::link>(vr->vlinkPolicies, policy);
}

uint32_t AddPolicy(uint32_t vrId, uint32_t policyId, ARP_COMP_CB *ctx)
{
    // A further interface only raises the count; the library already knows the policy.
    if (ARP_VLINK_POLICY *policy = FindPolicy(vrId, policyId, ctx)) {
        policy->references++;
        return 0;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    auto *policy = vr ? ARP_New<ARP_VLINK_POLICY>(ARP_MEM_VLINK, ctx) : nullptr;
    if (!policy) {
        return ARP_RESULT_FAIL;
    }
    policy->policyId = policyId;
    policy->references = 1;
    ARP_LIST_Add(vr->vlinkPolicies, policy->link);
    PolicyTree::Add(vr->vlinkIndex, *policy, policyId);
    // The policy is in both containers by now, so a failure can be undone by the normal deletion:
    // its single reference goes, and if the VR has no other policy, CloseLibrary clears up what
    // was half opened.
    if (!OpenLibrary(vr, ctx)) {
        ARP_VLINK_POLICY_DeletePolicy(vrId, policyId, ctx);
        return ARP_RESULT_FAIL;
    }
    CreatePolicyConfig(vr, policyId, ctx);
    return 0;
}

// The fields are read by their initializers, so HostReader has to be constructed first, as a base
// class is. Exactly 1 means on; other values mean off.
struct IfVlink : HostReader {
    explicit IfVlink(const uint8_t *record) : HostReader(record, 20) {}

    uint32_t vrId = U32(0), ifIndex = U32(4), policyId = U32(8);
    bool on = U32(12) == 1;
};

struct VrVlink : HostReader {
    explicit VrVlink(const uint8_t *record) : HostReader(record, 8) {}

    uint32_t vrId = U32(0);
    bool on = U32(4) == 1;
};

// The policy ID is needed for the deletion, so the interface's fields are reset after it. Calling
// this for an interface without a policy only sets the flag to off.
void Unbind(ARP_IFNET *ifnet, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ifnet->VlinkPolicyId != ARP_VLINK_NO_POLICY) {
        ARP_VLINK_POLICY_DeletePolicy(vrId, ifnet->VlinkPolicyId, ctx);
    }
    ifnet->VlinkFlag = ARP_VLINK_OFF;
    ifnet->VlinkPolicyId = ARP_VLINK_NO_POLICY;
}

}  // namespace

void ARP_VLINK_POLICY_DeletePolicy(uint32_t vrId, uint32_t policyId, ARP_COMP_CB *ctx)
{
    ARP_VLINK_POLICY *policy = FindPolicy(vrId, policyId, ctx);
    if (!policy) {
        return;
    }
    // With three interfaces bound, two deletions bring the count to 1; the third skips this branch
    // and frees the policy.
    if (policy->references > 1) {
        policy->references--;
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    FreePolicy(vr, *policy, ctx);
    if (vr->vlinkPolicies.count == 0) {
        CloseLibrary(vr, ctx);
    }
}

void ARP_VLINK_POLICY_DeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    // Policies go whatever their reference count. The loop frees the policy it stands on, which
    // ARP_LIST_Each has to allow. An interface may still hold the ID of such a policy; deleting it
    // later finds nothing and returns.
    for (ARP_VLINK_POLICY &policy : Policies(vr->vlinkPolicies)) {
        FreePolicy(vr, policy, ctx);
    }
    CloseLibrary(vr, ctx);
}

uint32_t ARP_SH_CFG_Create_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const IfVlink wanted(record);
    if (!wanted.on) {
        // Switching off never creates an interface, since one that is unknown has nothing to undo.
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(wanted.ifIndex, ctx)) {
            Unbind(ifnet, wanted.vrId, ctx);
        }
        return 0;
    }
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&wanted.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    // Example: an interface bound to policy 5 is told 7. Unbind gives up the reference to 5 and
    // leaves no policy, the flag becomes ARP_VLINK_WITH_POLICY, and AddPolicy takes a reference to
    // 7.
    if (wanted.policyId != ifnet->VlinkPolicyId) {
        Unbind(ifnet, wanted.vrId, ctx);
    }
    ifnet->VlinkFlag = wanted.policyId == ARP_VLINK_NO_POLICY ? ARP_VLINK_ON : ARP_VLINK_WITH_POLICY;
    // A repeated record ends here and must not count a second reference. So does a change to no
    // policy, as Unbind has just stored that value.
    if (wanted.policyId == ifnet->VlinkPolicyId) {
        return 0;
    }
    if (wanted.policyId != ARP_VLINK_NO_POLICY && AddPolicy(wanted.vrId, wanted.policyId, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    // Stored only once the reference is held. After a failed AddPolicy the interface still has no
    // policy, so the same record can be tried again.
    ifnet->VlinkPolicyId = wanted.policyId;
    return 0;
}

uint32_t ARP_SH_CFG_Delete_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const IfVlink removed(record);
    ARP_IFNET *ifnet = removed.on ? ARP_IFNET_GetIfByIfIndex(removed.ifIndex, ctx) : nullptr;
    // A deletion that names another policy than the current one is ignored, so a late one can't
    // undo a newer binding.
    if (ifnet && ifnet->VlinkPolicyId == removed.policyId) {
        Unbind(ifnet, removed.vrId, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Info_IfVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const IfVlink changed(record);
    // Only a policy that is in use is updated in the library. Finding it also proves that the VR
    // exists.
    if (changed.on && FindPolicy(changed.vrId, changed.policyId, ctx)) {
        UpdatePolicyConfig(ARP_VR_GetVrNode(changed.vrId, ctx), changed.policyId, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VrVlink told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    // Switching on may create the VR; switching off leaves an unknown VR alone. Hence only a
    // missing VR while switching on is a failure.
    ARP_VR_NODE *vr = told.on ? ARP_VR_SearchOrCreateVrNode(told.vrId, ctx) : ARP_VR_GetVrNode(told.vrId, ctx);
    if (vr) {
        vr->VlinkFlag = told.on;
    }
    return told.on && !vr ? ARP_RESULT_FAIL : 0;
}

uint32_t ARP_SH_CFG_Delete_SysVlink(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VrVlink told(record);
    // A deletion of a setting that was off changes nothing, and boards other than the mainboard
    // ignore it.
    const bool applies = ARP_Partner_IsMainboard(ctx) && told.on;
    if (ARP_VR_NODE *vr = applies ? ARP_VR_GetVrNode(told.vrId, ctx) : nullptr) {
        vr->VlinkFlag = 0;
    }
    return 0;
}
