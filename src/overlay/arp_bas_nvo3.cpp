#include "overlay/arp_bas_nvo3.h"

#include <initializer_list>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vrrp.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/arp_cor_proxy.h"
#include "protocol/duplicate_macs.h"
#include "protocol/learning.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

/// What a packet sent within the bridge domain takes over from the one it is sent for.
ARP_LINK_INFO SendLink(const ARP_LINK_INFO *received)
{
    return {.uiPortIfIndex = received->uiPortIfIndex,
            .usCeVid = received->usCeVid,
            .usPeVid = received->usPeVid,
            .uiVlanOrBdId = received->uiVlanOrBdId,
            .usLinkFlags = static_cast<uint16_t>(received->usLinkFlags & ARP_LINK_INSPECTED),
            .uiVrId = received->uiVrId,
            .ucBridgeType = received->ucBridgeType,
            .uiCommonWord = received->uiCommonWord,
            .uiFlowId = ARP_NO_FLOW};
}

/// Sends a packet on to a single host of the bridge domain.
void ARP_NVO3_UniCastArpPkt(const ARP_PKT_HDR *packet, uint32_t receiveIfIndex, uint32_t workIfIndex,
                            const ARP_LINK_INFO *received, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link = SendLink(received);
    link.uiWorkIfIndex = workIfIndex;
    link.uiWorkMainIfIndex = received->uiWorkMainIfIndex;
    link.uiRcvIfIndexForSend = receiveIfIndex;
    link.usLinkFlags |= ARP_LINK_VSI;
    if (received->usLinkFlags & ARP_LINK_DST_MAC) {
        link.usLinkFlags |= ARP_LINK_DST_MAC;
        link.aucDstMac = received->aucDstMac;
    }
    ARP_DEBUG_Bd_SendPacket(packet, &link, ARP_SH_TRANS_PUB_SendArpPacket(packet, &link, ctx), ctx);
}

bool IsKnownUnicast(const ARP_PKT_HDR *packet)
{
    if (packet->usOpCode == ARP_OP_REPLY) {
        return true;
    }
    return !ARP_PKT_IsGratuitous(packet) && !packet->aucDstMac.IsZero() && packet->aucDstMac != ARP_MAC_BROADCAST;
}

/// A sender that uses an address of ours gets nothing forwarded.
bool ARP_NVO3_GetMacDupRecord(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_DUP_MAC_RECORD record{
        .vrId = link->uiVrId, .mac = link->aucSrcMac, .bridgeKind = 2, .vlanOrBdId = link->uiVlanOrBdId};
    return ARP_PROTOCOL_FUNC_GetMacDupRecord(&record, ctx) != nullptr;
}

void Flood(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    bd->pktStat.uiReqFwdCnt++;
    bd->pktStat.uiSndPktCnt++;
    bd->pktStat.uiSndBroadcastCnt++;
    ARP_NVO3_BroadCastArpPkt(bd, packet, link->uiWorkIfIndex, link, ctx);
}

/// The MAC of a request's target, when a host or the gateway's table tells it.
bool ARP_NVO3_BSUPP_CanSupp(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_MAC *mac, ARP_COMP_CB *ctx)
{
    if (const ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, packet->uiDstIp, ctx)) {
        *mac = host->MacAddr;
        return true;
    }
    const ARP_TBL_ENTRY *entry = ARP_NVO3_FindGatewayEntry(bd, packet->uiDstIp, ctx);
    if (entry) {
        *mac = entry->MacAddr;
    }
    return entry != nullptr;
}

/// Sends a request on to the one host that it is for.
void ForwardToHost(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_MAC &mac, const ARP_LINK_INFO *link,
                   ARP_COMP_CB *ctx)
{
    bd->pktStat.uiReqFwdCnt++;
    bd->pktStat.uiSndPktCnt++;
    bd->pktStat.uiSndUnicastCnt++;
    ARP_PKT_HDR request;
    ARP_PKT_PUB_BuildRequstPkt(packet, &request, mac);
    ARP_NVO3_UniCastArpPkt(&request, 0, link->uiWorkIfIndex, link, ctx);
}

// ---- the gateway answers for all hosts of its networks

bool MayStandBetween(const ARP_IFNET *gateway, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    for (const uint32_t ipAddr : {packet->uiSrcIp, packet->uiDstIp}) {
        if (ARP_POLICY_CheckIpAddrBelongSubnet(gateway, ipAddr, ctx) != 0 ||
            ARP_POLICY_IsIfIpAddr(gateway, ipAddr, ctx)) {
            return false;
        }
    }
    return !ARP_PKT_IsGratuitous(packet);
}

void ARP_NVO3_GWProxyProc(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (bd->ifIndex == 0) {
        bd->pktStat.uiDiscardCnt++;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Bd:%d,DstIp:0x%x, No GateWay,discard.", bd->BdId, packet->uiDstIp);
        return;
    }
    ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway || !MayStandBetween(gateway, packet, ctx)) {
        bd->pktStat.uiDiscardCnt++;
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Bd:%d,DstIp:0x%x, GateWay Proxy", bd->BdId, packet->uiDstIp);
    bd->pktStat.uiSndPktCnt++;
    const ARP_IF_POLICY *network = ARP_POLICY_GetLargestNetwork(gateway, packet->uiDstIp);
    const ARP_IF_POLICY *vrrp = network ? ARP_POLICY_GetFirstVrrp(gateway, network) : nullptr;
    ARP_IF_POLICY source{};
    source.mac = gateway->MacAddr;
    if (vrrp) {
        source.mac = vrrp->mac;
        source.vrrpId = vrrp->vrrpId;
        source.policyType = vrrp->policyType;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_NVO3_GWProxyProc. VMAC: " ARP_MAC_FORMAT, ARP_MAC_BYTES(vrrp->mac));
    } else if (const ARP_VRRP_VIP_NODE *vip = ARP_PROXY_PUB_FindVip(gateway, nullptr)) {
        bd->pktStat.uiDiscardCnt++;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Can not do GateWay Proxy because of backup VRRP. VRRPID:%d, IP:%d",
                           vip->vrrpId, vip->ipAddr);
        return;
    }
    const uint32_t result = ARP_PROTOCOL_PUB_SendReplyPkt(gateway, packet, link, &source, ctx);
    if (result == 0) {
        bd->pktStat.uiProxyCnt++;
        bd->pktStat.uiGwProxyReplyCnt++;
    }
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(packet, &reply, gateway->MacAddr);
    ARP_DEBUG_Bd_SendPacket(&reply, link, result, ctx);
}

// ---- requests and replies

void ARP_NVO3_ArpRequestPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_DEBUG_Bd_ReceivePacket(packet, link, ctx);
    if (!(bd->BdAttr & ARP_BD_ANY_REQUESTS)) {
        return Flood(bd, packet, link, ctx);
    }
    if (bd->BdAttr & ARP_BD_GATEWAY_PROXY) {
        return ARP_NVO3_GWProxyProc(bd, packet, link, ctx);
    }
    if (bd->BdAttr & ARP_BD_L2_PROXY) {
        return ARP_NVO3_L2Proxy_ReplyProc(bd, packet, link, ctx);
    }
    if (ARP_PKT_IsGratuitous(packet)) {
        bd->pktStat.uiRcvGratuitousCnt++;
        bd->pktStat.uiSndPktCnt++;
        bd->pktStat.uiSndGratuitousCnt++;
        ARP_NVO3_BroadCastArpPkt(bd, packet, link->uiWorkIfIndex, link, ctx);
        return;
    }
    if (bd->VniId == 0) {
        return Flood(bd, packet, link, ctx);
    }
    ARP_MAC mac;
    if (!ARP_NVO3_BSUPP_CanSupp(bd, packet, &mac, ctx)) {
        bd->pktStat.uiReqMissCnt++;
        if (bd->BdAttr & ARP_BD_DISCARD) {
            bd->pktStat.uiDropUnknownCnt++;
            return;
        }
        return Flood(bd, packet, link, ctx);
    }
    if (!(bd->BdAttr & ARP_BD_ANY_SUPPRESS)) {
        bd->pktStat.uiDiscardCnt++;
        return;
    }
    ForwardToHost(bd, packet, mac, link, ctx);
}

void ARP_NVO3_ArpReplyPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_DEBUG_Bd_ReceivePacket(packet, link, ctx);
    if (!(bd->BdAttr & ARP_BD_L2_PROXY)) {
        return;
    }
    ARP_PKT_IsGratuitous(packet) ? bd->pktStat.uiRcvGratuitousCnt++ : bd->pktStat.uiRcvReplyCnt++;
    if (ARP_NVO3_IsForEVPNProxy(bd, ctx)) {
        return;
    }
    bd->pktStat.uiSndPktCnt++;
    bd->pktStat.uiSndUnicastCnt++;
    ARP_LINK_INFO towardsTarget = *link;
    towardsTarget.usLinkFlags |= ARP_LINK_DST_MAC;
    ARP_NVO3_UniCastArpPkt(packet, link->uiWorkIfIndex, link->uiWorkIfIndex, &towardsTarget, ctx);
}

/// The protocol engine answers for the gateway's own addresses.
bool IsForGateway(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway || gateway->IfPhyType != ARP_IF_VBDIF ||
        (!ARP_POLICY_IsIfIpAddr(gateway, packet->uiDstIp, ctx) &&
         !ARP_PROTOCOL_CanProcByPeerProxy(gateway, packet, ctx))) {
        return false;
    }
    ARP_Debug_ErrorText(gateway->IfIndex, bd->BdId, bd->VrId, ctx,
                        "The BD packet target IP is ifnet IP or peer IP, ifIndex = %u", gateway->IfIndex);
    return true;
}

}  // namespace

void ARP_NVO3_ReceiveArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (link->ucBridgeType != ARP_LINK_KIND_BD || link->ucTunnelFlag == 1 ||
        ctx->protocol->CurSuppVerdict == ARP_SUPP_SUPPRESS) {
        return;
    }
    ARP_BD_NODE *bd = ARP_BD_GetBD(link->uiVrId, link->uiVlanOrBdId, ctx);
    if (!bd || !(bd->BdAttr & ARP_BD_ANY_OVERLAY) || IsForGateway(bd, packet, ctx)) {
        return;
    }
    ARP_IFNET *receiver = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if ((receiver && ARP_PKT_PUB_MacValidateChk(receiver, packet, link, ctx) != 0) ||
        ARP_DAI_BD_CheckArpPkt(bd, packet, link, ctx) != 0) {
        return;  // the protocol engine records the drop
    }
    if (packet->usOpCode == ARP_OP_REQUEST) {
        bd->pktStat.uiRcvPktCnt++;
        if (ARP_NVO3_GetMacDupRecord(link, ctx)) {
            bd->pktStat.uiDiscardCnt++;
        } else {
            ARP_NVO3_ArpRequestPkt(bd, packet, link, ctx);
        }
    } else if (packet->usOpCode == ARP_OP_REPLY) {
        bd->pktStat.uiRcvPktCnt++;
        ARP_NVO3_ArpReplyPkt(bd, packet, link, ctx);
    }
}

ARP_TBL_ENTRY *ARP_NVO3_FindGatewayEntry(const ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway) {
        return nullptr;
    }
    const ARP_TBL_KEY key = {ipAddr, bd->VrId, gateway->VrfIndex, ARP_TBL_TYPE_DYNAMIC, 0};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(gateway, &key, ctx);
    return entry && entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE ? entry : nullptr;
}

bool ARP_NVO3_IsForEVPNProxy(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    return (bd->BdAttr & ARP_BD_L2_PROXY) &&
           (ARP_Common_IsWuk(ctx) || ARP_Common_IsJov(ctx) || ARP_Common_IsZorvik(ctx) || ARP_Common_IsTalmor(ctx));
}

void ARP_NVO3_BroadCastArpPkt(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, uint32_t excludedIfIndex,
                              const ARP_LINK_INFO *received, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link = SendLink(received);
    link.uiWorkIfIndex = received->uiWorkIfIndex;
    link.uiPruneIfIndex = link.uiRcvIfIndexForSend = excludedIfIndex;
    link.aucDstMac = received->aucDstMac;
    link.ucPePriority = received->ucPePriority;
    link.usLinkFlags |= ARP_LINK_DST_MAC | ARP_LINK_BRIDGE;
    if (bd->uiDaiEnable && IsKnownUnicast(packet)) {
        link.usLinkFlags |= ARP_LINK_KNOWN_UNICAST;
    }
    ARP_DEBUG_Bd_SendPacket(packet, &link, ARP_SH_TRANS_PUB_SendArpPacket(packet, &link, ctx), ctx);
}
