#include "table/arp_bas_policy.h"

#include <algorithm>

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vrrp.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_func.h"
#include "protocol/arp_cor_proxy.h"
#include "table/arp_bas_table_update.h"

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

/// 1 when both addresses lie in one network of this size.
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
    return host != 0 && host != ~mask;
}

/// The first record of exactly this address that `wanted` accepts. The list is sorted: it ends the search early.
template <class Wanted>
ARP_IF_POLICY *FindAddress(const ARP_IFNET *ifnet, uint32_t ipAddr, Wanted wanted)
{
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (policy.ipAddr > ipAddr) {
            return nullptr;
        }
        if (policy.ipAddr == ipAddr && wanted(policy)) {
            return &policy;
        }
    }
    return nullptr;
}

/// The smallest network, or VRRP address with its network, that holds the address; of equal ones the last.
const ARP_IF_POLICY *FindNetwork(const ARP_IFNET *ifnet, uint32_t ipAddr)
{
    const ARP_IF_POLICY *best = nullptr;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if ((IsNetwork(policy) || IsVrrp(policy)) && Holds(policy, ipAddr) &&
            (!best || policy.ipMask >= best->ipMask)) {
            best = &policy;
        }
    }
    return best;
}

uint32_t CopyOut(const ARP_IF_POLICY *found, ARP_IF_POLICY *policy)
{
    if (!found) {
        return ARP_POLICY_NOT_FOUND;
    }
    *policy = *found;
    policy->link = {};
    return ARP_RESULT_OK;
}

bool IsSame(const ARP_IF_POLICY &policy1, const ARP_IF_POLICY &policy2)
{
    return policy1.ipAddr == policy2.ipAddr && policy1.ipMask == policy2.ipMask && policy1.vrrpId == policy2.vrrpId &&
           policy1.policyType == policy2.policyType && policy1.matchType == policy2.matchType;
}

uint32_t Add(ARP_IFNET *ifnet, const ARP_IF_POLICY &policy, ARP_COMP_CB *ctx)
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
    for (ARP_IF_POLICY &next : Policies(ifnet->policies)) {
        if (next.ipAddr > policy.ipAddr) {
            ARP_LIST_InsertBefore(ifnet->policies, next.link, added->link);
            return ARP_RESULT_OK;
        }
    }
    ARP_LIST_Add(ifnet->policies, added->link);
    return ARP_RESULT_OK;
}

void Delete(ARP_IFNET *ifnet, ARP_IF_POLICY *policy)
{
    ARP_LIST_Remove(ifnet->policies, policy->link);
    ARP_Free(policy);
}

void DropReference(ARP_IFNET *ifnet, ARP_IF_POLICY *network)
{
    if (network->references > 1) {
        network->references--;
    } else {
        Delete(ifnet, network);
    }
}

/// Gateways of a bridge domain that are no distributed ones announce their VRRP addresses.
bool AnnouncesVrrp(const ARP_IFNET *ifnet)
{
    return ifnet->IfPhyType == ARP_IF_VBDIF && ifnet->DistriEnable != 1;
}

/// Tells user management and the host-route service of a VRRP address; gives the entry that stands for it.
ARP_TBL_ENTRY Announce(ARP_IFNET *ifnet, const ARP_IF_POLICY &policy, uint32_t change, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY image{};
    ARP_TABLE_SetTblByVrrpInfo(&image, ifnet, policy.ipAddr, policy.mac);
    ARP_BUFFER_WriteVrrpTbl(&image, change, ARP_TO_EUM | ARP_TO_VSTM, ifnet, ctx);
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
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_IP, ARP_HA_IF_ADD, address, ctx);
    ARP_IF_POLICY policy = {.ipAddr = address->ipAddr,
                            .ipMask = address->ipMask,
                            .mac = ifnet->MacAddr,
                            .primary = address->primary,
                            .matchType = ARP_POLICY_MATCH_ADDRESS,
                            .policyType = ARP_POLICY_TYPE_IF};
    if (uint32_t result = Add(ifnet, policy, ctx)) {
        return result;
    }
    policy.ipAddr &= policy.ipMask;
    policy.matchType = ARP_POLICY_MATCH_NETWORK;
    if (uint32_t result = Add(ifnet, policy, ctx)) {
        return result;
    }
    if (address->unnumbered) {
        ifnet->IpUnnumber = address->unnumbered;
    }
    if (ctx->spec->SendGratArp == 1 && ARP_IFNET_IsUp(ifnet, ctx) && ARP_HA_IsPrimaryState(ctx)) {
        ifnet->GraSendReason = ARP_GRA_CAME_UP;
        ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, address->ipAddr, ifnet->MacAddr, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_DelPolicyByIPAddr(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_IP, ARP_HA_IF_DELETE, address, ctx);
    const uint32_t ipAddr = address->ipAddr, mask = address->ipMask, network = ipAddr & mask;
    const bool unnumbered = ifnet->IpUnnumber == 1;
    // An address that is its network's own, as every one with a 32-bit mask, stays unless the interface is unnumbered.
    const bool goes = ipAddr != network || mask == PAIR_MASK || unnumbered;
    bool found = false;
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsVrrp(policy) || policy.ipMask != mask) {
            continue;
        }
        if (IsNetwork(policy)) {
            if (policy.ipAddr == network && goes) {
                DropReference(ifnet, &policy);
                found = true;
            }
        } else if (policy.ipAddr == ipAddr ? goes : policy.ipAddr == network && unnumbered && mask != PAIR_MASK) {
            Delete(ifnet, &policy);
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
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_VRRP_IP, ARP_HA_IF_ADD, address, ctx);
    ARP_IF_POLICY policy = {.ipAddr = address->ipAddr,
                            .ipMask = address->ipMask,
                            .vrrpId = address->vrrpId,
                            .matchType = ARP_POLICY_MATCH_ADDRESS,
                            .policyType = ARP_POLICY_TYPE_VRRP};
    ARP_VRRP_GetVMacByVid(address->vrrpId, &policy.mac);
    if (uint32_t result = Add(ifnet, policy, ctx)) {
        return result;
    }
    if (AnnouncesVrrp(ifnet)) {
        ARP_TBL_ENTRY image = Announce(ifnet, policy, ARP_CHANGE_ADD, ctx);
        ARP_TABLE_DelBdSuppByTbl(&image, ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_DelPolicyByIPAddrForVrrp(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_VRRP_IP, ARP_HA_IF_DELETE, address, ctx);
    uint32_t result = ARP_POLICY_NOT_FOUND;
    while (ARP_IF_POLICY *policy = FindAddress(ifnet, address->ipAddr, IsVrrp)) {
        ARP_LIST_Remove(ifnet->policies, policy->link);
        if (AnnouncesVrrp(ifnet)) {
            Announce(ifnet, *policy, ARP_CHANGE_DELETE, ctx);
        }
        ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ifnet, policy->mac, ctx);
        ARP_Free(policy);
        result = ARP_RESULT_OK;
    }
    return result;
}

uint32_t ARP_POLICY_DelPolicyByIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    if (!ifnet) {
        return ARP_POLICY_NULL;
    }
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        Delete(ifnet, &policy);
    }
    ifnet->IpUnnumber = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_GetPolicyByIPAddr(uint32_t ifIndex, ARP_IF_POLICY *policy, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_POLICY_NO_IF;
    }
    const uint32_t ipAddr = policy->ipAddr;
    const ARP_IF_POLICY *vrrp = nullptr, *own = nullptr, *network = nullptr, *broadcast = nullptr, *zero = nullptr;
    for (const ARP_IF_POLICY &other : Policies(ifnet->policies)) {
        if (other.ipAddr > ipAddr && (vrrp || own)) {
            break;  // sorted: nothing that follows comes before these
        }
        if (other.ipAddr == ipAddr && !IsNetwork(other)) {
            (IsVrrp(other) ? vrrp : own) = &other;
        }
        if ((IsNetwork(other) || IsVrrp(other) || other.ipMask == PAIR_MASK) && Holds(other, ipAddr) &&
            (!network || other.ipMask >= network->ipMask)) {
            network = &other;
        }
        if (other.ipAddr == 0) {
            zero = &other;
        } else if (other.ipAddr == HOST_MASK) {
            broadcast = &other;
        }
    }
    if (vrrp || own) {
        return CopyOut(vrrp ? vrrp : own, policy);
    }
    if (!network) {
        return CopyOut(broadcast ? broadcast : zero, policy);
    }
    CopyOut(network, policy);
    policy->matchType = ARP_POLICY_MATCH_NETWORK;
    return ARP_RESULT_OK;
}

uint32_t ARP_POLICY_GetMaxMatchPolicyByIPAddr(const ARP_IFNET *ifnet, ARP_IF_POLICY *policy)
{
    return CopyOut(FindNetwork(ifnet, policy->ipAddr), policy);
}

void ARP_POLICY_GetAllMatchPolicyByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_IF_POLICY **own,
                                      const ARP_IF_POLICY **vrrp)
{
    if (const ARP_IF_POLICY *found = FindAddress(ifnet, ipAddr, IsOwn)) {
        *own = found;
    }
    if (const ARP_IF_POLICY *found = FindAddress(ifnet, ipAddr, IsVrrp)) {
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
    const ARP_IF_POLICY *network = FindNetwork(ifnet, targetIp), *first = nullptr, *closest = nullptr;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsNetwork(policy)) {
            continue;
        }
        if (network && IsVrrp(*network) && policy.ipAddr == network->ipAddr && policy.ipMask == HOST_MASK) {
            return CopyOut(&policy, source);
        }
        // A VRRP address may stand for its network here, so compare networks, not addresses.
        if (network && policy.vrrpId == 0 && policy.ipMask == network->ipMask && Holds(policy, network->ipAddr)) {
            return CopyOut(&policy, source);
        }
        if (!first && policy.vrrpId == 0) {
            first = &policy;
        }
        if (!closest || (policy.ipAddr & targetIp) >= (closest->ipAddr & targetIp)) {
            closest = &policy;
        }
    }
    if (ifnet->IpUnnumber != 1) {
        return CopyOut(first, source);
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
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsOwn(policy)) {
            *ipAddr = policy.ipAddr;
            return;
        }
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

uint32_t ARP_POLICY_IsIfIpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    return ifnet && FindAddress(ifnet, ipAddr, [](auto &policy) { return !IsNetwork(policy); });
}

uint32_t ARP_POLICY_IsIfNormalIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    return ifnet && FindAddress(ifnet, ipAddr, IsOwn);
}

uint32_t ARP_POLICY_CheckIpAddrBelongSubnet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *)
{
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (policy.ipAddr == (ipAddr & policy.ipMask) || (IsVrrp(policy) && Holds(policy, ipAddr))) {
            return policy.ipMask == PAIR_MASK || IsHost(ipAddr, policy.ipMask) ? ARP_RESULT_OK
                                                                               : uint32_t{ARP_DROP_NET_OR_BROADCAST};
        }
    }
    return ARP_DROP_NOT_SAME_NET;
}

uint32_t ARP_POLICY_CheckIPBelongNet(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        const bool isPair = policy.ipMask == PAIR_MASK;
        if (!Holds(policy, ipAddr) || (!IsNetwork(policy) && !isPair)) {
            continue;
        }
        if (!IsNetwork(policy) || IsHost(ipAddr, policy.ipMask)) {
            return 1;
        }
        if (ARP_Common_IsSarnel(ctx)) {
            return 2;
        }
        if (isPair) {
            return 1;
        }
    }
    return 0;
}

uint32_t ARP_POLICY_CheckVipByIPAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, uint8_t *vrrpId, ARP_COMP_CB *)
{
    for (const ARP_VRRP_VIP_NODE &vip : ARP_LIST_Each<&ARP_VRRP_VIP_NODE::link>(ifnet->vips)) {
        if (vip.ipAddr == ipAddr) {
            *vrrpId = vip.vrrpId;
            return ARP_RESULT_OK;
        }
    }
    return ARP_RESULT_FAIL;
}

uint32_t ARP_POLICY_CheckIpAddrBelongVrrpAddr(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    uint8_t vrrpId;
    return FindAddress(ifnet, ipAddr, IsVrrp) ? ARP_RESULT_OK
                                              : ARP_POLICY_CheckVipByIPAddr(ifnet, ipAddr, &vrrpId, ctx);
}

uint32_t ARP_POLICY_GetVMacByVIP(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_MAC *mac, ARP_COMP_CB *ctx)
{
    if (const ARP_IF_POLICY *vrrp = FindAddress(ifnet, ipAddr, IsVrrp)) {
        *mac = vrrp->mac;
        return ARP_RESULT_OK;
    }
    uint8_t vrrpId;
    return ARP_POLICY_CheckVipByIPAddr(ifnet, ipAddr, &vrrpId, ctx) == ARP_RESULT_OK ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

void ARP_VRRP_GetVMacByVid(uint8_t vrrpId, ARP_MAC *mac)
{
    *mac = {{0x00, 0x00, 0x5E, 0x00, 0x01, vrrpId}};
}

uint32_t ARP_POLICY_CheckVMacByVrrpId(uint8_t vrrpId, const ARP_MAC &mac, ARP_COMP_CB *)
{
    ARP_MAC virtualMac;
    ARP_VRRP_GetVMacByVid(vrrpId, &virtualMac);
    return mac == virtualMac ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_POLICY_SendAllVrrpIpToEum(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (IsVrrp(policy)) {
            Announce(ifnet, policy, ARP_CHANGE_ADD, ctx);
        }
    }
    return FindAddress(ifnet, ipAddr, IsVrrp) ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetIfPolicy(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex;
    if (query->uiArgc != 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data if-policy <ifindex> )\r\n\r\n");
        return 0;
    }
    if (DUX_StrToUint32(query->apcArgs[0], &ifIndex) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
        return 0;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
        return 0;
    }
    if (ifnet->policies.count + ifnet->vips.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
        return 0;
    }
    uint32_t index = 0;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (index++ == query->uiIndex) {
            page.Add("  uiIpAddr       = 0x%x \r\n", policy.ipAddr)
                .Add("  NetMask        = 0x%x \r\n", policy.ipMask)
                .Add("  MacAddr        = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(policy.mac))
                .Add("  TblCnt         = 0x%x \r\n", policy.references)
                .Add("  VrrpId         = 0x%x \r\n", policy.vrrpId)
                .Add("  MatchType      = 0x%x \r\n", policy.matchType)
                .Add("  PolicyType     = 0x%x \r\n", policy.policyType)
                .Add("  ucPrimaryIP    = 0x%x \r\n", policy.primary)
                .Add("  \r\n");
            query->uiEnd = 0;
            return 0;
        }
    }
    for (const ARP_VRRP_VIP_NODE &vip : ARP_LIST_Each<&ARP_VRRP_VIP_NODE::link>(ifnet->vips)) {
        if (index++ == query->uiIndex) {
            page.Add("  VrrpIpAddr     = 0x%x \r\n", vip.ipAddr)
                .Add("  VrrpId         = 0x%x \r\n", vip.vrrpId)
                .Add("  \r\n");
            query->uiEnd = 0;
            return 0;
        }
    }
    return 0;
}
