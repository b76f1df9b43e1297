#include "security/arp_bas_evn.h"

#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vrrp.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/vlan_forwarding.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t MAX_HOSTS = 0x20000, MAX_VLAN_HOSTS = 0x8000;
constexpr uint8_t NO_VLANS[512] = {};

uint32_t ARP_EVNTBL_KeyCmp(const ARP_EVN_NODE &evn, const ARP_EVN_KEY &key)
{
    return ARP_RBT_CompareValue(evn.key, key);
}

using Evns = ARP_RBT<&ARP_EVN_NODE::node, ARP_EVNTBL_KeyCmp>;
using Members = ARP_LIST_Each<&ARP_VLAN_NODE::evnLink>;

bool IsMember(const ARP_VLAN_NODE *vlan)
{
    return (vlan->VlanAttr & ARP_VLAN_EVN) != 0;
}

bool KeepsHosts(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    return IsMember(vlan) && !ARP_VR_GetEvnCacheDis(vlan->VrId, ctx);
}

/// The step may delete the EVN.
template <class Step>
void ForEachOfVr(uint32_t vrId, ARP_COMP_CB *ctx, Step step)
{
    Evns::Walk(
        ctx->evn->evns, [](const ARP_EVN_NODE &evn) { return evn.key; },
        [&](ARP_EVN_NODE &evn) {
            if (evn.key.vrId == vrId) {
                step(&evn);
            }
        });
}

// ---- VLANs of an EVN

/// Hosts are kept while the VR has its cache on.
void FollowCache(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (KeepsHosts(vlan, ctx)) {
        ARP_SNP_Enable(vlan, ARP_SNP_EVN, ARP_VR_GetEvnExpireTime(vlan->VrId, ctx), false, ctx);
    } else {
        ARP_SNP_Disable(vlan, ARP_SNP_EVN, ctx);
    }
}

void Unlink(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (ARP_EVN_NODE *evn = ARP_EVNTBL_Find(vlan->evnId, vlan->VrId, ctx)) {
        ARP_LIST_Remove(evn->vlans, vlan->evnLink);
    }
    vlan->evnId = 0;
}

void ARP_EVN_LinkVlanToEVN(ARP_EVN_NODE *evn, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    Unlink(vlan, ctx);
    vlan->evnId = evn->key.evnId;
    ARP_LIST_AddSorted<&ARP_VLAN_NODE::evnLink>(
        evn->vlans, *vlan, [&](const ARP_VLAN_NODE &other) { return other.VlanID > vlan->VlanID; });
}

bool ARP_EVN_AddEvnVlan(ARP_EVN_NODE *evn, const ARP_VLAN_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(&key, ARP_VLAN_EVN, ctx);
    if (!vlan) {
        return false;
    }
    ARP_EVN_LinkVlanToEVN(evn, vlan, ctx);
    return true;
}

// ---- packets

ARP_USER_MATCH_KEY SenderOf(const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link)
{
    ARP_USER_MATCH_KEY key{.vrId = vlan->VrId,
                           .ipAddr = packet->uiSrcIp,
                           .mac = packet->aucSrcMac,
                           .vlanId = vlan->VlanID,
                           .portIfIndex = link->uiWorkIfIndex};
    if (link->ucTunnelFlag == 1) {
        key.tunnelFlag = 1;
        key.tunnelKind = link->ucTunnelType;
        key.tunnelWord = link->uiTunnelId;
    }
    return key;
}

/// Answers in the place of the host that is asked for, where it is known; all others must hear the request. Gateways
/// answer for their addresses themselves, whoever claimed them: this one while it is up, and the one that holds a
/// virtual address.
void ARP_EVN_ArpRequestPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint32_t inPort = link->uiWorkIfIndex;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    const bool isOwn = ifnet && ARP_IFNET_IsUp(ifnet, ctx) && ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx);
    if (isOwn && link->aucDstMac != ARP_MAC_BROADCAST) {
        return;  // nobody else was asked
    }
    const bool isForAll = isOwn || (ifnet && ARP_IFNET_FindVip(ifnet, packet->uiDstIp)) ||
                          ARP_PKT_IsGratuitous(packet) ||
                          (ARP_VR_GetEvnCacheVrrpFilterEn(vlan->VrId, ctx) && ARP_VRRP_IsVMac(packet->aucSrcMac));
    const ARP_SNP_HOST *target = isForAll ? nullptr : ARP_SNP_FindHost(vlan, packet->uiDstIp, ctx);
    if (!target || target->conflict) {
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, inPort, ARP_NO_FLOW, ctx);
        return;
    }
    if (target->tunnelFlag == 0 && target->portIfIndex == inPort) {
        return;  // it heard the request itself
    }
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(packet, &reply, target->mac);
    ARP_SNP_UniCastArpPkt(ARP_SNP_AS_TOLD, vlan, &reply, 0, inPort, ctx);
}

}  // namespace

uint32_t ARP_EVN_Init(ARP_COMP_CB *ctx)
{
    ctx->evn->hostCount = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_EVN_NODE *evn = Evns::First(ctx->evn->evns)) {
        ARP_EVN_Delete(evn, ctx);
    }
    ctx->evn->hostCount = 0;
    return ARP_RESULT_OK;
}

ARP_EVN_NODE *ARP_EVNTBL_Find(uint32_t evnId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Evns::Find(ctx->evn->evns, {evnId, vrId});
}

ARP_EVN_NODE *ARP_EVN_SearchOrCreate(uint32_t evnId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return ARP_RBT_FindOrNew<Evns, &ARP_EVN_NODE::key>(ctx->evn->evns, {evnId, vrId}, ARP_MEM_SECURITY, ctx);
}

void ARP_EVN_SetVlanList(ARP_EVN_NODE *evn, const uint8_t *bitmap, ARP_COMP_CB *ctx)
{
    const auto isWanted = [&](uint16_t vlanId) { return ((bitmap[vlanId / 8] >> (vlanId % 8)) & 1) != 0; };
    uint8_t had[sizeof NO_VLANS] = {};
    for (const ARP_VLAN_NODE &vlan : Members(evn->vlans)) {
        had[vlan.VlanID / 8] |= static_cast<uint8_t>(1 << (vlan.VlanID % 8));
    }
    for (uint16_t vlanId = ARP_VLAN_MAX; vlanId > 0; vlanId--) {
        const bool isNew = isWanted(vlanId) && !((had[vlanId / 8] >> (vlanId % 8)) & 1);
        if (isNew && !ARP_EVN_AddEvnVlan(evn, {vlanId, evn->key.vrId}, ctx)) {
            break;
        }
    }
    for (ARP_VLAN_NODE &vlan : Members(evn->vlans)) {
        if (!isWanted(vlan.VlanID)) {
            const ARP_VLAN_KEY key{vlan.VlanID, vlan.VrId};
            ARP_EVN_Disable(&vlan, ctx);
            ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_EVN, ctx);
        } else {
            FollowCache(&vlan, ctx);  // one that was there may have found no memory for its hosts
        }
    }
}

void ARP_EVN_Delete(ARP_EVN_NODE *evn, ARP_COMP_CB *ctx)
{
    ARP_EVN_SetVlanList(evn, NO_VLANS, ctx);
    Evns::Remove(ctx->evn->evns, *evn);
    ARP_MEM_Free(evn);
}

void ARP_BAS_DestroyEvnByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ForEachOfVr(vrId, ctx, [&](ARP_EVN_NODE *evn) { ARP_EVN_Delete(evn, ctx); });
}

void ARP_EVN_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (IsMember(vlan)) {
        Unlink(vlan, ctx);
    }
    ARP_SNP_Disable(vlan, ARP_SNP_EVN, ctx);
}

bool ARP_EVN_PassesOn(const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    return KeepsHosts(vlan, ctx) && packet->usOpCode == ARP_OP_REQUEST;
}

void ARP_EVN_ResetCacheByVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (ARP_SNP_IsFor(vlan, ARP_SNP_EVN)) {
        ARP_SNP_DeleteHostUnderPort(vlan, 0, ctx);
    }
}

void ARP_EVN_ResetCacheByEvn(ARP_EVN_NODE *evn, ARP_COMP_CB *ctx)
{
    for (ARP_VLAN_NODE &vlan : Members(evn->vlans)) {
        ARP_EVN_ResetCacheByVlan(&vlan, ctx);
    }
}

void ARP_EVN_FollowCacheSettings(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ForEachOfVr(vrId, ctx, [&](ARP_EVN_NODE *evn) {
        for (ARP_VLAN_NODE &vlan : Members(evn->vlans)) {
            FollowCache(&vlan, ctx);
        }
    });
}

uint32_t ARP_EVN_GetCacheNumByVlan(const ARP_VLAN_NODE *vlan)
{
    return ARP_SNP_GetHostCnt(vlan, ARP_SNP_EVN);
}

uint32_t ARP_EVN_GetCacheNumByEvn(const ARP_EVN_NODE *evn)
{
    uint32_t count = 0;
    for (const ARP_VLAN_NODE &vlan : Members(evn->vlans)) {
        count += ARP_EVN_GetCacheNumByVlan(&vlan);
    }
    return count;
}

bool ARP_EVN_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    return !ARP_SNP_IsFor(vlan, ARP_SNP_EVN) ||
           (ctx->evn->hostCount < MAX_HOSTS && vlan->snooping->hostCount < MAX_VLAN_HOSTS);
}

bool ARP_EVN_IsFromTunnel(const ARP_VLAN_NODE *vlan, const ARP_LINK_INFO *link)
{
    return IsMember(vlan) && link->ucTunnelFlag == 1;
}

void ARP_EVN_ReceiveArpPkt(ARP_VLAN_NODE *vlan, bool isDone, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                           ARP_COMP_CB *ctx)
{
    if (!KeepsHosts(vlan, ctx)) {
        return;
    }
    const ARP_USER_MATCH_KEY sender = SenderOf(vlan, packet, link);
    if (packet->usOpCode != ARP_OP_REQUEST) {
        ARP_SNP_AddHost(vlan, &sender, ctx);
        return;
    }
    if (ARP_SNP_HOST *host = ARP_SNP_FindHost(vlan, sender.ipAddr, ctx)) {
        ARP_SNP_RenewHost(vlan, host, &sender, ctx);
    }
    if (!isDone && !ARP_EVN_IsFromTunnel(vlan, link)) {
        ARP_EVN_ArpRequestPkt(vlan, packet, link, ctx);
    }
}
