#include "security/arp_bas_snp.h"

#include <algorithm>
#include <iterator>

#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_user.h"
#include "security/mff_packets.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t DEFAULT_AGING = 240;  // seconds

using MacHosts = ARP_LIST_Each<&ARP_SNP_HOST::macLink>;

/// Seconds that a silent host lives, the longest that a service wants; 0: for ever.
uint32_t AgingTime(const ARP_SNP_VLAN_DATA *data)
{
    uint32_t longest = 0;
    for (const ARP_SNP_WISH &wish : data->wishes) {
        if (wish.isOn && wish.agingTime == 0) {
            return 0;
        }
        longest = wish.isOn ? std::max(longest, wish.agingTime) : longest;
    }
    return longest;
}

bool FirstWins(const ARP_SNP_VLAN_DATA *data)
{
    return std::any_of(std::begin(data->wishes), std::end(data->wishes),
                       [](const ARP_SNP_WISH &wish) { return wish.isOn && wish.firstWins; });
}

/// How many hosts a service has in all VLANs.
uint32_t &HostsOf(ARP_SNP_SERVICE service, ARP_COMP_CB *ctx)
{
    return service == ARP_SNP_FAST_REPLY ? ctx->fastReply->snoopedHosts
           : service == ARP_SNP_MFF      ? ctx->mff->snoopedHosts
                                         : ctx->evn->hostCount;
}

/// A host came (1) or went (-1).
void Count(ARP_SNP_VLAN_DATA *data, int change, ARP_COMP_CB *ctx)
{
    data->hostCount += change;
    for (const ARP_SNP_SERVICE service : {ARP_SNP_FAST_REPLY, ARP_SNP_MFF, ARP_SNP_EVN}) {
        HostsOf(service, ctx) += data->wishes[service].isOn ? change : 0;
    }
}

/// What was in conflict may be bound anew once nobody holds on to the first binding.
void FollowConflictMode(ARP_SNP_VLAN_DATA *data)
{
    if (data->conflictCount == 0 || FirstWins(data)) {
        return;
    }
    for (ARP_SNP_HOST &host : ARP_RBT_Each<&ARP_SNP_HOST::node>(data->hosts)) {
        host.conflict = 0;
    }
    data->conflictCount = 0;
}

void JoinMac(ARP_SNP_VLAN_DATA *data, ARP_SNP_HOST *host, ARP_COMP_CB *ctx)
{
    if (ARP_SNP_MAC_NODE *node =
            ARP_RBT_FindOrNew<ARP_SNP_MAC_TREE, &ARP_SNP_MAC_NODE::mac>(data->macs, host->mac, ARP_MEM_SECURITY, ctx)) {
        ARP_LIST_Add(node->hosts, host->macLink);
    }
}

void LeaveMac(ARP_SNP_VLAN_DATA *data, ARP_SNP_HOST *host)
{
    ARP_SNP_MAC_NODE *node = host->macLink.Linked() ? ARP_SNP_MAC_TREE::Find(data->macs, host->mac) : nullptr;
    if (!node) {
        return;
    }
    ARP_LIST_Remove(node->hosts, host->macLink);
    if (node->hosts.count == 0) {
        ARP_SNP_MAC_TREE::Remove(data->macs, *node);
        ARP_MEM_Free(node);
    }
}

void ARP_SNP_ProcTimeout(uintptr_t host, uintptr_t vlan, ARP_COMP_CB *ctx);

void StartAging(ARP_VLAN_NODE *vlan, ARP_SNP_HOST *host, ARP_COMP_CB *ctx)
{
    const uint32_t wanted = AgingTime(vlan->snooping), seconds = wanted ? wanted : DEFAULT_AGING;
    host->expireTime = ARP_TIMER_PUB_GetCurSecond() + seconds;
    ARP_TIMER_PUB_LocalTwl_SetTimer(seconds, ARP_SNP_ProcTimeout, reinterpret_cast<uintptr_t>(host),
                                    reinterpret_cast<uintptr_t>(vlan), ARP_TIMER_ONCE, &host->ageTimer, ctx);
}

/// Hosts of a VLAN without aging are only looked at.
void ARP_SNP_ProcTimeout(uintptr_t hostArgument, uintptr_t vlanArgument, ARP_COMP_CB *ctx)
{
    auto *host = reinterpret_cast<ARP_SNP_HOST *>(hostArgument);
    auto *vlan = reinterpret_cast<ARP_VLAN_NODE *>(vlanArgument);
    if (AgingTime(vlan->snooping) != 0) {
        ARP_SNP_DeleteHost(host, vlan, ctx);
    } else {
        StartAging(vlan, host, ctx);
    }
}

uint32_t ARP_SNP_RenewHostInfo(ARP_VLAN_NODE *vlan, ARP_SNP_HOST *host, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    if (host->conflict) {
        return ARP_RESULT_FAIL;
    }
    host->tunnelFlag = key.tunnelFlag;
    host->tunnelKind = key.tunnelKind;
    host->tunnelWord = key.tunnelWord;
    if (host->mac == key.mac && host->portIfIndex == key.portIfIndex) {
        return ARP_RESULT_OK;
    }
    ARP_SNP_VLAN_DATA *data = vlan->snooping;
    if (FirstWins(data)) {
        host->conflict = 1;
        data->conflictCount++;
        return ARP_RESULT_FAIL;
    }
    host->portIfIndex = key.portIfIndex;
    if (host->mac != key.mac) {
        LeaveMac(data, host);
        host->mac = key.mac;
        JoinMac(data, host, ctx);
        ARP_MFF_ProcUserRenew(vlan, host, ctx);
    }
    return ARP_RESULT_OK;
}

bool IsAdmitted(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    return ARP_MFF_CanAddSnpUser(vlan, key, ctx) && ARP_FRPLY_CanAddSnpUser(vlan, ctx) &&
           ARP_EVN_CanAddSnpUser(vlan, ctx);
}

uint32_t LearnHost(ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_SNP_HOST *host = IsAdmitted(vlan, key, ctx) ? ARP_New<ARP_SNP_HOST>(ARP_MEM_SECURITY, ctx) : nullptr;
    if (!host) {
        return ARP_RESULT_FAIL;
    }
    host->ipAddr = key.ipAddr;
    host->mac = key.mac;
    host->tunnelFlag = key.tunnelFlag;
    host->tunnelKind = key.tunnelKind;
    host->tunnelWord = key.tunnelWord;
    host->portIfIndex = key.portIfIndex;
    ARP_SNP_HOST_TREE::Add(vlan->snooping->hosts, *host, host->ipAddr);
    JoinMac(vlan->snooping, host, ctx);
    Count(vlan->snooping, 1, ctx);
    StartAging(vlan, host, ctx);
    ARP_MFF_ProcAddSnpUser(vlan, host, ctx);
    return ARP_RESULT_OK;
}

}  // namespace

void ARP_SNP_Enable(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t agingTime, bool firstWins, ARP_COMP_CB *ctx)
{
    if (!vlan->snooping) {
        vlan->snooping = ARP_New<ARP_SNP_VLAN_DATA>(ARP_MEM_SECURITY, ctx);
    }
    if (!vlan->snooping) {
        return;
    }
    ARP_SNP_WISH &wish = vlan->snooping->wishes[service];
    HostsOf(service, ctx) += wish.isOn ? 0 : vlan->snooping->hostCount;
    wish = {.agingTime = agingTime, .firstWins = firstWins, .isOn = 1};
    FollowConflictMode(vlan->snooping);
}

void ARP_SNP_Disable(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, ARP_COMP_CB *ctx)
{
    if (!ARP_SNP_IsFor(vlan, service)) {
        return;
    }
    ARP_SNP_VLAN_DATA *data = vlan->snooping;
    HostsOf(service, ctx) -= data->hostCount;
    data->wishes[service] = {};
    FollowConflictMode(data);
    if (std::none_of(std::begin(data->wishes), std::end(data->wishes),
                     [](const ARP_SNP_WISH &wish) { return wish.isOn; })) {
        ARP_SNP_DeleteHostUnderPort(vlan, 0, ctx);
        ARP_Free(vlan->snooping);
    }
}

void ARP_SNP_SetAgingTime(ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t seconds)
{
    if (ARP_SNP_IsFor(vlan, service)) {
        vlan->snooping->wishes[service].agingTime = seconds;
    }
}

bool ARP_SNP_IsFor(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service)
{
    return vlan->snooping && vlan->snooping->wishes[service].isOn;
}

uint32_t ARP_SNP_GetHostCnt(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service)
{
    return ARP_SNP_IsFor(vlan, service) ? vlan->snooping->hostCount : 0;
}

ARP_SNP_HOST *ARP_SNP_FindHostFor(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service, uint32_t ipAddr)
{
    return ARP_SNP_IsFor(vlan, service) ? ARP_SNP_HOST_TREE::Find(vlan->snooping->hosts, ipAddr) : nullptr;
}

ARP_SNP_HOST *ARP_SNP_GetFirstHost(const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service)
{
    return ARP_SNP_IsFor(vlan, service) ? ARP_SNP_HOST_TREE::First(vlan->snooping->hosts) : nullptr;
}

ARP_SNP_HOST *ARP_SNP_FindHost(const ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *)
{
    return vlan->snooping ? ARP_SNP_HOST_TREE::Find(vlan->snooping->hosts, ipAddr) : nullptr;
}

uint32_t ARP_SNP_GetMinutesLeft(const ARP_SNP_HOST &host)
{
    constexpr uint32_t MINUTE = 60;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    return host.expireTime > now ? (host.expireTime - now + MINUTE - 1) / MINUTE : 0;
}

ARP_SNP_MAC_NODE *ARP_SNP_MAC_FindHost(const ARP_SNP_VLAN_DATA *data, const ARP_MAC &mac)
{
    return ARP_SNP_MAC_TREE::Find(data->macs, mac);
}

uint32_t ARP_SNP_AddHost(ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *key, ARP_COMP_CB *ctx)
{
    if (!vlan->snooping) {
        return ARP_SNP_IS_OFF;
    }
    const ARP_PV_KEY port{key->portIfIndex, key->vlanId};
    if (key->tunnelFlag == 0 && !ARP_PV_GetPV(&port, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_SNP_HOST *host = ARP_SNP_FindHost(vlan, key->ipAddr, ctx);
    return host ? ARP_SNP_RenewHost(vlan, host, key, ctx) : LearnHost(vlan, *key, ctx);
}

uint32_t ARP_SNP_RenewHost(ARP_VLAN_NODE *vlan, ARP_SNP_HOST *host, const ARP_USER_MATCH_KEY *key, ARP_COMP_CB *ctx)
{
    if (ARP_SNP_RenewHostInfo(vlan, host, *key, ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    StartAging(vlan, host, ctx);
    return ARP_RESULT_OK;
}

void ARP_SNP_DeleteHost(ARP_SNP_HOST *host, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    ARP_SNP_VLAN_DATA *data = vlan->snooping;
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&host->ageTimer, ctx);
    LeaveMac(data, host);
    ARP_SNP_HOST_TREE::Remove(data->hosts, *host);
    Count(data, -1, ctx);
    data->conflictCount -= host->conflict;
    ARP_MEM_Free(host);
}

void ARP_SNP_DeleteHostByIp(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_SNP_HOST *host = ARP_SNP_FindHost(vlan, ipAddr, ctx)) {
        ARP_SNP_DeleteHost(host, vlan, ctx);
    }
}

void ARP_SNP_DeleteHostUnderPort(ARP_VLAN_NODE *vlan, uint32_t portIfIndex, ARP_COMP_CB *ctx)
{
    if (!vlan->snooping) {
        return;
    }
    const auto addressOf = [](const ARP_SNP_HOST &host) { return host.ipAddr; };
    ARP_SNP_HOST_TREE::Walk(vlan->snooping->hosts, addressOf, [&](ARP_SNP_HOST &host) {
        if (portIfIndex == 0 || host.portIfIndex == portIfIndex) {
            ARP_SNP_DeleteHost(&host, vlan, ctx);
        }
    });
}

void ARP_SNP_DeleteAllHosts(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            ARP_SNP_DeleteHostUnderPort(&vlan, 0, ctx);
        }
    }
}

void ARP_SNP_ProcPVDelete(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(portIfIndex, ctx);
    if (!port) {
        return;
    }
    const ARP_VLAN_KEY key{vlanId, port->VrIndex};
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
        ARP_SNP_DeleteHostUnderPort(vlan, portIfIndex, ctx);
    }
}
