// What one request costs on its way in and its reply on its way out: nanoseconds for each step. With a number of hosts
// and of batches only whole answers, for a profiler:
//
//     valgrind --tool=callgrind --toggle-collect='ARP_PipeProc*' build/release/bench_packets 1000 20

#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "bench.h"
#include "frame/arp_bas_pipe.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "mbuf_board.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t LINK_LAYER = 0x24001, INTERFACES = 100;
constexpr uint32_t OWN_IP = 0x0A000001, MASK = 0xFF000000;
constexpr ARP_MAC OWN_MAC = {{2, 0, 0, 0, 0, 1}}, HOST_MAC = {{2, 0, 0, 0, 0, 7}};

struct Interfaces {
    uint32_t first, count;
};

/// Requests from learnt hosts in no order, a batch at a time, from the line card's pipe to the replies.
void MeasureAnswers(uint32_t hosts, Interfaces interfaces, const board::Packet &request, board::Instance &arp,
                    ARP_COMP_CB *ctx, uint32_t batches = 20'000)
{
    constexpr uint32_t PIPE = 77, STEP = 7919;
    const auto volatile process = &ARP_PipeProc;  // by its address, as the platform calls it
    const uint32_t learning = hosts / ARP_PIPE_BATCH;
    auto &packets = arp.Part<board::Packets>();
    uint32_t answered = 0;
    packets.onSent = [&](const board::Packet &packet) { answered += packet.data[7] == ARP_OP_REPLY; };
    std::chrono::steady_clock::duration taken{};
    for (uint32_t batch = 0; batch < learning + batches; batch++) {
        if (batch == learning) {
            taken = {};
            answered = 0;
        }
        for (uint32_t i = 0; i < ARP_PIPE_BATCH; i++) {
            const uint32_t host = 10 + uint64_t{batch * ARP_PIPE_BATCH + i} * STEP % hosts;
            board::Packet &packet = packets.Receive(PIPE);
            packet.data = request.data;
            packet.info = request.info;
            packet.Common().receiveIfIndex = interfaces.first + host % interfaces.count;
            for (uint8_t *bytes : {&packet.data[12], &packet.data[16], &packet.info[MBUF_INFO_LINK][12]}) {
                bytes[-1] = static_cast<uint8_t>(host >> 16);  // the ends of its MAC, its address and the frame's MAC
                bytes[0] = static_cast<uint8_t>(host >> 8);
                bytes[1] = static_cast<uint8_t>(host);
            }
        }
        const auto start = std::chrono::steady_clock::now();
        process(PIPE, 0, 0, ctx);
        taken += std::chrono::steady_clock::now() - start;
    }
    packets.onSent = nullptr;
    const double seconds = std::chrono::duration<double>(taken).count();
    std::printf("%u requests from %u of %u learnt hosts: %u answered, %.0f a second\n", batches * ARP_PIPE_BATCH, hosts,
                ctx->table->dynamicCount, answered, answered / seconds);
}

/// A pipe to the link-layer adapter.
void OpenPipe(board::Instance &arp, ARP_COMP_CB *ctx)
{
    arp.Peer(LINK_LAYER);
    ctx->pipe->SendPipeId = ZEL_PipeOpen(ctx->CompPid, LINK_LAYER, ctx->CompCid);
    ctx->pipe->SendPipeStatus = ARP_LLA_PIPE_READY;
    arp.FindPipe(ctx->pipe->SendPipeId)->state = board::Pipe::OPEN;
    arp.FindPipe(ctx->pipe->SendPipeId)->tokens = 1000;
}

ARP_IFNET *AddInterface(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    ARP_IFNET_SetVr(ifnet, vrId, ctx);
    ifnet->MacAddr = OWN_MAC;
    ifnet->IfStatus = ARP_IF_PROTOCOL_UP;
    const ARP_IF_IPADDR address{.ipAddr = OWN_IP, .ipMask = MASK};
    static_cast<void>(ARP_POLICY_AddPolicyByAddIpAddr(ifnet, &address, ctx));
    return ifnet;
}

}  // namespace

int main(int argc, char *argv[])
{
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();
    OpenPipe(arp, ctx);
    ARP_IFNET *ifnet = nullptr;
    for (uint32_t ifIndex = 1; ifIndex <= INTERFACES; ifIndex++) {
        ifnet = AddInterface(ifIndex, 0, ctx);
    }

    ARP_PKT_HDR request{.usHardType = ARP_HARD_ETHERNET,
                        .usProtoType = ARP_PROTO_IPV4,
                        .ucHardLen = 6,
                        .ucProtoLen = 4,
                        .usOpCode = ARP_OP_REQUEST,
                        .aucSrcMac = HOST_MAC,
                        .uiSrcIp = OWN_IP + 6,
                        .uiDstIp = OWN_IP};
    board::Packet &packet = arp.Part<board::Packets>().Receive(1);
    packet.data.resize(60);
    ARP_PROTOCOL_PRI_TransPktHTON(&request, packet.data.data());
    packet.Common().receiveIfIndex = ifnet->IfIndex;
    board::Record ethernet;
    ethernet.Raw(4, {HOST_MAC.byte, HOST_MAC.byte + 6}).Raw(10, board::Bytes(6, 0xFF)).U32(16, ifnet->IfIndex);
    packet.AddLink(0, 24, ethernet);
    if (argc == 3) {
        MeasureAnswers(std::atoi(argv[1]), {1, INTERFACES}, packet, arp, ctx, std::atoi(argv[2]));
        return 0;
    }
    const MBUF *buffer = static_cast<MBUF *>(&packet);

    ARP_LINK_INFO link;
    uint32_t faults = 0;
    MeasureStep("a request read from its buffer", [&](uint32_t) {
        link = {};
        link.uiFlowId = ARP_NO_FLOW;
        uint32_t fromL2vpn = 0;
        ARP_PKT_POLICY_LIST list;
        faults += ARP_PKT_PUB_GetMbufInfo(buffer, &link, ctx);
        faults += ARP_PKT_PUB_GetLinkInfoFromMBuf(buffer, &link, ctx);
        faults += ARP_PKT_PUB_GetPktFromMBuf(buffer, &request, ctx);
        faults += ARP_PKT_PUB_GetL2VpnInfoFromMBuf(buffer, &link, &fromL2vpn, &request, ctx);
        faults += ARP_PKT_PUB_GetPolicyInfoFromMBuf(buffer, &list, ctx) == 0;
    });
    MeasureStep("its checks", [&](uint32_t) {
        faults += ARP_PKT_PUB_CheckMbufInfo(&link, ctx);
        faults += ARP_PKT_PUB_Probe_CheckIPAddrConflict(ifnet, nullptr, &request, &link, ctx);
        faults += ARP_PKT_PUB_CheckArpPktBasic(ifnet, &request, &link, ctx);
        faults += ARP_PKT_PUB_CheckForBdBindVlan(ifnet, nullptr, &link, ctx);
        faults += ARP_PKT_PUB_CheckForVlanIF(ifnet, nullptr, &request, &link, ctx);
        faults += ARP_PKT_PUB_MacValidateChk(ifnet, &request, &link, ctx);
        faults += ARP_PKT_PUB_CheckArpBdVni(&link, ctx);
        faults += ARP_PKT_PUB_L3_CheckEthDstMac(ifnet, &request, &link, ctx);
        faults += ARP_PKT_PUB_L3_CheckSrcIPAddr(ifnet, &request, &link, ctx);
    });
    MeasureStep("the question whether to suppress it", [&](uint32_t) {
        faults += ARP_PROTOCOL_PRI_IsNeedToSuppress(&request, ifnet, ctx) &&
                  ARP_PROTOCOL_PRI_SecSuppressArpPkt(&request, ifnet, &link, ctx) != ARP_SUPP_PASS;
    });
    ARP_IF_POLICY source{.ipAddr = OWN_IP};
    ARP_POLICY_GetPolicyByIPAddr(ifnet->IfIndex, &source, ctx);
    MeasureStep("its reply, sent", [&](uint32_t) {
        link.ucReplySent = 0;
        faults += ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, &request, &link, &source, ctx);
    });
    MeasureStep("a request taken, judged and answered by the engine", [&](uint32_t) {
        link.ucReplySent = 0;
        ctx->protocol->CurSuppVerdict = ARP_SUPP_PASS;
        ARP_PROTOCOL_PUB_ProcArpPkt(&request, &link, ctx);
        faults += link.ucReplySent == 0;
    });
    ctx->packet->current = {};
    for (const uint32_t hosts : {1'000, 10'000, 100'000}) {
        MeasureAnswers(hosts, {1, INTERFACES}, packet, arp, ctx);
    }
    std::printf("with a virtual router for each of 1000 interfaces:\n");
    constexpr Interfaces OF_ROUTERS = {INTERFACES + 1, 1000};
    for (uint32_t i = 0; i < OF_ROUTERS.count; i++) {
        AddInterface(OF_ROUTERS.first + i, 1 + i, ctx);
    }
    MeasureAnswers(10'000, OF_ROUTERS, packet, arp, ctx);
    MeasureStep("a request of our own, sent", [&](uint32_t i) {
        ARP_LINK_INFO out{.uiIfIndex = ifnet->IfIndex, .uiFlowId = ARP_NO_FLOW};
        faults += ARP_PROTOCOL_PUB_SendRequestPkt(OWN_IP + 1 + i % 1000, &out, ctx);
    });
    if (faults != 0) {
        std::printf("%u steps failed\n", faults);
    }
    return faults != 0;
}
