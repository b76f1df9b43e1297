#include "security/arp_bas_user.h"

#include "access/user_items.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_mff.h"
#include "security/domain_users.h"
#include "security/relay_users.h"

namespace {

constexpr uint8_t SWITCHED_ROLE = 1;  // network role of a static binding

template <class Node, class Key>
uint32_t CompareKey(const Node &node, const Key &key)
{
    return ARP_RBT_CompareValue(node.key, key);
}

uint32_t CompareAddress(const ARP_USER_DYN_L2_USR &user, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(user.ipAddr, ipAddr);
}

using StaticIps = ARP_RBT<&ARP_USER_STA_IP_NODE::node, CompareKey<ARP_USER_STA_IP_NODE, ARP_USER_IP_KEY>>;
using StaticMacs = ARP_RBT<&ARP_USER_STA_MAC_NODE::node, CompareKey<ARP_USER_STA_MAC_NODE, ARP_USER_MAC_KEY>>;
using Vlans = ARP_RBT<&ARP_USER_VLAN_NODE::node, CompareKey<ARP_USER_VLAN_NODE, ARP_USER_VLAN_KEY>>;
using Users = ARP_RBT<&ARP_USER_DYN_L2_USR::node, CompareAddress>;
using GatewayUsers = ARP_RBT<&ARP_USER_DYN_L2_USR::gatewayNode, CompareAddress>;
using StaticUsers = ARP_LIST_Each<&ARP_USER_STA_USR::link>;

constexpr auto KeyOf = [](const auto &node) { return node.key; };
constexpr auto AddressOf = [](const ARP_USER_DYN_L2_USR &user) { return user.ipAddr; };

// ---- gateways

ARP_USER_GW_NODE *FindGateway(const ARP_USER_VLAN_NODE &vlan, uint32_t gatewayIp)
{
    for (ARP_USER_GW_NODE &gateway : ARP_LIST_Each<&ARP_USER_GW_NODE::link>(vlan.gateways)) {
        if (gateway.gatewayIp == gatewayIp) {
            return &gateway;
        }
    }
    return nullptr;
}

void ARP_USER_ReferToActiveGw(ARP_USER_VLAN_NODE &vlan, ARP_USER_DYN_L2_USR &user, ARP_COMP_CB *ctx)
{
    if (user.activeGateway == 0) {
        return;
    }
    ARP_USER_GW_NODE *gateway = FindGateway(vlan, user.activeGateway);
    if (!gateway) {
        gateway = ARP_New<ARP_USER_GW_NODE>(ARP_MEM_MAIN, ctx);
        if (!gateway) {
            return;
        }
        gateway->gatewayIp = user.activeGateway;
        ARP_LIST_AddSorted<&ARP_USER_GW_NODE::link>(vlan.gateways, *gateway, [&](const ARP_USER_GW_NODE &other) {
            return other.gatewayIp > user.activeGateway;
        });
    }
    GatewayUsers::Add(gateway->users, user, user.ipAddr);
}

void ReleaseFromGateway(ARP_USER_VLAN_NODE &vlan, ARP_USER_DYN_L2_USR &user)
{
    ARP_USER_GW_NODE *gateway = GatewayUsers::Linked(user) ? FindGateway(vlan, user.activeGateway) : nullptr;
    if (!gateway) {
        return;
    }
    GatewayUsers::Remove(gateway->users, user);
    if (gateway->users.count == 0) {
        ARP_LIST_Free<&ARP_USER_GW_NODE::link>(vlan.gateways, *gateway);
    }
}

// ---- users of a VLAN

ARP_USER_VLAN_NODE *ARP_USER_SearchOrCreateVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    return ARP_RBT_FindOrNew<Vlans, &ARP_USER_VLAN_NODE::key>(ctx->user->vlans, {vrId, vlanId}, ARP_MEM_MAIN, ctx);
}

/// The VLAN's services get to know of a user that comes or goes.
template <auto... Notices>
void Tell(ARP_USER_DYN_L2_USR *user, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key{user->vlanId, user->vrId};
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
        (Notices(user, vlan, ctx), ...);
    }
}

void Free(ARP_USER_DYN_L2_USR *user)
{
    ARP_MEM_Free(user->gateways);
    ARP_MEM_Free(user);
}

/// Leaves the VLAN's container, even an empty one.
void RemoveUser(ARP_USER_VLAN_NODE &vlan, ARP_USER_DYN_L2_USR *user, ARP_COMP_CB *ctx)
{
    ReleaseFromGateway(vlan, *user);
    Users::Remove(vlan.users, *user);
    Tell<ARP_MFF_UnLoadStaticUser, ARP_FRPLY_UnLoadStaticUser>(user, ctx);
    Free(user);
}

void DropIfEmpty(ARP_USER_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (vlan->users.count == 0) {
        Vlans::Remove(ctx->user->vlans, *vlan);
        ARP_MEM_Free(vlan);
    }
}

/// Takes the gateways that are any, in their order; the first is the active one. False without memory.
bool TakeGateways(ARP_USER_DYN_L2_USR *user, const uint32_t *gateways, ARP_COMP_CB *ctx)
{
    uint32_t count = 0;
    for (uint32_t i = 0; gateways && i < ARP_USER_GATEWAYS; i++) {
        if (gateways[i] == 0) {
            continue;
        }
        if (!user->gateways) {
            user->gateways =
                static_cast<uint32_t *>(ARP_MEM_Alloc(ARP_MEM_MAIN, ARP_USER_GATEWAYS * sizeof(uint32_t), ctx));
            if (!user->gateways) {
                return false;
            }
            user->activeGateway = gateways[i];
        }
        user->gateways[count++] = gateways[i];
    }
    return true;
}

/// A user with these values, or null.
ARP_USER_DYN_L2_USR *NewUser(const ARP_USER_DYN_L2_USR &values, const uint32_t *gateways, ARP_COMP_CB *ctx)
{
    auto *user = ARP_New<ARP_USER_DYN_L2_USR>(ARP_MEM_MAIN, ctx);
    if (!user) {
        return nullptr;
    }
    *user = values;
    user->outer = user->inner;
    if (!TakeGateways(user, gateways, ctx)) {
        Free(user);
        return nullptr;
    }
    return user;
}

/// Adds a user with these values, in place of one with the same address. That stays as it is when there is no memory.
void ARP_USER_AddDynL2UsrNode(const ARP_USER_DYN_L2_USR &values, const uint32_t *gateways, ARP_COMP_CB *ctx)
{
    ARP_USER_DYN_L2_USR *old = ARP_USER_FindDynL2Usr(values.vrId, values.vlanId, values.ipAddr, ctx);
    ARP_USER_DYN_L2_USR *user = NewUser(values, gateways, ctx);
    ARP_USER_VLAN_NODE *vlan = user ? ARP_USER_SearchOrCreateVlan(values.vrId, values.vlanId, ctx) : nullptr;
    if (!vlan) {
        if (old) {
            old->version = values.version;
        }
        if (user) {
            Free(user);
        }
        return;
    }
    if (old) {
        RemoveUser(*vlan, old, ctx);
    }
    Users::Add(vlan->users, *user, user->ipAddr);
    ARP_USER_ReferToActiveGw(*vlan, *user, ctx);
    Tell<ARP_MFF_LoadStaticUser, ARP_FRPLY_LoadStaticUser>(user, ctx);
}

// ---- static users

ARP_USER_BINDING BindingOf(const ARP_USER_STA_ID &id)
{
    return {id.portIfIndex, id.mac, id.peVid, id.ceVid, id.mappedVid};
}

void RenewDerived(ARP_USER_DYN_L2_USR *user, const ARP_USER_STA_USR &source)
{
    const ARP_USER_STA_ID &id = source.id;
    if (id.mac == ARP_MAC_BROADCAST) {
        // It says nothing new of the user, but a user that came from this very binding lives on with it.
        if (user->inner.mac == id.mac && user->inner.portIfIndex == id.portIfIndex) {
            user->version = source.version;
        }
        return;
    }
    user->inner.mac = user->outer.mac = id.mac;
    user->inner.portIfIndex = user->outer.portIfIndex = id.portIfIndex;
    user->flowId = id.flowId;
    user->version = source.version;
}

/// A static user is a user of its VLAN too, where DHCP knows none with its address.
void ARP_USER_LoadStaIpUsrToDynL2Usr(const ARP_USER_STA_USR &source, ARP_COMP_CB *ctx)
{
    const ARP_USER_STA_ID &id = source.id;
    if (id.peVid == 0) {
        return;
    }
    if (ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(id.vrId, id.peVid, id.ipAddr, ctx)) {
        if (user->userType == ARP_USER_FROM_STATIC) {
            RenewDerived(user, source);
        }
        return;
    }
    ARP_USER_AddDynL2UsrNode({.vrId = id.vrId,
                              .vlanId = id.peVid,
                              .userType = ARP_USER_FROM_STATIC,
                              .networkRole = SWITCHED_ROLE,
                              .ipAddr = id.ipAddr,
                              .version = source.version,
                              .flowId = id.flowId,
                              .inner = BindingOf(id)},
                             nullptr, ctx);
}

void LoadAll(const ARP_USER_STA_IP_NODE &node, ARP_COMP_CB *ctx)
{
    for (const ARP_USER_STA_USR &user : StaticUsers(node.users)) {
        ARP_USER_LoadStaIpUsrToDynL2Usr(user, ctx);
    }
}

/// A static binding that stood back behind a DHCP user takes the place of one that was not told again.
void LoadMissing(const ARP_USER_STA_IP_NODE &node, ARP_COMP_CB *ctx)
{
    for (const ARP_USER_STA_USR &user : StaticUsers(node.users)) {
        if (user.id.peVid != 0 && !ARP_USER_FindDynL2Usr(user.id.vrId, user.id.peVid, user.id.ipAddr, ctx)) {
            LoadAll(node, ctx);
            return;
        }
    }
}

ARP_USER_STA_USR *FindIn(const ARP_LIST &users, const ARP_USER_STA_ID &id)
{
    for (ARP_USER_STA_USR &user : StaticUsers(users)) {
        if (std::memcmp(&user.id, &id, sizeof id) == 0) {
            return &user;
        }
    }
    return nullptr;
}

/// False when the node was left without users, and is gone.
template <class Index, class Node>
bool KeepIfUsed(DUX_RBT_TREE &index, Node *node)
{
    if (node->users.count != 0) {
        return true;
    }
    Index::Remove(index, *node);
    ARP_MEM_Free(node);
    return false;
}

template <class Index, class Node, class Key>
ARP_USER_STA_USR *AddStatic(DUX_RBT_TREE &index, const Key &key, const ARP_USER_STA_USR &values, ARP_COMP_CB *ctx)
{
    Node *node = ARP_RBT_FindOrNew<Index, &Node::key>(index, key, ARP_MEM_MAIN, ctx);
    if (!node) {
        return nullptr;
    }
    if (ARP_USER_STA_USR *known = FindIn(node->users, values.id)) {
        known->version = values.version;
        return known;
    }
    auto *user = ARP_New<ARP_USER_STA_USR>(ARP_MEM_MAIN, ctx);
    if (!user) {
        KeepIfUsed<Index>(index, node);
        return nullptr;
    }
    user->id = values.id;
    user->version = values.version;
    ARP_LIST_AddSorted<&ARP_USER_STA_USR::link>(node->users, *user, [&](const ARP_USER_STA_USR &other) {
        return std::memcmp(&other.id, &user->id, sizeof user->id) > 0;
    });
    return user;
}

void RemoveStatic(ARP_LIST &users, const ARP_USER_STA_ID &id)
{
    if (ARP_USER_STA_USR *user = FindIn(users, id)) {
        ARP_LIST_Free<&ARP_USER_STA_USR::link>(users, *user);
    }
}

template <class Index>
void AgeStatic(DUX_RBT_TREE &index, uint32_t version)
{
    Index::Walk(index, KeyOf, [&](auto &node) {
        for (ARP_USER_STA_USR &user : StaticUsers(node.users)) {
            if (user.version != version) {
                ARP_LIST_Free<&ARP_USER_STA_USR::link>(node.users, user);
            }
        }
        KeepIfUsed<Index>(index, &node);
    });
}

template <class Index>
void FreeStatic(DUX_RBT_TREE &index)
{
    while (auto *node = Index::First(index)) {
        ARP_LIST_FreeAll<&ARP_USER_STA_USR::link>(node->users);
        KeepIfUsed<Index>(index, node);
    }
}

/// Whether port and VLAN of a packet fit a user; 0 on either side stands for any.
bool FitsPlace(const ARP_USER_STA_ID &id, const ARP_USER_MATCH_KEY &key)
{
    const auto fits = [](uint32_t user, uint32_t packet) { return user == 0 || packet == 0 || user == packet; };
    return fits(id.portIfIndex, key.portIfIndex) && fits(id.peVid, key.vlanId);
}

void FreeVlan(ARP_USER_VLAN_NODE *vlan)
{
    while (ARP_USER_DYN_L2_USR *user = Users::First(vlan->users)) {
        Users::Remove(vlan->users, *user);
        Free(user);
    }
    ARP_LIST_FreeAll<&ARP_USER_GW_NODE::link>(vlan->gateways);
    ARP_MEM_Free(vlan);
}

}  // namespace

void ARP_USER_AddStaUsr(const ARP_USER_STA_USR *user, ARP_COMP_CB *ctx)
{
    const ARP_USER_STA_ID &id = user->id;
    if (id.ipAddr == 0) {
        AddStatic<StaticMacs, ARP_USER_STA_MAC_NODE>(ctx->user->staticByMac, ARP_USER_MAC_KEY{id.vrId, id.mac}, *user,
                                                     ctx);
        return;
    }
    ARP_USER_STA_USR *added = AddStatic<StaticIps, ARP_USER_STA_IP_NODE>(
        ctx->user->staticByIp, ARP_USER_IP_KEY{id.vrId, id.ipAddr}, *user, ctx);
    if (added) {
        ARP_USER_LoadStaIpUsrToDynL2Usr(*added, ctx);
    }
}

void ARP_USER_DelStaUsr(const ARP_USER_STA_ID *id, ARP_COMP_CB *ctx)
{
    if (id->ipAddr == 0) {
        DUX_RBT_TREE &index = ctx->user->staticByMac;
        if (ARP_USER_STA_MAC_NODE *node = StaticMacs::Find(index, {id->vrId, id->mac})) {
            RemoveStatic(node->users, *id);
            KeepIfUsed<StaticMacs>(index, node);
        }
        return;
    }
    DUX_RBT_TREE &index = ctx->user->staticByIp;
    ARP_USER_STA_IP_NODE *node = StaticIps::Find(index, {id->vrId, id->ipAddr});
    if (!node) {
        return;
    }
    RemoveStatic(node->users, *id);
    ARP_USER_DYN_L2_USR *derived = ARP_USER_FindDynL2Usr(id->vrId, id->peVid, id->ipAddr, ctx);
    if (derived && derived->userType == ARP_USER_FROM_STATIC) {
        ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(id->vrId, id->peVid, ctx);
        RemoveUser(*vlan, derived, ctx);
        DropIfEmpty(vlan, ctx);
    }
    if (KeepIfUsed<StaticIps>(index, node)) {
        LoadAll(*node, ctx);
    }
}

void ARP_USER_AddOrRenewDynL2Usr(const ARP_EUM_USER_ITEM *item, uint32_t version, ARP_COMP_CB *ctx)
{
    ARP_USER_AddDynL2UsrNode({.vrId = item->vrId,
                              .vlanId = item->peVid,
                              .userType = ARP_USER_FROM_MANAGER,
                              .ipAddr = item->ipAddr,
                              .version = version,
                              .flowId = ARP_NO_FLOW,
                              .inner = {item->ifIndex, item->mac, item->peVid, item->ceVid, item->mappedVid}},
                             item->gateways, ctx);
}

void ARP_USER_AddOrRenewDynUsr(const ARP_EUM_ACC_USER_ITEM *item, uint32_t version, ARP_COMP_CB *ctx)
{
    ARP_USER_AddDynL2UsrNode({.vrId = item->vrId,
                              .vlanId = item->vlanId,
                              .userType = ARP_USER_FROM_MANAGER,
                              .networkRole = item->networkRole,
                              .ipAddr = item->ipAddr,
                              .version = version,
                              .flowId = item->flowId,
                              .inner = {item->ifIndex, item->mac, item->vlanId}},
                             nullptr, ctx);
}

void ARP_USER_DelDynL2Usr(const ARP_EUM_DEL_USER_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(item->vrId, item->peVid, ctx);
    ARP_USER_DYN_L2_USR *user = vlan ? Users::Find(vlan->users, item->ipAddr) : nullptr;
    if (!user || user->userType == ARP_USER_FROM_STATIC) {
        return;
    }
    RemoveUser(*vlan, user, ctx);
    DropIfEmpty(vlan, ctx);
    if (const ARP_USER_STA_IP_NODE *node = StaticIps::Find(ctx->user->staticByIp, {item->vrId, item->ipAddr})) {
        LoadAll(*node, ctx);
    }
}

void ARP_USER_AgingUsrByVersion(uint32_t version, ARP_COMP_CB *ctx)
{
    Vlans::Walk(ctx->user->vlans, KeyOf, [&](ARP_USER_VLAN_NODE &vlan) {
        Users::Walk(vlan.users, AddressOf, [&](ARP_USER_DYN_L2_USR &user) {
            if (user.version != version) {
                RemoveUser(vlan, &user, ctx);
            }
        });
        DropIfEmpty(&vlan, ctx);
    });
    AgeStatic<StaticIps>(ctx->user->staticByIp, version);
    for (const ARP_USER_STA_IP_NODE &node : ARP_RBT_Each<&ARP_USER_STA_IP_NODE::node>(ctx->user->staticByIp)) {
        LoadMissing(node, ctx);
    }
    AgeStatic<StaticMacs>(ctx->user->staticByMac, version);
    ARP_USER_AgeBdUsers(version, ctx);
}

ARP_USER_VLAN_NODE *ARP_USER_FindVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    return Vlans::Find(ctx->user->vlans, {vrId, vlanId});
}

ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2Usr(uint32_t vrId, uint16_t vlanId, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(vrId, vlanId, ctx);
    return vlan ? Users::Find(vlan->users, ipAddr) : nullptr;
}

uint32_t ARP_USER_GetVlanUsrCnt(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(vrId, vlanId, ctx);
    return vlan ? vlan->users.count : 0;
}

ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2UsrByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (!ARP_Common_IsUkt(ctx) || ifnet->IfPhyType == ARP_IF_VBDIF) {
        return nullptr;
    }
    const ARP_VLAN_KEY key{static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan || vlan->SpfFlag == 0 || !(vlan->VlanAttr & ARP_VLAN_HAS_IF)) {
        return nullptr;
    }
    ARP_USER_DYN_L2_USR *user = nullptr;
    if (!(vlan->VlanAttr & ARP_VLAN_SUPER)) {
        user = ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, ipAddr, ctx);
    } else {
        for (const ARP_VLAN_NODE &sub : ARP_LIST_Each<&ARP_VLAN_NODE::superLink>(vlan->subVlans)) {
            user = ARP_USER_FindDynL2Usr(sub.VrId, sub.VlanID, ipAddr, ctx);
            if (user) {
                break;
            }
        }
    }
    return user && user->userType != ARP_USER_FROM_STATIC ? user : nullptr;
}

ARP_USER_DYN_L2_USR *ARP_USER_GetFirstValidUsrWithoutGw(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(vrId, vlanId, ctx);
    if (!vlan) {
        return nullptr;
    }
    for (ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(vlan->users)) {
        if (!user.gateways && user.outer.mac != ARP_MAC_BROADCAST) {
            return &user;
        }
    }
    return nullptr;
}

ARP_USER_DYN_L2_USR *ARP_USER_GetFirstUsrReferToGw(uint32_t vrId, uint16_t vlanId, uint32_t gatewayIp, ARP_COMP_CB *ctx)
{
    const ARP_USER_VLAN_NODE *vlan = ARP_USER_FindVlan(vrId, vlanId, ctx);
    const ARP_USER_GW_NODE *gateway = vlan ? FindGateway(*vlan, gatewayIp) : nullptr;
    return gateway ? GatewayUsers::First(gateway->users) : nullptr;
}

void ARP_USER_IterVlanUsrToProc(ARP_VLAN_NODE *vlan, ARP_USER_PROC handler, ARP_COMP_CB *ctx)
{
    if (const ARP_USER_VLAN_NODE *users = ARP_USER_FindVlan(vlan->VrId, vlan->VlanID, ctx)) {
        for (ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(users->users)) {
            handler(&user, vlan, ctx);
        }
    }
}

ARP_USER_STA_USR *ARP_USER_MatchStaUsr(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *packet, ARP_COMP_CB *ctx)
{
    ARP_USER_MATCH_KEY key = *packet;
    if (!ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_PORT)) {
        key.portIfIndex = 0;
    }
    if (const ARP_USER_STA_MAC_NODE *node = StaticMacs::Find(ctx->user->staticByMac, {key.vrId, key.mac})) {
        for (ARP_USER_STA_USR &user : StaticUsers(node->users)) {
            if (FitsPlace(user.id, key)) {
                return &user;
            }
        }
    }
    if (!ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_MAC)) {
        key.mac = ARP_MAC_BROADCAST;
    }
    const ARP_USER_STA_IP_NODE *node = StaticIps::Find(ctx->user->staticByIp, {key.vrId, key.ipAddr});
    if (!node) {
        return nullptr;
    }
    for (ARP_USER_STA_USR &user : StaticUsers(node->users)) {
        const bool fitsMac = user.id.mac == ARP_MAC_BROADCAST || key.mac == ARP_MAC_BROADCAST || user.id.mac == key.mac;
        if (fitsMac && FitsPlace(user.id, key)) {
            return &user;
        }
    }
    return nullptr;
}

ARP_USER_DYN_L2_USR *ARP_USER_InspectAndRenewUsr(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *key,
                                                 uint32_t *result, ARP_COMP_CB *ctx)
{
    *result = ARP_USER_WRONG;
    ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, key->ipAddr, ctx);
    if (!user || user->inner.ceVid != 0 || user->inner.mappedVid != 0) {
        return user;
    }
    const bool isPortChecked = user->inner.portIfIndex != 0 && ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_PORT);
    if (isPortChecked) {
        user->outer.portIfIndex = user->inner.portIfIndex;
        if (key->portIfIndex != user->inner.portIfIndex) {
            return user;
        }
    }
    *result = ARP_USER_UNCHANGED;
    const bool keepsPort = user->inner.portIfIndex != 0 && !isPortChecked && user->userType == ARP_USER_FROM_STATIC;
    if (!keepsPort && user->outer.portIfIndex != key->portIfIndex) {
        user->outer.portIfIndex = key->portIfIndex;
        *result = ARP_USER_RENEWED;
    }
    if (user->inner.mac != ARP_MAC_BROADCAST) {
        if (ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_MAC) && key->mac != user->inner.mac) {
            *result = ARP_USER_WRONG;
        }
        return user;
    }
    if (user->outer.mac != key->mac) {
        *result = user->outer.mac == ARP_MAC_BROADCAST ? ARP_USER_RENEWED : ARP_USER_MAC_CHANGED;
        user->outer.mac = key->mac;
    }
    return user;
}

uint32_t ARP_USER_Init(ARP_COMP_CB *ctx)
{
    ctx->user->ackRequired = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_USER_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_USER_VLAN_NODE *vlan = Vlans::First(ctx->user->vlans)) {
        Vlans::Remove(ctx->user->vlans, *vlan);
        FreeVlan(vlan);
    }
    FreeStatic<StaticIps>(ctx->user->staticByIp);
    FreeStatic<StaticMacs>(ctx->user->staticByMac);
    ARP_USER_FreeBdUsers(ctx);
    ARP_USER_FreeRelayUsers(ctx);
    return ARP_RESULT_OK;
}
