#include "security/vlan_forwarding.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_pipe.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_inspect.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"

namespace {

/// The service that passes packets on in the VLAN.
const char *ServiceOf(const ARP_VLAN_NODE *vlan)
{
    if (vlan->fastReply) {
        return "ARP L2-Proxy";
    }
    if (vlan->mff) {
        return "MAC-Forced Forwarding";
    }
    if (vlan->inspect && vlan->inspect->eaiEnable) {
        return "EAI inspect";
    }
    if (vlan->inspect && vlan->inspect->daiEnable) {
        return "DAI inspect";
    }
    return "ARP snooping";
}

#define ARP_SNP_ForwardPktDbg(vlan, packet, ctx, ...)                                    \
    (ARP_Debug_IsDgbOpen(nullptr, vlan, nullptr, ARP_DEBUG_PROCESS, (vlan)->VrId, ctx)   \
         ? ARP_Debug_Process(nullptr, vlan, nullptr, (packet)->uiDstIp, ServiceOf(vlan), \
                             ARP_Text<96>(__VA_ARGS__).text, (vlan)->VrId, ctx)          \
         : void())

/// The link of a packet that stays in its VLAN: that of the frame it came in, or what the packet tells itself.
ARP_LINK_INFO LinkInVlan(uint32_t kind, const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                         ARP_COMP_CB *ctx)
{
    constexpr uint8_t LAST_REASON = 5;
    const ARP_LINK_INFO *received = ctx->packet->current.link;
    ARP_LINK_INFO link{.aucSrcMac = packet->aucSrcMac,
                       .aucDstMac = packet->aucDstMac,
                       .uiVlanOrBdId = vlan->VlanID,
                       .uiVrId = vlan->VrId,
                       .uiRcvIfIndexForSend = inPort,
                       .uiCommonWord = received ? received->uiCommonWord : 0,
                       .uiFlowId = ARP_NO_FLOW};
    if (ctx->packet->forwardReason <= LAST_REASON) {
        link.usAnValue = ctx->packet->forwardReason;
    }
    if (kind == ARP_SNP_AS_RECEIVED && received) {
        link.aucSrcMac = received->aucSrcMac;
        link.aucDstMac = received->aucDstMac;
        link.ucPePriority = received->ucPePriority;
        link.ucCePriority = received->ucCePriority;
        link.usLinkFlags = ARP_LINK_PRIORITY;
    } else if (packet->usOpCode == ARP_OP_REQUEST && packet->aucDstMac.IsZero()) {
        link.aucDstMac = ARP_MAC_BROADCAST;
    }
    return link;
}

/// The flag of a flooded packet that is for one host alone.
uint16_t KnownUnicast(const ARP_PKT_HDR *packet)
{
    const bool isKnown =
        packet->usOpCode == ARP_OP_REPLY || (!packet->aucDstMac.IsZero() && packet->aucDstMac != ARP_MAC_BROADCAST);
    return isKnown ? uint16_t{ARP_LINK_KNOWN_UNICAST} : uint16_t{0};
}

uint32_t ARP_FWD_BuildMbufLinkInfo(uint32_t kind, ARP_LINK_INFO *link, MBUF *buffer, ARP_COMP_CB *ctx)
{
    switch (kind) {
    case ARP_FWD_L2VPN:
        link->usLinkFlags |= ARP_LINK_L2VPN;
        ARP_MBUF_BuildFwdLinkInfo(buffer, link, ctx);
        return ARP_RESULT_OK;
    case ARP_FWD_TWO_TAGS:
        ARP_MBUF_BuildSNPTag2LinkInfo(buffer, link, ctx);
        return ARP_RESULT_OK;
    case ARP_FWD_VLAN:
        ARP_MBUF_BuildFwdLinkInfo(buffer, link, ctx);
        return ARP_RESULT_OK;
    default:
        return ARP_RESULT_FAIL;
    }
}

}  // namespace

uint32_t ARP_SH_TRANS_FwdPkt(uint32_t kind, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                             ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const auto fail = [&](uint32_t code) {
        ARP_Debug_Out(code, packet, link, vlan ? ARP_VLAN_GetPktStat(vlan, ctx) : nullptr, ctx);
        return ARP_RESULT_FAIL;
    };
    const uint32_t pipe = ARP_PIPE_GetLLAPipeId(ctx);
    if (pipe == ARP_PIPE_NONE) {
        ARP_STAT_PKT_DROP_Stat(packet, ifnet, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
        return fail(ARP_DROP_NO_PIPE);
    }
    MBUF *buffer = ARP_MBUF_CreateMbuf(link->uiVrId, link->uiIfIndex, packet, ctx);
    if (!buffer) {
        return fail(ARP_DROP_NO_BUFFER);
    }
    ARP_MBUF_SetVrId(buffer, link->uiVrId);
    ARP_MBUF_SetProtoType(buffer);
    ARP_MBUF_SetDirectionType(buffer);
    ARP_MBUF_SetSendIf(buffer, link->uiWorkIfIndex);
    ARP_MBUF_SetCommonInfo(buffer, packet, link, ctx);
    if (link->usLinkFlags & ARP_LINK_KNOWN_UNICAST) {
        MBUF_SetFlag2(buffer, MBUF_FLAG2_LINK_4);
    }
    if (ARP_FWD_BuildMbufLinkInfo(kind, link, buffer, ctx) != ARP_RESULT_OK) {
        ARP_MBUF_DestoryMbuf(buffer);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t result = ARP_MBUF_SendPkt(buffer, pipe, ctx)) {
        return fail(result == ARP_MBUF_NO_TOKEN ? ARP_DROP_NO_TOKEN : ARP_DROP_SEND_FAIL);
    }
    ARP_Debug_Packet(ifnet, vlan, nullptr, ARP_DEBUG_SENT, packet, link->uiVrId, ctx);
    ARP_STAT_SUCC_SendPkt(link->uiVrId, ifnet, vlan, packet, ctx);
    return ARP_RESULT_OK;
}

void ARP_SNP_UniCastArpPkt(uint32_t kind, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                           uint32_t outPort, ARP_COMP_CB *ctx, const ARP_MAC *from)
{
    ARP_LINK_INFO link = LinkInVlan(kind, vlan, packet, inPort, ctx);
    link.aucSrcMac = from ? *from : link.aucSrcMac;
    link.uiWorkIfIndex = outPort;
    link.usPeVid = vlan->VlanID;
    link.usLinkFlags |= ARP_LINK_TO_PORT;
    if (ARP_SH_TRANS_FwdPkt(ARP_FWD_VLAN, nullptr, vlan, packet, &link, ctx) == ARP_RESULT_OK) {
        ARP_SNP_ForwardPktDbg(vlan, packet, ctx, "UniCast ARP pkt by out special port succ, vlan = 0x%x, outIf = 0x%x",
                              vlan->VlanID, outPort);
    }
}

void ARP_SNP_BroadCastArpPkt(uint32_t kind, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort,
                             uint32_t flowId, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link = LinkInVlan(kind, vlan, packet, inPort, ctx);
    link.uiPruneIfIndex = inPort;
    link.uiFlowId = flowId;
    link.ucAnFlag = 1;
    link.usLinkFlags |= ARP_LINK_FLOOD | KnownUnicast(packet);
    if (ARP_SH_TRANS_FwdPkt(ARP_FWD_VLAN, nullptr, vlan, packet, &link, ctx) == ARP_RESULT_OK) {
        ARP_SNP_ForwardPktDbg(vlan, packet, ctx,
                              "BroadCast ARP pkt by prune special port succ, vlan = 0x%x, pruneIf = 0x%x", vlan->VlanID,
                              inPort);
    }
}

uint32_t ARP_SNP_BCastTag2Pkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *received,
                              ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link{.usCeVid = received->usCeVid,
                       .usPeVid = received->usPeVid,
                       .aucSrcMac = received->aucSrcMac,
                       .aucDstMac = received->aucDstMac,
                       .uiVlanOrBdId = vlan->VlanID,
                       .usLinkFlags = KnownUnicast(packet),
                       .uiVrId = vlan->VrId,
                       .uiPruneIfIndex = received->uiWorkIfIndex,
                       .uiRcvIfIndexForSend = received->uiWorkIfIndex,
                       .uiCommonWord = received->uiCommonWord,
                       .uiFlowId = ARP_NO_FLOW};
    ARP_SH_TRANS_FwdPkt(ARP_FWD_TWO_TAGS, nullptr, vlan, packet, &link, ctx);
    return ARP_RESULT_OK;
}

void ARP_SNP_ForwardArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint8_t roles, uint32_t inPort,
                           ARP_COMP_CB *ctx)
{
    uint32_t *ports = nullptr;
    uint32_t count = 0;
    if (ARP_VLAN_GetSpecTypePortList(vlan, roles, &ports, &count, ctx) != 0) {
        return;
    }
    for (uint32_t i = 0; i < count; i++) {
        if (ports[i] != inPort) {
            ARP_SNP_UniCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, inPort, ports[i], ctx);
        }
    }
    ARP_MEM_Free(ports);
}
