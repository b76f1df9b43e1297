/*
 * Keeps the virtual addresses and load-balancing groups that were configured on an interface. Each
 * handler reads its record once, looks up the interface and changes what hangs on it. An address
 * is in both the list `vips` and the tree `vipTree`, which must agree: the tree finds one address,
 * the list serves walks. Groups are in a list, and each owns a list of members, so a member can be
 * added only after its group. The group handlers also subscribe to VRRP state while an interface
 * has groups, and unsubscribe when it has none.
 */
#include "interface/arp_bas_vrrp.h"

#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/gateway_users.h"

namespace {

using Vips = ARP_LIST_Each<&ARP_VRRP_VIP_NODE::link>;
using Groups = ARP_LIST_Each<&ARP_LBRG_ENTRY::link>;
using Members = ARP_LIST_Each<&ARP_LBRG_MEMBER::link>;

uint32_t CompareVip(const ARP_VRRP_VIP_NODE &vip, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(vip.ipAddr, ipAddr);
}

using VipTree = ARP_RBT<&ARP_VRRP_VIP_NODE::node, CompareVip>;

// ---- records of settings, read once

struct VirtualAddress : HostReader {
    // The record has 16 bytes, of which 0 to 3, 4 and 8 to 11 are used.
    explicit VirtualAddress(const uint8_t *record) : HostReader(record, 16) {}

    uint32_t ifIndex = U32(0);
    uint8_t vrrpId = U8(4);
    uint32_t ipAddr = U32(8);
};

struct Group : HostReader {
    explicit Group(const uint8_t *record) : HostReader(record, 5) {}

    uint32_t ifIndex = U32(0);
    uint8_t groupId = U8(4);
};

struct Member : HostReader {
    explicit Member(const uint8_t *record) : HostReader(record, 6) {}

    uint32_t ifIndex = U32(0);
    uint8_t vrrpId = U8(4), groupId = U8(5);
};

// ---- what they change

void AddVip(ARP_IFNET *ifnet, uint32_t ipAddr, uint8_t vrrpId, ARP_COMP_CB *ctx)
{
    // An address exists once per interface. Told again with another `vrrpId`, it keeps the first
    // one.
    if (ARP_IFNET_FindVip(ifnet, ipAddr)) {
        return;
    }
    if (auto *vip = ARP_New<ARP_VRRP_VIP_NODE>(ARP_MEM_IFNET, ctx)) {
        vip->ipAddr = ipAddr;
        vip->vrrpId = vrrpId;
        // List and tree link the same node through different fields, so neither needs an
        // allocation of its own.
        ARP_LIST_AddFirst(ifnet->vips, vip->link);
        VipTree::Add(ifnet->vipTree, *vip, ipAddr);
    }
}

ARP_LBRG_MEMBER *FindMember(const ARP_LBRG_ENTRY *group, uint8_t vrrpId)
{
    for (ARP_LBRG_MEMBER &member : Members(group->members)) {
        if (member.vrrpId == vrrpId) {
            return &member;
        }
    }
    return nullptr;
}

void FreeGroup(ARP_IFNET *ifnet, ARP_LBRG_ENTRY &group)
{
    // The members go first, because the list that leads to them is part of the group.
    ARP_LIST_FreeAll<&ARP_LBRG_MEMBER::link>(group.members);
    ARP_LIST_Free<&ARP_LBRG_ENTRY::link>(ifnet->lbrgs, group);
}

/// The state of an interface's groups is told as long as it has any.
void SubscribeState(uint32_t operation, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // When the condition doesn't hold, the request is dropped here and not kept for later.
    if (ARP_IFM_SubCondOK(ctx)) {
        const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifnet->IfIndex};
        ARP_IFM_SubsVrrpState(operation, &key, 1, ctx);
    }
}

}  // namespace

const ARP_VRRP_VIP_NODE *ARP_IFNET_FindVip(const ARP_IFNET *ifnet, uint32_t ipAddr)
{
    return VipTree::Find(ifnet->vipTree, ipAddr);
}

void ARP_IFNET_DestoryVipCfg(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    if (!ifnet) {
        return;
    }
    ARP_LIST_FreeAll<&ARP_VRRP_VIP_NODE::link>(ifnet->vips);
    // The tree's nodes lay inside the freed list items, so its root is reset as a whole; removing
    // them one by one would touch freed memory.
    ifnet->vipTree = {};
}

void ARP_IFNET_DestoryLbrgEntry(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    if (!ifnet) {
        return;
    }
    // FreeGroup unlinks the group the loop stands on, so the iteration must not need it
    // afterwards. The state subscription is left as it is.
    for (ARP_LBRG_ENTRY &group : Groups(ifnet->lbrgs)) {
        FreeGroup(ifnet, group);
    }
}

ARP_LBRG_ENTRY *ARP_IFNET_LookUpLbrgNode(const ARP_IFNET *ifnet, uint8_t groupId, ARP_COMP_CB *)
{
    for (ARP_LBRG_ENTRY &group : Groups(ifnet->lbrgs)) {
        if (group.groupId == groupId) {
            return &group;
        }
    }
    return nullptr;
}

ARP_LBRG_MEMBER *ARP_IFNET_GetLbrgMemNodeByNum(const ARP_LBRG_ENTRY *group, uint32_t number, ARP_COMP_CB *)
{
    for (ARP_LBRG_MEMBER &member : Members(group->members)) {
        // With three members, number 2 becomes 1 at the first member and 0 at the second, which is
        // returned. Number 0 wraps to the largest value and so ends in null. As members are added
        // at the front, number 1 is the newest.
        if (--number == 0) {
            return &member;
        }
    }
    return nullptr;
}

uint32_t ARP_SH_CFG_Create_VrrpVip(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VirtualAddress told(record);
    // An unknown interface isn't created for an address; the record is dropped and still answered
    // with 0.
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx)) {
        AddVip(ifnet, told.ipAddr, told.vrrpId, ctx);
        // Runs after the address was added, so that detection can see it, and also when the
        // address was there before.
        ARP_VLINK_VIPDETCT_ProcPortDetctEn(ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_VrrpVip(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VirtualAddress told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    for (ARP_VRRP_VIP_NODE &vip : Vips(ifnet->vips)) {
        // A record with an address removes just that one, whatever its `vrrpId`. Address 0 means
        // all addresses of the `vrrpId`, so the loop doesn't stop at the first match.
        if (told.ipAddr != 0 ? vip.ipAddr == told.ipAddr : vip.vrrpId == told.vrrpId) {
            // Out of the tree before the memory goes, since the tree node is part of the address.
            VipTree::Remove(ifnet->vipTree, vip);
            ARP_LIST_Free<&ARP_VRRP_VIP_NODE::link>(ifnet->vips, vip);
        }
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_LbrgEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Group told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    if (!ARP_IFNET_LookUpLbrgNode(ifnet, told.groupId, ctx)) {
        if (auto *group = ARP_New<ARP_LBRG_ENTRY>(ARP_MEM_MAIN, ctx)) {
            group->groupId = told.groupId;
            // A new group starts as master, until its state is changed elsewhere.
            group->state = ARP_LBRG_MASTER;
            ARP_LIST_AddFirst(ifnet->lbrgs, group->link);
        }
    }
    // Asks whether the interface has any group, not whether one was just created. A repeated
    // record thus subscribes again, and a failed allocation on an interface without groups
    // doesn't.
    if (ifnet->lbrgs.count != 0) {
        SubscribeState(ARP_IFM_SUBSCRIBE, ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_LbrgEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Group told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        // Unlike a creation, which answers 0, deleting a group on an unknown interface is a
        // failure.
        return ARP_RESULT_FAIL;
    }
    if (ARP_LBRG_ENTRY *group = ARP_IFNET_LookUpLbrgNode(ifnet, told.groupId, ctx)) {
        FreeGroup(ifnet, *group);
    }
    // Checked after the removal: of two groups, deleting the first keeps the subscription and
    // deleting the second ends it.
    if (ifnet->lbrgs.count == 0) {
        SubscribeState(ARP_IFM_UNSUBSCRIBE, ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_LbrgMem(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Member told(record);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    ARP_LBRG_ENTRY *group = ifnet ? ARP_IFNET_LookUpLbrgNode(ifnet, told.groupId, ctx) : nullptr;
    // A member needs its group to exist already and is listed once; otherwise the record is
    // ignored and answered with 0.
    if (!group || FindMember(group, told.vrrpId)) {
        return 0;
    }
    if (auto *member = ARP_New<ARP_LBRG_MEMBER>(ARP_MEM_MAIN, ctx)) {
        member->vrrpId = told.vrrpId;
        ARP_LIST_AddFirst(group->members, member->link);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_LbrgMem(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Member told(record);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_LBRG_ENTRY *group = ARP_IFNET_LookUpLbrgNode(ifnet, told.groupId, ctx);
    // An unknown interface was a failure above, but an unknown group or member is not: there is
    // just nothing to remove.
    if (ARP_LBRG_MEMBER *member = group ? FindMember(group, told.vrrpId) : nullptr) {
        ARP_LIST_Free<&ARP_LBRG_MEMBER::link>(group->members, *member);
    }
    return 0;
}
