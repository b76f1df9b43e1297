#include "protocol/arp_cor_proxy.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/dependent_vlans.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/own_packets.h"
#include "security/vlan_forwarding.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_stat_anyway_proxy.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_table_add.h"
#include "table/entry.h"

namespace {

constexpr uint8_t VLAN_WIDE = 1;      // the VLAN itself is set to answer for its hosts
constexpr uint8_t ISOLATED_ROLE = 2;  // of hosts that such a VLAN doesn't answer, nor answer for

/// A request that may be answered in its target's place.
struct Question {
    ARP_IFNET *ifnet;
    const ARP_PKT_HDR *packet;
    ARP_LINK_INFO *link;
    ARP_COMP_CB *ctx;

    bool Has(uint8_t kinds) const
    {
        return (ifnet->ArpProxyFlag & kinds) != 0;
    }

    ARP_VLAN_KEY Vlan() const
    {
        return {ARP_LINK_Vlan(link), ifnet->VrIndex};
    }
};

#define PROXY_EVENT(ifnet, ...) ARP_Debug_EventText((ifnet)->IfIndex, 0, (ifnet)->VrIndex, ctx, __VA_ARGS__)

// ---- VRRP

enum class Target { InSubnet, Routed };

/// Where devices share a virtual address only the master answers, with the virtual MAC. `isBackup`: another one is it.
bool ARP_PROXY_PUB_CanDoProxy(const ARP_IFNET *ifnet, uint32_t targetIp, Target target, ARP_MAC *mac, bool *isBackup,
                              ARP_COMP_CB *ctx)
{
    *isBackup = false;
    const ARP_IF_POLICY *network = nullptr;  // any
    if (target == Target::InSubnet && !(network = ARP_POLICY_GetLargestNetwork(ifnet, targetIp))) {
        return false;
    }
    const ARP_IF_POLICY *vrrp = ARP_POLICY_GetFirstVrrp(ifnet, network);
    if (vrrp && ARP_PROXY_PUB_IsLbrgMasterVrrp(ifnet, vrrp->vrrpId, ctx)) {
        PROXY_EVENT(ifnet, "[ARP]Can do Proxy because of master VRRP, Ifindex=0x%x, DstIp=0x%x, Vip=0x%x",
                    ifnet->IfIndex, targetIp, vrrp->ipAddr);
        *mac = vrrp->mac;
        return true;
    }
    const ARP_VRRP_VIP_NODE *foreign = vrrp ? nullptr : ARP_PROXY_PUB_FindVip(ifnet, network);
    if (vrrp || foreign) {
        PROXY_EVENT(ifnet, "[ARP]Can not do Proxy because of backup VRRP, Ifindex=0x%x, DstIp=0x%x, Vip=0x%x",
                    ifnet->IfIndex, targetIp, vrrp ? vrrp->ipAddr : foreign->ipAddr);
        *isBackup = true;
        return false;
    }
    PROXY_EVENT(ifnet, "[ARP]Can do Proxy because of no VRRP, Ifindex=0x%x, DstIp=0x%x", ifnet->IfIndex, targetIp);
    return true;
}

// ---- hosts of the interface's own networks

/// Whether interface or VLAN are set to answer for hosts of the same subnet.
bool IsWanted(const Question &question, uint8_t vlanProxy)
{
    const bool isBd = question.ifnet->IfPhyType == ARP_IF_VBDIF;
    if (question.Has(ARP_PROXY_BETWEEN_VLANS | ARP_PROXY_WITHIN_VLAN | ARP_PROXY_BD)) {
        if (isBd && !question.Has(ARP_PROXY_BD)) {
            return false;
        }
    } else if (vlanProxy != VLAN_WIDE || isBd) {
        return false;
    }
    return vlanProxy != VLAN_WIDE || question.link->ucNetworkRole != ISOLATED_ROLE;
}

/// The kind of proxy that stands between the asker and a known host; 0 when none does that is switched on.
uint32_t FindKind(const Question &question, const ARP_TBL_ENTRY *entry, uint8_t vlanProxy)
{
    const bool isSameVlan = ARP_ENTRY_IsIn(entry, question.link->uiVlanOrBdId);
    if (question.ifnet->IfPhyType == ARP_IF_SUB) {
        if (question.Has(ARP_PROXY_BETWEEN_VLANS)) {
            return ARP_PROXY_BETWEEN_VLANS;
        }
        return isSameVlan && question.Has(ARP_PROXY_WITHIN_VLAN) ? ARP_PROXY_WITHIN_VLAN : 0;
    }
    if (question.ifnet->IfPhyType != ARP_IF_VLANIF) {
        return ARP_PROXY_WITHIN_VLAN;
    }
    if (vlanProxy == VLAN_WIDE) {
        return entry->NetRole != ISOLATED_ROLE ? ARP_PROXY_WITHIN_VLAN : 0;
    }
    const uint8_t kind = isSameVlan ? ARP_PROXY_WITHIN_VLAN : ARP_PROXY_BETWEEN_VLANS;
    return question.Has(kind) ? kind : 0;
}

void ARP_PROXY_PUB_ReplyWithARP(const Question &question, const ARP_TBL_ENTRY *entry, uint8_t vlanProxy,
                                const ARP_IF_POLICY *source)
{
    const auto &[ifnet, packet, link, ctx] = question;
    const uint32_t kind = ARP_ENTRY_IsIncomplete(entry) ? 0 : FindKind(question, entry, vlanProxy);
    if (kind != 0 && ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, source, ctx) == 0) {
        APR_Debug_Proxy(ifnet, packet->uiDstIp, kind, ARP_PROXY_DBG_ANSWERED, ifnet->VrIndex, ctx);
    }
}

/// Where to look for the target: in the sub-VLAN of the asker, or in all others too. Gives the kind of proxy.
uint32_t AimAtVlans(const Question &question, uint8_t vlanProxy, ARP_LINK_INFO *request)
{
    const ARP_VLAN_KEY vlan = question.Vlan();
    if (question.ifnet->IfPhyType != ARP_IF_VLANIF || !ARP_VLAN_IsSubVlan(&vlan, question.ctx)) {
        return ARP_PROXY_DBG_IN_VLAN;
    }
    if (vlanProxy != VLAN_WIDE && !question.Has(ARP_PROXY_WITHIN_VLAN)) {
        request->usOvValue = vlan.vlanId;
    }
    if (question.Has(ARP_PROXY_BETWEEN_VLANS)) {
        return ARP_PROXY_DBG_BETWEEN_VLANS;
    }
    request->uiVlanOrBdId = vlan.vlanId;
    return ARP_PROXY_DBG_IN_VLAN;
}

/// Notes that the target is being asked for; false when that was done a moment ago, or nothing can be noted.
bool BeginAsking(const Question &question, const ARP_TBL_KEY &key, ARP_TBL_ENTRY *entry)
{
    constexpr uint32_t HOLD_SECONDS = 3;
    if (!entry) {
        return ARP_TABLE_AddFakeTable(&key, question.ifnet, question.ctx) != nullptr;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (entry->proxyAskSecond != 0 && now - entry->proxyAskSecond < HOLD_SECONDS) {
        return false;
    }
    entry->proxyAskSecond = now;
    return true;
}

void ARP_PROXY_PUB_ReqstWithNoARP(const Question &question, const ARP_TBL_KEY &key, ARP_TBL_ENTRY *entry,
                                  uint8_t vlanProxy)
{
    constexpr uint16_t VLAN_WIDE_VALUE = 3;
    const auto &[ifnet, packet, link, ctx] = question;
    if (ifnet->ArpLearnCheck == 1) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Arp proxy, learn disable. DstIP = %s, SrcIP = %s, IfIndex = %u",
                            ARP_IpText(packet->uiDstIp).text, ARP_IpText(packet->uiSrcIp).text, ifnet->IfIndex);
        return;
    }
    if (!ARP_IFNET_MayBroadcast(ifnet) || !BeginAsking(question, key, entry)) {
        return;
    }
    ARP_LINK_INFO request{.uiIfIndex = link->uiIfIndex, .uiVrId = link->uiVrId, .uiFlowId = ARP_NO_FLOW};
    if (vlanProxy == VLAN_WIDE) {
        request.usAnValue = VLAN_WIDE_VALUE;
    }
    uint32_t kind = ARP_PROXY_DBG_IN_VLAN;
    if (ARP_USER_TRACE_SetLinkInfoByUsrTrace(packet->uiDstIp, ifnet->IfIndex, &request, ifnet, ctx) != 0) {
        kind = AimAtVlans(question, vlanProxy, &request);
    }
    if (ARP_PROTOCOL_PUB_SendRequestPkt(packet->uiDstIp, &request, ctx) == 0) {
        APR_Debug_Proxy(ifnet, packet->uiDstIp, kind, ARP_PROXY_DBG_REQUESTED, ifnet->VrIndex, ctx);
    }
}

// ---- routed targets

/// The master answers, and it may be reached only through this VLAN.
void ARP_PROXY_PUB_FwdPkt(const Question &question, bool isBackup)
{
    const auto &[ifnet, packet, link, ctx] = question;
    if (!isBackup || ifnet->ArpProxyFlag != ARP_PROXY_ANYWAY || ifnet->IfPhyType != ARP_IF_VLANIF) {
        return;
    }
    const ARP_VLAN_KEY key = question.Vlan();
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
        ARP_SNP_BroadCastArpPkt(0, vlan, packet, link->uiWorkIfIndex, ARP_NO_FLOW, ctx);
    }
}

uint32_t AnswerAnyway(const Question &question, const ARP_MAC &mac)
{
    const auto &[ifnet, packet, link, ctx] = question;
    const ARP_ANYWAY_PROXY_KEY asker{packet->uiSrcIp, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_STAT_AnywayProxy_Stat(&asker, ifnet->IfIndex, ctx);
    const ARP_IF_POLICY source{.mac = mac};
    return ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, &source, ctx);
}

bool IsProxyKind(uint8_t kind)
{
    return kind == 1 || kind == 2 || kind == 4 || kind == 8 || kind == 16;
}

}  // namespace

uint32_t ARP_PROXY_PUB_CheckARPTbl(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                   ARP_IF_POLICY *source, ARP_COMP_CB *ctx)
{
    const Question question{ifnet, packet, link, ctx};
    const ARP_VLAN_KEY vlan = question.Vlan();
    const uint8_t vlanProxy = ARP_VLAN_GetProxyType(vlan.vrId, vlan.vlanId, ctx);
    bool isBackup;
    if (!IsWanted(question, vlanProxy) ||
        !ARP_PROXY_PUB_CanDoProxy(ifnet, packet->uiDstIp, Target::InSubnet, &source->mac, &isBackup, ctx)) {
        return ARP_RESULT_FAIL;
    }
    const ARP_TBL_KEY key{packet->uiDstIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    const bool isUnplaced = entry && ifnet->IfPhyType == ARP_IF_VLANIF && entry->key.ArpType == ARP_TBL_TYPE_STATIC &&
                            !(entry->FixFlag & ARP_TBL_FIX_INTERFACE) && entry->IfIndex == 0;
    if (!entry || isUnplaced) {
        ARP_PROXY_PUB_ReqstWithNoARP(question, key, entry, vlanProxy);
        return ARP_RESULT_FAIL;
    }
    ARP_PROXY_PUB_ReplyWithARP(question, entry, vlanProxy, source);
    return ARP_RESULT_OK;
}

uint32_t ARP_PROXY_PUB_CheckRMTbl(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const Question question{ifnet, packet, link, ctx};
    if (!question.Has(ARP_PROXY_ROUTED | ARP_PROXY_ANYWAY)) {
        ARP_Debug_Out(ARP_DROP_NOT_LOCAL, packet, link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
        ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_NOT_LOCAL, ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_MAC mac = ifnet->MacAddr;
    bool isBackup;
    if (!ARP_PROXY_PUB_CanDoProxy(ifnet, packet->uiDstIp, Target::Routed, &mac, &isBackup, ctx)) {
        ARP_PROXY_PUB_FwdPkt(question, isBackup);
        return ARP_RESULT_OK;
    }
    if (question.Has(ARP_PROXY_ANYWAY)) {
        return AnswerAnyway(question, mac);
    }
    PROXY_EVENT(ifnet, "[ARP]Process Proxy, Ip=0x%x, If=0x%x, Vr=0x%x, Vrf=0x%x", packet->uiDstIp, ifnet->IfIndex,
                ifnet->VrIndex, ifnet->VrfIndex);
    return ARP_RM_ProcRequest(ifnet, packet, link, mac, ctx);
}

const ARP_VRRP_VIP_NODE *ARP_PROXY_PUB_FindVip(const ARP_IFNET *ifnet, const ARP_IF_POLICY *network)
{
    for (const ARP_VRRP_VIP_NODE &vip : ARP_LIST_Each<&ARP_VRRP_VIP_NODE::link>(ifnet->vips)) {
        const bool isInNetwork = network ? ((vip.ipAddr ^ network->ipAddr) & network->ipMask) == 0
                                         : ARP_POLICY_GetLargestNetwork(ifnet, vip.ipAddr) != nullptr;
        if (isInNetwork) {
            return &vip;
        }
    }
    return nullptr;
}

bool ARP_PROXY_PUB_IsLbrgMasterVrrp(const ARP_IFNET *ifnet, uint8_t vrrpId, ARP_COMP_CB *ctx)
{
    const ARP_LBRG_ENTRY *group = ARP_IFNET_LookUpLbrgNode(ifnet, vrrpId, ctx);
    return !group || group->state == ARP_LBRG_MASTER;
}

uint32_t ARP_PROXY_PUB_SetProxyType(uint32_t ifIndex, uint8_t kinds, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if ((ifnet->ArpProxyFlag & kinds) == kinds) {
        return ARP_PROXY_IS_SET;
    }
    ifnet->ArpProxyFlag |= kinds;
    return ARP_RESULT_OK;
}

uint32_t ARP_PROXY_PUB_ResetProxyType(uint32_t ifIndex, uint8_t kinds, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if ((ifnet->ArpProxyFlag & kinds) == 0) {
        return ARP_PROXY_NOT_SET;
    }
    ifnet->ArpProxyFlag &= static_cast<uint8_t>(~kinds);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_SetArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx)
{
    if (!ifIndex || !IsProxyKind(kind)) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t result = ARP_PROXY_PUB_SetProxyType(*ifIndex, kind, ctx);
    if (result == ARP_PROXY_IS_SET) {
        return 0;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx);
    if (result != 0 || !ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (kind != ARP_PROXY_ROUTED) {
        return 0;
    }
    const ARP_RM_SER_KEY key = {ifnet->VrfIndex, ifnet->VrIndex};
    if (ARP_RM_APP_SER_NODE *service = ARP_RM_FindAppSerNode(&key, ctx)) {
        service->ifCount++;
        return 0;
    }
    if (!ARP_RM_AddAppSerNode(&key, ctx)) {
        ARP_PROXY_PUB_ResetProxyType(*ifIndex, kind, ctx);
        return ARP_RESULT_FAIL;
    }
    return 0;
}

uint32_t ARP_SH_CFG_ClearArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    if (!ifnet || !IsProxyKind(kind)) {
        return ARP_RESULT_FAIL;
    }
    if ((ifnet->ArpProxyFlag & kind) && kind == ARP_PROXY_ANYWAY) {
        ARP_STAT_AnywayProxyStatFreeByIfIndex(*ifIndex, ctx);
    }
    if ((ifnet->ArpProxyFlag & kind) && kind == ARP_PROXY_ROUTED) {
        const ARP_RM_SER_KEY key = {ifnet->VrfIndex, ifnet->VrIndex};
        ARP_RM_APP_SER_NODE *service = ARP_RM_FindAppSerNode(&key, ctx);
        if (service && service->ifCount > 1) {
            service->ifCount--;
        } else if (service) {
            ARP_RM_DeleteAppSerNode(service, ctx);
        }
    }
    const uint32_t result = ARP_PROXY_PUB_ResetProxyType(*ifIndex, kind, ctx);
    return result == 0 || result == ARP_PROXY_NOT_SET ? 0 : ARP_RESULT_FAIL;
}
