#include "table/arp_bas_policy.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "diagnostics/drop_codes.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_common.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vrrp.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/address_claims.h"
#include "protocol/arp_cor_proxy.h"
#include "protocol/own_packets.h"
#include "table/arp_bas_table.h"
#include "table/entry_data.h"
#include "table/validity.h"

namespace {

constexpr uint32_t PAIR_MASK = 0xFFFFFFFE;  // a network of two hosts that has no network and broadcast address
constexpr uint32_t HOST_MASK = 0xFFFFFFFF;

using Policies = ARP_LIST_Each<&ARP_IF_POLICY::link>;

bool IsVrrp(const ARP_IF_POLICY &policy)
{
    return policy.policyType == ARP_POLICY_TYPE_VRRP;
}

bool IsNetwork(const ARP_IF_POLICY &policy)
{
    return policy.matchType == ARP_POLICY_MATCH_NETWORK;
}

bool IsOwn(const ARP_IF_POLICY &policy)
{
    return policy.matchType == ARP_POLICY_MATCH_ADDRESS && policy.policyType == ARP_POLICY_TYPE_IF;
}

/// True when both addresses lie in one network of this size.
bool SameNetwork(uint32_t ipAddr1, uint32_t ipAddr2, uint32_t mask)
{
    return ((ipAddr1 ^ ipAddr2) & mask) == 0;
}

bool Holds(const ARP_IF_POLICY &policy, uint32_t ipAddr)
{
    return SameNetwork(policy.ipAddr, ipAddr, policy.ipMask);
}

/// Neither the network's address nor its broadcast address.
bool IsHost(uint32_t ipAddr, uint32_t mask)
{
    const uint32_t host = ipAddr & ~mask;
    return mask == PAIR_MASK || (host != 0 && host != ~mask);
}

uint32_t CompareAddress(const ARP_IF_POLICY &policy, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(policy.ipAddr, ipAddr);
}

using AddressTree = ARP_RBT<&ARP_IF_POLICY::node, CompareAddress>;

ARP_IF_POLICY *Next(const ARP_IFNET *ifnet, const ARP_IF_POLICY *policy)
{
    return ARP_LIST_Next<&ARP_IF_POLICY::link>(ifnet->policies, policy);
}

/// The first record of exactly this address that `wanted` accepts.
template <class Wanted>
ARP_IF_POLICY *FindAddress(const ARP_IFNET *ifnet, uint32_t ipAddr, Wanted wanted)
{
    ARP_IF_POLICY *policy = AddressTree::Find(ifnet->policyTree, ipAddr);
    while (policy && policy->ipAddr == ipAddr && !wanted(*policy)) {
        policy = Next(ifnet, policy);
    }
    return policy && policy->ipAddr == ipAddr ? policy : nullptr;
}

/// Most interfaces serve no VRRP address at all.
ARP_IF_POLICY *FindVrrp(const ARP_IFNET *ifnet, uint32_t ipAddr)
{
    return ifnet->vrrpPrefixes != 0 ? FindAddress(ifnet, ipAddr, IsVrrp) : nullptr;
}

/// The record before this one, or the last one of all.
const ARP_IF_POLICY *Previous(const ARP_IFNET *ifnet, const ARP_IF_POLICY *policy)
{
    const ARP_LINK *head = &ifnet->policies.head, *link = (policy ? &policy->link : head)->previous;
    return link == head ? nullptr : RecordOf<&ARP_IF_POLICY::link>(link);
}

uint32_t MaskOf(uint32_t prefixLength)
{
    return prefixLength == 0 ? 0 : HOST_MASK << (32 - prefixLength);
}

const ARP_IF_POLICY *FindOwnNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t mask)
{
    return FindAddress(ifnet, ipAddr & mask, [=](auto &policy) { return IsNetwork(policy) && policy.ipMask == mask; });
}

/// What serves the network of this size that holds the address: the last VRRP address that came with it, or the network
/// of an own address.
const ARP_IF_POLICY *FindNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t prefixLength)
{
    const uint32_t mask = MaskOf(prefixLength);
    if (ifnet->vrrpPrefixes >> prefixLength & 1) {
        const ARP_IF_POLICY *policy = AddressTree::After(ifnet->policyTree, ipAddr | ~mask);
        while ((policy = Previous(ifnet, policy)) && policy->ipAddr >= (ipAddr & mask)) {
            if (IsVrrp(*policy) && policy->ipMask == mask) {
                return policy;
            }
        }
    }
    return FindOwnNetwork(ifnet, ipAddr, mask);
}

const ARP_IF_POLICY *FindSmallestNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr)
{
    for (uint64_t sizes = ifnet->networkPrefixes | ifnet->vrrpPrefixes; sizes; sizes ^= std::bit_floor(sizes)) {
        if (const ARP_IF_POLICY *network = FindNetwork(ifnet, ipAddr, std::bit_width(sizes) - 1)) {
            return network;
        }
    }
    return nullptr;
}

const ARP_IF_POLICY *FirstOwn(const ARP_IFNET *ifnet)
{
    const ARP_IF_POLICY *policy = ARP_LIST_First<&ARP_IF_POLICY::link>(ifnet->policies);
    while (policy && !IsOwn(*policy)) {
        policy = Next(ifnet, policy);
    }
    return policy;
}

/// An own address in a network that was found; a VRRP address without a network speaks for itself.
const ARP_IF_POLICY *FindOwnIn(const ARP_IFNET *ifnet, const ARP_IF_POLICY &network)
{
    if (IsVrrp(network) && network.ipMask == HOST_MASK) {
        return &network;
    }
    const ARP_IF_POLICY *policy = AddressTree::AtOrAfter(ifnet->policyTree, network.ipAddr & network.ipMask);
    while (policy && Holds(network, policy->ipAddr)) {
        if (IsOwn(*policy) && policy->ipMask == network.ipMask) {
            return policy;
        }
        policy = Next(ifnet, policy);
    }
    return nullptr;
}

uint32_t CopyOut(const ARP_IF_POLICY *found, ARP_IF_POLICY *policy)
{
    if (!found) {
        return ARP_POLICY_NOT_FOUND;
    }
    *policy = *found;
    policy->link = {};
    policy->node = {};
    return ARP_RESULT_OK;
}

bool IsSame(const ARP_IF_POLICY &policy1, const ARP_IF_POLICY &policy2)
{
    return policy1.ipAddr == policy2.ipAddr && policy1.ipMask == policy2.ipMask && policy1.vrrpId == policy2.vrrpId &&
           policy1.policyType == policy2.policyType && policy1.matchType == policy2.matchType;
}

/// In a logical router of its own the forwarding engines keep a session for every interface that has addresses.
void TellSession(const ARP_IFNET *ifnet, uint8_t operation, ARP_COMP_CB *ctx)
{
    if (ctx->LrID != 0) {
        const ARP_SESSION_KEY session = {.kind = ARP_SESSION_IF, .IfIndex = ifnet->IfIndex};
        ARP_SESSION_CACHE_Dispatch(&session, operation, ctx);
    }
}

uint32_t ARP_POLICY_AddPolicy(ARP_IFNET *ifnet, const ARP_IF_POLICY &policy, ARP_COMP_CB *ctx)
{
    if (ARP_IF_POLICY *old = FindAddress(ifnet, policy.ipAddr, [&](auto &other) { return IsSame(other, policy); })) {
        old->references += IsNetwork(policy);
        return ARP_RESULT_OK;
    }
    auto *added = ARP_New<ARP_IF_POLICY>(ARP_MEM_MAIN, ctx);
    if (!added) {
        return ARP_POLICY_NO_MEMORY;
    }
    *added = policy;
    added->references = 1;
    if (ARP_IF_POLICY *next = AddressTree::After(ifnet->policyTree, policy.ipAddr)) {
        ARP_LIST_InsertBefore(ifnet->policies, next->link, added->link);
    } else {
        ARP_LIST_Add(ifnet->policies, added->link);
    }
    AddressTree::Add(ifnet->policyTree, *added, policy.ipAddr);  // unless another one stands there for the address
    (IsNetwork(policy) ? ifnet->networkPrefixes : ifnet->vrrpPrefixes) |= uint64_t{IsNetwork(policy) || IsVrrp(policy)}
                                                                          << std::popcount(policy.ipMask);
    if (ifnet->policies.count == 1) {
        TellSession(ifnet, ARP_BUFF_ADD, ctx);
    }
    return ARP_RESULT_OK;
}

void DropReference(ARP_IFNET *ifnet, ARP_IF_POLICY *network, ARP_COMP_CB *ctx)
{
    if (network->references > 1) {
        network->references--;
    } else {
        ARP_POLICY_DelPolicy(ifnet, network, ctx);
    }
}

/// Gateways of a bridge domain that are no distributed ones announce their VRRP addresses.
bool AnnouncesVrrp(const ARP_IFNET *ifnet)
{
    return ifnet->IfPhyType == ARP_IF_VBDIF && ifnet->DistriEnable != 1;
}

/// Tells user management and the host-route service of a VRRP address; gives the entry that stands for it.
ARP_TBL_ENTRY Announce(ARP_IFNET *ifnet, const ARP_IF_POLICY &policy, uint32_t change, ARP_COMP_CB *ctx,
                       uint8_t receivers = ARP_TO_USERS)
{
    ARP_TBL_ENTRY image{};
    ARP_TABLE_SetTblByVrrpInfo(&image, ifnet, policy.ipAddr, policy.mac);
    ARP_BUFFER_WriteVrrpTbl(&image, change, receivers, ifnet, ctx);
    return image;
}

uint32_t Count(const ARP_IFNET *ifnet, bool (*wanted)(const ARP_IF_POLICY &), uint32_t limit)
{
    uint32_t count = 0;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        count += wanted(policy);
    }
    return std::min(count, limit);
}

uint32_t Fill(const ARP_IFNET *ifnet, bool (*wanted)(const ARP_IF_POLICY &), uint32_t limit, ARP_IF_IPADDR *address)
{
    uint32_t count = 0;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (wanted(policy) && count < limit) {
            address[count++] = {policy.ipAddr, policy.ipMask, policy.vrrpId, ifnet->IpUnnumber, policy.primary};
        }
    }
    return count;
}

}  // namespace

void ARP_POLICY_DelPolicy(ARP_IFNET *ifnet, ARP_IF_POLICY *policy, ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY *next = Next(ifnet, policy);
    if (AddressTree::Linked(*policy)) {
        AddressTree::Remove(ifnet->policyTree, *policy);
        if (next && next->ipAddr == policy->ipAddr) {
            AddressTree::Add(ifnet->policyTree, *next, next->ipAddr);
        }
    }
    ARP_LIST_Remove(ifnet->policies, policy->link);
    ARP_Free(policy);
    if (ifnet->policies.count == 0) {
        ifnet->networkPrefixes = ifnet->vrrpPrefixes = 0;
        TellSession(ifnet, ARP_BUFF_DELETE, ctx);
    }
}

uint32_t ARP_POLICY_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_POLICY_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_POLICY_AddPolicyByAddIpAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY policy = {.ipAddr = address->ipAddr,
                            .ipMask = address->ipMask,
                            .mac = ifnet->MacAddr,
                            .primary = address->primary,
                            .matchType = ARP_POLICY_MATCH_ADDRESS,
                            .policyType = ARP_POLICY_TYPE_IF};
    if (uint32_t result = ARP_POLICY_AddPolicy(ifnet, policy, ctx)) {
        return result;
    }
    policy.ipAddr &= policy.ipMask;
    policy.matchType = ARP_POLICY_MATCH_NETWORK;
    if (uint32_t result = ARP_POLICY_AddPolicy(ifnet, policy, ctx)) {
        ARP_POLICY_DelPolicyByIPAddr(ifnet, address, ctx);  // without its network nobody there would be answered
        return result;
    }
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_IP, ARP_HA_IF_ADD, address, ctx);
    if (address->unnumbered) {
        ifnet->IpUnnumber = address->unnumbered;
    }
    if (ctx->spec->SendGratArp == 1 && ARP_IFNET_IsUp(ifnet, ctx) && ARP_HA_IsPrimaryState(ctx)) {
        ifnet->GraSendReason = ARP_GRA_CAME_UP;
        ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, address->ipAddr, ifnet->MacAddr, ctx);
    }
    return ARP_RESULT_OK;
}

bool ARP_POLICY_SetPrimary(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address)
{
    bool isNews = false;
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (policy.ipAddr == address->ipAddr && policy.ipMask == address->ipMask &&
            policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS) {
            isNews |= std::exchange(policy.primary, address->primary) != address->primary;
        }
    }
    return isNews;
}

uint32_t ARP_POLICY_DelPolicyByIPAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_IP, ARP_HA_IF_DELETE, address, ctx);
    const uint32_t mask = address->ipMask;
    bool found = false;
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsVrrp(policy) || policy.ipMask != mask) {
            continue;
        }
        if (IsNetwork(policy) && policy.ipAddr == (address->ipAddr & mask)) {
            DropReference(ifnet, &policy, ctx);
            found = true;
        } else if (IsOwn(policy) && policy.ipAddr == address->ipAddr) {
            ARP_POLICY_DelPolicy(ifnet, &policy, ctx);
            found = true;
        }
    }
    if (!found) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Can not find the policy when delete the policy by ip.");
        return ARP_POLICY_NOT_FOUND;
    }
    if (ifnet->policies.count == 0) {
        ifnet->IpUnnumber = 0;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_AddPolicyByAddVrrpIpAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY policy = {.ipAddr = address->ipAddr,
                            .ipMask = address->ipMask,
                            .vrrpId = address->vrrpId,
                            .matchType = ARP_POLICY_MATCH_ADDRESS,
                            .policyType = ARP_POLICY_TYPE_VRRP};
    ARP_VRRP_GetVMacByVid(address->vrrpId, &policy.mac);
    if (uint32_t result = ARP_POLICY_AddPolicy(ifnet, policy, ctx)) {
        return result;
    }
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_VRRP_IP, ARP_HA_IF_ADD, address, ctx);
    if (AnnouncesVrrp(ifnet)) {
        ARP_TBL_ENTRY image = Announce(ifnet, policy, ARP_CHANGE_ADD, ctx);
        ARP_TABLE_DelBdSuppByTbl(&image, ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_DelPolicyByIPAddrForVrrp(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_VRRP_IP, ARP_HA_IF_DELETE, address, ctx);
    const auto isOfGroup = [&](auto &policy) { return IsVrrp(policy) && policy.vrrpId == address->vrrpId; };
    uint32_t result = ARP_POLICY_NOT_FOUND;
    while (ARP_IF_POLICY *policy = FindAddress(ifnet, address->ipAddr, isOfGroup)) {
        const ARP_IF_POLICY gone = *policy;
        ARP_POLICY_DelPolicy(ifnet, policy, ctx);
        if (AnnouncesVrrp(ifnet) && !ARP_POLICY_TellVrrpAddress(ifnet, gone.ipAddr, ctx)) {
            Announce(ifnet, gone, ARP_CHANGE_DELETE, ctx);
            ARP_TABLE_DownLoadArpTable(ifnet, gone.ipAddr, ctx);
        }
        ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ifnet, gone.mac, ctx);
        result = ARP_RESULT_OK;
    }
    return result;
}

void ARP_POLICY_DelPolicyByIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return;
    }
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        ARP_POLICY_DelPolicy(ifnet, &policy, ctx);
    }
    ifnet->IpUnnumber = 0;
}

uint32_t ARP_POLICY_GetPolicyByIPAddr(uint32_t ifIndex, ARP_IF_POLICY *policy, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet ? ARP_POLICY_GetPolicyByIPAddr(ifnet, policy) : ARP_POLICY_NO_IF;
}

uint32_t ARP_POLICY_GetPolicyByIPAddr(const ARP_IFNET *ifnet, ARP_IF_POLICY *policy)
{
    const uint32_t ipAddr = policy->ipAddr;
    if (const ARP_IF_POLICY *vrrp = FindVrrp(ifnet, ipAddr)) {
        return CopyOut(vrrp, policy);
    }
    if (const ARP_IF_POLICY *own = FindAddress(ifnet, ipAddr, IsOwn)) {
        return CopyOut(own, policy);
    }
    if (const ARP_IF_POLICY *network = FindSmallestNetwork(ifnet, ipAddr)) {
        CopyOut(network, policy);
        policy->matchType = ARP_POLICY_MATCH_NETWORK;
        return ARP_RESULT_OK;
    }
    constexpr auto ANY = [](const ARP_IF_POLICY &) { return true; };
    const ARP_IF_POLICY *everywhere = FindAddress(ifnet, HOST_MASK, ANY);
    return CopyOut(everywhere ? everywhere : FindAddress(ifnet, 0, ANY), policy);
}

uint32_t ARP_POLICY_GetMaxMatchPolicyByIPAddr(const ARP_IFNET *ifnet, ARP_IF_POLICY *policy)
{
    return CopyOut(FindSmallestNetwork(ifnet, policy->ipAddr), policy);
}

const ARP_IF_POLICY *ARP_POLICY_GetLargestNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr)
{
    for (uint64_t sizes = ifnet->networkPrefixes; sizes; sizes &= sizes - 1) {
        if (const ARP_IF_POLICY *network = FindOwnNetwork(ifnet, ipAddr, MaskOf(std::countr_zero(sizes)))) {
            return network;
        }
    }
    return nullptr;
}

const ARP_IF_POLICY *ARP_POLICY_GetFirstVrrp(const ARP_IFNET *ifnet, const ARP_IF_POLICY *network)
{
    if (ifnet->vrrpPrefixes == 0) {
        return nullptr;
    }
    const ARP_IF_POLICY *policy = AddressTree::AtOrAfter(ifnet->policyTree, network ? network->ipAddr : 0);
    for (; policy && (!network || Holds(*network, policy->ipAddr)); policy = Next(ifnet, policy)) {
        if (IsVrrp(*policy) && (network || ARP_POLICY_GetLargestNetwork(ifnet, policy->ipAddr))) {
            return policy;
        }
    }
    return nullptr;
}

void ARP_POLICY_GetAllMatchPolicyByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_IF_POLICY **own,
                                      const ARP_IF_POLICY **vrrp)
{
    if (const ARP_IF_POLICY *found = FindAddress(ifnet, ipAddr, IsOwn)) {
        *own = found;
    }
    if (const ARP_IF_POLICY *found = FindVrrp(ifnet, ipAddr)) {
        *vrrp = found;
    }
}

uint32_t ARP_POLICY_GetIpAddrByNet(uint32_t ifIndex, uint32_t targetIp, ARP_IF_POLICY *source, ARP_COMP_CB *ctx)
{
    if (!source) {
        return ARP_POLICY_NULL;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_POLICY_NO_IF;
    }
    if (const ARP_IF_POLICY *network = FindSmallestNetwork(ifnet, targetIp)) {
        if (const ARP_IF_POLICY *own = FindOwnIn(ifnet, *network)) {
            return CopyOut(own, source);
        }
    }
    if (ifnet->IpUnnumber != 1) {
        return CopyOut(FirstOwn(ifnet), source);
    }
    const ARP_IF_POLICY *closest = nullptr;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (!IsNetwork(policy) && (!closest || (policy.ipAddr & targetIp) >= (closest->ipAddr & targetIp))) {
            closest = &policy;
        }
    }
    return closest ? CopyOut(closest, source) : ARP_RESULT_OK;
}

uint32_t ARP_POLICY_GetSrcVrrpIpByDstIp(const ARP_IFNET *ifnet, uint32_t targetIp, ARP_IF_POLICY *source,
                                        ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &network : Policies(ifnet->policies)) {
        if (!IsNetwork(network) || !Holds(network, targetIp)) {
            continue;
        }
        for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
            if (IsVrrp(policy) && Holds(network, policy.ipAddr) &&
                ARP_PROXY_PUB_IsLbrgMasterVrrp(ifnet, policy.vrrpId, ctx)) {
                return CopyOut(&policy, source);
            }
        }
    }
    return ARP_RESULT_FAIL;
}

void ARP_POLICY_GetFirstIpByIfnet(const ARP_IFNET *ifnet, uint32_t *ipAddr)
{
    if (const ARP_IF_POLICY *own = FirstOwn(ifnet)) {
        *ipAddr = own->ipAddr;
    }
}

uint32_t ARP_POLICY_GetAllIpByIfnet(const ARP_IFNET *ifnet, ARP_IF_IPADDR *address, uint32_t *count)
{
    if (!address || !count) {
        return ARP_POLICY_NULL;
    }
    *count = Fill(ifnet, IsOwn, ARP_IF_MAX_IP, address);
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_GetAllVrrpIpByIfnet(const ARP_IFNET *ifnet, ARP_IF_IPADDR *address, uint32_t *count)
{
    *count = Fill(ifnet, IsVrrp, ARP_IF_MAX_VRRP_IP, address);
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_GetAllIfIpCnt(const ARP_IFNET *ifnet)
{
    return Count(ifnet, IsOwn, ARP_IF_MAX_IP);
}

uint32_t ARP_POLICY_GetAllVrrpIpCnt(const ARP_IFNET *ifnet)
{
    return Count(ifnet, IsVrrp, ARP_IF_MAX_VRRP_IP);
}

bool ARP_POLICY_IsIfIpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    return ifnet && FindAddress(ifnet, ipAddr, [](auto &policy) { return !IsNetwork(policy); });
}

bool ARP_POLICY_IsIfNormalIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    return ifnet && FindAddress(ifnet, ipAddr, IsOwn);
}

uint32_t ARP_POLICY_CheckIpAddrBelongSubnet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    for (uint64_t sizes = ifnet->networkPrefixes | ifnet->vrrpPrefixes; sizes; sizes &= sizes - 1) {
        if (const ARP_IF_POLICY *network = FindNetwork(ifnet, ipAddr, std::countr_zero(sizes))) {
            return IsHost(ipAddr, network->ipMask) ? uint32_t{ARP_RESULT_OK} : uint32_t{ARP_DROP_NET_OR_BROADCAST};
        }
    }
    return ARP_DROP_NOT_SAME_NET;
}

uint32_t ARP_POLICY_CheckIPBelongNet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (uint64_t sizes = ifnet->networkPrefixes; sizes; sizes &= sizes - 1) {
        const uint32_t mask = MaskOf(std::countr_zero(sizes));
        if (!FindOwnNetwork(ifnet, ipAddr, mask)) {
            continue;
        }
        if (IsHost(ipAddr, mask)) {
            return 1;
        }
        if (ARP_Common_IsSarnel(ctx)) {
            return 2;
        }
    }
    return 0;
}

bool ARP_POLICY_CheckVipByIPAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, uint8_t *vrrpId, ARP_COMP_CB *)
{
    const ARP_VRRP_VIP_NODE *vip = ARP_IFNET_FindVip(ifnet, ipAddr);
    if (!vip) {
        return false;
    }
    *vrrpId = vip->vrrpId;
    return true;
}

bool ARP_POLICY_CheckIpAddrBelongVrrpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    uint8_t vrrpId;
    return FindVrrp(ifnet, ipAddr) || ARP_POLICY_CheckVipByIPAddr(ifnet, ipAddr, &vrrpId, ctx);
}

uint32_t ARP_POLICY_GetVMacByVIP(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_MAC *mac, ARP_COMP_CB *ctx)
{
    if (const ARP_IF_POLICY *vrrp = FindVrrp(ifnet, ipAddr)) {
        *mac = vrrp->mac;
        return ARP_RESULT_OK;
    }
    uint8_t vrrpId;
    return ARP_POLICY_CheckVipByIPAddr(ifnet, ipAddr, &vrrpId, ctx) ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

void ARP_VRRP_GetVMacByVid(uint8_t vrrpId, ARP_MAC *mac)
{
    *mac = {{0x00, 0x00, 0x5E, 0x00, 0x01, vrrpId}};
}

bool ARP_POLICY_CheckVMacByVrrpId(uint8_t vrrpId, const ARP_MAC &mac, ARP_COMP_CB *)
{
    ARP_MAC virtualMac;
    ARP_VRRP_GetVMacByVid(vrrpId, &virtualMac);
    return mac == virtualMac;
}

void ARP_POLICY_TellVrrp(ARP_IFNET *ifnet, uint32_t change, uint8_t receivers, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsVrrp(policy)) {
            Announce(ifnet, policy, change, ctx, receivers);
        }
    }
}

bool ARP_POLICY_TellVrrpAddress(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IF_POLICY *vrrp = AnnouncesVrrp(ifnet) ? FindVrrp(ifnet, ipAddr) : nullptr;
    if (vrrp) {
        Announce(ifnet, *vrrp, ARP_CHANGE_ADD, ctx);
    }
    return vrrp != nullptr;
}

uint32_t ARP_POLICY_SendAllVrrpIpToEum(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_POLICY_TellVrrp(ifnet, ARP_CHANGE_ADD, ARP_TO_USERS, ctx);
    return FindVrrp(ifnet, ipAddr) ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}
