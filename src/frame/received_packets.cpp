#include "frame/received_packets.h"

#include "access/arp_bas_dual.h"
#include "access/arp_cor_bras.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "diagnostics/packet_timing.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_nvo3.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/sightings.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "table/index.h"

namespace {

void ARP_SH_DISPATCH_ProcRcvStat(const ARP_PKT_HDR &packet, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (packet.usOpCode == ARP_OP_REQUEST) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_RCV_REQUEST, ctx);
    } else if (packet.usOpCode == ARP_OP_REPLY) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_RCV_REPLY, ctx);
    }
    if (ARP_PKT_IsGratuitous(&packet)) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_RCV_GRATUITOUS, ctx);
    }
}

/// Leaves the verdict for all who handle the packet after this.
void ARP_SH_DISPATCH_CheckSupp(const ARP_PKT_HDR &packet, ARP_IFNET *ifnet, const ARP_LINK_INFO &link, ARP_COMP_CB *ctx)
{
    ctx->protocol->CurSuppVerdict = ifnet && ARP_PROTOCOL_PRI_IsNeedToSuppress(&packet, ifnet, ctx)
                                        ? ARP_PROTOCOL_PRI_SecSuppressArpPkt(&packet, ifnet, &link, ctx)
                                        : ARP_SUPP_PASS;
}

void Drop(uint32_t code, const ARP_PKT_HDR &packet, const ARP_LINK_INFO &link, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (code == ARP_DROP_NO_IF || code == ARP_DROP_IF_DOWN) {
        const uint8_t reason = code == ARP_DROP_NO_IF ? ARP_DROP_STAT_OTHER : ARP_DROP_STAT_IF_DOWN;
        ARP_STAT_PKT_DROP_Stat(&packet, ifnet, link.uiVrId, reason, ctx);
    }
    ARP_Debug_Out(code, &packet, &link, ifnet ? ARP_IFNET_GetPktStat(ifnet, ctx) : nullptr, ctx);
}

/// Handles a packet on one interface, the one its link names.
void ProcOnInterface(const ARP_PKT_HDR &packet, ARP_LINK_INFO &link, uint32_t l2vpn, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link.uiIfIndex, ctx);
    ARP_Debug_LinkPacket(&packet, &link, ctx);
    ARP_SH_DISPATCH_CheckSupp(packet, ifnet, link, ctx);
    if (!packet.aucSrcMac.IsZero()) {  // else only the checks see it, and record its drop
        ARP_PROTOCOL_PKT_SRV_ProcArpPkt(link.uiIfIndex, l2vpn, &packet, &link, ctx);
        ARP_NVO3_ReceiveArpPkt(&packet, &link, ctx);
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckMbufInfo(&link, ctx)) {
        Drop(code, packet, link, ifnet, ctx);
    } else {
        ARP_PROTOCOL_PUB_ProcArpPkt(&packet, &link, ctx);
    }
}

/// Shows a packet to all who want to see it, in a fixed order.
void ARP_SH_DISPATCH_DispatchPktMsg(const MBUF *buffer, ARP_COMP_CB *ctx)
{
    if (MBUF_TestFlag2(buffer, MBUF_FLAG2_TIME_UPDATE)) {
        ARP_PROTOCOL_ProcTimeUpdateMsg(buffer, ctx);
        return;
    }
    ARP_LINK_INFO link{};
    if (const uint32_t code = ARP_PKT_PUB_GetMbufInfo(buffer, &link, ctx)) {
        ARP_Debug_Out(code, nullptr, &link, nullptr, ctx);
        return;
    }
    ARP_SEC_PROTOCOL_PUB_CntArpStat(link.uiVrId, ARP_SEC_STAT_RCV, ctx);
    link.uiFlowId = ARP_NO_FLOW;
    ARP_PKT_PUB_GetLinkInfoFromMBuf(buffer, &link, ctx);
    const uint32_t ifIndex = link.uiIfIndex;  // found by now for a packet that names none
    ARP_DEBUG_PktRecBegin(ifIndex, ctx);

    ARP_PKT_HDR packet{};
    if (const uint32_t code = ARP_PKT_PUB_GetPktFromMBuf(buffer, &packet, ctx)) {
        ARP_PADS_AddDiagInfo(ifIndex, packet.uiSrcIp, link.uiWorkIfIndex, ARP_DIAG_PACKET_INFO, ctx);
        ARP_Debug_Out(code, &packet, &link, nullptr, ctx);
        return;
    }
    ARP_LINK_ProcArpPkt(ifIndex, &packet, ctx);
    ARP_SH_DISPATCH_ProcRcvStat(packet, link.uiVrId, ctx);
    ARP_PADS_AddPartnerDiagInfo(ARP_DIAG_BY_LDM, ifIndex, packet.uiSrcIp, ARP_DIAG_OK, ctx);

    if (ARP_BRAS_ProcArpPkt(&packet, &link, ctx) == 0) {
        ARP_DEBUG_PktRecEnd(ifIndex, ctx);
        return;
    }
    uint32_t l2vpn = 0;
    ARP_PKT_PUB_GetL2VpnInfoFromMBuf(buffer, &link, &l2vpn, &packet, ctx);
    constexpr uint8_t DUAL_HOMING = 5;
    HostReader l2vpnInfo(link.aucL2vpnInfo, sizeof link.aucL2vpnInfo);
    if (l2vpnInfo.U8(22) == DUAL_HOMING && ARP_DUAL_PKT_Proc(l2vpnInfo.U32(4), &packet, &link, ctx) == 0) {
        return;
    }

    ARP_PKT_POLICY_LIST interfaces;
    if (ARP_PKT_PUB_GetPolicyInfoFromMBuf(buffer, &interfaces, ctx) != ARP_RESULT_OK) {
        interfaces.count = 1;
        interfaces.ifIndex[0] = ifIndex;
    }
    for (uint8_t i = 0; i < interfaces.count; i++) {
        link.uiIfIndex = interfaces.ifIndex[i];
        ProcOnInterface(packet, link, l2vpn, ctx);
    }
    ARP_DEBUG_PktRecEnd(ifIndex, ctx);
}

constexpr uint32_t FETCHED_AT_ONCE = 10;

/// Waiting for the memory of a large table costs more than all else, so it is done for several senders at once.
void FetchSenders(const MBUF *buffer, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LARGE = 5'000;  // entries
    constexpr size_t SENDER_IP = 14;
    if (ctx->table->index.count < LARGE) {
        return;
    }
    ARP_TBL_KEY senders[FETCHED_AT_ONCE];
    uint32_t count = 0;
    for (uint32_t i = 0; i < FETCHED_AT_ONCE && buffer; i++, buffer = MBUF_GetNextPktPtr(buffer)) {
        const auto *info = static_cast<const MBUF_COMMON_INFO *>(MBUF_GetControlInfo(buffer, MBUF_INFO_COMMON));
        const ARP_IFNET *ifnet = info ? ARP_IFNET_GetIfByIfIndex(info->receiveIfIndex, ctx) : nullptr;
        WireReader packet(MBUF_GetData(buffer), MBUF_GetTotalDataLength(buffer));
        if (const uint32_t ipAddr = packet.U32(SENDER_IP); ifnet && packet) {
            senders[count++] = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
        }
    }
    ARP_INDEX_Fetch(senders, count, ctx);
}

}  // namespace

void ARP_SH_DISPATCH_PipeDataProc(uint32_t pipe, ARP_COMP_CB *ctx)
{
    MBUF *next = nullptr;
    uint32_t count = ARP_PIPE_BATCH, discard = 0;
    if (MBUF_MultiRecv_fl(pipe, &next, &count, &discard, ctx->pipe->receiveTable) != 0) {
        return;
    }
    const ARP_TIMER_HOLD hold(ctx);
    for (; next && count > 0; count--) {
        MBUF *buffer = next;
        if (count % FETCHED_AT_ONCE == 0) {
            FetchSenders(buffer, ctx);
        }
        next = MBUF_GetNextPktPtr(buffer);
        MBUF_SetNextPktPtr(buffer, nullptr);
        if (!discard) {
            ARP_SH_DISPATCH_DispatchPktMsg(buffer, ctx);
        }
        MBUF_Destroy_fl(buffer);
        ctx->packet->current = {};  // nobody sees the freed data, or its link
        ctx->stat->current = {};
    }
}
