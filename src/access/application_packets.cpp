#include "access/application_packets.h"

#include <algorithm>

#include "access/arp_bas_pkt_srv.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_policy.h"

namespace {

constexpr uint32_t MOST_CACHED = 4000;
constexpr uint32_t TICK = 100, SHORTEST_TICK = 50;  // milliseconds
constexpr uint32_t TICK_BUDGET = 200, PERIOD_BUDGET = 2000, PERIOD = 10;

/// A request whose packets leave in their turn.
struct ARP_PKG_SRV_CACHE_NODE {
    ARP_LINK link;
    ARP_PKT_SRV_REQ request;  // SendTimes: what is left to send
};

using Cached = ARP_LIST_Each<&ARP_PKG_SRV_CACHE_NODE::link>;

uint16_t Times(const ARP_PKT_SRV_REQ &request)
{
    return request.SendTimes == 0 ? 1 : request.SendTimes;
}

bool LeavesMacToUs(const ARP_PKT_SRV_REQ &request)
{
    return request.SrcMac.IsZero() || request.SrcMac == ARP_MAC_BROADCAST;
}

// ---- through the packet-service socket

void AttachLinkInfo(MBUF *buffer, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link{};
    link.uiIfIndex = request.If;
    link.aucSrcMac = request.SrcMac;
    link.aucDstMac = request.DstMac;
    link.usCeVid = request.CeVid;
    link.usPeVid = request.PeVid;
    link.usLinkFlags = ARP_LINK_ETH_20;
    ARP_MBUF_LINK_INFO block;
    ARP_MBUF_BuildFwdOE(&link, &block, ctx);
    if (link.usPeVid != 0 && link.usCeVid != 0) {
        ARP_MBUF_BuildOQLinkInfo(&link, &block, ctx);
    } else if (link.usPeVid != 0) {
        ARP_MBUF_BuildODLinkInfo(&link, &block, ctx);
    }
    ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
    ARP_MBUF_SetProtoType(buffer);
}

void SetSent(MBUF *buffer, uintptr_t argument, ARP_COMP_CB *ctx)
{
    constexpr uint32_t OUTGOING = 4;
    const auto &request = *reinterpret_cast<const ARP_PKT_SRV_REQ *>(argument);
    AttachLinkInfo(buffer, request, ctx);
    MBUF_SetFlag(buffer, OUTGOING);
    MBUF_SetSendIfIndex(buffer, request.If);
}

void SetReceived(MBUF *buffer, uintptr_t argument, ARP_COMP_CB *ctx)
{
    constexpr uint32_t INCOMING = 1;
    const auto &request = *reinterpret_cast<const ARP_PKT_SRV_REQ *>(argument);
    AttachLinkInfo(buffer, request, ctx);
    MBUF_SetFlag2(buffer, INCOMING);
    MBUF_SetReceiveIfIndex(buffer, request.If);
}

/// Sends a packet, and a copy of it as if it had been received.
void ARP_PKT_SRV_SendArpPacketBySock(const ARP_PKT_HDR &packet, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    uint8_t wire[ARP_WIRE_LENGTH];
    ARP_PROTOCOL_PRI_TransPktHTON(&packet, wire);
    const uint32_t handle = ARP_SOCK_GetHandle(request.Vs, ARP_SOCK_PACKET_SERVICE, ctx);
    for (const ARP_SOCK_OPTION_PROC option : {SetSent, SetReceived}) {
        ARP_SOCK_SendPktToSock(handle, wire, sizeof wire, reinterpret_cast<uintptr_t>(&request), option, ctx);
    }
}

constexpr uint32_t NOT_BUILT = 254;

/// 0, NOT_BUILT, or 0xFFFFFFFF when a packet could not leave.
uint32_t ARP_PKT_SRV_SendArpPkt(const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link;
    ARP_PKT_SRV_SENDER sender;
    ARP_PKT_HDR packet;
    ARP_PKT_SRV_BuildLinkInfo(request, &link, ctx);
    if (ARP_PKT_SRV_BuildPktSrcAddrInfo(request, &sender, ctx) != 0 ||
        ARP_PKT_SRV_BuildArpPkt(request, sender, &packet) != 0) {
        return NOT_BUILT;
    }
    for (uint32_t i = 0; i < Times(request); i++) {
        if (request.SrvType & ARP_PKT_SRV_SOCKET) {
            ARP_PKT_SRV_SendArpPacketBySock(packet, request, ctx);
            continue;
        }
        ARP_LINK_INFO way = link;  // sending leaves marks in it
        if (ARP_SH_TRANS_PUB_SendArpPacket(&packet, &way, ctx) != 0) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

// ---- packets in their turn

uint32_t ARP_PKG_SRV_TimeOutSendPKg(ARP_COMP_CB *ctx)
{
    auto &cache = ctx->pktSrv->cache;
    uint32_t spent = 0;
    for (ARP_PKG_SRV_CACHE_NODE &node : Cached(cache.nodes)) {
        // The switch copies a packet into every VLAN of a super-VLAN.
        const uint32_t copies = ARP_SEC_SUPP_GET_SameCnt(ARP_IFNET_GetIfByIfIndex(node.request.If, ctx), ctx);
        ARP_PKT_SRV_REQ one = node.request;
        one.SendTimes = 1;
        uint16_t &left = node.request.SendTimes;
        while (left != 0 && spent < TICK_BUDGET) {
            const uint32_t result = ARP_PKT_SRV_SendArpPkt(one, ctx);
            if (result == NOT_BUILT) {
                left = 0;  // nor could the others be
                break;
            }
            if (result != 0) {
                return spent;
            }
            cache.sent++;
            spent += std::max(copies, 1u);
            left--;
        }
        if (left == 0) {
            ARP_LIST_Free<&ARP_PKG_SRV_CACHE_NODE::link>(cache.nodes, node);
        }
        if (spent >= TICK_BUDGET) {
            return spent;
        }
    }
    return spent;
}

void ARP_PKG_SRV_CacheTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    auto &cache = ctx->pktSrv->cache;
    uint32_t high = 0, low = 0;
    DUX_MillSecNow(&high, &low);
    const uint64_t now = uint64_t{high} << 32 | low;
    if (now - cache.lastTick < SHORTEST_TICK) {
        cache.timerInvalid++;
        return;
    }
    cache.lastTick = now;
    cache.period++;
    if (cache.periodSent < PERIOD_BUDGET) {
        cache.periodSent = static_cast<uint16_t>(cache.periodSent + ARP_PKG_SRV_TimeOutSendPKg(ctx));
    }
    if (cache.period % PERIOD == 0) {
        cache.period = 0;
        cache.periodSent = 0;
    }
}

/// False when the request has to be sent at once.
bool ARP_PKG_SRV_CachePkg(const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    auto &cache = ctx->pktSrv->cache;
    cache.received++;
    auto *node = ARP_New<ARP_PKG_SRV_CACHE_NODE>(ARP_MEM_PKT_SRV, ctx);
    if (!node) {
        cache.mallocErr++;
        return false;
    }
    node->request = request;
    node->request.SendTimes = Times(request);
    node->request.appended = {};  // it lies in the message
    ARP_LIST_AddFirst(cache.nodes, node->link);
    if (cache.timer == 0) {
        ARP_TIMER_PUB_SetMsTimer(TICK, ARP_PKG_SRV_CacheTimeOut, 0, 0, ARP_TIMER_PERIODIC, &cache.timer, ctx);
    }
    if (cache.timer == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP pkg srv, start cache timer fail.");
    }
    return true;
}

// ---- the sender of a packet

/// The own address in the target's network, with its virtual MAC when the application left the MAC to us.
uint32_t FindSenderFor(const ARP_PKT_SRV_REQ &request, const ARP_IFNET *ifnet, ARP_PKT_SRV_SENDER *sender,
                       ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY network{}, source{};
    network.ipAddr = request.DstIp;
    if (ARP_POLICY_GetPolicyByIPAddr(ifnet, &network) != 0 || network.matchType != ARP_POLICY_MATCH_NETWORK ||
        ARP_POLICY_GetIpAddrByNet(ifnet->IfIndex, request.DstIp, &source, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    sender->ipAddr = source.ipAddr;
    if ((request.AttFlag & ARP_PKT_SRV_NO_MAC) || !LeavesMacToUs(request)) {
        return ARP_RESULT_OK;
    }
    if (ARP_POLICY_GetVMacByVIP(ifnet, sender->ipAddr, &sender->mac, ctx) != 0) {
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "Can not send ARP packet because of ip owner is backup");
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

}  // namespace

uint32_t ARP_PKT_SRV_CheckIPAddr(uint32_t ipAddr)
{
    const uint32_t first = ipAddr >> 24;
    return first == 0 || first == 127 || first >= 224 ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

void ARP_PKT_SRV_BuildLinkInfo(const ARP_PKT_SRV_REQ &request, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr struct {
        uint32_t attribute;
        uint16_t flag;
    } FLAGS[] = {{ARP_PKT_SRV_LINK_ETH_4, ARP_LINK_ETH_4},
                 {ARP_PKT_SRV_WHEN_DOWN, ARP_LINK_BUFFER_2},
                 {ARP_PKT_SRV_LINK_BRIDGE, ARP_LINK_BRIDGE}};
    *link = {};
    link->uiIfIndex = request.If;
    link->uiVrId = request.Vs;
    link->usCeVid = request.CeVid;
    link->usPeVid = request.PeVid;
    link->uiPruneIfIndex = request.PrunePort;
    link->uiFlowId = ARP_NO_FLOW;
    for (const auto &row : FLAGS) {
        if (request.AttFlag & row.attribute) {
            link->usLinkFlags |= row.flag;
        }
    }
    if (request.AttFlag & ARP_PKT_SRV_BRIDGE_VSI) {
        link->uiVsiWord = request.BridgeID;
    } else if (request.AttFlag & ARP_PKT_SRV_BRIDGE_EVPN) {
        link->uiEvpnIndex = request.BridgeID;
        link->usLinkFlags |= ARP_LINK_EVPN;
    } else {
        link->uiVlanOrBdId = request.BridgeID;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(request.If, ctx);
    if (!ifnet) {
        return;
    }
    if (request.AttFlag & ARP_PKT_SRV_GRATUITOUS) {
        link->usPeVid = static_cast<uint16_t>(ifnet->IfVlanID);
    }
    if (ifnet->IfPhyType == ARP_IF_SUB) {
        link->uiWorkIfIndex = ifnet->MainIfIndex;
    } else {
        const bool isVlanif = ifnet->IfPhyType == ARP_IF_VLANIF;
        link->uiWorkIfIndex = isVlanif ? 0 : request.If;
        if (link->usPeVid != 0) {
            link->uiVlanOrBdId = link->usPeVid;
            link->uiIfIndex = isVlanif ? request.If : 0;
        }
    }
    if (request.PktType == ARP_OP_REQUEST) {
        ARP_PKT_SND_SetAddToQueueFlag(ARP_VRRP_IsVMac(request.SrcMac) ? ARP_PKT_SND_VRRP_M : ARP_PKT_SND_APP_DCT,
                                      request.If, link, ctx);
    }
}

uint32_t ARP_PKT_SRV_BuildPktSrcAddrInfo(const ARP_PKT_SRV_REQ &request, ARP_PKT_SRV_SENDER *sender, ARP_COMP_CB *ctx)
{
    *sender = {request.SrcIp, request.SrcMac};
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(request.If, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    if (!(request.AttFlag & ARP_PKT_SRV_WHEN_DOWN) && !ARP_IFNET_IsUp(ifnet, ctx)) {
        return ARP_RESULT_FAIL;
    }
    if (request.AttFlag & ARP_PKT_SRV_NO_MAC) {
        sender->mac = {};
    } else if (LeavesMacToUs(request)) {
        sender->mac = ifnet->MacAddr;
    }
    if (request.SrcIp != 0) {
        return ARP_RESULT_OK;
    }
    if (request.DstIp != 0 && ifnet->IpUnnumber != 1) {
        return FindSenderFor(request, ifnet, sender, ctx);
    }
    ARP_POLICY_GetFirstIpByIfnet(ifnet, &sender->ipAddr);
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SRV_BuildArpPkt(const ARP_PKT_SRV_REQ &request, const ARP_PKT_SRV_SENDER &sender, ARP_PKT_HDR *packet)
{
    if (!(request.AttFlag & ARP_PKT_SRV_NO_MAC) && sender.mac.IsZero()) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t target = request.AttFlag & ARP_PKT_SRV_GRATUITOUS ? sender.ipAddr : request.DstIp;
    ARP_PACKET_Build(packet, request.PktType, target, sender.ipAddr, ARP_MAC{}, sender.mac);
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SRV_TrySendArpPkt(const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    ARP_PKT_SRV_REQ rest = request;
    if (!(request.SrvType & ARP_PKT_SRV_PACED)) {
        // A request may ask for 65,535 packets, and nobody else is served meanwhile.
        uint32_t &left = ctx->pktSrv->atOnce;
        const uint32_t now = std::clamp<uint32_t>(left, 1, Times(request));
        left -= std::min(left, now);
        ARP_PKT_SRV_REQ first = request;
        first.SendTimes = static_cast<uint16_t>(now);
        const uint32_t result = ARP_PKT_SRV_SendArpPkt(first, ctx);
        if (result != ARP_RESULT_OK || now == Times(request)) {
            return result;
        }
        if (ctx->pktSrv->cache.nodes.count >= MOST_CACHED) {
            return ARP_RESULT_FAIL;
        }
        rest.SendTimes = static_cast<uint16_t>(Times(request) - now);
    }
    return ARP_PKG_SRV_CachePkg(rest, ctx) ? ARP_RESULT_OK : ARP_PKT_SRV_SendArpPkt(rest, ctx);
}

bool ARP_PKG_SRV_IsCacheOverflow(WireReader message, ARP_COMP_CB *ctx)
{
    const uint16_t type = message.U16(ARP_SERVICE_HEAD);
    const uint32_t service = message.U32(ARP_SERVICE_HEAD + 4);
    return message && type == ARP_PKT_SRV_REQUEST && (service & ARP_PKT_SRV_PACED) &&
           ctx->pktSrv->cache.nodes.count >= MOST_CACHED;
}

void ARP_PKG_SRV_FreeCache(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_PKG_SRV_CACHE_NODE::link>(ctx->pktSrv->cache.nodes);
    ARP_TIMER_PUB_RemoveMsTimer(&ctx->pktSrv->cache.timer, ctx);
}
