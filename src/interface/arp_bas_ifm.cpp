#include "interface/arp_bas_ifm.h"

#include <algorithm>
#include <utility>
#include <span>

#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/interface_registration.h"
#include "frame/memory.h"
#include "ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/link_reports.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "statistics/arp_bas_kpi.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t FIRST_RETRY_SECONDS = 5;
constexpr uint32_t RETRY_SECONDS[] = {5, 10, 15, 20, 25, 30};
constexpr uint32_t RETRIES_COUNTED = 5;

constexpr IFM_ATTRIBUTE IF_ATTRIBUTES[] = {
    {ARP_IFM_ATTR_IP, 0},         {ARP_IFM_ATTR_STATE, 0},      {ARP_IFM_ATTR_VRRP_IP, 0},
    {ARP_IFM_ATTR_MAC, 0},        {ARP_IFM_ATTR_PORT_STATE, 0}, {ARP_IFM_ATTR_ON_OFF, 0},
    {ARP_IFM_ATTR_INFO_STATE, 0}, {ARP_IFM_ATTR_PORT_LINK, 0},  {ARP_IFM_ATTR_VRRP_IP_MASK, 0},
    {ARP_IFM_ATTR_IF_FLUSH, 0},   {ARP_IFM_ATTR_EVPN_DF, 0},
};
constexpr IFM_ATTRIBUTE PORT_ATTRIBUTES[] = {{ARP_IFM_ATTR_PORT_STATE, 0}};
constexpr IFM_ATTRIBUTE NAME_ATTRIBUTES[] = {{ARP_IFM_ATTR_NAME, 0}};
constexpr IFM_ATTRIBUTE ADMIN_ATTRIBUTES[] = {{ARP_IFM_ATTR_ADMIN_FLUSH, 0}};
constexpr IFM_ATTRIBUTE VRRP_ATTRIBUTES[] = {{ARP_IFM_ATTR_VRRP_STATE, 0}};
constexpr IFM_ATTRIBUTE VLAN_ATTRIBUTES[] = {
    {ARP_IFM_ATTR_PV_MEMBER, 0}, {ARP_IFM_ATTR_VLAN_FLUSH, 0}, {ARP_IFM_ATTR_VLAN_TRILL_FLUSH, 0}};
constexpr IFM_ATTRIBUTE SPREAD_ATTRIBUTES[] = {{ARP_IFM_ATTR_SPREAD, 0}};

uint32_t CompareSubscription(const ARP_IFM_SUBS_NODE &node, const ARP_IFM_KEY &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(node.key.KeyType, key.KeyType), ARP_RBT_CompareValue(node.key.IfInfoType, key.IfInfoType),
        ARP_RBT_CompareValue(node.key.IfIndex, key.IfIndex), ARP_RBT_CompareValue(node.key.VsId, key.VsId),
        ARP_RBT_CompareValue(node.key.VlanId, key.VlanId));
}

using SubscriptionTree = ARP_RBT<&ARP_IFM_SUBS_NODE::node, CompareSubscription>;

/// Keeps a subscription, or its end, until the interface manager confirms it.
void Note(uint32_t operation, const ARP_IFM_KEY &key, uint8_t sent, ARP_COMP_CB *ctx)
{
    ARP_IFM_SUBS_NODE *node = SubscriptionTree::Find(ctx->ifm->subscriptions, key);
    if (!node) {
        const ARP_MEM_HARMLESS harmless(ctx);  // ARP_IFM_MakeUp
        node = ARP_New<ARP_IFM_SUBS_NODE>(ARP_MEM_IFNET, ctx);
        if (!node && !sent && operation == ARP_IFM_SUBSCRIBE) {
            ctx->ifm->lostSubscriptions.NoteMissing();
        }
        if (!node) {
            return;
        }
        node->key = key;
        SubscriptionTree::Add(ctx->ifm->subscriptions, *node, key);
    }
    node->OperType = static_cast<uint8_t>(operation);
    node->SndFlag = sent;
}

void Retry(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_IFM_BLOCK &ifm = *ctx->ifm;
    ifm.subsTimer = 0;
    if (!ARP_HA_IsPrimaryState(ctx) || ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_IFM, ctx->LrID, 0, ctx) == 0) {
        return;
    }
    if (ifm.subscriptions.count == 0) {
        ifm.Cnt = 0;
        return;
    }
    ARP_TIMER_PUB_SetTimer(ARP_PUB_GetCurrTimeoutValue(0, ctx), Retry, 0, 0, ARP_TIMER_ONCE, &ifm.subsTimer, ctx);
    ifm.Cnt = std::min(ifm.Cnt + 1, RETRIES_COUNTED);
    for (auto *node = SubscriptionTree::First(ifm.subscriptions); node;
         node = SubscriptionTree::Next(ifm.subscriptions, *node)) {
        node->SndFlag = 0;
    }
    ARP_IFM_SubscribeAllNodes(ctx);
}

uint32_t Subscribe(uint32_t operation, uint16_t keyType, const ARP_IFM_KEY *keys, uint32_t count,
                   std::span<const IFM_ATTRIBUTE> attributes, ARP_COMP_CB *ctx)
{
    if (!keys || count == 0) {
        return 0;
    }
    const uint32_t result = ARP_MSG_PRI_SubsByKeyType(operation, keys, count, keyType, attributes.data(),
                                                      static_cast<uint8_t>(attributes.size()), ctx);
    for (const IFM_ATTRIBUTE &attribute : attributes) {
        for (uint32_t i = 0; i < count; i++) {
            ARP_IFM_KEY key = keys[i];
            key.IfInfoType = attribute.id;
            Note(operation, key, result == 0, ctx);
        }
    }
    if (!ctx->ifm->subsTimer) {
        ARP_TIMER_PUB_SetTimer(FIRST_RETRY_SECONDS, Retry, 0, 0, ARP_TIMER_ONCE, &ctx->ifm->subsTimer, ctx);
    }
    return 0;
}

void RegisterForKpi(const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet.IfKpiRegStatus == 1) {
        ARP_KPI_IFNET_AddNode(ifnet.IfIndex, ifnet.IfType, ctx);
    }
}

void SubscribeAll(ARP_COMP_CB *ctx)
{
    ARP_IFM_SubscribeByAllIf(ctx);
    ARP_IFM_SubscribeByAllVlan(ctx);
    ARP_IFM_SubscribeMainSubSpread(ctx);
}

void Empty(DUX_RBT_TREE &tree)
{
    while (ARP_IFM_CHANGED *changed = ARP_IFM_CHANGED_TREE::First(tree)) {
        ARP_IFM_CHANGED_TREE::Remove(tree, *changed);
        ARP_Free(changed);
    }
}

/// False when it was there already, or without memory.
bool AddChanged(DUX_RBT_TREE &tree, uint32_t id, ARP_COMP_CB *ctx)
{
    if (ARP_IFM_CHANGED_TREE::Find(tree, id)) {
        return false;
    }
    auto *changed = ARP_New<ARP_IFM_CHANGED>(ARP_MEM_IFNET, ctx);
    if (!changed) {
        return false;
    }
    changed->id = id;
    return ARP_IFM_CHANGED_TREE::Add(tree, *changed, id);
}

}  // namespace

uint32_t ARP_IFM_Init(ARP_COMP_CB *ctx)
{
    *ctx->ifm = {};
    *ctx->ifmProducer = {};
    return 0;
}

uint32_t ARP_IFM_DeInit(ARP_COMP_CB *ctx)
{
    ARP_IFM_BLOCK &ifm = *ctx->ifm;
    ARP_TIMER_PUB_RemoveTimer(&ifm.subsTimer, ctx);
    ARP_IFM_DelAllNode(ctx);
    ARP_IFNET_ReleaseBdMemIfIndex(ctx);
    ifm = {};
    return 0;
}

bool ARP_IFM_SubCondOK(ARP_COMP_CB *ctx)
{
    if (ctx->RecoveryFlag != 0 || !ARP_HA_IsPrimaryState(ctx)) {
        return false;
    }
    if (ctx->ifm->RegisterIfm != 1) {
        ARP_MSG_PUB_RegisterIfm(ctx);
    }
    return ctx->ifm->RegisterIfm == 1;
}

uint32_t ARP_IFM_SubsIf(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    return Subscribe(operation, ARP_IFM_KEY_IF, keys, count, IF_ATTRIBUTES, ctx);
}

uint32_t ARP_IFM_SubsPort(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    return Subscribe(operation, ARP_IFM_KEY_IF, keys, count, PORT_ATTRIBUTES, ctx);
}

void ARP_IFM_SubsIfName(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    Subscribe(operation, ARP_IFM_KEY_IF, keys, count, NAME_ATTRIBUTES, ctx);
}

void ARP_IFM_SubsAdminIf(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    Subscribe(operation, ARP_IFM_KEY_IF, keys, count, ADMIN_ATTRIBUTES, ctx);
}

void ARP_IFM_SubsVrrpState(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    Subscribe(operation, ARP_IFM_KEY_IF, keys, count, VRRP_ATTRIBUTES, ctx);
}

void ARP_IFM_SubsVlan(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx)
{
    Subscribe(operation, ARP_IFM_KEY_VLAN, keys, count, VLAN_ATTRIBUTES, ctx);
}

void ARP_IFM_SubscribeMainSubSpread(ARP_COMP_CB *ctx)
{
    const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_SPREAD, .VsId = 0xFFFFFFFF};
    Subscribe(ARP_IFM_SUBSCRIBE, ARP_IFM_KEY_SPREAD, &key, 1, SPREAD_ATTRIBUTES, ctx);
}

void ARP_IFM_BatchSubscribeByVlan(uint32_t operation, uint32_t vrId, const uint16_t *vlanIds, uint32_t count,
                                  ARP_COMP_CB *ctx)
{
    ARP_IFM_KEY keys[ARP_IFM_KEYS_AT_ONCE];
    for (uint32_t i = 0; i < count; i++) {
        keys[i] = {.KeyType = ARP_IFM_KEY_VLAN, .VlanId = vlanIds[i], .VsId = vrId};
    }
    ARP_IFM_SubsVlan(operation, keys, count, ctx);
}

void ARP_IFM_SubscribeByAllVlan(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        uint16_t vlanIds[ARP_IFM_KEYS_AT_ONCE];
        uint32_t count = 0;
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            if (!ARP_VLAN_IsNeedSubIfm(&vlan, ctx)) {
                continue;
            }
            vlanIds[count++] = vlan.VlanID;
            if (count == ARP_IFM_KEYS_AT_ONCE) {
                ARP_IFM_BatchSubscribeByVlan(ARP_IFM_SUBSCRIBE, vr.vrId, vlanIds, count, ctx);
                count = 0;
            }
        }
        ARP_IFM_BatchSubscribeByVlan(ARP_IFM_SUBSCRIBE, vr.vrId, vlanIds, count, ctx);
    }
}

void ARP_IFM_SubscribeByAllIf(ARP_COMP_CB *ctx)
{
    ARP_IFM_KEY keys[ARP_IFM_KEYS_AT_ONCE];
    uint32_t count = 0;
    bool ports = false;
    const auto send = [&] {
        (ports ? ARP_IFM_SubsPort : ARP_IFM_SubsIf)(ARP_IFM_SUBSCRIBE, keys, count, ctx);
        count = 0;
    };
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::First(interfaces); ifnet;
         ifnet = ARP_IFNET_TREE::Next(interfaces, *ifnet)) {
        const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifnet->IfIndex};
        if (ARP_IFNET_IsManagement(ifnet)) {
            ARP_IFM_SubsAdminIf(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
        }
        if (ifnet->lbrgs.count != 0) {
            ARP_IFM_SubsVrrpState(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
        }
        RegisterForKpi(*ifnet, ctx);
        const bool port = (ifnet->Portflag & ARP_PORT_ONLY) != 0;
        if (count == ARP_IFM_KEYS_AT_ONCE || port != ports) {
            send();
        }
        ports = port;
        keys[count++] = key;
    }
    send();
}

void ARP_IFM_AskAgain(const ARP_IFM_KEY &key, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY vlanKey = {key.VlanId, key.VsId};
    ARP_IFNET *ifnet = key.KeyType == ARP_IFM_KEY_IF ? ARP_IFNET_GetIfByIfIndex(key.IfIndex, ctx) : nullptr;
    ARP_VLAN_NODE *vlan = key.KeyType == ARP_IFM_KEY_VLAN ? ARP_VLAN_GetVlan(&vlanKey, ctx) : nullptr;
    if (ifnet) {
        ifnet->addressesMissing = true;
    } else if (vlan) {
        vlan->portsMissing = true;
    } else {
        return;
    }
    ctx->ifm->missing.NoteMissing();
}

void ARP_IFM_MakeUp(ARP_COMP_CB *ctx)
{
    constexpr IFM_ATTRIBUTE ADDRESSES[] = {
        {ARP_IFM_ATTR_IP, 0}, {ARP_IFM_ATTR_VRRP_IP, 0}, {ARP_IFM_ATTR_VRRP_IP_MASK, 0}};
    constexpr IFM_ATTRIBUTE PORTS[] = {{ARP_IFM_ATTR_PV_MEMBER, 0}};
    if (ctx->ifm->RegisterIfm != 1 || !ARP_IFM_SubCondOK(ctx)) {
        return;
    }
    if (ctx->ifm->lostSubscriptions.IsDue()) {
        SubscribeAll(ctx);
    }
    if (!ctx->ifm->missing.IsDue()) {
        return;
    }
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (std::exchange(ifnet.addressesMissing, false)) {
            const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifnet.IfIndex};
            Subscribe(ARP_IFM_SUBSCRIBE, ARP_IFM_KEY_IF, &key, 1, ADDRESSES, ctx);
        }
    }
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            if (std::exchange(vlan.portsMissing, false)) {
                const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_VLAN, .VlanId = vlan.VlanID, .VsId = vr.vrId};
                Subscribe(ARP_IFM_SUBSCRIBE, ARP_IFM_KEY_VLAN, &key, 1, PORTS, ctx);
            }
        }
    }
}

void ARP_IFM_SubscribeEverything(ARP_COMP_CB *ctx)
{
    ARP_IFM_BLOCK &ifm = *ctx->ifm;
    ifm.RegisterIfm = 1;
    ifm.RegIfmNum = 0;
    ifm.Cnt = 0;
    ifm.registerAgain = 0;
    if (ifm.subsTimer) {
        ARP_TIMER_PUB_ResetTimer(ifm.subsTimer, FIRST_RETRY_SECONDS, ctx);
    }
    SubscribeAll(ctx);
}

uint32_t ARP_IFM_KeepAlive(ARP_COMP_CB *ctx)
{
    if (ctx->ifm->RegisterIfm != 1) {
        return ARP_RESULT_FAIL;
    }
    if (ctx->ifm->subsTimer) {
        ARP_TIMER_PUB_ResetTimer(ctx->ifm->subsTimer, FIRST_RETRY_SECONDS, ctx);
    }
    return 0;
}

void ARP_IFM_SubscribeAllNodes(ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &subscriptions = ctx->ifm->subscriptions;
    ARP_IFM_KEY keys[ARP_IFM_KEYS_AT_ONCE];
    uint32_t count = 0;
    ARP_IFM_SUBS_NODE *first = nullptr;  // of the run that one request takes
    const auto send = [&] {
        if (count == 0) {
            return true;
        }
        const IFM_ATTRIBUTE attribute = {first->key.IfInfoType, 0};
        if (ARP_MSG_PRI_SubsByKeyType(first->OperType, keys, count, first->key.KeyType, &attribute, 1, ctx) != 0) {
            return false;
        }
        for (uint32_t i = 0; i < count; i++) {
            SubscriptionTree::Find(subscriptions, keys[i])->SndFlag = 1;
        }
        count = 0;
        return true;
    };
    for (auto *node = SubscriptionTree::First(subscriptions); node;
         node = SubscriptionTree::Next(subscriptions, *node)) {
        if (node->SndFlag == 1) {
            continue;
        }
        const bool joins = count != 0 && count < ARP_IFM_KEYS_AT_ONCE && node->key.KeyType == first->key.KeyType &&
                           node->key.IfInfoType == first->key.IfInfoType && node->OperType == first->OperType;
        if (!joins) {
            if (!send()) {
                return;
            }
            first = node;
        }
        keys[count++] = node->key;
    }
    send();
}

void ARP_IFM_DelNode(uint32_t operation, const ARP_IFM_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_IFM_SUBS_NODE *node = SubscriptionTree::Find(ctx->ifm->subscriptions, key);
    if (node && node->OperType == operation) {
        SubscriptionTree::Remove(ctx->ifm->subscriptions, *node);
        ARP_Free(node);
    }
}

void ARP_IFM_DelAllNode(ARP_COMP_CB *ctx)
{
    while (auto *node = SubscriptionTree::First(ctx->ifm->subscriptions)) {
        SubscriptionTree::Remove(ctx->ifm->subscriptions, *node);
        ARP_Free(node);
    }
    ARP_IFM_ClearProduced(ctx);
    ARP_IFNET_DelAllSpreadIf(ctx);
}

void ARP_IFNET_SaveBdMemIfIndex(ARP_IFM_BD_CHANGES *changes, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (!AddChanged(changes->members, ifIndex, ctx)) {
        return;
    }
    const ARP_IFNET *member = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    const ARP_BD_NODE *bd = member ? ARP_BD_GetBD(member->VrIndex, member->IfVlanID, ctx) : nullptr;
    if (bd && bd->ifIndex) {
        AddChanged(changes->bds, bd->ifIndex, ctx);
    }
}

void ARP_IFNET_ReleaseBdMemIfIndex(ARP_COMP_CB *ctx)
{
    ARP_IFM_BLOCK &ifm = *ctx->ifm;
    for (ARP_IFM_BD_CHANGES *changes : {&ifm.memberDown, &ifm.memberUp, &ifm.memberFlush, &ifm.dfChange}) {
        Empty(changes->bds);
        Empty(changes->members);
    }
}

void ARP_SET_VLAN_BIT_MAP_INFO(const ARP_IFM_KEY *key, uint32_t kind, ARP_COMP_CB *ctx)
{
    enum { ASKED = 1, TOLD = 2, ENDED = 3, END_CONFIRMED = 4 };
    constexpr uint32_t VLANS = sizeof(ARP_VR_VLANS::bit) * 8;
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(key->VsId, ctx);
    const uint16_t vlanId = key->VlanId;
    if (!vr || kind < ASKED || kind > END_CONFIRMED || vlanId >= VLANS) {
        return;
    }
    ZEL_GMT_SystimeGet(&vr->ifmVlanTime[kind - 1]);
    vr->ifmVlanKinds |= 1U << kind;
    ARP_VR_VLANS &vlans = vr->ifmVlans[kind == TOLD || kind == END_CONFIRMED];
    const auto bit = static_cast<uint8_t>(1 << vlanId % 8);
    if (kind == ENDED || kind == END_CONFIRMED) {
        vlans.bit[vlanId / 8] &= static_cast<uint8_t>(~bit);
        return;
    }
    vlans.bit[vlanId / 8] |= bit;
    const bool unused = vlans.lowest == 0 && vlans.highest == 0;
    vlans.lowest = unused ? vlanId : std::min(vlans.lowest, vlanId);
    vlans.highest = std::max(vlans.highest, vlanId);
}

uint32_t ARP_IFM_GetTimeoutValue(uint32_t count, ARP_COMP_CB *)
{
    return RETRY_SECONDS[std::min<size_t>(count, std::size(RETRY_SECONDS) - 1)];
}

uint32_t ARP_PUB_GetCurrTimeoutValue(uint32_t kind, ARP_COMP_CB *ctx)
{
    constexpr uint32_t INTERFACE_MANAGER = 0, ROUTE_MANAGER = 1;
    const uint32_t count = kind == INTERFACE_MANAGER ? ctx->ifm->Cnt
                           : kind == ROUTE_MANAGER   ? ctx->rm->applyRetryCount
                                                     : 0;
    return ARP_IFM_GetTimeoutValue(count, ctx);
}
