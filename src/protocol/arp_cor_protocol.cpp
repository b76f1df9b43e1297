#include "protocol/arp_cor_protocol.h"

#include "access/arp_bas_pkt_srv.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "diagnostics/packet_timing.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/domain_members.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/address_claims.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/learning.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_user.h"
#include "security/mff_packets.h"
#include "security/vlan_forwarding.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

/// A packet on the interface that it is handled on.
struct Received {
    ARP_IFNET *ifnet;
    const ARP_PKT_HDR *packet;
    ARP_LINK_INFO *link;
    ARP_COMP_CB *ctx;
};

constexpr uint8_t NOT_RECORDED = 0;  // the check that refused the packet has recorded the drop
constexpr uint32_t NO_DIAGNOSIS = 0;

void CountDrop(const Received &received, uint8_t reason)
{
    ARP_STAT_PKT_DROP_Stat(received.packet, received.ifnet, received.ifnet->VrIndex, reason, received.ctx);
}

/// A packet ends under its drop code. Gives the code.
uint32_t Drop(const Received &received, uint32_t code, uint8_t reason, uint32_t diagnosis = NO_DIAGNOSIS)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (reason != NOT_RECORDED) {
        CountDrop(received, reason);
    }
    ARP_Debug_Out(code, packet, link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
    if (diagnosis != NO_DIAGNOSIS) {
        ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, diagnosis, ctx);
    }
    return code;
}

bool IsSuppressed(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    return ctx->protocol->CurSuppVerdict == ARP_SUPP_SUPPRESS &&
           ARP_PROTOCOL_PRI_CheckCurrSecSuppress(packet, ifnet, link, ctx) != 0;
}

// ---- checks for all paths

/// A packet came through a tunnel that does not end here.
uint32_t ARP_PROTOCOL_PUB_CheckPktTnl(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(link->uiVrId, ctx);
    if (!vr) {
        return 0;
    }
    const bool isTunnel4 = link->ucTunnelType == ARP_TUNNEL_IPV4 || link->ucTunnelType == ARP_TUNNEL_VXLAN;
    const bool isForeign4 = isTunnel4 && link->uiTnlSrcIp != vr->VtepIP;
    const bool isForeign6 = link->ucTunnelType == ARP_TUNNEL_VXLAN6 &&
                            std::memcmp(link->aucTnlSrcIp6, vr->VtepIPv6, sizeof vr->VtepIPv6) != 0;
    if (!isForeign4 && !isForeign6) {
        return 0;
    }
    ARP_STAT_PKT_DROP_Stat(packet, ifnet, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
    return Drop(received, ARP_DROP_VTEP, NOT_RECORDED, ARP_DIAG_BYPASS);
}

uint32_t ARP_PROTOCOL_PUB_CheckByPassPkt(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const bool isTunnelled = link->ucTunnelFlag && !link->ucMplsFlag && !link->ucSrv6Flag;
    return isTunnelled && !ARP_Common_IsDC(ctx) && ARP_VR_GetEvnCacheDis(link->uiVrId, ctx)
               ? ARP_PROTOCOL_PUB_CheckPktTnl(received)
               : 0;
}

uint32_t ARP_PROTOCOL_PRI_CheckArpPktSec(const Received &received, ARP_VLAN_NODE *vlan)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_PKT_IsGratuitous(packet) &&
        (ifnet->DropGratArp == 1 || ARP_VR_IsDropGratArpPktEnable(ifnet->VrIndex, ctx))) {
        return Drop(received, ARP_DROP_GRATUITOUS, ARP_DROP_STAT_GRATUITOUS);
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckForBdBindVlan(ifnet, vlan, link, ctx)) {
        return Drop(received, code, NOT_RECORDED);
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckForVlanIF(ifnet, vlan, packet, link, ctx)) {
        return Drop(received, code, NOT_RECORDED, ARP_DIAG_PV);
    }
    if (const uint32_t code = ARP_PKT_PUB_MacValidateChk(ifnet, packet, link, ctx)) {
        return Drop(received, code, NOT_RECORDED, ARP_DIAG_MAC);
    }
    const uint32_t code = ARP_PKT_PUB_CheckArpBdVni(link, ctx);
    return code != 0 ? Drop(received, code, NOT_RECORDED) : 0;
}

uint32_t ARP_PROTOCOL_PRI_CheckArpPktInfo(const Received &received, ARP_VLAN_NODE *vlan)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktBasic(ifnet, packet, link, ctx)) {
        ARP_PROTOCOL_FUNC_AlarmConflictProc(code, ifnet, packet, link, ctx);
        return Drop(received, code, NOT_RECORDED);
    }
    return ARP_PROTOCOL_PRI_CheckArpPktSec(received, vlan);
}

// ---- an interface between the two ends of a layer-2 VPN

/// Records that somebody else than the local end speaks up.
void RecordCeConflict(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    ARP_IP_CONFLICT_TRACK track{};
    ARP_IP_CONFLICT_TrackSet(&track, packet, link, ARP_IP_CONFLICT_CE, ctx);
    track.vrId = ifnet->VrIndex;
    if (ifnet->ceLocal->configured & ARP_CE_HAS_MAC) {
        track.oldMac = ifnet->ceLocal->LocalCeMacAddr;
    }
    ARP_IP_CONFLICT_Report(&track, ifnet->VrfIndex, ctx);
}

enum class CeSender { LOCAL, CONFLICT, UNCHECKED, UNKNOWN };

/// What the configuration of the local end tells of the packet's sender.
CeSender Classify(const ARP_IF_CE_LOCAL &ce, const ARP_PKT_HDR *packet)
{
    if (ce.configured & ARP_CE_HAS_MAC) {
        return packet->aucSrcMac == ce.LocalCeMacAddr ? CeSender::LOCAL : CeSender::CONFLICT;
    }
    if (ce.configured & ARP_CE_HAS_IP) {
        return packet->uiSrcIp == ce.LocalCeIp ? CeSender::LOCAL : CeSender::CONFLICT;
    }
    return ce.word != 0 ? CeSender::UNCHECKED : CeSender::UNKNOWN;
}

/// The interface answers the local end in place of the remote one.
uint32_t ARP_PROTOCOL_L2VPN_ProcArpPkt(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const ARP_IF_CE_LOCAL &ce = *ifnet->ceLocal;
    if (IsSuppressed(received)) {
        return ARP_RESULT_FAIL;
    }
    if (packet->uiSrcIp == 0) {
        Drop(received, ARP_DROP_IP_INVALID, ARP_DROP_STAT_SOURCE_IP);
        return ARP_RESULT_FAIL;
    }
    const CeSender sender = Classify(ce, packet);
    if (sender == CeSender::CONFLICT) {
        RecordCeConflict(received);  // it may be a second host there, and is answered all the same
    } else if (packet->uiSrcIp == ce.LocalCeIp) {
        uint32_t entryFound;
        ARP_PROTOCOL_CheckAndUpdateArp(ifnet, packet, link, &entryFound, ARP_UPDATE_L2VPN, ctx);
        if (!entryFound) {
            ARP_PROTOCOL_PUB_LearnArpEntry(ifnet, packet, link, ctx);
        }
    }
    const bool isAnnouncement = ARP_PKT_IsGratuitous(packet) && sender != CeSender::CONFLICT;
    const bool isRemoteMissing = ce.RemoteCeIp == 0 && sender == CeSender::UNKNOWN;
    if (packet->usOpCode != ARP_OP_REQUEST || isAnnouncement || isRemoteMissing) {
        return 0;
    }
    if (ce.RemoteCeIp != 0 && packet->uiDstIp != ce.RemoteCeIp) {
        Drop(received, ARP_DROP_NO_REMOTE_CE, ARP_DROP_STAT_REMOTE_CE);
        return ARP_RESULT_FAIL;
    }
    const ARP_IF_POLICY source{.mac = ifnet->MacAddr};
    ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, packet, link, &source, ctx);
    return ARP_RESULT_FAIL;
}

// ---- a bridge domain

/// The packet's port belongs to the bridge domain, by itself or by its VLAN.
bool ARP_CheckBdBindPort(const Received &received, const ARP_BD_NODE *bd)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_BD_IsBdMember(bd, link->uiWorkIfIndex) ||
        (ARP_BD_GetBdIdByVlanId(bd->VrId, link->usPeVid, ctx) == bd->BdId &&
         ARP_Check_IsPortVlan(link->uiWorkIfIndex, link->usPeVid, ctx))) {
        return true;
    }
    ARP_Debug_ProcessText(ifnet, packet->uiSrcIp, "CheckBdMemberAndBdBindVlan", ctx,
                          "ARP l2 check bdmember fail, bdid = %u, workifindex = %u", bd->BdId, link->uiWorkIfIndex);
    return false;
}

bool ARP_PKT_PUB_CheckSrcIpAndIfnetStatus(const Received &received, const ARP_BD_NODE *bd)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const auto explain = [&](const char *text) {
        ARP_Debug_Error(ifnet->IfIndex, link->uiVlanOrBdId, link->uiVrId, text, ctx);
    };
    if (packet->uiSrcIp == 0) {
        explain("ip address is invalid, it's all zero");
        Drop(received, ARP_DROP_IP_INVALID, ARP_DROP_STAT_SOURCE_IP);
        return false;
    }
    const ARP_IFNET *port =
        ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_IFNET_GetIfByIfIndex(link->uiWorkIfIndex, ctx) : ifnet;
    if (!port) {
        explain("workifnet is null.");
        Drop(received, ARP_DROP_NO_IF, NOT_RECORDED);
        return false;
    }
    if (!(port->IfStatus & ARP_IF_LINK_UP)) {
        explain("L2 if is down.");
        Drop(received, ARP_DROP_IF_DOWN, NOT_RECORDED);
        return false;
    }
    return ARP_CheckBdBindPort(received, bd);
}

/// The sender has an entry of its own here, or claims a virtual address: it is no layer-2 host. What the gateway of
/// another domain knows doesn't answer for it in this one.
bool ARP_L2_CheckExistedARPAndbSuppEntry(const Received &received, const ARP_BD_NODE *bd)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ifnet->IfPhyType == ARP_IF_VBDIF && ifnet->IfIndex != bd->ifIndex) {
        return false;
    }
    const ARP_TBL_KEY key{packet->uiSrcIp, ifnet->VrIndex, ifnet->VrfIndex};
    if (ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx)) {
        return true;
    }
    if (!ARP_POLICY_CheckIpAddrBelongVrrpAddr(ifnet, packet->uiSrcIp, ctx)) {
        return false;
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                        "vrrp interface IP and source IP conflict, SrcIp = %s", ARP_IpText(packet->uiSrcIp).text);
    return true;
}

uint32_t ARP_PROTOCOL_L2_ProcBdArpPkt(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    ARP_Debug_Process(ifnet, nullptr, nullptr, packet->uiSrcIp, "ARP_PROTOCOL_L2_ProcBdArpPkt",
                      "ARP_PROTOCOL_PRI_CheckCurrSecSuppress bd speed limit", link->uiVrId, ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(link->uiVrId, link->uiVlanOrBdId, ctx);
    if (!bd || IsSuppressed(received)) {
        return ARP_RESULT_FAIL;
    }
    if (ARP_DAI_BD_CheckArpPkt(bd, packet, link, ctx) != 0) {
        return Drop(received, ARP_DROP_INSPECTION, ARP_DROP_STAT_BD_DAI);
    }
    ARP_DAI_BD_SendArpPkt(bd, packet, link, ctx);
    if (!(bd->BdAttr & ARP_BD_L2_PROXY) || link->ucTunnelFlag) {
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktType(packet, ctx)) {
        return Drop(received, code, ARP_DROP_STAT_OPCODE);
    }
    if (!ARP_PKT_PUB_CheckSrcIpAndIfnetStatus(received, bd) || ARP_L2_CheckExistedARPAndbSuppEntry(received, bd)) {
        return ARP_RESULT_FAIL;
    }
    ARP_NVO3_L2ProxyProcArpPkt(bd, packet, link, ctx);
    return 0;
}

// ---- a switched port

/// Services of the VLAN answer the packet or pass it on. False leaves that to an EVN or the hardware.
bool PassOn(const Received &received, ARP_VLAN_NODE *vlan)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (vlan->mff) {  // its users meet through their gateways, and must not hear where the others are
        ARP_MFF_ReceiveArpPkt(vlan, packet, link, ctx);
        return true;
    }
    const bool isDone = ARP_FRPLY_RcvArpPkt_WithRole(vlan, packet, nullptr, link, ctx);
    ARP_FRPLY_ReceiveArpPkt(vlan, isDone, packet, link, ctx);
    return isDone || vlan->fastReply || ARP_INSPECT_ForwardPkt(vlan, packet, link, ctx);
}

uint32_t ARP_PROTOCOL_L2_ProcArpPkt(const Received &received, ARP_VLAN_NODE *vlan)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (!vlan || IsSuppressed(received)) {
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktType(packet, ctx)) {
        CountDrop(received, ARP_DROP_STAT_OPCODE);
        ARP_Debug_Out(code, packet, link, ARP_VLAN_GetPktStat(vlan, ctx), ctx);
        return code;
    }
    if (packet->uiSrcIp == 0) {
        Drop(received, ARP_DROP_IP_INVALID, ARP_DROP_STAT_SOURCE_IP);
        return ARP_RESULT_FAIL;
    }
    if (link->usCeVid != 0) {
        return ARP_SNP_BCastTag2Pkt(vlan, packet, link, ctx);
    }
    if (ARP_DAI_CheckArpPkt(vlan, packet, link, ctx) != 0) {
        return Drop(received, ARP_DROP_INSPECTION, ARP_DROP_STAT_DAI);
    }
    const bool isDone = ARP_EVN_IsFromTunnel(vlan, link) || PassOn(received, vlan);
    ARP_EVN_ReceiveArpPkt(vlan, isDone, packet, link, ctx);
    return 0;
}

// ---- a routed interface

/// Whoever works on a management port looks for the reason there.
void ExplainOnManagement(const Received &received, const char *reason)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_IFNET_IsManagement(ifnet)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "%s IfIndex = %u, SrcIp = %s, DstIp = %s.", reason, ifnet->IfIndex,
                            ARP_IpText(packet->uiSrcIp).text, ARP_IpText(packet->uiDstIp).text);
    }
}

/// True while the hosts of the overlay are being told anew: a packet would get in their way.
bool ARP_PROTOCOL_CheckVstmStateForRd(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF || !ifnet->GenRdTblEn) {
        return false;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    return !bd || bd->vr->vstm.VstmSubState == ARP_EVPN_BATCH;
}

uint32_t ARP_PROTOCOL_L3ProcArpPktIfChk(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    const bool needsAddress = ctx->spec->word[ARP_SPEC_UP_BY_INFO] != 0;
    uint32_t ownIp = 0;
    if (needsAddress) {
        ARP_POLICY_GetFirstIpByIfnet(ifnet, &ownIp);
    }
    const bool isUp =
        ARP_IFNET_IsUp(ifnet, ctx) || ((ifnet->IfStatus & ARP_IF_PORT_UP) && ARP_LINK_IsDetectEnable(ifnet, ctx));
    if (isUp && (ownIp != 0 || !needsAddress)) {
        return ARP_IFNET_BDMemStateChk(ifnet, link, ctx) == 0 ? 0 : uint32_t{ARP_DROP_IF_DOWN};
    }
    CountDrop(received, ARP_DROP_STAT_IF_DOWN);
    if (ARP_IFNET_IsManagement(ifnet)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Interface is down%s. IfIndex = %u, SrcIp = %s, DstIp = %s.",
                           needsAddress ? " or IP is 0" : "", ifnet->IfIndex, ARP_IpText(packet->uiSrcIp).text,
                           ARP_IpText(packet->uiDstIp).text);
    }
    return ARP_DROP_IF_DOWN;
}

/// What a routed interface asks of a packet before it listens to it.
uint32_t CheckRouted(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (const uint32_t code = ARP_PROTOCOL_L3ProcArpPktIfChk(received)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Drop ARP packet because interface state is down, IfIndex = %u, SrcIp = %s, DstIp = %s.",
                            ifnet->IfIndex, ARP_IpText(packet->uiSrcIp).text, ARP_IpText(packet->uiDstIp).text);
        return Drop(received, code, NOT_RECORDED, ARP_DIAG_IF_DOWN);
    }
    if (packet->uiSrcIp == 0) {
        ExplainOnManagement(received, "IP is 0.");
        Drop(received, ARP_DROP_IP_INVALID, ARP_DROP_STAT_SOURCE_IP);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktType(packet, ctx)) {
        ExplainOnManagement(received, "The pkt type is err.");
        return Drop(received, code, ARP_DROP_STAT_OPCODE, ARP_DIAG_HEADER);
    }
    if (link->ucTunnelFlag) {
        link->uiWorkIfIndex = 0;
    }
    if (ARP_IFNET_CheckVCDown(ifnet, link->usPeVid, ctx)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Drop ARP packet because VC down. Vlan = %u, IfIndex = %u", link->usPeVid, ifnet->IfIndex);
        ExplainOnManagement(received, "The VC channel is down.");
        return Drop(received, ARP_DROP_IF_DOWN, ARP_DROP_STAT_IF_DOWN, ARP_DIAG_VC_DOWN);
    }
    if (ARP_PKT_PUB_L3_CheckEthDstMac(ifnet, packet, link, ctx) != 0) {
        ExplainOnManagement(received, "The Des MAC check failed.");
        return Drop(received, ARP_DROP_MAC_MISMATCH, ARP_DROP_STAT_OTHER, ARP_DIAG_MAC);
    }
    if (const uint32_t code = ARP_PKT_PUB_L3_CheckSrcIPAddr(ifnet, packet, link, ctx)) {
        ExplainOnManagement(received, "The SrcIp check failed.");
        return Drop(received, code, code == ARP_DROP_NOT_SAME_NET ? NOT_RECORDED : uint8_t{ARP_DROP_STAT_OTHER},
                    ARP_DIAG_SUBNET);
    }
    return 0;
}

uint32_t ARP_PROTOCOL_L3_ProcArpPkt(const Received &received)
{
    const auto &[ifnet, packet, link, ctx] = received;
    if (ARP_PROTOCOL_CheckVstmStateForRd(ifnet, ctx)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Drop ARP packet because vstm state is batch, IfIndex = %u.", ifnet->IfIndex);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t code = CheckRouted(received)) {
        return code;
    }
    ARP_MNT_PadsSimulateCheckIfIp(ifnet->IfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ctx);
    ARP_Debug_PktRec(ifnet->IfIndex, ARP_PKT_REC_CHECK, ctx);
    uint32_t entryFound;
    if (ARP_PROTOCOL_CheckAndUpdateArp(ifnet, packet, link, &entryFound, ARP_UPDATE_ROUTED, ctx) != 0) {
        ARP_PADS_AddDiagInfo(ifnet->IfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_UPDATE, ctx);
        return ARP_RESULT_FAIL;
    }
    if (IsSuppressed(received)) {
        return ARP_RESULT_FAIL;
    }
    if (ARP_USER_FindDynL2UsrByIp(ifnet, packet->uiSrcIp, ctx)) {
        link->ucDhcpUser = 1;
    }
    ARP_Debug_PktRec(ifnet->IfIndex, ARP_PKT_REC_UPDATE, ctx);
    if (ARP_PKT_IsGratuitous(packet)) {
        return !entryFound && ARP_PROTOCOL_CanLearnGratisArp(ifnet, packet, ctx)
                   ? ARP_PROTOCOL_PUB_LearnArpEntry(ifnet, packet, link, ctx)
                   : 0;
    }
    return packet->usOpCode == ARP_OP_REQUEST ? ARP_PROTOCOL_PRI_ProcArpRequestPkt(ifnet, packet, link, entryFound, ctx)
                                              : ARP_PROTOCOL_PRI_ProcArpReplyPkt(ifnet, packet, link, entryFound, ctx);
}

}  // namespace

uint32_t ARP_PROTOCOL_PUB_Init(ARP_COMP_CB *ctx)
{
    ctx->table->FlushProbeNum = 0;
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_DeInit(ARP_COMP_CB *ctx)
{
    ctx->table->FlushProbeNum = 0;
    return 0;
}

uint32_t ARP_PROTOCOL_PUB_ProcArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_MNT_PadsSimulateCheckIfStatus(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        ARP_STAT_PKT_DROP_Stat(packet, nullptr, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
        ARP_Debug_Out(ARP_DROP_NO_IF, packet, link, nullptr, ctx);
        ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_IF_INFO, ctx);
        return ARP_DROP_NO_IF;
    }
    const Received received{ifnet, packet, link, ctx};
    ARP_VLAN_NODE *vlan = nullptr;
    if (ARP_STAT_Get_VlanInfo(ifnet, &vlan, link, ctx) != 0) {
        return Drop(received, ARP_DROP_NO_VLAN, ARP_DROP_STAT_VLAN, ARP_DIAG_VLAN);
    }
    ARP_STAT_AddIfRcvArpPkt(packet, ifnet, vlan, ctx);
    if (const uint32_t code = ARP_PROTOCOL_PUB_CheckByPassPkt(received)) {
        return code;
    }
    if (const uint32_t code = ARP_PKT_PUB_Probe_CheckIPAddrConflict(ifnet, vlan, packet, link, ctx)) {
        return Drop(received, code, NOT_RECORDED);
    }
    if (const uint32_t code = ARP_PROTOCOL_PRI_CheckArpPktInfo(received, vlan)) {
        return code;
    }
    ARP_MNT_PadsSimulateCheckPV(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ctx);
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        return ARP_PROTOCOL_L2VPN_ProcArpPkt(received);
    }
    if (link->ucBridgeType == ARP_LINK_KIND_BD) {
        const uint32_t result = ARP_PROTOCOL_L2_ProcBdArpPkt(received);
        // What the inspection discarded must not teach the gateway either.
        const bool isRouted = ifnet->IfPhyType == ARP_IF_VBDIF && result != ARP_DROP_INSPECTION;
        return isRouted ? ARP_PROTOCOL_L3_ProcArpPkt(received) : result;
    }
    return ifnet->pvs.count != 0 ? ARP_PROTOCOL_L2_ProcArpPkt(received, vlan) : ARP_PROTOCOL_L3_ProcArpPkt(received);
}

void ARP_PROTOCOL_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t l2vpn, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                     ARP_COMP_CB *ctx)
{
    if (packet->usOpCode == ARP_OP_REPLY) {
        ARP_PKT_SRV_ProcArpPkt(ifIndex, l2vpn, packet, link, ctx);
    }
}
