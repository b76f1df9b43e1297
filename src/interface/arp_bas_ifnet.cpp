#include "interface/arp_bas_ifnet.h"

#include <algorithm>
#include <iterator>

#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_ha.h"
#include "crypt.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "forwarding/arp_fei_cfg.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vlink.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/gateway_users.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/address_claims.h"
#include "protocol/arp_cor_proxy.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/entry_history.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/removal_causes.h"

namespace {

constexpr uint32_t NOT_SET = 0xFFFFFFFF;
constexpr uint32_t DEFAULT_PAYLOAD = 24, MAX_PAYLOAD = 9216 - ARP_WIRE_LENGTH;
constexpr uint32_t VLANIF_EXPIRE_NOT_SET = 1200;
constexpr uint8_t PROXY_KINDS_WITH_ROUTES[] = {4, 16};
constexpr uint32_t MAC_IP_CONFLICT_IF_GONE = 3;

// What stands for "as the main interface or the VR has it".
constexpr uint8_t INHERIT_TIMES = 3, INHERIT_INTERVAL = 5, INHERIT_MODE = 0;
constexpr uint16_t INHERIT_FAKE_TIME = 3;

struct SpreadNode {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
};

uint32_t CompareSpread(const SpreadNode &spread, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(spread.ifIndex, ifIndex);
}

using SpreadTree = ARP_RBT<&SpreadNode::node, CompareSpread>;

struct SubKey {
    uint32_t mainIfIndex, ifIndex;
};

uint32_t CompareSub(const ARP_IFNET &sub, const SubKey &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(sub.MainIfIndex, key.mainIfIndex),
                         ARP_RBT_CompareValue(sub.IfIndex, key.ifIndex));
}

using SubTree = ARP_RBT<&ARP_IFNET::subNode, CompareSub>;

void SetDefaults(ARP_IFNET &ifnet, const ARP_COMP_CB *ctx)
{
    ifnet.detect = {.ArpProbeEnable = 0,
                    .ArpProbeMode = INHERIT_MODE,
                    .ArpProbeTimes = INHERIT_TIMES,
                    .ArpProbeInterval = INHERIT_INTERVAL,
                    .ArpExpireTime = ctx->spec->defaultExpireTime,
                    .ArpFakeTime = INHERIT_FAKE_TIME};
    ifnet.MissAmerStep = 5;
    ifnet.ArpStrictLearn = 3;
    ifnet.GraSendReason = 6;
    ifnet.VlinkPolicyId = NOT_SET;
    ifnet.pktPayloadVal = NOT_SET;
}

/// Fills in what the target leaves to others.
void Inherit(ARP_IF_DETECT_INFO *target, const ARP_IF_DETECT_INFO &from, const ARP_COMP_CB *ctx)
{
    if (target->ArpExpireTime == ctx->spec->defaultExpireTime) {
        target->ArpExpireTime = from.ArpExpireTime;
    }
    if (target->ArpFakeTime == INHERIT_FAKE_TIME) {
        target->ArpFakeTime = from.ArpFakeTime;
    }
    if (target->ArpProbeTimes == INHERIT_TIMES) {
        target->ArpProbeTimes = from.ArpProbeTimes;
    }
    if (target->ArpProbeInterval == INHERIT_INTERVAL) {
        target->ArpProbeInterval = from.ArpProbeInterval;
    }
    if (target->ArpProbeMode == INHERIT_MODE) {
        target->ArpProbeMode = from.ArpProbeMode;
    }
}

void Unsubscribe(const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifnet.IfIndex};
    ARP_IFM_SubsIf(ARP_IFM_UNSUBSCRIBE, &key, 1, ctx);
    if (ARP_IFNET_IsManagement(&ifnet)) {
        ARP_IFM_SubsAdminIf(ARP_IFM_UNSUBSCRIBE, &key, 1, ctx);
    }
    if (ifnet.Portflag & ARP_PORT_ONLY) {
        ARP_IFM_SubsPort(ARP_IFM_UNSUBSCRIBE, &key, 1, ctx);
    }
    if (ifnet.lbrgs.count != 0) {
        ARP_IFM_SubsVrrpState(ARP_IFM_UNSUBSCRIBE, &key, 1, ctx);
    }
}

// Both of these run when an interface is deleted and when the component ends.

/// Its addresses, and what was noted of hosts on it.
void ReleaseAddresses(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_POLICY_DelPolicyByIfnet(ifnet, ctx);
    ARP_IFNET_DelTblLimitAllRule(ifnet, ctx);
    ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ifnet, ctx);
    ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ifnet, MAC_IP_CONFLICT_IF_GONE, ctx);
    ARP_PROTOCOL_FUNC_RmMacConflictNodeByIf(ifnet, ctx);
    ARP_MISS_Amer_DelAmerNodeByIf(ifnet, ctx);
    ARP_IFNET_DestoryVipCfg(ifnet, ctx);
    ARP_IFNET_DestoryLbrgEntry(ifnet, ctx);
}

/// Everything that is timed or set on it.
void ReleaseSettings(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IFNET_ResetSendTimer(ifnet, ctx);
    ARP_IFNET_RemoveIfGraCfg(ifnet, ctx);
    while (ARP_RANGE *range = RecordOf<&ARP_RANGE::node>(DUX_RBT_FirstNode(&ifnet->dot1qRanges.tree))) {
        ARP_RANGES_Remove(ifnet->dot1qRanges, *range);
        ARP_Free(range);
    }
    ARP_IFNET_DeleteCeLocal(ifnet, ctx);
    ARP_VLINK_VIPDETCT_DelInit(ifnet, ctx);
    ARP_PKT_SND_DelIfFromSndQueue(ifnet, ctx);
}

/// Where the interface with this index is remembered, or another one with the same end.
ARP_IFNET *&LastFound(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return ctx->ifnet->found[ifIndex % std::size(ctx->ifnet->found)];
}

void Free(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IFNET_TREE::Remove(ctx->ifnet->interfaces, *ifnet);
    SubTree::Remove(ctx->ifnet->subs, *ifnet);
    LastFound(ifnet->IfIndex, ctx) = nullptr;
    ARP_Free(ifnet->debug);
    ARP_MEM_Free(ifnet->pktStat);
    ARP_Free(ifnet->vcDown);
    ARP_Free(ifnet->ethTag);
    ARP_MEM_Free(ifnet->rbpCb);
    ARP_Free(ifnet);
}

bool HasVlanAttribute(const ARP_IFNET *ifnet, uint16_t attribute, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VLANIF) {
        return false;
    }
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan && (vlan->VlanAttr & attribute);
}

}  // namespace

uint32_t ARP_IFNET_Init(ARP_COMP_CB *ctx)
{
    DUX_RBT_InitTree(&ctx->ifnet->interfaces);
    return 0;
}

uint32_t ARP_IFNET_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_IFNET *ifnet = ARP_IFNET_TREE::First(ctx->ifnet->interfaces)) {
        ReleaseAddresses(ifnet, ctx);
        ReleaseSettings(ifnet, ctx);
        ARP_TABLE_ForgetIfnet(ifnet, ctx);
        Free(ifnet, ctx);
    }
    return 0;
}

ARP_IFNET *ARP_IFNET_GetIfByIfIndex(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_IFNET *&found = LastFound(ifIndex, ctx);
    if (!found || found->IfIndex != ifIndex) {
        found = ARP_IFNET_TREE::Find(ctx->ifnet->interfaces, ifIndex);
    }
    return found;
}

ARP_IFNET *ARP_IFNET_GetIfnetByIfKey(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    return ifIndex ? ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx) : nullptr;
}

ARP_IFNET *ARP_IFNET_CreateIfnet(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    if (!ifIndex || *ifIndex == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Can not create ifnet with zero ifindex.");
        return nullptr;
    }
    auto *ifnet = ARP_New<ARP_IFNET>(ARP_MEM_IFNET, ctx);
    if (!ifnet) {
        return nullptr;
    }
    ifnet->IfIndex = *ifIndex;
    if (!ARP_IFNET_TREE::Add(ctx->ifnet->interfaces, *ifnet, ifnet->IfIndex)) {
        ARP_Free(ifnet);
        return nullptr;
    }
    SetDefaults(*ifnet, ctx);
    ARP_TABLE_DelLeftEntries(ifnet->IfIndex, ctx);
    return ifnet;
}

ARP_IFNET *ARP_IFNET_SearchOrCreateIfnet(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    if (!ifIndex) {
        return nullptr;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx);
    return ifnet ? ifnet : ARP_IFNET_CreateIfnet(ifIndex, ctx);
}

void ARP_IFNET_SetVr(ARP_IFNET *ifnet, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ifnet->VrIndex == vrId) {
        return;
    }
    ARP_PV_DelAllPVFromPortIfnet(ifnet, ctx);              // its VLANs are those of the old one
    ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ifnet, ctx);  // whose alarms these are
    ARP_FEI_FollowIf(ifnet->IfIndex, ifnet->VrIndex, vrId, ctx);
    ifnet->VrIndex = vrId;
    ARP_IFNET_GRA_CFG *gratuitous = ifnet->announcements;
    if (ARP_VR_NODE *to = gratuitous ? ARP_VR_SearchOrCreateVrNode(vrId, ctx) : nullptr) {
        ARP_LIST_Remove(gratuitous->vr->ifGraCfgs, gratuitous->link);
        ARP_LIST_AddFirst(to->ifGraCfgs, gratuitous->link);
        gratuitous->vr = to;
    }
}

void ARP_IFNET_SetMain(ARP_IFNET *ifnet, uint32_t mainIfIndex, ARP_COMP_CB *ctx)
{
    SubTree::Remove(ctx->ifnet->subs, *ifnet);
    ifnet->MainIfIndex = mainIfIndex;
    if (mainIfIndex != 0) {
        SubTree::Add(ctx->ifnet->subs, *ifnet, {mainIfIndex, ifnet->IfIndex});
    }
}

ARP_IFNET *ARP_IFNET_FirstSub(uint32_t mainIfIndex, ARP_COMP_CB *ctx)
{
    ARP_IFNET *sub = SubTree::AtOrAfter(ctx->ifnet->subs, {mainIfIndex, 0});
    return sub && sub->MainIfIndex == mainIfIndex ? sub : nullptr;
}

ARP_IFNET *ARP_IFNET_NextSub(const ARP_IFNET *sub, ARP_COMP_CB *ctx)
{
    ARP_IFNET *next = SubTree::Next(ctx->ifnet->subs, *sub);
    return next && next->MainIfIndex == sub->MainIfIndex ? next : nullptr;
}

ARP_IFNET *ARP_IFNET_SearchOrCreatePort(const uint32_t *ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (!ifIndex) {
        return nullptr;
    }
    ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx);
    if (port) {
        ARP_IFNET_SetVr(port, vrId, ctx);
        return port;
    }
    port = ARP_IFNET_CreateIfnet(ifIndex, ctx);
    if (!port) {
        return nullptr;
    }
    port->VrIndex = vrId;
    port->Portflag |= ARP_PORT_ONLY;
    if (ARP_IFM_SubCondOK(ctx)) {
        const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = *ifIndex};
        ARP_IFM_SubsPort(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
    }
    return port;
}

void ARP_IFNET_DelIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return;
    }
    const uint32_t ifIndex = ifnet->IfIndex;
    ARP_ALARM_DleArpLimitAlarm(ifIndex, ARP_LIMIT_CLEAR_DISABLED, ctx);
    if (ARP_HA_IsPrimaryState(ctx) || (ifnet->IfExtFlag & ARP_IF_EXT_AUTHENTICATION)) {
        Unsubscribe(*ifnet, ctx);
    }
    const uint32_t learnt = ifnet->ArpDynNum + ifnet->ArpBackupNum;
    ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_IFDEL, learnt, ctx);
    ARP_STAT_DelTbl_IncStat(ifIndex, ARP_STAT_DEL_IFDEL, learnt, ctx);

    ARP_TABLE_DelArpTableByDelIf(ifnet, ctx);
    ARP_USER_TRACE_DelUsrTraceByIf(ifnet, 0, ctx);
    ReleaseAddresses(ifnet, ctx);
    for (const uint8_t kind : PROXY_KINDS_WITH_ROUTES) {
        ARP_SH_CFG_ClearArpProxy(&ifIndex, kind, ctx);
    }
    ARP_IFNET_DeleteMacUpdNode(ifnet, ctx);
    ARP_PV_DelAllPVFromPortIfnet(ifnet, ctx);
    ARP_RBP_UnIfBindRbpByIfDel(ifnet, ctx);
    if (ifnet->VlinkPolicyId != NOT_SET) {
        ARP_VLINK_POLICY_DeletePolicy(ifnet->VrIndex, ifnet->VlinkPolicyId, ctx);
    }
    ReleaseSettings(ifnet, ctx);
    ARP_KPI_IFNET_DelNode(ifIndex, ctx);  // after all that still counts for the interface
    Free(ifnet, ctx);
}

void ARP_IFNET_DeletePort(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet || !(ifnet->Portflag & ARP_PORT_ONLY) || ifnet->portSetFlag != 0 || ifnet->pvs.count != 0) {
        return;
    }
    ARP_IFNET_DelIfnet(ifnet, ctx);
}

ARP_IFNET *ARP_IFNET_NeedPort(uint32_t ifIndex, uint32_t vrId, uint8_t need, ARP_COMP_CB *ctx)
{
    ARP_IFNET *port = ARP_IFNET_SearchOrCreatePort(&ifIndex, vrId, ctx);
    if (port && (port->Portflag & ARP_PORT_ONLY)) {
        port->portSetFlag |= need;
    }
    return port;
}

void ARP_IFNET_ReleasePort(ARP_IFNET *port, uint8_t need, ARP_COMP_CB *ctx)
{
    if (port->Portflag & ARP_PORT_ONLY) {
        port->portSetFlag &= static_cast<uint8_t>(~need);
        ARP_IFNET_DeletePort(port, ctx);
    }
}

uint32_t ARP_IFNET_GetIfnetDataInfo(const uint32_t *ifIndex, ARP_IFNET_SETTINGS *settings, ARP_COMP_CB *ctx)
{
    if (!ifIndex || !settings) {
        return ARP_IFNET_NULL;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx);
    if (!ifnet) {
        return ARP_IFNET_UNKNOWN;
    }
    *settings = *ifnet;
    return 0;
}

bool ARP_IFNET_IsUp(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint8_t upBit = ctx->spec->word[ARP_SPEC_UP_BY_INFO] != 0 ? ARP_IF_INFO_UP : ARP_IF_PROTOCOL_UP;
    return (ifnet->IfStatus & upBit) != 0;
}

uint32_t ARP_IFNET_GetIfType(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return 255;
    }
    if (ifnet->IfPhyType != ARP_IF_SUB) {
        return ifnet->IfPhyType;
    }
    const ARP_IFNET *main = ARP_IFNET_GetIfByIfIndex(ifnet->MainIfIndex, ctx);
    return main ? main->IfPhyType : 0;
}

uint32_t ARP_IFNET_GetIfVrId(const uint32_t *ifIndex, uint32_t *vrId, ARP_COMP_CB *ctx)
{
    if (!ifIndex || !vrId) {
        return ARP_RESULT_FAIL;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(*ifIndex, ctx);
    if (!ifnet) {
        return 1;
    }
    *vrId = ifnet->VrIndex;
    return 0;
}

uint8_t ARP_IFNET_GetIfServerType(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet ? ifnet->IfServType : 0;
}

uint8_t ARP_IFNET_GetArpFixType(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ifnet->ArpFixType != 0 ? ifnet->ArpFixType
                                  : static_cast<uint8_t>(ARP_VR_GetGlobalArpFixType(ifnet->VrIndex, ctx));
}

uint32_t ARP_IFNET_GetPktPayloadLen(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return DEFAULT_PAYLOAD;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet && ifnet->pktPayloadVal != NOT_SET) {
        return std::min(ifnet->pktPayloadVal, MAX_PAYLOAD);
    }
    return vr->PktPayloadVal != NOT_SET ? std::min(vr->PktPayloadVal, MAX_PAYLOAD) : DEFAULT_PAYLOAD;
}

ARP_PKT_STAT *ARP_IFNET_GetPktStat(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->pktStat) {
        const ARP_MEM_HARMLESS harmless(ctx);
        ifnet->pktStat = ARP_New<ARP_PKT_STAT>(ARP_MEM_IFNET, ctx);
    }
    return ifnet->pktStat;
}

ARP_IF_DBG_INFO *ARP_IFNET_GetIfnetDbgInfo(const uint32_t *ifIndex, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    if (!ifnet) {
        return nullptr;
    }
    if (!ifnet->debug) {
        ifnet->debug = ARP_New<ARP_IF_DBG_INFO>(ARP_MEM_MAIN, ctx);
    }
    return ifnet->debug;
}

void ARP_IFNET_GetIfDetectInfo(const ARP_IFNET *ifnet, ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx)
{
    *detect = ifnet->detect;
    if (ifnet->IfPhyType == ARP_IF_SUB) {
        const ARP_IFNET *main = ARP_IFNET_GetIfByIfIndex(ifnet->MainIfIndex, ctx);
        if (main && main->VrIndex == ifnet->VrIndex) {
            Inherit(detect, main->detect, ctx);
        }
    }
    detect->ArpProbeEnable = ctx->spec->defaultProbe;
    const ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(ifnet->VrIndex, ctx);
    if (!vr) {
        return;
    }
    Inherit(detect, vr->detect, ctx);
    if (ifnet->IfPhyType == ARP_IF_VLANIF && detect->ArpExpireTime == ctx->spec->defaultExpireTime &&
        vr->ExpireOfVlanif != VLANIF_EXPIRE_NOT_SET) {
        detect->ArpExpireTime = vr->ExpireOfVlanif;
    }
    detect->ArpProbeEnable = vr->detect.ArpProbeEnable;
}

void ARP_IFNET_ModifyDetectInfo(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_IF_DETECT_INFO *detect,
                                ARP_COMP_CB *ctx)
{
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_BD_MEMBER_DOWN ||
        (entry->TimeoutType == ARP_TBL_TIMEOUT_BROADCAST && ifnet->BrdcstDetEnable)) {
        detect->ArpProbeEnable = 1;
        detect->ArpProbeMode = 0;
        detect->ArpProbeTimes = ifnet->BrdcstProbTimes;
        detect->ArpProbeInterval = ifnet->BrdcstProbInterval;
    }
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_CLAIMED) {
        constexpr uint8_t HOLDER_AND_CLAIMANT = 2;
        detect->ArpProbeTimes = std::max(detect->ArpProbeTimes, HOLDER_AND_CLAIMANT);
    }
    if (entry->key.ArpType != ARP_TBL_TYPE_RD || entry->TimeoutType != ARP_TBL_TIMEOUT_HOST_GONE ||
        entry->ActiveMode != 1) {
        return;
    }
    // The host may answer elsewhere now: three quick broadcasts more, then the usual pace.
    detect->ArpProbeTimes += 3;
    if (entry->AskTimes <= 1) {
        detect->ArpProbeInterval = 1;
    }
    if (entry->AskTimes <= 2) {
        detect->ArpProbeMode = 0;
    }
}

uint32_t ARP_IFNET_GetIfArpProbeTime(const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *)
{
    const uint32_t probing = uint32_t{detect->ArpProbeTimes} * detect->ArpProbeInterval;
    return detect->ArpExpireTime > probing ? detect->ArpExpireTime - probing : detect->ArpExpireTime;
}

uint32_t ARP_IFNET_GetIfArpAgingTime(const ARP_IFNET *ifnet, uint32_t *probeTime, uint32_t *expireTime,
                                     ARP_COMP_CB *ctx)
{
    if (!ifnet || !probeTime || !expireTime) {
        return ARP_RESULT_FAIL;
    }
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    *expireTime = detect.ArpExpireTime;
    *probeTime = ARP_IFNET_GetIfArpProbeTime(&detect, ctx);
    return 0;
}

bool ARP_IFNET_IsUserTraceIf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ARP_IFNET_EndsVlans(ifnet) || HasVlanAttribute(ifnet, ARP_VLAN_SUPER, ctx);
}

bool ARP_IFNET_IsMuxVlanIf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return HasVlanAttribute(ifnet, ARP_VLAN_MUX_PRINCIPAL, ctx);
}

ARP_IFNET *ARP_IFNET_GetNextIfByIfIndex(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    ARP_IFNET *ifnet = ARP_IFNET_TREE::After(interfaces, ifIndex);
    while (ifnet && (ifnet->policies.count == 0 || ifnet->VrIndex != vrId || (ifnet->IfStatus & ARP_IF_SWITCHED_OFF))) {
        ifnet = ARP_IFNET_TREE::Next(interfaces, *ifnet);
    }
    return ifnet;
}

uint32_t ARP_IFNET_ProcIfByCond(const ARP_IF_SCAN_COND *condition, ARP_IF_SCAN_PROC handler, uintptr_t argument1,
                                uintptr_t argument2, ARP_COMP_CB *ctx)
{
    constexpr uint8_t SUB_INTERFACES = 1, TYPES = 4;
    if (condition->type >= TYPES) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFNET_TREE::Walk(
        ctx->ifnet->interfaces, [](const ARP_IFNET &ifnet) { return ifnet.IfIndex; },
        [&](ARP_IFNET &ifnet) {
            if (condition->type != SUB_INTERFACES || ifnet.MainIfIndex == condition->ifIndex) {
                handler(&ifnet, argument1, argument2, ctx);
            }
        });
    return 0;
}

void ARP_IFNET_AddSpreadIf(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    auto *spread = ifIndex ? ARP_New<SpreadNode>(ARP_MEM_IFNET, ctx) : nullptr;  // 0 is no interface
    if (!spread) {
        return;
    }
    spread->ifIndex = ifIndex;
    if (!SpreadTree::Add(ctx->ifnet->spread, *spread, ifIndex)) {
        ARP_Free(spread);
    }
}

uint32_t ARP_IFNET_GetFirstSpreadIf(const ARP_COMP_CB *ctx)
{
    const SpreadNode *first = SpreadTree::First(ctx->ifnet->spread);
    return first ? first->ifIndex : 0;
}

void ARP_IFNET_DelSpreadIf(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (SpreadNode *spread = SpreadTree::Find(ctx->ifnet->spread, ifIndex)) {
        SpreadTree::Remove(ctx->ifnet->spread, *spread);
        ARP_Free(spread);
    }
}

void ARP_IFNET_DelAllSpreadIf(ARP_COMP_CB *ctx)
{
    while (SpreadNode *spread = SpreadTree::First(ctx->ifnet->spread)) {
        SpreadTree::Remove(ctx->ifnet->spread, *spread);
        ARP_Free(spread);
    }
}

uint32_t ARP_IFNET_RAND(uint32_t limit, ARP_COMP_CB *)
{
    if (limit == 0) {
        return 0;
    }
    uint32_t number = 0;
    return CRYPT_random(&number, sizeof number) == 0 ? number % limit : limit - 1;
}
