#include "protocol/own_packets.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "security/arp_bas_inspect.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

uint32_t RefuseWithoutMac(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_Debug_Out(ARP_DROP_NO_OWN_MAC, packet, link, nullptr, ctx);
    ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiDstIp, link->uiWorkIfIndex, ARP_DIAG_IF_MAC_ZERO, ctx);
    return ARP_RESULT_FAIL;
}

/// The address and MAC to ask from.
uint32_t FindRequestSource(const ARP_IFNET *ifnet, uint32_t targetIp, const ARP_LINK_INFO *link, ARP_IF_POLICY *source,
                           ARP_COMP_CB *ctx)
{
    const auto explain = [&](const char *text) {
        ARP_Debug_Error(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, text, ctx);
    };
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        const ARP_IF_CE_LOCAL &ce = *ifnet->ceLocal;
        if (ce.LocalCeIp == 0) {
            explain("Can not send ARP packet because of no localip ");
            return ARP_RESULT_FAIL;
        }
        source->ipAddr = ce.RemoteCeIp != 0 ? ce.RemoteCeIp : ce.LocalCeIp;  // a host doesn't answer its own address
        source->mac = ifnet->MacAddr;
        return ARP_RESULT_OK;
    }
    if (const uint32_t result = ARP_POLICY_GetIpAddrByNet(ifnet->IfIndex, targetIp, source, ctx)) {
        ARP_Debug_ErrorText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                            "Can not send ARP packet because of GetIpAddrByNet error uiRtn=0x%x", result);
        return result;
    }
    if (ARP_POLICY_GetVMacByVIP(ifnet, source->ipAddr, &source->mac, ctx) != 0) {
        explain("Can not send ARP packet because of ip owner is backup");
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

/// The members of a load-balancing group answer in turn, each with its own MAC, in frames from the group's.
void ARP_PROTOCOL_PRI_SetLbrgMacAdd(const ARP_LBRG_ENTRY *group, uint8_t vrrpId, ARP_PKT_HDR *reply,
                                    ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint32_t number = reply->uiDstIp % (group->members.count + 1u);
    if (const ARP_LBRG_MEMBER *member = ARP_IFNET_GetLbrgMemNodeByNum(group, number, ctx)) {
        ARP_VRRP_GetVMacByVid(member->vrrpId, &reply->aucSrcMac);
    }
    ARP_VRRP_GetVMacByVid(vrrpId, &link->aucVirtualSrcMac);
}

}  // namespace

uint32_t ARP_PROTOCOL_PUB_SendRequestPkt(uint32_t targetIp, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!link) {
        return ARP_SEND_NULL;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_IF_POLICY source{};
    if (const uint32_t result = FindRequestSource(ifnet, targetIp, link, &source, ctx)) {
        return result;
    }
    ARP_MNT_PadsSimulateCheckIfMac(link->uiIfIndex, targetIp, link->uiWorkIfIndex, ctx);
    ARP_PKT_HDR request;
    ARP_PACKET_Build(&request, ARP_OP_REQUEST, targetIp, source.ipAddr, link->aucDstMac, source.mac);
    if (source.mac.IsZero()) {
        return RefuseWithoutMac(&request, link, ctx);
    }
    if (ifnet->IfPhyType == ARP_IF_VLANIF && ARP_EAI_CheckSndPktFromVlanif(ifnet, &request, link, ctx) != 0) {
        return ARP_RESULT_OK;
    }
    if (link->usAnValue == 0) {
        link->usAnValue = ARP_FORWARD_REPLY;
    }
    return ARP_SH_TRANS_PUB_SendArpPacket(&request, link, ctx);
}

uint32_t ARP_PROTOCOL_PUB_SendReplyPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *request, ARP_LINK_INFO *link,
                                       const ARP_IF_POLICY *source, ARP_COMP_CB *ctx)
{
    if (link->ucReplySent == 1) {
        return ARP_RESULT_FAIL;
    }
    ARP_MNT_PadsSimulateCheckIfMac(link->uiIfIndex, request->uiSrcIp, link->uiWorkIfIndex, ctx);
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(request, &reply, source->mac);
    if (source->mac.IsZero()) {
        return RefuseWithoutMac(&reply, link, ctx);
    }
    if (source->policyType == ARP_POLICY_TYPE_VRRP && !ARP_POLICY_IsIfNormalIp(ifnet, request->uiDstIp, ctx)) {
        if (const ARP_LBRG_ENTRY *group = ARP_IFNET_LookUpLbrgNode(ifnet, source->vrrpId, ctx)) {
            if (group->state != ARP_LBRG_MASTER) {
                return ARP_RESULT_FAIL;
            }
            ARP_PROTOCOL_PRI_SetLbrgMacAdd(group, source->vrrpId, &reply, link, ctx);
        }
    }
    link->usAnValue = ARP_FORWARD_REPLY;
    if (ifnet->IfPhyType != ARP_IF_VLANIF) {
        return ARP_SH_TRANS_PUB_SendArpPacket(&reply, link, ctx);
    }

    if (ARP_IFNET_IsMuxVlanIf(ifnet, ctx)) {
        link->uiVlanOrBdId = ifnet->IfVlanID;
        link->usPeVid = static_cast<uint16_t>(ifnet->IfVlanID);
    }
    const uint32_t workIfIndex = link->uiWorkIfIndex;
    if (ctx->spec->word[ARP_SPEC_MAC_FORWARD_REPLY] != 0 && ARP_Common_IsSupportVlanMapping(ctx)) {
        link->uiWorkIfIndex = 0;
        link->usLinkFlags |= ARP_LINK_MAC_FORWARD;
    }
    const uint32_t result = ARP_SH_TRANS_PUB_SendArpPacket(&reply, link, ctx);
    link->uiWorkIfIndex = workIfIndex;
    return result;
}

uint32_t ARP_PROTOCOL_PUB_SendGratisPkt(ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    constexpr uint16_t CAME_UP = 1;
    if (ifnet->IfPhyType == ARP_IF_SILENT || !ARP_IFNET_CheckIfGraSendFlag(ifnet->IfIndex, ipAddr, ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_PKT_HDR packet;
    ARP_PACKET_Build(&packet, ARP_OP_REQUEST, ipAddr, ipAddr, {}, mac);
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex,
                       .uiVrId = ifnet->VrIndex,
                       .uiFlowId = ARP_NO_FLOW,
                       .usAnValue = ifnet->GraSendReason};
    if (mac.IsZero()) {
        ARP_Debug_Out(ARP_DROP_NO_OWN_MAC, &packet, &link, nullptr, ctx);
        return ARP_RESULT_FAIL;
    }
    const uint8_t type = ifnet->GraSendReason == CAME_UP ? ARP_PKT_SND_IF_UP : ARP_PKT_SND_IF_MAC;
    ARP_PKT_SND_SetAddToQueueFlag(type, ifnet->IfIndex, &link, ctx);
    return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx);
}

void ARP_PROTOCOL_PUB_SendAck(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ARP_IFNET_IsUp(ifnet, ctx)) {
        return;
    }
    ARP_IF_POLICY policy{.ipAddr = entry->key.IpAddr};
    if (ARP_POLICY_GetPolicyByIPAddr(entry->IfIndex, &policy, ctx) != 0) {
        return;
    }
    ARP_LINK_INFO link{.uiIfIndex = entry->IfIndex,
                       .uiWorkIfIndex = entry->WorkIfIndex,
                       .usPeVid = entry->PeVid,
                       .aucDstMac = entry->MacAddr,
                       .uiVlanOrBdId = entry->BridgeID,
                       .uiVrId = entry->key.VrIndex,
                       .uiFlowId = ARP_NO_FLOW};
    ARP_PROTOCOL_PUB_SendRequestPkt(entry->key.IpAddr, &link, ctx);
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_SNDREQ_DETECT, ctx);
    if (ARP_PKT_STAT *counters = ARP_IFNET_GetPktStat(ifnet, ctx)) {
        ARP_STAT_Pkt_Stat(counters, ARP_PKT_STAT_SNDREQ_DETECT, ctx);
    }
}
