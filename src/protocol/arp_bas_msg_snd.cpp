#include "protocol/arp_bas_msg_snd.h"

#include "access/arp_bras_partner.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/debug_access.h"
#include "diagnostics/drop_codes.h"
#include "dux.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_common.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/arp_cor_pkt_send.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_vr.h"

namespace {

uint64_t MillisecondsNow()
{
    uint32_t high = 0, low = 0;
    DUX_MillSecNow(&high, &low);
    return uint64_t{high} << 32 | low;
}

/// The VR whose constant-rate list the packet waits in, or null. The list takes requests for missed and aging
/// addresses; whatever else is marked for it goes on to the next road.
ARP_VR_NODE *ARP_SH_TRANS_PUB_GetConstantVr(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!(link->ucSendFlags & ARP_SEND_CONSTANT) ||
        (link->ucSendType != ARP_PKT_SND_MISS && link->ucSendType != ARP_PKT_SND_AGE)) {
        return nullptr;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(link->uiVrId, ctx);
    return vr && ARP_ConstantSend_IsEnable(vr) ? vr : nullptr;
}

uint32_t ARP_SH_TRANS_TryAddMsg(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_VR_NODE *vr)
{
    const uint32_t result = ARP_ConstantSend_AddMsgIntoList(packet, link, vr);
    if (link->ucSendType == ARP_PKT_SND_AGE) {
        return result == 0 ? ARP_SEND_LISTED : ARP_SEND_NOT_LISTED;
    }
    return result;
}

void ARP_MBUF_SetMacForwardInfo(MBUF *buffer, ARP_COMP_CB *ctx)
{
    constexpr uint16_t MAC_FORWARD[] = {18, 0};
    MBUF_SetTlvInfo_fl(buffer, MAC_FORWARD, ctx->memHandle[ARP_MEM_MAIN]);
}

/// The interface by which the buffer leaves.
uint32_t FindSendInterface(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t ifType, ARP_COMP_CB *ctx)
{
    const bool answersMember = ifType == ARP_IF_VBDIF && packet->usOpCode == ARP_OP_REPLY && ARP_Common_IsDC(ctx);
    return answersMember || link->uiIfIndex == 0 ? link->uiWorkIfIndex : link->uiIfIndex;
}

void SetBuffer(MBUF *buffer, uint32_t sendIfIndex, uint32_t vrId)
{
    ARP_MBUF_SetSendIf(buffer, sendIfIndex);
    ARP_MBUF_SetVrId(buffer, vrId);
    ARP_MBUF_SetProtoType(buffer);
    ARP_MBUF_SetDirectionType(buffer);
}

/// The buffer with all that the link-layer adapter needs, or null.
MBUF *BuildBuffer(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, uint32_t ifType, ARP_COMP_CB *ctx)
{
    MBUF *buffer = ARP_MBUF_CreateMbuf(link->uiVrId, link->uiIfIndex, packet, ctx);
    if (!buffer) {
        return nullptr;
    }
    SetBuffer(buffer, FindSendInterface(packet, link, ifType, ctx), link->uiVrId);
    ARP_MBUF_SetPktPriority(buffer);
    ARP_MBUF_SetCommonInfo(buffer, packet, link, ctx);
    ARP_MBUF_BuildLinkInfo(packet, link, buffer, ifType, ctx);
    if (link->usLinkFlags & ARP_LINK_BUFFER_2) {
        MBUF_SetFlag2(buffer, MBUF_FLAG2_LINK_2);
    }
    if (link->usLinkFlags & ARP_LINK_KNOWN_UNICAST) {
        MBUF_SetFlag2(buffer, MBUF_FLAG2_LINK_4);
    }
    if (link->usLinkFlags & ARP_LINK_MAC_FORWARD) {
        ARP_MBUF_SetMacForwardInfo(buffer, ctx);
    }
    return buffer;
}

/// The VLAN under which a sent packet is counted and debugged, or null.
ARP_VLAN_NODE *FindVlan(const ARP_LINK_INFO *link, uint32_t ifType, ARP_COMP_CB *ctx)
{
    if (link->uiVlanOrBdId == 0 || ifType == ARP_IF_VBDIF || (link->usLinkFlags & ARP_LINK_BRIDGE)) {
        return nullptr;
    }
    const ARP_VLAN_KEY key{static_cast<uint16_t>(link->uiVlanOrBdId), link->uiVrId};
    return ARP_VLAN_GetVlan(&key, ctx);
}

void DebugSent(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan,
               uint32_t pipe, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = ARP_BD_GetBDFromLink(link, ctx);
    if (ARP_Debug_IsDgbOpen(ifnet, vlan, bd, ARP_DEBUG_PROCESS, link->uiVrId, ctx)) {
        ARP_Debug_Process(ifnet, vlan, bd, packet->uiDstIp, "SendArpPacket",
                          ARP_Text<64>("MBUF_Send Success. PipeId = 0x%x", pipe).text, link->uiVrId, ctx);
    }
    ARP_Debug_Packet(ifnet, vlan, bd, ARP_DEBUG_SENT, packet, link->uiVrId, ctx);
}

void CountSent(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_IFNET *ifnet, uint32_t ifType, uint32_t pipe,
               ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = FindVlan(link, ifType, ctx);
    if (ctx->debug->openKinds & (ARP_DEBUG_PROCESS | ARP_DEBUG_PACKET)) {
        DebugSent(packet, link, ifnet, vlan, pipe, ctx);
    }
    ARP_STAT_SUCC_SendPkt(link->uiVrId, ifnet, vlan, packet, ctx);
    ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiDstIp, link->uiWorkIfIndex, ARP_DIAG_SENT, ctx);
    ARP_MNT_PadsSimulateCheckPipe(link->uiIfIndex, packet->uiDstIp, link->uiWorkIfIndex, ctx);
}

uint32_t SendAtOnce(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    const uint32_t ifType = ARP_IFNET_GetIfType(ifnet, ctx);
    const uint32_t pipe = ARP_PIPE_GetLLAPipeId(ctx);
    if (pipe == ARP_PIPE_NONE) {
        ARP_SH_TRANS_PUB_DebugPipeInfo(link, packet, ifnet, ctx);
        return ARP_SEND_NO_WAY;
    }
    MBUF *buffer = BuildBuffer(packet, link, ifType, ctx);
    if (!buffer) {
        ARP_STAT_PKT_DROP_Stat(packet, nullptr, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
        ARP_Debug_Out(ARP_DROP_NO_BUFFER, packet, link, nullptr, ctx);
        return ARP_RESULT_FAIL;
    }
    if (const uint32_t result = ARP_MBUF_SendPkt(buffer, pipe, ctx)) {
        ARP_SH_TRANS_PUB_DebugMbufInfo(link, packet, result, ctx);
        return result == ARP_MBUF_NO_TOKEN ? ARP_SEND_NO_WAY : ARP_RESULT_FAIL;
    }

    if (packet->usOpCode == ARP_OP_REPLY) {
        link->ucReplySent = 1;
    }
    CountSent(packet, link, ifnet, ifType, pipe, ctx);
    return ARP_RESULT_OK;
}

/// Sends a copy of a block back, marked as its acknowledgement.
uint32_t SendEcho(WireReader block, uint32_t destination, uint8_t subInterface, ARP_COMP_CB *ctx)
{
    ARP_OutMessage echo(ZEL_MsgAlloc_F(ctx->CompPid, block.Length()));
    if (!echo) {
        return ARP_ACK_NO_MEMORY;
    }
    std::memcpy(echo.Get(), block.Data(), block.Length());
    echo.Get()[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    return echo.Send(destination, subInterface);
}

}  // namespace

uint32_t ARP_SH_TRANS_PUB_SendArpPacket(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_SH_TRANS_PUB_GetConstantVr(link, ctx)) {
        return ARP_SH_TRANS_TryAddMsg(packet, link, vr);
    }
    if (link->ucSendFlags & ARP_SEND_QUEUE) {
        return ARP_PKT_SND_AddPkt(link->uiIfIndex, packet, link, ctx);
    }
    return SendAtOnce(packet, link, ctx);
}

uint32_t ARP_SH_TRANS_PUB_SendBrasArpPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const auto &current = ctx->bras->current;
    const auto fail = [&](uint32_t code, uint32_t result = ARP_RESULT_FAIL) {
        ARP_Debug_Bras_Out(code, current.userIf, current.user, ctx);
        return result;
    };
    const uint32_t pipe = ARP_PIPE_GetLLAPipeId(ctx);
    if (pipe == ARP_PIPE_NONE) {
        return fail(ARP_BRAS_SEND_GET_PIPE_FAIL, ARP_SEND_NO_WAY);
    }
    MBUF *buffer = ARP_MBUF_CreateMbuf(link->uiVrId, link->uiIfIndex, packet, ctx);
    if (!buffer) {
        return fail(ARP_BRAS_SEND_CREATE_MBUF_FAIL);
    }
    SetBuffer(buffer, link->uiWorkIfIndex, link->uiVrId);
    ARP_MBUF_SetCommonInfo(buffer, packet, link, ctx);
    ARP_MBUF_BuildBrasLinkInfo(link, buffer, ctx);
    if (const uint32_t result = ARP_MBUF_SendPkt(buffer, pipe, ctx)) {
        return result == ARP_MBUF_NO_TOKEN ? fail(ARP_BRAS_SEND_MBUF_NOTOKEN, ARP_SEND_NO_WAY)
                                           : fail(ARP_BRAS_SEND_MBUF_SENDFAIL);
    }
    ARP_Debug_Bras_Packet(link->uiVrId, current.userIf, ARP_DEBUG_SENT, packet, ctx);
    return ARP_RESULT_OK;
}

bool ARP_SH_TRANS_PUB_CheckPktSendFail(ARP_COMP_CB *ctx)
{
    constexpr uint64_t MILLISECONDS = 1000;
    const ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    if (simulation.ucEnable == 1 && simulation.ucFakeArpExpire != 0) {
        return true;
    }
    const uint64_t last = ctx->msgSnd->noTokenTime;
    return last != 0 && MillisecondsNow() - last < MILLISECONDS;
}

void ARP_PACKET_Build(ARP_PKT_HDR *packet, uint16_t opcode, uint32_t targetIp, uint32_t senderIp,
                      const ARP_MAC &targetMac, const ARP_MAC &senderMac)
{
    *packet = {.usHardType = ARP_HARD_ETHERNET,
               .usProtoType = ARP_PROTO_IPV4,
               .ucHardLen = sizeof(ARP_MAC),
               .ucProtoLen = sizeof(uint32_t),
               .usOpCode = opcode,
               .aucSrcMac = senderMac,
               .aucDstMac = targetMac,
               .uiSrcIp = senderIp,
               .uiDstIp = targetIp};
}

uint32_t ARP_PACKET_SendRequest(const ARP_IFNET *ifnet, uint32_t targetIp, uint32_t senderIp, const ARP_MAC &senderMac,
                                ARP_COMP_CB *ctx)
{
    ARP_PKT_HDR request;
    ARP_PACKET_Build(&request, ARP_OP_REQUEST, targetIp, senderIp, {}, senderMac);
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex, .uiVrId = ifnet->VrIndex, .uiFlowId = ARP_NO_FLOW};
    return ARP_SH_TRANS_PUB_SendArpPacket(&request, &link, ctx);
}

void ARP_SH_TRANS_PUB_CountSent(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t pipe, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    CountSent(packet, link, ifnet, ARP_IFNET_GetIfType(ifnet, ctx), pipe, ctx);
}

void ARP_SH_TRANS_PUB_DebugPipeInfo(const ARP_LINK_INFO *link, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet,
                                    ARP_COMP_CB *ctx)
{
    ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiDstIp, link->uiWorkIfIndex, ARP_DIAG_PIPE, ctx);
    ARP_STAT_PKT_DROP_Stat(packet, ifnet, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
    ARP_Debug_Out(ARP_DROP_NO_PIPE, packet, link, ifnet ? ARP_IFNET_GetPktStat(ifnet, ctx) : nullptr, ctx);
}

void ARP_SH_TRANS_PUB_DebugMbufInfo(const ARP_LINK_INFO *link, const ARP_PKT_HDR *packet, uint32_t sendResult,
                                    ARP_COMP_CB *ctx)
{
    if (sendResult == ARP_MBUF_NO_TOKEN) {
        ARP_Debug_Out(ARP_DROP_NO_TOKEN, packet, link, nullptr, ctx);
        ctx->msgSnd->noTokenTime = MillisecondsNow();
    } else {
        ARP_Debug_Out(ARP_DROP_SEND_FAIL, packet, link, nullptr, ctx);
    }
    ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiDstIp, link->uiWorkIfIndex, ARP_DIAG_SEND, ctx);
}

uint32_t ARP_SH_TRANS_PUB_ReplyAckMsg(const ZEL_MSG *message, const uint8_t *block, ARP_COMP_CB *ctx)
{
    if (!message || !block) {
        return ARP_ACK_NO_MESSAGE;
    }
    WireReader rest = WireReader(message).From(static_cast<size_t>(block - message));
    const uint16_t told = rest.U16(0);
    if (told < 4 || told > rest.Length()) {
        return ARP_ACK_NO_MESSAGE;
    }
    const uint32_t sender = DMS_MsgSendCidGet(message);
    const uint32_t note = ARP_MNT_BB_AddBB_BMode(ARP_BB_ACK_SEND, sender, nullptr, 0, nullptr, 0, ctx);
    const uint32_t result = SendEcho(rest.Part(0, told), sender, DMS_ZEL_MSG_GET_SUB_INTF(message), ctx);
    if (result != 0) {
        ARP_MNT_BB_DelBBoxNode(sender, note, ctx);
    }
    return result;
}

void ARP_SH_TRANS_PUB_ReplyAckMsg_n(const ARP_ACK_DEST *destination, ARP_COMP_CB *ctx)
{
    if (!destination || !destination->block) {
        return;
    }
    const uint32_t sender = destination->senderCid;
    const WireReader block(destination->block, WireReader(destination->block, 2).U16(0));
    const uint32_t note = ARP_MNT_BB_AddBBoxNode(ARP_BB_ACK_SEND, sender, nullptr, 0, nullptr, 0, ctx);
    const uint32_t result = SendEcho(block, sender, destination->subInterface, ctx);
    if (result != 0) {
        ARP_MNT_BB_DelBBoxNode(sender, note, ctx);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "L2VPN:get pw state change ack!");
}
