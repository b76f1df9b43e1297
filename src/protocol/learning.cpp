#include "protocol/learning.h"

#include <algorithm>

#include "access/arp_bas_nat.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/drop_codes.h"
#include "diagnostics/packet_timing.h"
#include "dux.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/gateway_users.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_dfs_sync_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/arp_cor_proxy.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_dgntl.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_user.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/entry_history.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"

namespace {

constexpr const char *TAG = "ARP_PKT";
constexpr uint32_t MAC_CHANGE_LOCK = 60;  // seconds

/// A packet on its way through the decisions.
struct Received {
    ARP_IFNET *ifnet;
    const ARP_PKT_HDR *packet;
    ARP_LINK_INFO *link;
    ARP_COMP_CB *ctx;
};

ARP_TBL_KEY SenderKey(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, uint8_t type = 0)
{
    return {packet->uiSrcIp, ifnet->VrIndex, ifnet->VrfIndex, type};
}

uint16_t LearnReason(const ARP_PKT_HDR *packet)
{
    return ARP_PKT_IsGratuitous(packet) ? ARP_TBL_REASON_GRATUITOUS : ARP_TBL_REASON_PACKET;
}

bool IsSwitchedIf(const ARP_IFNET *ifnet)
{
    return ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->IfPhyType == ARP_IF_VBDIF;
}

bool IsConfiguredVip(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    uint8_t vrrpId;
    return ifnet->vips.count != 0 && ARP_POLICY_CheckVipByIPAddr(ifnet, ipAddr, &vrrpId, ctx);
}

// ---- the data of a packet

uint32_t MlagId(const ARP_IFNET *ifnet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!IsSwitchedIf(ifnet)) {
        return 0;
    }
    const uint32_t port = ifnet->IfPhyType == ARP_IF_VBDIF ? link->uiWorkMainIfIndex : link->uiWorkIfIndex;
    return ARP_DFS_GetMlagIdByVrAndMlagIfindex(ifnet->VrIndex, port, ctx);
}

ARP_TBL_DATA ARP_PROTOCOL_PUB_SaveLinkInfoForArpTbl(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                                    const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr size_t REMOTE_MARK = 22;
    ARP_TBL_DATA data{.IfIndex = link->uiIfIndex,
                      .WorkIfIndex = link->uiWorkIfIndex,
                      .uiWorkMainIfIndex = link->uiWorkMainIfIndex,
                      .BridgeID = link->uiVlanOrBdId,
                      .PeVid = link->usPeVid,
                      .CeVid = link->usCeVid,
                      .EgressNickName = link->usEgressNickName,
                      .NetRole = link->ucNetworkRole,
                      .UnAgeing = link->ucDhcpUser != 0 && link->ucNetworkRole == 1,
                      .TunnelType = link->ucTunnelType,
                      .TunnelVrfId = link->uiTulVrfId,
                      .TunnelId = link->uiTunnelId,
                      .TunnelEncapId = link->uiTulEncapId,
                      .MacAddr = packet->aucSrcMac,
                      .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
                      .FlowId = link->uiFlowId,
                      .BridgeType = link->ucBridgeType,
                      .reason = LearnReason(packet),
                      .MlagId = MlagId(ifnet, link, ctx),
                      .UpdSuppFlag = 1};
    if (link->ucTunnelType == ARP_TUNNEL_VXLAN6) {
        std::copy_n(link->aucTnlSrcIp6, sizeof data.TunnelSrcIpv6, data.TunnelSrcIpv6);
        std::copy_n(link->aucTnlDstIp6, sizeof data.TunnellDstIpv6, data.TunnellDstIpv6);
    } else {
        data.TunnelSrcIp = link->uiTnlSrcIp;
        data.TunnellDstIp = link->uiTnlDstIp;
    }
    if (link->ucBridgeType == ARP_LINK_KIND_BD && (link->aucL2vpnInfo[REMOTE_MARK] != 0 || link->ucSrv6Flag)) {
        data.TableSubType = ARP_TBL_SUB_REMOTE_BD;
    }
    return data;
}

/// The address was learnt elsewhere before; on most products it can be in one place only.
void ARP_PROTOCOL_DelSameTbl(const ARP_TBL_KEY &key, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    if (ARP_Common_IsSupportSameIpTbl(ctx)) {
        return;
    }
    ARP_IFNET *elsewhere;
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDTblByIp(&key, &elsewhere, ctx)) {
        entry->reason = LearnReason(packet);
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
    }
}

// ---- packets through a tunnel to a distributed gateway

/// A remote host's own packet came through the overlay: its learnt entry gives way to the overlay's.
void ARP_PROTOCOL_CheckIfBeforeDel(ARP_TBL_ENTRY *entry, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const bool mayGo =
        entry->TimeoutType != ARP_TBL_TIMEOUT_BD_MEMBER_DOWN || (ARP_Common_IsTovrin(ctx) && ifnet->GenRdTblEn == 0);
    if (entry->AskTimes != 0 || !mayGo) {
        return;
    }
    entry->reason = ARP_TBL_REASON_OTHER;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    entry->TimeoutType = ARP_TBL_TIMEOUT_HOST_UPDATE;
    const uint8_t type = entry->key.ArpType;
    ARP_TABLE_DelArpTableNoFresh(entry, ctx);
    ARP_TABLE_RefreshRdAndFlowTbl(type, packet->uiSrcIp, ifnet, ifnet->VrIndex, ifnet->VrfIndex, ctx);
}

/// False when the packet must not touch the entry; it may be gone then.
bool ARP_PROTOCOL_CheckAndUpdateArpForNet(ARP_TBL_ENTRY *entry, const Received &received)
{
    const uint16_t hostAndHeard = ARP_TBL_CPLX_SUPP_HOST | ARP_TBL_CPLX_HEARD;
    const uint16_t kind = entry->key.CplxType;
    if (kind == ARP_TBL_CPLX_SUPP_HOST) {
        return false;
    }
    if ((kind & hostAndHeard) == hostAndHeard) {
        ARP_TABLE_UpdateTableAndFlag(entry, ARP_TBL_HEARD_BIT, ARP_TBL_TYPE_RD, received.ctx);
        return false;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        return true;
    }
    ARP_PROTOCOL_CheckIfBeforeDel(entry, received);
    return false;
}

// ---- static entries

bool ARP_PROTOCOL_SrcIsConflictWithStaticTbl(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data,
                                             const ARP_IFNET *ifnet)
{
    if (entry->MacAddr != data->MacAddr || entry->IfIndex != data->IfIndex) {
        return true;
    }
    return ifnet->IfPhyType == ARP_IF_VLANIF &&
           (!ARP_ENTRY_IsIn(entry, data->BridgeID) || entry->PeVid != data->PeVid || entry->FlowId != data->FlowId ||
            entry->WorkIfIndex != data->WorkIfIndex);
}

void ARP_PROTOCOL_PUB_UpdateShortStaticArpByPacket(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data,
                                                   uint32_t isReply, ARP_COMP_CB *ctx)
{
    if (entry->UnAgeing || (entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) ||
        ARP_TABLE_IsMultiPTbl(ifnet, entry, ctx) ||
        (entry->IfIndex != 0 && !ARP_SEC_CheckArpFixCfg(entry, ifnet, data, isReply, ctx))) {
        return;
    }
    entry->ArpStatusFlag = data->ArpStatusFlag;
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
    DUX_TickGet(&entry->LastHiUpdateTick, &entry->LastUpdateTick);
    if (ARP_TABLE_IsNeedUpdate(entry, data, ARP_TBL_TYPE_DYNAMIC, ctx)) {
        entry->SendAckUnlockTime = ARP_TIMER_PUB_GetCurSecond() + MAC_CHANGE_LOCK;
        entry->LearnTime = 0;
        ARP_SEC_DelWaitAckNodeByKey(ifnet, entry, ctx);
        ARP_TABLE_UpdateShortStaticTblWithIf(entry, ifnet, data, ctx);
    }
}

// ---- learnt entries

/// A user that DHCP snooping pinned to its MAC keeps it.
bool ARP_PROTOCOL_CheckDhcpUser(const ARP_TBL_ENTRY *entry, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const ARP_USER_DYN_L2_USR *user =
        entry->UnAgeing ? ARP_USER_FindDynL2UsrByIp(ifnet, packet->uiSrcIp, ctx) : nullptr;
    if (!user || user->outer.mac == packet->aucSrcMac || user->outer.mac == ARP_MAC_BROADCAST) {
        return true;
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                        "DHCP user check failed. IfIndex = %u, SrcIp = %s, SrcMac " ARP_MAC_FORMAT ", DstIp = %s.",
                        ifnet->IfIndex, ARP_IpText(packet->uiSrcIp).text, ARP_MAC_BYTES(packet->aucSrcMac),
                        ARP_IpText(packet->uiDstIp).text);
    return false;
}

/// What the backup peer told of a host stays while the peer holds the virtual address that the host speaks to.
bool ARP_PROTOCOL_CheckUpdateRemote(const ARP_TBL_ENTRY *entry, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP || !ifnet->rbp || !IsConfiguredVip(ifnet, packet->uiDstIp, ctx)) {
        return true;
    }
    ARP_IF_POLICY policy{.ipAddr = packet->uiDstIp};
    return ARP_POLICY_GetPolicyByIPAddr(ifnet, &policy) != 0 || policy.matchType == ARP_POLICY_MATCH_ADDRESS;
}

/// The sender is asked back unless its packet may count as it is.
bool PassesStrictLearning(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_SEC_PROTOCOL_CheckStrictLearn(packet, ifnet, ctx) != ARP_STRICT_REFUSE ||
        (ARP_PKT_IsGratuitous(packet) && !ARP_Common_IsSarnel(ctx))) {
        return true;
    }
    ARP_SEC_PROTOCOL_SndRqstForStrictLearn(ifnet, packet, entry, data, ctx);
    return false;
}

/// The packet says of its sender what the entry says, and nobody looks closer at who speaks here. That is so for most.
bool TellsNothingNew(const ARP_TBL_ENTRY *entry, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    return entry->MacAddr == packet->aucSrcMac && entry->WorkIfIndex == link->uiWorkIfIndex &&
           entry->BridgeType == link->ucBridgeType && ARP_ENTRY_IsIn(entry, link->uiVlanOrBdId) &&
           entry->PeVid == link->usPeVid && entry->CeVid == link->usCeVid && entry->FlowId == link->uiFlowId &&
           entry->EgressNickName == link->usEgressNickName && entry->ActiveMode == 0 && !entry->tunnel &&
           link->ucTunnelType == 0 && !entry->UnAgeing && !ifnet->replyStrict && !ARP_STRICT_IsOn(ifnet, ctx) &&
           ARP_IFNET_GetArpFixType(ifnet, ctx) == ARP_FIX_OFF &&
           ARP_SEC_PUB_CheckIfnetEthTag(ifnet, link->usPeVid, ctx);
}

/// False when the packet changes nothing. `result` then tells why when the packet ends here.
bool UpdateLearnt(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, uint32_t isReply, const Received &received,
                  uint32_t *result)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (!PassesStrictLearning(entry, data, received) || !ARP_SEC_CheckArpFixCfg(entry, ifnet, data, isReply, ctx) ||
        !ARP_PROTOCOL_CheckDhcpUser(entry, received) || !ARP_SEC_PUB_CheckIfnetEthTag(ifnet, link->usPeVid, ctx)) {
        return false;
    }
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_PROTOCOL_DelSameTbl(entry->key, packet, ctx);
    }
    if (!ARP_PROTOCOL_CheckUpdateRemote(entry, received)) {
        return false;
    }
    if (const uint32_t code = ARP_SEC_PROTOCOL_CheckReplyStrictLearn(packet, ifnet, entry, data, ctx)) {
        ARP_Debug_Out(code, packet, link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
        *result = code;
        return false;
    }
    entry->key.CplxType |= ARP_TBL_CPLX_HEARD;
    ARP_TABLE_UpdateBDArpEx(entry, ifnet, data, ARP_TBL_TYPE_DYNAMIC, ctx);
    return true;
}

/// Brings an entry in line with a packet. False when the packet changes nothing, as with UpdateLearnt.
bool FollowPacket(ARP_TBL_ENTRY *entry, const Received &received, uint32_t *result)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const uint32_t isReply = packet->usOpCode == ARP_OP_REPLY && !ARP_PKT_IsGratuitous(packet);
    ARP_TBL_DATA data = ARP_PROTOCOL_PUB_SaveLinkInfoForArpTbl(ifnet, packet, link, ctx);
    if (entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
        return UpdateLearnt(entry, &data, isReply, received, result);
    }
    *result = ARP_PROTOCOL_PUB_UpdateShortStaticArp(entry, ifnet, &data, isReply, ctx);
    return *result == 0;
}

// ---- decisions

/// True when a reply goes to a host that the M-LAG peer reaches for us.
bool ARP_PROTOCOL_CheckDfsPeerIp(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    if (packet->usOpCode != ARP_OP_REPLY || !IsSwitchedIf(ifnet) || !ARP_DFS_CheckDfsIsAvailable(ifnet->VrIndex, ctx)) {
        return false;
    }
    const ARP_TBL_KEY key{packet->uiDstIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDTable(ifnet, &key, ctx);
    return entry && (entry->Source & ARP_TBL_SOURCE_PEER_IF) && entry->MacAddr == packet->aucDstMac &&
           ARP_DFS_CheckIsPeerlinkIf(ifnet->VrIndex, entry->WorkIfIndex, ctx);
}

/// Whether a request is answered; `policy` becomes the source of the answer.
bool ARP_PROTOCOL_CanReply(ARP_IF_POLICY *policy, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const uint32_t ipAddr = packet->uiDstIp, ifIndex = ifnet->IfIndex;
    if (policy->matchType == ARP_POLICY_MATCH_ADDRESS) {
        if (policy->policyType == ARP_POLICY_TYPE_VRRP || !IsConfiguredVip(ifnet, ipAddr, ctx)) {
            return true;
        }
        ARP_Debug_ProcessText(ifnet, ipAddr, TAG, ctx, "ARP can't reply, dst-IP is VRRP slave's VIP, ifIndex=%u",
                              ifIndex);
        return false;
    }
    if (!ARP_PROTOCOL_CanProcByPeerProxy(ifnet, packet, ctx)) {
        ARP_Debug_ProcessText(ifnet, ipAddr, TAG, ctx, "ARP can't reply, dst-IP isn't the local IP, ifIndex=%u",
                              ifIndex);
        return false;
    }
    if (ARP_DFS_GetPeerVifMac(ifnet, &policy->mac, ctx) != 0) {
        ARP_Debug_ProcessText(ifnet, ipAddr, TAG, ctx, "ARP can't reply, because peer mac is invalid, ifIndex=%u",
                              ifIndex);
        return false;
    }
    ARP_Debug_ProcessText(ifnet, ipAddr, TAG, ctx, "ARP can reply check peerInfo, ifIndex=%u", ifIndex);
    return true;
}

/// Whether a packet to another host of the interface's networks shows a neighbour worth knowing.
bool IsLearntInPassing(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_VR_IsLooseLearnEnable(ifnet->VrIndex, ctx)) {
        return true;
    }
    if (!ifnet->rbp && IsConfiguredVip(ifnet, packet->uiDstIp, ctx) && ARP_VR_IsPassiveEnable(ifnet->VrIndex, ctx)) {
        return true;
    }
    if (ARP_PROTOCOL_CheckDfsPeerIp(ifnet, packet, ctx)) {
        ARP_Debug_EventText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Destination IP match the DFS peer user, ifindex = %u, ip = 0x%x", ifnet->IfIndex,
                            packet->uiDstIp);
        return true;
    }
    return ARP_PROTOCOL_CanProcByPeerProxy(ifnet, packet, ctx);
}

bool ARP_PROTOCOL_CanLearnEntry(const ARP_IF_POLICY &policy, const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (policy.matchType == ARP_POLICY_MATCH_ADDRESS ||
        (policy.matchType == ARP_POLICY_MATCH_NETWORK && IsLearntInPassing(received)) ||
        (ifnet->ArpProxyFlag & ARP_PROXY_ANYWAY)) {
        return true;
    }
    ARP_Debug_ProcessText(ifnet, packet->uiSrcIp, TAG, ctx, "Can't be leaning ARP entry from the current packet");
    return false;
}

/// Whether the strict rules let the sender of this packet become a new entry.
bool MayLearnStrictly(const Received &received)
{
    constexpr uint32_t ANSWER_LEARNING_PRODUCT = 12;
    const auto &[ifnet, packet, link, ctx] = received;
    const uint32_t verdict = ARP_SEC_PROTOCOL_CheckStrictLearn(packet, ifnet, ctx);
    if (verdict == ARP_STRICT_LEARN) {
        return true;
    }
    const bool mayLearnAnswers = (ARP_Common_IsSarnel(ctx) ? !ARP_IFNET_IsManagement(ifnet)
                                                           : ctx->spec->productType == ANSWER_LEARNING_PRODUCT) ||
                                 ARP_DETECT_IsAsked(ifnet, packet->uiSrcIp, ctx);
    if (verdict == ARP_STRICT_ANSWERS_ONLY && mayLearnAnswers && ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx)) {
        return true;
    }
    ARP_EVENTLOG_LearnStrictCheck(ifnet, packet->uiSrcIp, packet->aucSrcMac, link->usPeVid, link->usCeVid,
                                  ifnet->VrIndex, ctx);
    return false;
}

}  // namespace

uint32_t ARP_PROTOCOL_CheckAndUpdateArp(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                        uint32_t *entryFound, ARP_UPDATE_MODE mode, ARP_COMP_CB *ctx)
{
    const Received received{ifnet, packet, link, ctx};
    const bool isFromOverlay = link->ucTunnelFlag == 1 && ifnet->DistriEnable == 1;
    const ARP_TBL_KEY key = SenderKey(ifnet, packet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    *entryFound = entry != nullptr;
    if (!entry) {
        if (!isFromOverlay) {
            return 0;
        }
        ARP_STAT_PKT_DROP_Stat(packet, ifnet, ifnet->VrIndex, ARP_DROP_STAT_OTHER, ctx);
        return ARP_RESULT_FAIL;
    }
    if (isFromOverlay && !ARP_PROTOCOL_CheckAndUpdateArpForNet(entry, received)) {
        return ARP_RESULT_FAIL;
    }
    ARP_IP_CONFLICT_Check(ifnet, packet, link, entry, mode, ctx);
    uint32_t result = 0;
    const bool livesOn = TellsNothingNew(entry, received) && ARP_TABLE_LiveOn(entry, ifnet, ctx);
    if (!livesOn && !FollowPacket(entry, received, &result)) {
        return result;
    }
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_RecvPkt(ifnet, packet, ctx);
    }
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_UpdateShortStaticArp(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_TBL_DATA *data,
                                               uint32_t isReply, ARP_COMP_CB *ctx)
{
    if (entry->MacAddr != data->MacAddr) {
        ARP_ALARM_MacMismatchAdd(entry, data->MacAddr, ctx);
        return 0;
    }
    ARP_ALARM_RightMacSeen(entry, ctx);
    if (entry->FixFlag & ARP_TBL_FIX_INTERFACE) {
        if (!ARP_Common_IsUkt(ctx) || !ARP_PROTOCOL_SrcIsConflictWithStaticTbl(entry, data, ifnet)) {
            return 0;
        }
        ARP_Debug_ErrorText(ifnet->IfIndex, data->BridgeID, ifnet->VrIndex, ctx,
                            "Discard ARP packet because source packet is not same with static table, ifindex = %u",
                            ifnet->IfIndex);
        return ARP_RESULT_FAIL;
    }
    if (ifnet->IfPhyType != ARP_IF_VLANIF) {
        if (entry->AskTimes != 0 && entry->IfIndex == ifnet->IfIndex) {
            entry->AskTimes = 0;  // its host answers: nothing ages it any more
            ARP_TABLE_RemoveTableTimer(entry, ctx);
        }
        return 0;
    }
    if ((entry->FixFlag & ARP_TBL_FIX_VLAN) && !ARP_ENTRY_IsIn(entry, data->BridgeID)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, data->BridgeID, ifnet->VrIndex, ctx,
                            "Fail to update tbl, because bridgeID unmatched. ifindex = %u, bridgeID = %u",
                            ifnet->IfIndex, data->BridgeID);
        return 0;
    }
    ARP_PROTOCOL_PUB_UpdateShortStaticArpByPacket(ifnet, entry, data, isReply, ctx);
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_LearnArpEntry(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                        ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType == ARP_IF_SILENT || !MayLearnStrictly({ifnet, packet, link, ctx})) {
        return 0;
    }
    if (ifnet->ArpLearnCheck == 1) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Learn arp entry, learn disable. DstIP = %s, SrcIP = %s, IfIndex = %u",
                            ARP_IpText(packet->uiDstIp).text, ARP_IpText(packet->uiSrcIp).text, ifnet->IfIndex);
        return 0;
    }
    if (!ARP_SEC_PUB_CheckIfnetEthTag(ifnet, link->usPeVid, ctx)) {
        return 0;
    }
    ARP_TBL_KEY key = SenderKey(ifnet, packet, ARP_TBL_TYPE_DYNAMIC);
    key.CplxType = ARP_TBL_CPLX_HEARD;
    ARP_PROTOCOL_DelSameTbl(key, packet, ctx);
    const ARP_TBL_DATA data = ARP_PROTOCOL_PUB_SaveLinkInfoForArpTbl(ifnet, packet, link, ctx);
    ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
    return 0;
}

bool ARP_PROTOCOL_CanLearnGratisArp(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    if (ARP_VR_IsLooseLearnEnable(ifnet->VrIndex, ctx)) {
        return true;
    }
    if (!IsSwitchedIf(ifnet) || (ifnet->IfPhyType == ARP_IF_VLANIF && ARP_Common_IsUkt(ctx))) {
        return false;
    }
    if (!IsConfiguredVip(ifnet, packet->uiSrcIp, ctx)) {
        return true;
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                        "Fail to learning table, because srcIp is backup vip. ifindex = %u, ip = 0x%x", ifnet->IfIndex,
                        packet->uiSrcIp);
    return false;
}

bool ARP_PROTOCOL_CanProcByPeerProxy(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    return ARP_PKT_PUB_IsNeedPeerProxy(ifnet, packet, ctx) &&
           ARP_DFS_CheckIsPeerVifIpAndMac(ifnet, packet->usOpCode, packet->uiDstIp, packet->aucDstMac, ctx);
}

uint32_t ARP_PROTOCOL_PRI_ProcArpRequestPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                            uint32_t entryFound, ARP_COMP_CB *ctx)
{
    if (ARP_BAS_NAT_CheckDstIPIsIn(ifnet->VrIndex, ifnet->VrfIndex, packet->uiDstIp, ctx)) {
        const ARP_IF_POLICY source{.mac = ifnet->MacAddr};
        ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, &source, ctx);
        return entryFound ? 0 : ARP_PROTOCOL_PUB_LearnArpEntry(ifnet, packet, link, ctx);
    }
    ARP_IF_POLICY policy{.ipAddr = packet->uiDstIp};
    if (ARP_POLICY_GetPolicyByIPAddr(ifnet, &policy) != 0) {
        return ARP_PROXY_PUB_CheckRMTbl(ifnet, packet, link, ctx);
    }
    if (policy.matchType == ARP_POLICY_MATCH_NETWORK &&
        ARP_PROXY_PUB_CheckARPTbl(ifnet, packet, link, &policy, ctx) != 0) {
        ARP_PROXY_PUB_CheckRMTbl(ifnet, packet, link, ctx);
    }
    const Received received{ifnet, packet, link, ctx};
    const uint16_t peVid = link->usPeVid;
    const uint32_t vlanOrBdId = link->uiVlanOrBdId;
    if (ARP_PROTOCOL_CanReply(&policy, received)) {
        ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, &policy, ctx);
        ARP_Debug_PktRec(ifnet->IfIndex, ARP_PKT_REC_REPLY, ctx);
    }
    if (entryFound) {
        return 0;
    }
    link->usPeVid = peVid;  // the answer may have gone out elsewhere
    link->uiVlanOrBdId = vlanOrBdId;
    if (ARP_PROTOCOL_CanLearnEntry(policy, received)) {
        ARP_PROTOCOL_PUB_LearnArpEntry(ifnet, packet, link, ctx);
        ARP_Debug_PktRec(ifnet->IfIndex, ARP_PKT_REC_LEARN, ctx);
    }
    return 0;
}

uint32_t ARP_PROTOCOL_PRI_ProcArpReplyPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                          uint32_t entryFound, ARP_COMP_CB *ctx)
{
    ARP_DGNTL_ProcArpReplyPktForSla(packet, link, ctx);
    if (entryFound) {
        return 0;
    }
    ARP_IF_POLICY policy{.ipAddr = packet->uiDstIp};
    ARP_POLICY_GetPolicyByIPAddr(ifnet, &policy);
    if (ARP_PROTOCOL_CanLearnEntry(policy, {ifnet, packet, link, ctx})) {
        ARP_PROTOCOL_PUB_LearnArpEntry(ifnet, packet, link, ctx);
        ARP_Debug_PktRec(ifnet->IfIndex, ARP_PKT_REC_LEARN, ctx);
    }
    return 0;
}
