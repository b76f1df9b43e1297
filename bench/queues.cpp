// What it costs to let a packet wait for its turn, with its way out, and to fend off hosts that use what is ours.

#include <chrono>
#include <cstdio>

#include "bench.h"
#include "frame/arp_bas_pipe.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "mbuf_board.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t LINK_LAYER = 0x24001;
constexpr uint32_t OWN_IP = 0x0A000001, MASK = 0xFF000000;
constexpr ARP_MAC OWN_MAC = {{2, 0, 0, 0, 0, 1}}, HOST_MAC = {{2, 0, 0, 0, 0, 7}};
constexpr uint32_t PACKETS = 200'000;

/// Nanoseconds that a step takes for each packet.
template <class Step>
double Measure(uint32_t packets, Step step)
{
    const auto start = std::chrono::steady_clock::now();
    step();
    return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / packets;
}

// Sets both views of the pipe by hand, the component's own status and the state that the board
// keeps, so that both hold it open without waiting for an answer. The peer is made first, as the
// pipe leads to it.
void OpenPipe(board::Instance &arp, ARP_COMP_CB *ctx)
{
    arp.Peer(LINK_LAYER);
    ctx->pipe->SendPipeId = ZEL_PipeOpen(ctx->CompPid, LINK_LAYER, ctx->CompCid);
    ctx->pipe->SendPipeStatus = ARP_LLA_PIPE_READY;
    arp.FindPipe(ctx->pipe->SendPipeId)->state = board::Pipe::OPEN;
    arp.FindPipe(ctx->pipe->SendPipeId)->tokens = 1000;
}

/// An interface on which a hundred pairs of VLANs end.
void AddInterface(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    ifnet->MacAddr = OWN_MAC;
    ifnet->IfStatus = ARP_IF_PROTOCOL_UP;
    ifnet->SubIfVlanType = 2;
    const ARP_IF_IPADDR address{.ipAddr = OWN_IP, .ipMask = MASK};
    static_cast<void>(ARP_POLICY_AddPolicyByAddIpAddr(ifnet, &address, ctx));
    // One value of pe with 100 values of ce makes the hundred pairs. main sets CarriedVlanMaxNum
    // to 128 beforehand, which leaves room for all of them.
    ARP_QINQ_AddQinqMatch(ifIndex, 0, {.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 100}, ctx);
}

uint32_t Send(uint32_t ifIndex, uint8_t flags, ARP_COMP_CB *ctx)
{
    ARP_PKT_HDR packet;
    ARP_PACKET_Build(&packet, ARP_OP_REQUEST, OWN_IP + 1, OWN_IP, {}, OWN_MAC);
    ARP_LINK_INFO link{
        .uiIfIndex = ifIndex, .uiFlowId = ARP_NO_FLOW, .ucSendFlags = flags, .ucSendType = ARP_PKT_SND_MISS};
    // With no flags given, the component chooses for itself how this packet waits on its
    // interface. A caller that passes ARP_SEND_CONSTANT has chosen already, so its flag must stay
    // as it is.
    if (flags == 0) {
        ARP_PKT_SND_SetAddToQueueFlag(ARP_PKT_SND_MISS, ifIndex, &link, ctx);
    }
    return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx);
}

/// Packets of middle priority: most ticks look for others first, in vain.
void MeasureInterfaceQueues(uint32_t interfaces, ARP_COMP_CB *ctx)
{
    // A round fills the queues with 4000 packets and then empties them, 50 times in all. With 4000
    // interfaces each gets one packet a round, with 100 each gets 40, so ROUND must not be less
    // than the number of interfaces.
    constexpr uint32_t ROUND = 4000;
    // Each Measure below divides by PACKETS although its step handles only ROUND of them. The 50
    // shares therefore add up to the nanoseconds for one packet, with no division at the end.
    double in = 0, out = 0;
    uint32_t ticks = 0;
    for (uint32_t done = 0; done < PACKETS; done += ROUND) {
        in += Measure(PACKETS, [&] {
            for (uint32_t i = 0; i < ROUND; i++) {
                Send(1 + i % interfaces, 0, ctx);
            }
        });
        out += Measure(PACKETS, [&] {
            for (; ctx->sendQueue->active.count != 0; ticks++) {
                ARP_PKT_SND_TimeOut(ctx);
            }
        });
    }
    std::printf("%6u interfaces: a packet queued %7.1f ns, sent to 100 VLANs %7.1f ns, %.1f packets a tick\n",
                interfaces, in, out, double{PACKETS} / ticks);
}

void MeasureConstantRate(board::Instance &arp)
{
    constexpr uint32_t ROUND = 2000, RATE = 250;
    ARP_VR_NODE *vr;
    {
        const board::Inside inside(arp);
        vr = ARP_VR_GetVrNode(0, arp.Context());
        vr->constSendRate = RATE;
        ARP_ConstantSend_SetEnable(vr, 1, arp.Context());
    }
    double in = 0, out = 0;
    uint32_t refused = 0;
    for (uint32_t done = 0; done < PACKETS; done += ROUND) {
        in += Measure(PACKETS, [&] {
            // Entered anew in each round and left at the end of the step, so the component isn't
            // held while the board's clock moves on below.
            const board::Inside inside(arp);
            for (uint32_t i = 0; i < ROUND; i++) {
                refused += Send(1, ARP_SEND_CONSTANT, arp.Context()) != 0;
            }
        });
        // The time to advance follows from the rate: 10 * 2000 / 250 = 80 for a round. Whoever
        // changes ROUND or RATE should keep the division exact, or the rest is cut off.
        out += Measure(PACKETS, [] { board::Advance(10 * ROUND / RATE); });
    }
    std::printf("at a constant rate: a packet listed %7.1f ns, sent %7.1f ns, %u refused\n", in, out, refused);
    const board::Inside inside(arp);
    // The measurements that main makes afterwards use the same VR and must not find the constant
    // rate still on.
    ARP_ConstantSend_SetEnable(vr, 0, arp.Context());
}

/// A flood of packets from hosts that use our address, or our MAC with ever new addresses.
void MeasureImpostors(const char *what, const ARP_MAC &mac, uint32_t addresses, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link{
        .uiIfIndex = 1, .uiWorkIfIndex = 1, .aucSrcMac = mac, .aucDstMac = ARP_MAC_BROADCAST, .uiFlowId = ARP_NO_FLOW};
    const double time = Measure(PACKETS, [&] {
        for (uint32_t i = 0; i < PACKETS; i++) {
            ARP_PKT_HDR packet;
            // With 1 address this is OWN_IP each time, with 2 it alternates between OWN_IP and the
            // one after it, and with 100,000 each address comes twice in 200,000 packets.
            const uint32_t ip = OWN_IP + i % addresses;
            ARP_PACKET_Build(&packet, ARP_OP_REQUEST, ip, ip, {}, mac);
            ARP_PROTOCOL_PUB_ProcArpPkt(&packet, &link, ctx);
        }
    });
    std::printf("%-60s %7.1f ns\n", what, time);
}

}  // namespace

int main()
{
    Component arp;
    ARP_COMP_CB *ctx = arp.Context();
    {
        const board::Inside inside(arp);
        ctx->spec->CarriedVlanMaxNum = 128;
        ARP_VR_SearchOrCreateVrNode(0, ctx)->BcstSndMax = 10'000;
        OpenPipe(arp, ctx);
        AddInterface(1, ctx);
    }
    // Called between the two guards, because it enters the component and leaves it again by
    // itself.
    MeasureConstantRate(arp);

    const board::Inside inside(arp);
    // Interface 1 exists already. The loop only adds what is missing, 99 and then 3900 more, so
    // the indexes run from 1 without a gap, as MeasureInterfaceQueues expects.
    uint32_t last = 1;
    for (const uint32_t interfaces : {1, 100, 4'000}) {
        while (last < interfaces) {
            AddInterface(++last, ctx);
        }
        MeasureInterfaceQueues(interfaces, ctx);
    }
    MeasureImpostors("a host that claims our address", HOST_MAC, 1, ctx);
    MeasureImpostors("a host with our MAC", OWN_MAC, 2, ctx);
    MeasureImpostors("a host with our MAC and 100,000 addresses", OWN_MAC, 100'000, ctx);
    return 0;
}
