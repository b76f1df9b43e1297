// What only the primary board knows of interfaces: their state, addresses and the VLANs of ports.

#include "backup/arp_bas_svr_ha.h"

#include <algorithm>

#include "backup/arp_bas_ha.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_cache.h"
#include "frame/interface_addresses.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"

namespace {

constexpr uint32_t ITEM_TYPES = 4;                                                  // ARP_HA_IF_ITEM_TYPE
constexpr size_t BASIC = 20, BITMAP = sizeof(ARP_PV_BITMAP), PV = 12 + 3 * BITMAP;  // items with their heads
constexpr size_t ADDRESSES_HEAD = 16, ADDRESS = 12;
constexpr uint32_t NO_CACHE = 0xF0001;

// ---- own and VRRP addresses

/// A board that was primary hears of addresses from the interface manager too: each counts once for its network.
bool HasOwn(const ARP_IFNET *ifnet, const ARP_IF_IPADDR &address)
{
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.ipAddr == address.ipAddr && policy.ipMask == address.ipMask &&
            policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS) {
            return true;
        }
    }
    return false;
}

uint32_t AddOwn(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    const uint32_t result =
        HasOwn(ifnet, *address) ? ARP_RESULT_OK : ARP_POLICY_AddPolicyByAddIpAddr(ifnet, address, ctx);
    ARP_POLICY_SetPrimary(ifnet, address);
    return result != 0 || ifnet->IfPhyType == ARP_IF_SILENT ? result
                                                            : ARP_TABLE_NeedIfTable(ifnet, address->ipAddr, ctx);
}

uint32_t DeleteOwn(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    const uint32_t result =
        HasOwn(ifnet, *address) ? ARP_POLICY_DelPolicyByIPAddr(ifnet, address, ctx) : ARP_POLICY_NOT_FOUND;
    return result != 0 ? result : ARP_IFNET_DelIfTable(ifnet, address->ipAddr, ctx);
}

void CompareOwn(const ARP_IP_SET &told, const ARP_IP_SET &current, ARP_IP_SET &added, ARP_IP_SET &gone,
                ARP_COMP_CB *ctx)
{
    ARP_MSG_PRI_GetIpSet(&told, &current, &added, &gone, ctx);
    std::copy_n(told.item, told.count, added.item);  // one that is there may lack its entry, for want of memory
    added.count = told.count;
}

void CompareVrrp(const ARP_IP_SET &told, const ARP_IP_SET &current, ARP_IP_SET &added, ARP_IP_SET &gone,
                 ARP_COMP_CB *ctx)
{
    ARP_MSG_PRI_GetVrrpIpAddSet(&told, &current, &added, ctx);
    ARP_MSG_PRI_GetVrrpIpDelSet(&told, &current, &gone, ctx);
}

struct AddressKind {
    uint32_t most;
    uint32_t policyType;
    uint32_t (*count)(const ARP_IFNET *ifnet);
    uint32_t (*list)(const ARP_IFNET *ifnet, ARP_IF_IPADDR *address, uint32_t *count);
    void (*compare)(const ARP_IP_SET &told, const ARP_IP_SET &current, ARP_IP_SET &added, ARP_IP_SET &gone,
                    ARP_COMP_CB *ctx);
    uint32_t (*add)(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx);
    uint32_t (*remove)(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx);
};

constexpr AddressKind OWN = {
    ARP_IF_MAX_IP, ARP_POLICY_TYPE_IF, ARP_POLICY_GetAllIfIpCnt, ARP_POLICY_GetAllIpByIfnet, CompareOwn,
    AddOwn,        DeleteOwn};
constexpr AddressKind VRRP = {ARP_IF_MAX_VRRP_IP,
                              ARP_POLICY_TYPE_VRRP,
                              ARP_POLICY_GetAllVrrpIpCnt,
                              ARP_POLICY_GetAllVrrpIpByIfnet,
                              CompareVrrp,
                              ARP_POLICY_AddPolicyByAddVrrpIpAddr,
                              ARP_POLICY_DelPolicyByIPAddrForVrrp};

const AddressKind &KindOf(uint32_t itemType)
{
    return itemType == ARP_HA_IF_IP ? OWN : VRRP;
}

// ---- sending

/// An interface that the standby has to be told of.
struct Waiting {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint32_t types;  // which of its items
};

uint32_t CompareWaiting(const Waiting &node, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(node.ifIndex, ifIndex);
}

using WaitingTree = ARP_RBT<&Waiting::node, CompareWaiting>;

/// What finds no memory is told with everything else.
void LetWait(uint32_t ifIndex, uint32_t types, ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &waiting = ctx->backup->waitingInterfaces;
    if (auto *node = ARP_RBT_FindOrNew<WaitingTree, &Waiting::ifIndex>(waiting, ifIndex, ARP_MEM_CACHE, ctx)) {
        node->types |= types;
    } else {
        ARP_HA_NoteLostChange(ctx);
    }
}

size_t ARP_HA_IF_GetItemDataLen(const ARP_IFNET *ifnet, uint32_t itemType)
{
    switch (itemType) {
    case ARP_HA_IF_BASIC:
        return BASIC;
    case ARP_HA_IF_IP:
    case ARP_HA_IF_VRRP_IP: {
        const AddressKind &kind = KindOf(itemType);
        return ADDRESSES_HEAD + ADDRESS * std::min(kind.count(ifnet), kind.most);
    }
    case ARP_HA_IF_PV:
        return PV;
    }
    return 0;
}

void WriteAddresses(WireWriter &item, const ARP_IFNET *ifnet, uint32_t operation, const ARP_IP_SET &addresses)
{
    item.U32(ifnet->IfIndex).U8(static_cast<uint8_t>(operation)).U8(0).U16(static_cast<uint16_t>(addresses.count));
    item.Zeros(4);
    for (uint32_t i = 0; i < addresses.count; i++) {
        const ARP_IF_IPADDR &address = addresses.item[i];
        item.U32(address.ipAddr)
            .U32(address.ipMask)
            .U8(address.vrrpId)
            .U8(address.unnumbered)
            .U8(address.primary)
            .U8(0);
    }
}

/// False without memory: the item then names no interface.
bool ARP_HA_IF_GetItemData(WireWriter &item, const ARP_IFNET *ifnet, uint32_t itemType, ARP_COMP_CB *ctx)
{
    const size_t length = ARP_HA_IF_GetItemDataLen(ifnet, itemType);
    item.U16(static_cast<uint16_t>(itemType)).U16(static_cast<uint16_t>(length));
    if (itemType == ARP_HA_IF_BASIC) {
        item.U32(ifnet->IfIndex).Mac(ifnet->MacAddr).U8(ifnet->IfStatus).U8(ifnet->IfKpiRegStatus);
        item.U8(ifnet->IfExtFlag).U8(ifnet->ActiveMode).Zeros(2);
        return true;
    }
    if (itemType == ARP_HA_IF_PV) {
        item.U32(ifnet->IfIndex).U32(ifnet->VrIndex);
        ARP_PV_BITMAP byState[ARP_PV_FORWARDING + 1] = {};
        ARP_PV_GetPVBitmap(ifnet, byState);
        item.Bytes(&byState[0][0], sizeof byState);
        return true;
    }
    const AddressKind &kind = KindOf(itemType);
    ARP_Scratch<ARP_IF_IPADDR> room(ARP_MEM_IFNET, kind.most, ctx);
    ARP_IP_SET addresses = {room.Get(), 0};
    if (!room) {
        item.Zeros(length - 4);
        return false;
    }
    kind.list(ifnet, addresses.item, &addresses.count);
    WriteAddresses(item, ifnet, ARP_HA_IF_ALL, addresses);
    return true;
}

/// Packs the items of an interface that `types` names. False when there is no message or no memory for them.
bool ARP_HA_IF_PackData(ARP_HA_Records &records, const ARP_IFNET *ifnet, uint32_t types, ARP_COMP_CB *ctx)
{
    size_t length = 0;
    for (uint32_t type = 0; type < ITEM_TYPES; type++) {
        length += types & 1u << type ? ARP_HA_IF_GetItemDataLen(ifnet, type) : 0;
    }
    uint8_t *place = records.Add(length);
    if (!place) {
        return false;
    }
    WireWriter items(place, length);
    bool isWhole = true;
    for (uint32_t type = 0; type < ITEM_TYPES; type++) {
        if (types & 1u << type) {
            isWhole &= ARP_HA_IF_GetItemData(items, ifnet, type, ctx);
        }
    }
    return isWhole;
}

/// A port that is none of ours any more, because it left its last VLAN: the standby may hold it in some still.
bool PackGone(ARP_HA_Records &records, uint32_t ifIndex, uint32_t types)
{
    if (!(types & 1u << ARP_HA_IF_PV)) {
        return true;
    }
    uint8_t *place = records.Add(PV);
    if (place) {
        WireWriter(place, PV).U16(ARP_HA_IF_PV).U16(PV).U32(ifIndex);
    }
    return place != nullptr;
}

/// A large switch has millions of memberships. Those of a message are made in one call of the standby, and those that a
/// call of ours doesn't get to follow with the next sign of life.
class Pace {
public:
    explicit Pace(ARP_HA_Records &records) : records_(records) {}

    bool IsOver() const
    {
        constexpr uint32_t MOST_IN_CALL = 500'000;
        return inCall_ >= MOST_IN_CALL;
    }

    void Count(const ARP_IFNET &ifnet)
    {
        constexpr uint32_t MOST_IN_MESSAGE = 30'000;
        inCall_ += ifnet.pvs.count;
        inMessage_ += ifnet.pvs.count;
        if (inMessage_ >= MOST_IN_MESSAGE) {
            inMessage_ = 0;
            static_cast<void>(records_.Send());  // the last one tells of all
        }
    }

private:
    ARP_HA_Records &records_;
    uint32_t inCall_ = 0, inMessage_ = 0;
};

/// Which of an interface's items the standby gets, as a mask.
uint32_t ARP_HA_IF_GetBackupType(const ARP_IFNET *ifnet)
{
    constexpr uint32_t ADDRESSES = 1u << ARP_HA_IF_IP | 1u << ARP_HA_IF_VRRP_IP;
    return 1u << ARP_HA_IF_BASIC | (ifnet->policies.count ? ADDRESSES : 0) |
           (ifnet->pvs.count ? 1u << ARP_HA_IF_PV : 0);
}

/// Interfaces from `first` on are told later.
void LetRestWait(const ARP_IFNET *first, ARP_COMP_CB *ctx)
{
    for (const ARP_IFNET *ifnet = first; ifnet; ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        LetWait(ifnet->IfIndex, ARP_HA_IF_GetBackupType(ifnet), ctx);
    }
}

// ---- receiving

void ARP_HA_IF_ProcBasicMsg(WireReader item, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item.U32(4), ctx);
    const ARP_MAC mac = item.Mac(8);
    const uint8_t status = item.U8(14), registered = item.U8(15), flags = item.U8(16), activeMode = item.U8(17);
    if (item.Length() < BASIC || !ifnet) {
        return;
    }
    ifnet->IfStatus = status;
    ifnet->IfKpiRegStatus = registered;
    ifnet->ActiveMode = activeMode;
    ARP_IFNET_MacChange(ifnet->IfIndex, &mac, ctx);
    if (flags & ARP_IF_EXT_LIMIT_ALARM) {
        ifnet->IfExtFlag |= ARP_IF_EXT_LIMIT_ALARM;
        ARP_IFNET_AddAlarmNode(ifnet, ctx);
    } else {
        ARP_ALARM_DleArpLimitAlarm(ifnet->IfIndex, ARP_LIMIT_CLEAR_COUNT, ctx);
        ifnet->IfExtFlag &= ~ARP_IF_EXT_LIMIT_ALARM;
    }
}

void ForEach(const ARP_IP_SET &addresses, decltype(AddressKind::add) step, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (uint32_t i = 0; i < addresses.count; i++) {
        step(ifnet, &addresses.item[i], ctx);
    }
}

/// `told` has room for three more lists behind it.
void ReplaceAll(const AddressKind &kind, const ARP_IP_SET &told, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IP_SET current = {told.item + kind.most, 0}, added = {current.item + kind.most, 0},
               gone = {added.item + kind.most, 0};
    kind.list(ifnet, current.item, &current.count);
    kind.compare(told, current, added, gone, ctx);
    ForEach(gone, kind.remove, ifnet, ctx);  // first: an address may come back with another mask or VRRP group
    ForEach(added, kind.add, ifnet, ctx);
}

/// The addresses of a kind that an interface has.
template <class Step>
void ForAddresses(const AddressKind &kind, const ARP_IFNET *ifnet, Step step)
{
    for (ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.policyType == kind.policyType && policy.matchType == ARP_POLICY_MATCH_ADDRESS) {
            step(policy);
        }
    }
}

bool IsSame(const ARP_IF_POLICY &policy, const ARP_IF_IPADDR &address)
{
    return policy.ipAddr == address.ipAddr && policy.ipMask == address.ipMask &&
           (policy.policyType != ARP_POLICY_TYPE_VRRP || policy.vrrpId == address.vrrpId);
}

void ProcAddresses(const AddressKind &kind, WireReader item, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item.U32(4), ctx);
    const uint8_t operation = item.U8(8);
    const uint16_t count = item.U16(10);
    if (!ifnet && count != 0) {
        ctx->backup->early.ifIndex = item.U32(4);
    }
    if (!item || !ifnet || count > kind.most || item.Length() < ADDRESSES_HEAD + ADDRESS * count) {
        return;
    }
    ARP_Scratch<ARP_IF_IPADDR> room(ARP_MEM_IFNET, 4 * kind.most, ctx);
    if (!room) {
        return;
    }
    WireReader addresses = item.From(item.Length() - ADDRESS * count);
    for (uint32_t i = 0; i < count; i++) {
        const size_t at = ADDRESS * i;
        room[i] = {addresses.U32(at), addresses.U32(at + 4), addresses.U8(at + 8), addresses.U8(at + 9),
                   addresses.U8(at + 10)};
    }
    if (operation == ARP_HA_IF_ALL) {
        ReplaceAll(kind, {room.Get(), count}, ifnet, ctx);
    } else if (count != 0 && operation == ARP_HA_IF_ADD) {
        kind.add(ifnet, room.Get(), ctx);
    } else if (count != 0 && operation == ARP_HA_IF_DELETE) {
        kind.remove(ifnet, room.Get(), ctx);
    }
    ForAddresses(kind, ifnet, [&](ARP_IF_POLICY &policy) {
        if (operation == ARP_HA_IF_ALL || (operation == ARP_HA_IF_ADD && IsSame(policy, room[0]))) {
            policy.toldBy = ctx->backup->heard.last;
        }
    });
}

void DropGone(const AddressKind &kind, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    bool isAnyGone = false;
    ForAddresses(kind, ifnet,
                 [&](const ARP_IF_POLICY &policy) { isAnyGone |= ctx->backup->heard.IsGone(policy.toldBy); });
    if (!isAnyGone) {
        return;
    }
    ARP_Scratch<ARP_IF_IPADDR> room(ARP_MEM_IFNET, 4 * kind.most, ctx);
    if (!room) {
        return;
    }
    uint32_t kept = 0;
    ForAddresses(kind, ifnet, [&](const ARP_IF_POLICY &policy) {
        if (!ctx->backup->heard.IsGone(policy.toldBy) && kept < kind.most) {
            room[kept++] = {policy.ipAddr, policy.ipMask, policy.vrrpId, ifnet->IpUnnumber, policy.primary};
        }
    });
    ReplaceAll(kind, {room.Get(), kept}, ifnet, ctx);
}

void ARP_HA_IF_ProcIpAddrMsg(WireReader item, ARP_COMP_CB *ctx)
{
    ProcAddresses(OWN, item, ctx);
}

void ARP_HA_IF_ProcVrrpIpMsg(WireReader item, ARP_COMP_CB *ctx)
{
    ProcAddresses(VRRP, item, ctx);
}

void ARP_HA_IF_ProcPVMsg(WireReader item, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = item.U32(4), vrId = item.U32(8);
    const uint8_t *off = item.Bytes(12, 3 * BITMAP);
    ARP_IFNET *port = off ? ARP_IFNET_NeedPort(ifIndex, vrId, ARP_PORT_FOR_VLANS, ctx) : nullptr;
    if (!port) {
        return;
    }
    port->pvsToldBy = ctx->backup->heard.last;
    const uint8_t *down = off + BITMAP, *forwarding = down + BITMAP;
    uint8_t members[BITMAP];
    for (size_t i = 0; i < BITMAP; i++) {
        members[i] = off[i] | down[i] | forwarding[i];
    }
    ARP_PV_DelPVNotInBitmap(port, members, ctx);
    ARP_PV_SetPVByBitmap(port, members, off, down, forwarding, ctx);
    if (port->pvs.count == 0) {
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_VLANS, ctx);
    }
}

constexpr void (*ITEM_PROC[ITEM_TYPES])(WireReader item, ARP_COMP_CB *ctx) = {
    ARP_HA_IF_ProcBasicMsg, ARP_HA_IF_ProcIpAddrMsg, ARP_HA_IF_ProcVrrpIpMsg, ARP_HA_IF_ProcPVMsg};

}  // namespace

void ARP_HA_IF_RealBackup(ARP_IFNET *ifnet, uint32_t itemType, uint32_t operation, const ARP_IF_IPADDR *address,
                          ARP_COMP_CB *ctx)
{
    if (!ARP_HA_CanBackup(ctx)) {
        return;
    }
    const uint32_t type = 1u << itemType;
    if (Waiting *waiting = WaitingTree::Find(ctx->backup->waitingInterfaces, ifnet->IfIndex)) {
        waiting->types |= type;
        return;
    }
    const size_t length = address ? ADDRESSES_HEAD + ADDRESS : ARP_HA_IF_GetItemDataLen(ifnet, itemType);
    ARP_HA_Records records({ARP_HA_TYPE_INTERFACE, 0, static_cast<uint32_t>(16 + length)}, ctx);
    uint8_t *place = records.Add(length);
    bool isWhole = place != nullptr;
    if (place) {
        WireWriter item(place, length);
        if (address) {
            ARP_IF_IPADDR one = *address;
            item.U16(static_cast<uint16_t>(itemType)).U16(static_cast<uint16_t>(length));
            WriteAddresses(item, ifnet, operation, {&one, 1});
        } else {
            isWhole = ARP_HA_IF_GetItemData(item, ifnet, itemType, ctx);
        }
    }
    if (records.Send() != 0 || !isWhole) {
        LetWait(ifnet->IfIndex, type, ctx);
    }
}

uint32_t ARP_HA_IF_BatchBackup(ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({ARP_HA_TYPE_INTERFACE, 0}, ctx);
    Pace pace(records);
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (pace.IsOver() || !ARP_HA_IF_PackData(records, &ifnet, ARP_HA_IF_GetBackupType(&ifnet), ctx)) {
            LetRestWait(records.Send() == 0 ? &ifnet : ARP_IFNET_TREE::First(ctx->ifnet->interfaces), ctx);
            return ARP_RESULT_FAIL;
        }
        pace.Count(ifnet);
    }
    if (records.Send() != 0) {
        LetRestWait(ARP_IFNET_TREE::First(ctx->ifnet->interfaces), ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

void ARP_HA_IF_FlushSendTree(ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &waiting = ctx->backup->waitingInterfaces;
    ARP_HA_Records records({ARP_HA_TYPE_INTERFACE, 0}, ctx);
    Pace pace(records);
    while (Waiting *node = pace.IsOver() ? nullptr : WaitingTree::First(waiting)) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(node->ifIndex, ctx);
        if (!(ifnet ? ARP_HA_IF_PackData(records, ifnet, node->types, ctx)
                    : PackGone(records, node->ifIndex, node->types))) {
            break;
        }
        if (ifnet) {
            pace.Count(*ifnet);
        }
        WaitingTree::Remove(waiting, *node);
        ARP_Free(node);
    }
    if (records.Send() != 0) {
        ARP_HA_NoteLostChange(ctx);
    }
}

void ARP_HA_IF_ForgetWaiting(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<WaitingTree>(ctx->backup->waitingInterfaces);
}

void ARP_HA_IF_DropGone(ARP_COMP_CB *ctx)
{
    const auto keyOf = [](const ARP_IFNET &ifnet) { return ifnet.IfIndex; };
    ARP_IFNET_TREE::Walk(ctx->ifnet->interfaces, keyOf, [ctx](ARP_IFNET &ifnet) {
        DropGone(OWN, &ifnet, ctx);
        DropGone(VRRP, &ifnet, ctx);
        if (ifnet.pvs.count != 0 && ctx->backup->heard.IsGone(ifnet.pvsToldBy)) {
            constexpr uint8_t NO_VLANS[BITMAP] = {};
            ARP_PV_DelPVNotInBitmap(&ifnet, NO_VLANS, ctx);
            ARP_IFNET_ReleasePort(&ifnet, ARP_PORT_FOR_VLANS, ctx);
        }
    });
}

void ARP_HA_IF_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t HEAD = 4;
    for (size_t at = HEAD; body.Length() - at >= HEAD;) {
        const uint16_t type = body.U16(at), length = body.U16(at + 2);
        if (length < HEAD || length > body.Length() - at) {
            ZEL_Assert("arp_bas_svr_ha", __LINE__, false);
            return;
        }
        if (type < ITEM_TYPES) {
            ITEM_PROC[type](body.Part(at, length), ctx);
        }
        at += length;
    }
}
