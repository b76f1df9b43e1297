// What an answer in another host's place costs, by the number of routes and of virtual addresses on the interface.

#include <chrono>
#include <cstdio>

#include "bench.h"
#include "frame/arp_bas_pipe.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "mbuf_board.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_proxy.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t LINK_LAYER = 0x24001, IF = 1, OTHER_IF = 2, TIMES = 500'000;
constexpr uint32_t OWN_IP = 0x0A000001, MASK = 0xFF000000, FAR = 0x14000000, NEIGHBOUR = OWN_IP + 6;
constexpr ARP_MAC OWN_MAC = {{2, 0, 0, 0, 0, 1}}, HOST_MAC = {{2, 0, 0, 0, 0, 7}};

/// Nanoseconds for each answer; 0 when one was missing.
template <class Answer>
double Measure(Answer answer)
{
    uint32_t missing = 0;
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < TIMES; i++) {
        ARP_LINK_INFO link{.uiIfIndex = IF, .uiWorkIfIndex = IF, .uiFlowId = ARP_NO_FLOW};
        answer(i, &link);
        missing += link.ucReplySent == 0;
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    return missing ? 0 : taken.count() / TIMES;
}

}  // namespace

int main()
{
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();
    ARP_VR_SearchOrCreateVrNode(0, ctx);
    arp.Peer(LINK_LAYER);
    ctx->pipe->SendPipeId = ZEL_PipeOpen(ctx->CompPid, LINK_LAYER, ctx->CompCid);
    ctx->pipe->SendPipeStatus = ARP_LLA_PIPE_READY;
    arp.FindPipe(ctx->pipe->SendPipeId)->state = board::Pipe::OPEN;
    arp.FindPipe(ctx->pipe->SendPipeId)->tokens = 1000;

    constexpr uint32_t ifIndex = IF;
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    ifnet->MacAddr = OWN_MAC;
    ifnet->IfStatus = ARP_IF_PROTOCOL_UP;
    ifnet->ArpProxyFlag = ARP_PROXY_WITHIN_VLAN | ARP_PROXY_ROUTED;
    const ARP_IF_IPADDR address{.ipAddr = OWN_IP, .ipMask = MASK};
    static_cast<void>(ARP_POLICY_AddPolicyByAddIpAddr(ifnet, &address, ctx));
    const ARP_TBL_KEY key{.IpAddr = NEIGHBOUR, .ArpType = ARP_TBL_TYPE_DYNAMIC, .CplxType = ARP_TBL_CPLX_HEARD};
    const ARP_TBL_DATA data{
        .IfIndex = IF, .WorkIfIndex = IF, .MacAddr = HOST_MAC, .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED};
    ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
    ARP_PKT_HDR request{ARP_HARD_ETHERNET, ARP_PROTO_IPV4, 6, 4, ARP_OP_REQUEST, HOST_MAC, {}, OWN_IP + 8, NEIGHBOUR};

    const auto answerNeighbour = [&](uint32_t, ARP_LINK_INFO *link) {
        ARP_IF_POLICY source{.mac = OWN_MAC};
        request.uiDstIp = NEIGHBOUR;
        ARP_PROXY_PUB_CheckARPTbl(ifnet, &request, link, &source, ctx);
    };
    uint32_t routes = 0;
    const auto answerRouted = [&](uint32_t i, ARP_LINK_INFO *link) {
        request.uiDstIp = FAR + uint64_t{i} * 7919 % routes;
        ARP_PROXY_PUB_CheckRMTbl(ifnet, &request, link, ctx);
    };
    std::printf("for a neighbour: %.0f ns\n", Measure(answerNeighbour));
    for (const uint32_t count : {1'000, 10'000, 100'000}) {
        for (; routes < count; routes++) {
            auto *route = ARP_New<ARP_RM_LOCAL_RT_ENTRY>(ARP_MEM_MAIN, ctx);
            route->key.ipAddr = FAR + routes;
            ARP_RM_ROUTE_TREE::Add(ctx->rm->routes, *route, route->key);
            ARP_RM_ResolveRoute(route, OTHER_IF, ctx);
        }
        std::printf("for a host behind one of %u routes: %.0f ns\n", count, Measure(answerRouted));
    }
    for (uint32_t i = 0; i < ARP_IF_MAX_VRRP_IP; i++) {
        const ARP_IF_IPADDR vrrp{.ipAddr = OWN_IP + 1000 + i, .ipMask = MASK, .vrrpId = 7};
        static_cast<void>(ARP_POLICY_AddPolicyByAddVrrpIpAddr(ifnet, &vrrp, ctx));
    }
    std::printf("with %u virtual addresses: for a neighbour %.0f ns, behind a route %.0f ns\n", ARP_IF_MAX_VRRP_IP,
                Measure(answerNeighbour), Measure(answerRouted));
    return 0;
}
