#include "interface/dependent_vlans.h"

#include <bitset>
#include <span>

#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "table/removal_causes.h"
#include "table/walk.h"

namespace {

using SubVlans = ARP_LIST_Each<&ARP_VLAN_NODE::superLink>;

/// Subscribes or unsubscribes VLANs of one VR in as few messages as that takes, the last one at its end.
class Batch {
public:
    Batch(uint32_t operation, uint32_t vrId, ARP_COMP_CB *ctx)
        : operation_(operation), vrId_(vrId), possible_(ARP_IFM_SubCondOK(ctx)), ctx_(ctx)
    {
    }

    ~Batch()
    {
        Send();
    }

    Batch(const Batch &) = delete;
    Batch &operator=(const Batch &) = delete;

    void Add(ARP_VLAN_NODE &vlan)
    {
        if (!possible_) {
            return;
        }
        vlan.unSubflag = operation_ == ARP_IFM_UNSUBSCRIBE;
        if (count_ == ARP_IFM_KEYS_AT_ONCE) {
            Send();
        }
        vlanIds_[count_++] = vlan.VlanID;
    }

    /// Only those that the interface manager ever told of.
    void AddUnneeded(ARP_VLAN_NODE &vlan)
    {
        if (ARP_VLAN_IsNeedSubIfm(&vlan, ctx_)) {
            return;
        }
        ARP_VLAN_EndMemberships(&vlan, ctx_);
        if (vlan.SubsStatus != 0) {
            Add(vlan);
        }
    }

private:
    void Send()
    {
        if (count_ > 0) {
            ARP_IFM_BatchSubscribeByVlan(operation_, vrId_, vlanIds_, count_, ctx_);
            count_ = 0;
        }
    }

    const uint32_t operation_, vrId_;
    const bool possible_;
    ARP_COMP_CB *const ctx_;
    uint32_t count_ = 0;
    uint16_t vlanIds_[ARP_IFM_KEYS_AT_ONCE];
};

ARP_VLAN_NODE *SuperOf(const ARP_VLAN_NODE &sub, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {sub.SuperVlanId, sub.VrId};
    return ARP_VLAN_GetVlan(&key, ctx);
}

/// These VLANs are about to stand behind another one, or none (0): the interfaces that served them forget their hosts.
/// Each looks through its hosts once, however many VLANs it loses.
void ForgetHosts(uint32_t vrId, std::span<const uint16_t> vlanIds, uint16_t next, ARP_COMP_CB *ctx)
{
    std::bitset<1 << 16> lost, losers;
    for (const uint16_t vlanId : vlanIds) {
        const ARP_VLAN_KEY key = {vlanId, vrId};
        const ARP_VLAN_NODE *sub = ARP_VLAN_GetVlan(&key, ctx);
        if (sub && sub->SuperVlanId != next) {
            lost.set(vlanId);
            losers.set(sub->SuperVlanId);
        }
    }
    for (uint16_t vlanId = 1; vlanId <= ARP_VLAN_MAX; vlanId++) {
        const ARP_VLAN_KEY key = {vlanId, vrId};
        if (const ARP_VLAN_NODE *super = losers[vlanId] ? ARP_VLAN_GetVlan(&key, ctx) : nullptr) {
            ARP_TABLE_DelTblBySubVlans(super, lost, ctx);
        }
    }
}

/// A VLAN may have sub-VLANs and subordinate ones: `attribute` tells which.
bool HasAny(const ARP_VLAN_NODE &vlan, uint16_t attribute)
{
    for (const ARP_VLAN_NODE &sub : SubVlans(vlan.subVlans)) {
        if (sub.VlanAttr & attribute) {
            return true;
        }
    }
    return false;
}

/// Forwarding engines hear of the hosts behind a principal VLAN's interface with its VLAN, of others with their own.
void TellVlanAnew(const ARP_VLAN_NODE &principal, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(principal.IfIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType != ARP_TBL_TYPE_IF && ARP_ENTRY_Vlan(entry) != ifnet->IfVlanID) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_FES, ifnet, ctx);
        }
    });
}

}  // namespace

bool ARP_VLAN_IsSubVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(key, ctx);
    return vlan && (vlan->VlanAttr & ARP_VLAN_SUB);
}

bool ARP_VLAN_IsInSuperVlan(const ARP_VLAN_NODE &vlan, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_NODE *super = SuperOf(vlan, ctx);
    return super && (super->VlanAttr & ARP_VLAN_SUPER);
}

void ARP_VLAN_LinkSubVlanToVlan(ARP_VLAN_NODE *sub, ARP_VLAN_NODE *super, ARP_COMP_CB *ctx)
{
    if (ARP_VLAN_NODE *previous = SuperOf(*sub, ctx)) {
        ARP_LIST_Remove(previous->subVlans, sub->superLink);
    }
    sub->SuperVlanId = super->VlanID;
    ARP_VLAN_NoteIf(*sub, super->IfIndex != 0);
    ARP_LIST_AddFirst(super->subVlans, sub->superLink);
}

void ARP_VLAN_ReleaseSubVlanFromVlan(ARP_VLAN_NODE *sub, ARP_COMP_CB *ctx)
{
    if (ARP_VLAN_NODE *super = SuperOf(*sub, ctx)) {
        ARP_LIST_Remove(super->subVlans, sub->superLink);
    }
    sub->SuperVlanId = 0;
    ARP_VLAN_NoteIf(*sub, false);
}

void ARP_VLAN_ReleaseAllSubVlan(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx)
{
    for (ARP_VLAN_NODE &sub : SubVlans(super->subVlans)) {
        ARP_VLAN_ReleaseSubVlanFromVlan(&sub, ctx);
    }
}

void ARP_VLAN_SubIfmSubVlanList(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx)
{
    constexpr uint8_t IN_FORCE = 2;
    Batch batch(ARP_IFM_SUBSCRIBE, super->VrId, ctx);
    for (ARP_VLAN_NODE &sub : SubVlans(super->subVlans)) {
        if (sub.SubsStatus != IN_FORCE || sub.unSubflag != 0) {
            batch.Add(sub);
        }
    }
}

void ARP_VLAN_UnSubIfmSubVlanList(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx)
{
    Batch batch(ARP_IFM_UNSUBSCRIBE, super->VrId, ctx);
    for (ARP_VLAN_NODE &sub : SubVlans(super->subVlans)) {
        batch.AddUnneeded(sub);
    }
}

uint32_t ARP_VLAN_AddSubVlan(ARP_VLAN_NODE *super, const uint16_t *vlanIds, uint32_t count, ARP_COMP_CB *ctx)
{
    ForgetHosts(super->VrId, {vlanIds, count}, super->VlanID, ctx);
    for (uint32_t i = 0; i < count; i++) {
        const ARP_VLAN_KEY key = {vlanIds[i], super->VrId};
        ARP_VLAN_NODE *sub = ARP_VLAN_SearchOrCreateVlan(&key, ctx);
        if (!sub) {
            return ARP_RESULT_FAIL;
        }
        sub->VlanAttr |= ARP_VLAN_SUB;
        ARP_VLAN_LinkSubVlanToVlan(sub, super, ctx);
    }
    if (super->VlanAttr & ARP_VLAN_HAS_IF) {
        Batch batch(ARP_IFM_SUBSCRIBE, super->VrId, ctx);
        for (uint32_t i = 0; i < count; i++) {
            const ARP_VLAN_KEY key = {vlanIds[i], super->VrId};
            batch.Add(*ARP_VLAN_GetVlan(&key, ctx));
        }
    }
    return 0;
}

void ARP_VLAN_DelSubVlan(ARP_VLAN_NODE *super, const uint16_t *vlanIds, uint32_t count, ARP_COMP_CB *ctx)
{
    ForgetHosts(super->VrId, {vlanIds, count}, 0, ctx);
    Batch batch(ARP_IFM_UNSUBSCRIBE, super->VrId, ctx);
    for (uint32_t i = 0; i < count; i++) {
        const ARP_VLAN_KEY key = {vlanIds[i], super->VrId};
        ARP_VLAN_NODE *sub = ARP_VLAN_GetVlan(&key, ctx);
        if (!sub) {
            continue;
        }
        if (sub->IpPoolAddrBeg == 0 && sub->IpPoolAddrEnd == 0) {
            sub->VlanAttr &= static_cast<uint16_t>(~ARP_VLAN_SUB);
        }
        ARP_VLAN_ReleaseSubVlanFromVlan(sub, ctx);
        batch.AddUnneeded(*sub);
        ARP_VLAN_CheckAndDelVlan(sub, ctx);
    }
}

ARP_VLAN_NODE *ARP_VLAN_AddSuperVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *super = ARP_VLAN_SearchOrCreateVlan(key, ctx);
    if (super) {
        super->VlanAttr |= ARP_VLAN_SUPER;
    }
    return super;
}

void ARP_VLAN_DelSuperVlan(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx)
{
    if (!HasAny(*super, ARP_VLAN_SUB)) {
        super->VlanAttr &= static_cast<uint16_t>(~ARP_VLAN_SUPER);
        ARP_VLAN_CheckAndDelVlan(super, ctx);
    }
}

ARP_VLAN_NODE *ARP_VLAN_AddMuxVlanP(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *principal = ARP_VLAN_SearchOrCreateVlan(key, ctx);
    if (principal && !(principal->VlanAttr & ARP_VLAN_MUX_PRINCIPAL)) {
        principal->VlanAttr |= ARP_VLAN_MUX_PRINCIPAL;
        TellVlanAnew(*principal, ctx);
    }
    return principal;
}

void ARP_VLAN_DelMuxVlanP(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *principal = ARP_VLAN_GetVlan(key, ctx);
    if (principal && !HasAny(*principal, ARP_VLAN_MUX_SUBORDINATE) && (principal->VlanAttr & ARP_VLAN_MUX_PRINCIPAL)) {
        principal->VlanAttr &= static_cast<uint16_t>(~ARP_VLAN_MUX_PRINCIPAL);
        TellVlanAnew(*principal, ctx);
        ARP_VLAN_CheckAndDelVlan(principal, ctx);
    }
}

void ARP_VLAN_AddMuxVlanS(ARP_VLAN_NODE *principal, const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *subordinate = ARP_VLAN_SearchOrCreateVlan(key, ctx);
    if (subordinate) {
        const ARP_VLAN_KEY previous = {subordinate->SuperVlanId, key->vrId};
        ForgetHosts(key->vrId, {&key->vlanId, 1}, principal->VlanID, ctx);
        subordinate->VlanAttr |= ARP_VLAN_MUX_SUBORDINATE;
        ARP_VLAN_LinkSubVlanToVlan(subordinate, principal, ctx);
        ARP_VLAN_SubIfm(subordinate, ctx);
        ARP_VLAN_DelMuxVlanP(&previous, ctx);  // unless it has others
    }
}

void ARP_VLAN_DelMuxVlanS(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *subordinate = ARP_VLAN_GetVlan(key, ctx);
    if (!subordinate || !SuperOf(*subordinate, ctx)) {
        return;
    }
    ForgetHosts(key->vrId, {&key->vlanId, 1}, 0, ctx);
    subordinate->VlanAttr &= static_cast<uint16_t>(~ARP_VLAN_MUX_SUBORDINATE);
    ARP_VLAN_ReleaseSubVlanFromVlan(subordinate, ctx);
    ARP_VLAN_UnSubIfm(subordinate, ctx);
    ARP_VLAN_CheckAndDelVlan(subordinate, ctx);
}
