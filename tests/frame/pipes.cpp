/*
 * Drives one simulated device and checks the life of its pipes: which peers may open one, how the
 * component's own pipe to the adapter is closed, lost and opened again, and how packets that
 * arrive in batches are answered. Steps that act on the component go through device.Run, and
 * board::Run then lets the messages they caused be handled. A check placed between the two sees a
 * request that is still unanswered. The last test compares the diagnostic text with the pipe
 * numbers the component holds.
 */
#include "diagnostics/show_partners.h"
#include "frame/arp_bas_pipe.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "statistics/arp_bas_stat.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t ADAPTER = lab::Device::Pid(ARP_COMP_TYPE_LLA), LINE_CARD = lab::Device::Pid(ARP_COMP_TYPE_LDM);

class Pipes : public testing::Test {
protected:
    /// The state in which a peer's request to open a pipe ends.
    board::Pipe::State Open(uint32_t peer)
    {
        // The request is only placed here. Its answer comes during board::Run, so a pipe nobody
        // answers is still REQUESTED afterwards.
        const uint32_t pipe = device.OpenPipe(peer);
        board::Run();
        return device.FindPipe(pipe)->state;
    }

    uint32_t SendPipe()
    {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_PIPE_GetLLAPipeId(ctx); });
    }

    lab::Device device;
};

TEST_F(Pipes, AreAcceptedFromPresentLineCardsOnly)
{
    EXPECT_EQ(Open(LINE_CARD), board::Pipe::OPEN);
    EXPECT_EQ(Open(LINE_CARD + 1), board::Pipe::REFUSED);  // not in the deployment
    EXPECT_EQ(Open(ADAPTER), board::Pipe::REQUESTED);      // no answer

    // Placed without Open because the number is needed later, to see the state of this same pipe
    // after its peer has left.
    const uint32_t pipe = device.OpenPipe(LINE_CARD);
    board::Run();
    device.Partner(ARP_COMP_TYPE_LDM).Leave();
    board::Run();
    EXPECT_EQ(device.FindPipe(pipe)->state, board::Pipe::CLOSED);
    EXPECT_EQ(Open(LINE_CARD), board::Pipe::REFUSED);
    device.Partner(ARP_COMP_TYPE_LDM).Return();
    board::Run();
    EXPECT_EQ(Open(LINE_CARD), board::Pipe::OPEN);
    device.ExpectCleanEnd();
}

TEST_F(Pipes, ToTheAdapterAreOpenedAgainUntilOneStands)
{
    const uint32_t first = SendPipe();
    ASSERT_NE(first, ARP_PIPE_NONE);

    // The answer to the close comes when the next pipe is open already.
    device.Run([](ARP_COMP_CB *ctx) {
        // Close and open happen in one device.Run, so no answer can be handled between them. The
        // new pipe has no number until board::Run below.
        ARP_PIPE_LLA_ClosePipe(ctx);
        ARP_PIPE_LLA_OpenPipe(ctx);
        EXPECT_EQ(ARP_PIPE_GetLLAPipeId(ctx), ARP_PIPE_NONE);  // asked for, not answered
    });
    board::Run();
    const uint32_t second = SendPipe();
    EXPECT_NE(second, ARP_PIPE_NONE);
    EXPECT_NE(second, first);

    // It may even have the number of the next one.
    device.Partner(ARP_COMP_TYPE_LLA)
        .Send(8, board::Record(24).U8(0, 4).U32(8, ADAPTER).U32(16, device.place.cid).U32(20, second));
    device.Pass(2s);
    EXPECT_NE(SendPipe(), ARP_PIPE_NONE);

    device.Partner(ARP_COMP_TYPE_LLA).Leave();
    board::Run();
    EXPECT_EQ(SendPipe(), ARP_PIPE_NONE);
    EXPECT_EQ(device.FindPipe(second)->state, board::Pipe::CLOSED);

    device.refusesPipes = true;
    const size_t before = device.Pipes().size();
    device.Partner(ARP_COMP_TYPE_LLA).Return();
    // Attempts fall at 0, 1, 2 and 3 seconds, which makes 4 within 3.5 seconds. The half second
    // keeps the check clear of the next attempt.
    device.Pass(3500ms);
    EXPECT_EQ(device.Pipes().size() - before, 4u);  // at once and every second
    EXPECT_EQ(SendPipe(), ARP_PIPE_NONE);
    device.refusesPipes = false;
    // Now the call itself fails, once. The attempt at 4 seconds is lost to it and the one at 5
    // seconds succeeds, so the two checks at 4.5 and 5.5 seconds see none and then one.
    device.Refuse({.call = "ZEL_PipeOpen"});
    device.Pass(1s);
    EXPECT_EQ(SendPipe(), ARP_PIPE_NONE);
    device.Pass(1s);
    EXPECT_NE(SendPipe(), ARP_PIPE_NONE);
    device.ExpectCleanEnd();
}

TEST_F(Pipes, DeliverBatchesThatAreHandledToTheirEnd)
{
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24"}), other = device.AddInterface({.address = ""});
    const auto request = [](uint32_t i) {
        char mac[18];
        std::snprintf(mac, sizeof mac, "02:00:00:00:01:%02x", i);
        return lab::Request({"192.0.2." + std::to_string(i), mac}, "192.0.2.1");
    };
    // More than two full batches, so the component has to go on reading after a full one. HOSTS +
    // 1 is the last number in an address and in a two-digit MAC byte, so it has to stay below 255.
    constexpr uint32_t HOSTS = 2 * ARP_PIPE_BATCH + 10;
    for (uint32_t i = 2; i < HOSTS + 2; i++) {
        port.Queue(request(i));
        // Hosts 50, 100 and so on get a second, truncated request. The number of answers stays
        // HOSTS: a broken packet is not answered and doesn't end the batch it is in.
        if (i % 50 == 0) {
            port.Queue(request(i)).data.resize(20);  // cut off
        }
    }
    board::Run();
    EXPECT_EQ(port.TakeSent().size(), HOSTS);

    // Some packets are for other interfaces than the one they came in on.
    port.Queue(request(7)).info[MBUF_INFO_POLICY] =
        board::Record(20).U8(4, 2).U32(12, other.ifIndex).U32(16, other.ifIndex);
    board::Run();
    EXPECT_EQ(port.TakeSent().size(), 0u);
    const ARP_IFNET *ifnet = device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(other.ifIndex, ctx); });
    EXPECT_EQ(ifnet->pktStat->counter[ARP_PKT_STAT_RCVREQ], 2u);

    // A packet through a tunnel names none: it counts for the first port of its VLAN.
    device.Run([&](ARP_COMP_CB *ctx) {
        // VLAN 10 and its forwarding member have to exist before the packet comes, since the
        // packet itself names no interface and only the VLAN leads to the port whose counter rises
        // from 2 to 3.
        const ARP_VLAN_KEY vlan{10, 0};
        const ARP_PV_KEY member{other.ifIndex, 10};
        ARP_VLAN_SearchOrCreateVlan(&vlan, ctx);
        ARP_PV_SetState(ARP_PV_SearchOrCreatePV(&member, ctx), ARP_PV_FORWARDING, ctx);
    });
    // Queue hands out a reference to the waiting packet, so its fields can still be changed until
    // board::Run delivers it.
    board::Packet &tunnelled = port.Queue(request(7)).AddLink(14, 52);
    tunnelled.Common().receiveIfIndex = 0;
    tunnelled.Common().vlanOrBdId = 10;
    board::Run();
    EXPECT_EQ(ifnet->pktStat->counter[ARP_PKT_STAT_RCVREQ], 3u);

    device.Part<board::Packets>().discards = true;
    port.Receive(request(7));
    EXPECT_EQ(port.TakeSent().size(), 0u);
    device.ExpectCleanEnd();
}

TEST_F(Pipes, AreShownOneAPage)
{
    const uint32_t sendPipe = SendPipe();
    const std::vector<std::string> pages = device.Show(ARP_MNT_GetLlaPipeInfo);
    // The pipe to the adapter and the single pipe from the line card share the first page. The
    // empty second page marks the end.
    ASSERT_EQ(pages.size(), 2u);
    const ARP_PIPE_NODE &node =
        *device.Run([](ARP_COMP_CB *ctx) { return ARP_LIST_First<&ARP_PIPE_NODE::link>(ctx->pipe->nodes); });
    EXPECT_EQ(pages[0], ARP_Text<1024>("  LLA SendPipeId      = 0x%x \r\n"
                                       "  LLA SendServiceId   = 0x%x \r\n"
                                       "  LLA SendPipeStatus  = 0x2 \r\n"
                                       "  LLA RevPipeId       = 0x0 \r\n"
                                       "  LLA RevServiceId    = 0x0 \r\n"
                                       "  \r\n"
                                       "  Pid                 = 0x%x \r\n"
                                       "  RevPipeId           = 0x%x \r\n"
                                       "  RevServiceId        = 0x1 \r\n"
                                       "  SendPipeId          = 0x0 \r\n"
                                       "  SendServiceId       = 0x0 \r\n"
                                       "  SendPipeStatus      = 0x0 \r\n"
                                       "  \r\n",
                                       sendPipe, device.place.cid, LINE_CARD, node.RevPipeId)
                            .text);
    EXPECT_EQ(pages[1], "");
}

}  // namespace
