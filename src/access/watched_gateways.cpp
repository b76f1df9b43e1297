#include "access/watched_gateways.h"

#include <utility>

#include "access/application_packets.h"
#include "access/arp_bas_pkt_srv.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"

namespace {

struct ARP_PKT_SRV_GW_IP {
    ARP_LINK link;
    uint32_t ipAddr;
};

/// Gateways that an application has watched on an interface. A series of tries runs, or the time until the next one.
struct ARP_PKT_SRV_GW_NODE {
    ARP_LINK link;
    ARP_PKT_SRV_REQUESTER from;
    uint32_t Vs, Vrf, If;
    uint32_t PrunePort;
    uint32_t SrcIp;
    uint16_t PeVid, CeVid;
    uint16_t SendTimes, ExpireTime;  // tries a series, and seconds that each waits
    uint16_t triesMade;              // in this series
    bool isHeldBack;                 // the last try found no way out
    uint32_t period;                 // seconds; 0: only one series
    uintptr_t tryTimer, periodTimer;
    ARP_LIST addresses;  // ARP_PKT_SRV_GW_IP, ascending
};

using Gateways = ARP_LIST_Each<&ARP_PKT_SRV_GW_NODE::link>;
using Addresses = ARP_LIST_Each<&ARP_PKT_SRV_GW_IP::link>;

ARP_PKT_SRV_GW_NODE *Find(const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    for (ARP_PKT_SRV_GW_NODE &node : Gateways(ctx->pktSrv->gateways)) {
        if (node.from == from && node.If == request.If && node.PeVid == request.PeVid) {
            return &node;
        }
    }
    return nullptr;
}

void Empty(ARP_PKT_SRV_GW_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&node.tryTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&node.periodTimer, ctx);
    ARP_LIST_FreeAll<&ARP_PKT_SRV_GW_IP::link>(node.addresses);
}

void Free(ARP_PKT_SRV_GW_NODE &node, ARP_COMP_CB *ctx)
{
    Empty(node, ctx);
    ARP_LIST_Free<&ARP_PKT_SRV_GW_NODE::link>(ctx->pktSrv->gateways, node);
}

bool AddAddress(ARP_PKT_SRV_GW_NODE &node, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (const ARP_PKT_SRV_GW_IP &address : Addresses(node.addresses)) {
        if (address.ipAddr == ipAddr) {
            return true;
        }
    }
    auto *address = ARP_New<ARP_PKT_SRV_GW_IP>(ARP_MEM_PKT_SRV, ctx);
    if (!address) {
        return false;
    }
    address->ipAddr = ipAddr;
    ARP_LIST_AddSorted<&ARP_PKT_SRV_GW_IP::link>(node.addresses, *address,
                                                 [&](const ARP_PKT_SRV_GW_IP &other) { return other.ipAddr > ipAddr; });
    return true;
}

void ARP_PKT_SRV_GATEWAY_ProcTimeout(uintptr_t address, uintptr_t, ARP_COMP_CB *ctx);

/// False when nobody would notice that no answer came.
bool AwaitAnswer(ARP_PKT_SRV_GW_NODE &node, ARP_COMP_CB *ctx)
{
    if (node.tryTimer == 0 && node.ExpireTime != 0) {
        ARP_TIMER_PUB_SetTimer(node.ExpireTime, ARP_PKT_SRV_GATEWAY_ProcTimeout, reinterpret_cast<uintptr_t>(&node), 0,
                               ARP_TIMER_ONCE, &node.tryTimer, ctx);
    }
    return node.tryTimer != 0 || node.ExpireTime == 0;
}

/// Asks every gateway once. While this board can send nothing their silence means nothing.
uint32_t ARP_PKT_SRV_SendDetectBySrv(ARP_PKT_SRV_GW_NODE &node, ARP_PKT_SRV_REQ request, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link;
    ARP_PKT_SRV_SENDER sender;
    ARP_PKT_HDR packet;
    ARP_PKT_SRV_BuildLinkInfo(request, &link, ctx);
    request.PktType = ARP_OP_REQUEST;
    if (ARP_PKT_SRV_BuildPktSrcAddrInfo(request, &sender, ctx) != 0 ||
        ARP_PKT_SRV_BuildArpPkt(request, sender, &packet) != 0) {
        return ARP_RESULT_FAIL;
    }
    for (const ARP_PKT_SRV_GW_IP &address : Addresses(node.addresses)) {
        ARP_LINK_INFO way = link;  // sending leaves marks in it
        packet.uiDstIp = address.ipAddr;
        node.isHeldBack |= ARP_SH_TRANS_PUB_SendArpPacket(&packet, &way, ctx) == ARP_SEND_NO_WAY;
    }
    return AwaitAnswer(node, ctx) ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

/// The next try. One that can't be sent, as while the interface is down, is one without an answer.
void TryAgain(ARP_PKT_SRV_GW_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_PKT_SRV_REQ request{};
    request.Vs = node.Vs;
    request.Vrf = node.Vrf;
    request.If = node.If;
    request.SrcIp = node.SrcIp;
    request.PeVid = node.PeVid;
    request.CeVid = node.CeVid;
    request.PrunePort = node.PrunePort;
    request.SendTimes = node.SendTimes;
    request.ExpireTime = node.ExpireTime;
    if (ARP_PKT_SRV_SendDetectBySrv(node, request, ctx) != 0) {
        AwaitAnswer(node, ctx);
    }
}

void ARP_PKT_SRV_GATEWAY_ProcTimeout(uintptr_t address, uintptr_t, ARP_COMP_CB *ctx)
{
    auto &node = *reinterpret_cast<ARP_PKT_SRV_GW_NODE *>(address);
    node.tryTimer = 0;
    if (std::exchange(node.isHeldBack, false) || ++node.triesMade != node.SendTimes) {
        TryAgain(node, ctx);
        return;
    }
    ARP_PKT_SRV_REQ reply{};
    reply.SrvType = ARP_PKT_SRV_GATEWAY;
    reply.Vs = node.Vs;
    reply.Vrf = node.Vrf;
    reply.If = node.If;
    reply.PeVid = node.PeVid;
    reply.CeVid = node.CeVid;
    reply.Result = ARP_PKT_SRV_UNREACHABLE;
    if (ARP_PKT_SRV_SendReplyMsg(reply, node.from, ctx) == ARP_RESULT_OK) {
        Free(node, ctx);
        return;
    }
    node.triesMade--;  // it is told later, unless a gateway answers meanwhile
    AwaitAnswer(node, ctx);
}

void ARP_PKT_SRV_GATEWAY_ProcPeriodTimeout(uintptr_t address, uintptr_t, ARP_COMP_CB *ctx)
{
    auto &node = *reinterpret_cast<ARP_PKT_SRV_GW_NODE *>(address);
    node.periodTimer = 0;
    ARP_TIMER_PUB_RemoveTimer(&node.tryTimer, ctx);
    TryAgain(node, ctx);
}

}  // namespace

uint32_t ARP_PKT_SRV_GateWayReq(const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    constexpr size_t ITEM = 8, AT_ADDRESS = 4;
    ARP_PKT_SRV_GW_NODE *node = Find(from, request, ctx);
    if (node) {
        Empty(*node, ctx);
    } else {
        node = ARP_New<ARP_PKT_SRV_GW_NODE>(ARP_MEM_PKT_SRV, ctx);
        if (!node) {
            return ARP_RESULT_FAIL;
        }
        node->from = from;
        node->Vs = request.Vs;
        node->Vrf = request.Vrf;
        node->If = request.If;
        node->PrunePort = request.PrunePort;
        node->SrcIp = request.SrcIp;
        node->PeVid = request.PeVid;
        node->CeVid = request.CeVid;
        ARP_LIST_AddSorted<&ARP_PKT_SRV_GW_NODE::link>(
            ctx->pktSrv->gateways, *node, [&](const ARP_PKT_SRV_GW_NODE &other) { return other.from.Pid > from.Pid; });
    }
    node->triesMade = 0;
    node->SendTimes = request.SendTimes;
    node->ExpireTime = request.ExpireTime;
    node->period = WireReader(request.ExtendInfo, sizeof request.ExtendInfo).U32(0);
    WireReader items = request.appended;
    for (size_t at = 0; at + ITEM <= items.Length(); at += ITEM) {
        if (!AddAddress(*node, items.U32(at + AT_ADDRESS), ctx)) {
            Free(*node, ctx);
            return ARP_RESULT_FAIL;
        }
    }
    if (node->addresses.count == 0) {
        Free(*node, ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_PKT_SRV_SendDetectBySrv(*node, request, ctx);
}

uint32_t ARP_PKT_SRV_DelGateWayReqNode(const ARP_PKT_SRV_REQ &request, const ARP_PKT_SRV_REQUESTER &from,
                                       ARP_COMP_CB *ctx)
{
    if (ARP_PKT_SRV_GW_NODE *node = Find(from, request, ctx)) {
        Free(*node, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_PKT_SRV_ProcGateWayReply(uint32_t ifIndex, uint32_t senderIp, ARP_COMP_CB *ctx)
{
    const auto watches = [&](const ARP_PKT_SRV_GW_NODE &node) {
        for (const ARP_PKT_SRV_GW_IP &address : Addresses(node.addresses)) {
            if (address.ipAddr == senderIp) {
                return true;
            }
        }
        return false;
    };
    for (ARP_PKT_SRV_GW_NODE &node : Gateways(ctx->pktSrv->gateways)) {
        if (node.If != ifIndex || !watches(node)) {
            continue;
        }
        node.triesMade = 0;
        ARP_TIMER_PUB_RemoveTimer(&node.tryTimer, ctx);
        if (node.periodTimer == 0 && node.period != 0) {
            ARP_TIMER_PUB_SetTimer(node.period, ARP_PKT_SRV_GATEWAY_ProcPeriodTimeout,
                                   reinterpret_cast<uintptr_t>(&node), 0, ARP_TIMER_ONCE, &node.periodTimer, ctx);
        }
    }
}

void ARP_PKT_SRV_FreeGateways(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_PKT_SRV_GW_NODE &node : Gateways(ctx->pktSrv->gateways)) {
        if (pid == 0 || node.from.Pid == pid) {
            Free(node, ctx);
        }
    }
}
