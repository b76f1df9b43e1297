// Packets that wait for their turn: in the queues of interfaces with many VLANs, and in a VR's constant-rate list.

#include <algorithm>

#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/arp_cor_pkt_send.h"
#include "diagnostics/show_sending.h"
#include "sender.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t OTHER_IF = 8;

/// How often a text stands in the pages of a display.
size_t Count(const std::string &text, const std::vector<std::string> &pages)
{
    size_t count = 0;
    for (const std::string &page : pages) {
        for (size_t at = page.find(text); at != std::string::npos; at = page.find(text, at + 1)) {
            count++;
        }
    }
    return count;
}

/// A device whose interfaces end VLANs.
struct Queues : testing::Test {
    Sender device;

    explicit Queues(bool saysVlansAPacket = true)
    {
        device.AddInterface({.address = "198.51.100.1/24", .ifIndex = OTHER_IF});
        device.Pass(30s);  // until the interfaces have announced themselves
        if (saysVlansAPacket) {
            device.Management().Set(
                ARP_SETTING_PRODUCT_ITEM,
                lab::settings::ProductItem{.item = lab::settings::ProductItem::CARRIED_VLANS, .value = 128});
        }
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_VR_SearchOrCreateVrNode(0, ctx)->BcstSndMax = 20;  // one in a tick
            for (const uint32_t ifIndex : {IF, OTHER_IF}) {
                ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)->SubIfVlanType = 2;
            }
        });
        TakeSent();
    }

    void AddVlans(const ARP_QINQ_MATCH &range, uint32_t ifIndex = IF)
    {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_QINQ_AddQinqMatch(ifIndex, 0, range, ctx); });
    }

    /// Sends a request as the components that may send very many of them do.
    uint32_t Ask(uint8_t type = ARP_PKT_SND_MISS, uint32_t target = 1, uint32_t ifIndex = IF)
    {
        return device.Run([&](ARP_COMP_CB *ctx) {
            ARP_PKT_HDR packet;
            ARP_PACKET_Build(&packet, ARP_OP_REQUEST, target, 1, {}, {{2}});
            ARP_LINK_INFO link{.uiIfIndex = ifIndex, .uiFlowId = ARP_NO_FLOW};
            ARP_PKT_SND_SetAddToQueueFlag(type, ifIndex, &link, ctx);
            return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx);
        });
    }

    const lab::Host host{"192.0.2.7", "02:00:00:00:00:07"};

    /// Learns a host that is probed once, in one of many VLANs.
    void MeetHost()
    {
        AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 300});
        device.Run([](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(IF, ctx)->detect.ArpProbeTimes = 1; });
        lab::Packet request = lab::Request(host, "192.0.2.1");
        request.outerVlan = 10;
        request.innerVlan = 5;
        lab::Port(device, IF).Receive(request);
        ASSERT_TRUE(device.Entry(host.ip));
    }

    std::vector<board::Packet> TakeSent()
    {
        return device.Part<board::Packets>().TakeSent();
    }

    /// The last byte of each target that was asked for.
    std::string TakeTargets()
    {
        std::string targets;
        for (const board::Packet &packet : TakeSent()) {
            targets += static_cast<char>(packet.data[27]);
        }
        return targets;
    }
};

TEST_F(Queues, HoldPacketsThatWouldBeCopiedManyTimesOrMeetALoadedCpu)
{
    const struct {
        const char *what;
        bool waits;
        uint16_t inner;  // VLANs
        uint32_t cpuLoad;
        std::function<void(ARP_IFNET &ifnet, ARP_COMP_CB &ctx)> settings = {};
    } cases[] = {
        {"many VLANs", true, 65, 0},
        {"few", false, 64, 55},
        {"few on a loaded device", true, 64, 56},
        {"no VLANs that end here", false, 65, 100, [](auto &ifnet, auto &) { ifnet.SubIfVlanType = 0; }},
        {"no rate", false, 65, 100, [](auto &, auto &ctx) { ARP_VR_GetVrNode(0, &ctx)->BcstSndMax = 0; }},
        {"no rate but the interface's", true, 65, 100,
         [](auto &ifnet, auto &ctx) {
             ARP_VR_GetVrNode(0, &ctx)->BcstSndMax = 0;
             ifnet.PktSndRate = 1;
         }},
    };
    for (const auto &test : cases) {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_QINQ_MATCH range{.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = test.inner};
            ARP_QINQ_AddQinqMatch(IF, 0, range, ctx);
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(IF, ctx);
            ifnet->SubIfVlanType = 1;
            ARP_VR_GetVrNode(0, ctx)->BcstSndMax = 20;
            if (test.settings) {
                test.settings(*ifnet, *ctx);
            }
        });
        device.place.cpuLoad = test.cpuLoad;
        EXPECT_EQ(Ask(), 0u);
        EXPECT_EQ(TakeSent().size(), !test.waits) << test.what;
        device.Pass(1s);
        EXPECT_EQ(TakeSent().size(), test.waits) << test.what;
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(&IF, ctx);
            ARP_QINQ_DeleteQinqMatch(ifnet, *ARP_QINQ_MATCH_TREE::First(ifnet->matches), ctx);
        });
    }
}

/// The product doesn't say to how many VLANs a packet can go at once.
struct PlainProduct : Queues {
    PlainProduct() : Queues(false) {}
};

TEST_F(PlainProduct, HoldsNoPackets)
{
    AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 65});
    device.place.cpuLoad = 100;
    EXPECT_EQ(Ask(), 0u);
    EXPECT_EQ(TakeSent().size(), 1u);
}

TEST_F(Queues, SendToEveryVlanOfTheInterfaceInAsFewPacketsAsPossible)
{
    AddVlans({.peFirst = 10, .peLast = 11, .ceFirst = 1, .ceLast = 100});
    AddVlans({.peFirst = 200, .peLast = 210});
    Ask();
    device.Pass(1s);
    // The kind of a list's VLANs, their number, and the first and last 16 bits.
    const uint32_t expected[][4] = {{2, 128, 10, 28}, {2, 72, 11, 100}, {1, 11, 200, 210}};
    const std::vector<board::Packet> sent = TakeSent();
    ASSERT_EQ(sent.size(), 3u);
    for (size_t i = 0; i < 3; i++) {
        const board::Record list = sent[i].Link(23);
        EXPECT_EQ(list.U8(10), expected[i][0]) << i;
        EXPECT_EQ(list.U16(8), expected[i][1]) << i;
        EXPECT_EQ(list.U16(12), expected[i][2]) << i;
        EXPECT_EQ(list.U16(list.size() - 2), expected[i][3]) << i;
    }
    EXPECT_EQ(sent[1].Link(23).U16(14), 29u);
}

TEST_F(Queues, LeaveTheCopiesToHardwareThatMakesThem)
{
    AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 200});
    const auto set = [&](uint32_t ifIndex, uint8_t on) {
        device.Management().Set(ARP_SETTING_HARDWARE_COPIES, board::Record(9).U32(0, ifIndex).U32(4, 0).U8(8, on));
    };
    const auto packets = [&] {
        Ask();
        device.Pass(1s);
        return TakeSent().size();
    };
    EXPECT_EQ(packets(), 2u);
    set(IF, 1);
    EXPECT_EQ(packets(), 1u);
    set(IF, 0);
    EXPECT_EQ(packets(), 2u);
    set(0, 1);  // on all interfaces of the virtual router
    EXPECT_EQ(packets(), 1u);
    device.Management().Delete(ARP_SETTING_HARDWARE_COPIES, board::Record(9));
    EXPECT_EQ(packets(), 2u);
}

TEST_F(Queues, GiveEachPriorityItsShare)
{
    AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 65});
    for (uint32_t i = 0; i < 40; i++) {
        Ask(ARP_PKT_SND_VRRP_M, 'H');
        Ask(ARP_PKT_SND_MISS, 'M');
        Ask(ARP_PKT_SND_AGE, 'L');
    }
    device.Pass(36 * 50ms);
    EXPECT_EQ(TakeTargets(), "HHHHHMHHHHHMHHHHHMHHHHHMHHHHHMHHHHHL");
}

TEST_F(Queues, GiveEachInterfaceItsShare)
{
    for (const uint32_t ifIndex : {IF, OTHER_IF}) {
        AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 65}, ifIndex);
        for (uint32_t i = 0; i < 40; i++) {
            Ask(ARP_PKT_SND_MISS, ifIndex == IF ? 'a' : 'b', ifIndex);
        }
    }
    device.Pass(500ms);
    EXPECT_EQ(TakeTargets(), "ababababab");
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_VR_GetVrNode(0, ctx)->BcstSndMax = 30;
        ARP_IFNET_GetIfByIfIndex(OTHER_IF, ctx)->PktSndRate = 7;
    });
    device.Pass(1s);
    const std::string sent = TakeTargets();
    EXPECT_EQ(sent.size(), 30u);
    EXPECT_EQ(std::ranges::count(sent, 'b'), 7);
}

TEST_F(Queues, StayBehindWhenTheInterfaceMovesToAnotherVpn)
{
    AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 65});
    Ask(ARP_PKT_SND_MISS, 'x');
    device.AddInterface({.ifIndex = IF, .vrfIndex = 1});
    device.Pass(5s);
    EXPECT_EQ(TakeTargets().find('x'), std::string::npos);
}

TEST_F(Queues, DontHoldTheOnlyProbeOfAHost)
{
    MeetHost();
    device.Pass(1190s);
    TakeSent();
    for (int i = 0; i < 400; i++) {
        Ask(ARP_PKT_SND_AGE);  // 20 seconds of them
    }
    device.Pass(15s);
    EXPECT_NE(TakeTargets().find('\x07'), std::string::npos);
}

TEST_F(Queues, DontAgeAHostWhoseProbesCannotLeave)
{
    MeetHost();
    device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
    device.Pass(30min);
    EXPECT_TRUE(device.Entry(host.ip));
    device.Allow();
    device.Pass(1min);
    EXPECT_FALSE(device.Entry(host.ip)) << "once it was asked";
}

TEST_F(Queues, TakeSoManyPacketsAndLoseThemWithTheInterface)
{
    constexpr uint32_t LIMIT = 4096;
    AddVlans({.peFirst = 10, .peLast = 10, .ceFirst = 1, .ceLast = 65});
    for (uint32_t i = 0; i < LIMIT; i++) {
        EXPECT_EQ(Ask(ARP_PKT_SND_MISS, 'x'), 0u);
    }
    EXPECT_EQ(Ask(), ARP_RESULT_FAIL);
    EXPECT_EQ(Ask(ARP_PKT_SND_AGE), 0u);
    EXPECT_EQ(Count("DstIp      : 0.0.0.120\n", device.Show(ARP_MNT_SendQueueInfo, {"7", "MISS"})), LIMIT);
    const auto kinds = device.Show(ARP_MNT_SendQueueInfo, {"7"});
    EXPECT_EQ(Count("Name               : MISS\nPriority           : Middle\nPackets in queue   : 4096\n"
                    "Success            : 4096\nFail               : 1\n\n",
                    kinds),
              1u);
    EXPECT_EQ(Count("Name ", kinds), 8u);
    EXPECT_EQ(Count("Packets in queue   : 4097\n", device.Show(ARP_MNT_SendQueueInfo)), 1u);

    device.interfaces.SetState(IF, false);
    device.Pass(1s);
    device.interfaces.SetState(IF, true);
    board::Run();
    TakeSent();
    device.Pass(50s);
    EXPECT_EQ(TakeTargets().find('x'), std::string::npos);
    EXPECT_NE(device.Context()->sendQueue->timer, 0u);
    device.Pass(2min);
    EXPECT_EQ(device.Context()->sendQueue->timer, 0u);
    Ask();
    device.ExpectCleanEnd();
}

// ---- a VR's constant rate

struct ConstantRate : testing::Test {
    Sender device;
    ARP_VR_NODE *vr = device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(0, ctx); });

    ConstantRate()
    {
        device.Pass(30s);  // until the interface has announced itself
        TakeSent();
    }

    /// Switches it on with a rate, or off.
    void Switch(uint8_t on, uint16_t rate)
    {
        vr->constSendRate = rate;
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ConstantSend_SetEnable(vr, on, ctx); });
    }

    void Ask(uint32_t count, uint8_t type, char target, uint8_t flags = ARP_SEND_CONSTANT)
    {
        for (uint32_t i = 0; i < count; i++) {
            ARP_PKT_HDR packet;
            ARP_PACKET_Build(&packet, ARP_OP_REQUEST, target, 1, {}, {{2}});
            ARP_LINK_INFO link{
                .uiIfIndex = IF, .uiFlowId = ARP_NO_FLOW, .ucSendFlags = flags, .ucSendType = type, .ucPayloadLen = 4};
            EXPECT_EQ(device.Send(packet, link), type == ARP_PKT_SND_AGE ? ARP_SEND_LISTED : 0);
        }
    }

    std::vector<board::Packet> TakeSent()
    {
        return device.Part<board::Packets>().TakeSent();
    }

    /// How many packets left in the next tick.
    size_t Tick()
    {
        device.Pass(10ms);
        return TakeSent().size();
    }
};

TEST_F(ConstantRate, LetsMissesAndProbesTakeTurns)
{
    Switch(1, 1);
    Ask(3, ARP_PKT_SND_MISS, 'm');
    Ask(5, ARP_PKT_SND_AGE, 'a');
    std::string sent;
    for (int tick = 0; tick < 9; tick++) {
        device.Pass(10ms);
        for (const board::Packet &packet : TakeSent()) {
            sent += static_cast<char>(packet.data[27]);
        }
        sent += ' ';
    }
    EXPECT_EQ(sent, "m a m a m a a a  ");
}

TEST_F(ConstantRate, HoldsWhateverTheTimerDoesAndUntilAllHasLeft)
{
    Switch(1, 10);
    device.Show(ARP_MNT_GetConSendInfo, {"0", "schedule", "100"});
    Ask(100, ARP_PKT_SND_MISS, 'm');
    EXPECT_EQ(Tick(), 10u);
    constexpr uint32_t TICK = 1;
    device.StartTimerMessage(3, false, TICK, vr->vrId);
    device.Pass(3ms);
    EXPECT_EQ(TakeSent().size(), 0u);  // too early
    device.Pass(7ms);
    EXPECT_EQ(TakeSent().size(), 10u);
    Switch(0, 0);
    device.Pass(500ms);
    EXPECT_EQ(TakeSent().size(), 50u);  // no rate any more: one at a time
    EXPECT_TRUE(vr->constSend);
    const auto history = device.Show(ARP_MNT_GetConSendInfo, {"0"});
    EXPECT_EQ(Count("  index: ", history), 100u);
    EXPECT_EQ(Count("ConSnd-num: 10  ", history), 2u);
    EXPECT_EQ(Count("ConSnd-num: 1   ", history), 50u);
    device.Pass(310ms);
    EXPECT_EQ(TakeSent().size(), 30u);
    EXPECT_FALSE(vr->constSend);
    device.ExpectCleanEnd();
}

TEST_F(ConstantRate, GrowsWithTheRequestsWhereEntriesAreShortLived)
{
    device.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                            lab::settings::ProductItem{.item = lab::settings::ProductItem::SHORT_LIVES});
    device.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                            lab::settings::ProductItem{.item = lab::settings::ProductItem::CONSTANT_RATE, .value = 40});
    Switch(1, 5);
    EXPECT_EQ(Tick(), 0u);
    Ask(1200, ARP_PKT_SND_MISS, 'm');
    EXPECT_EQ(Tick(), 15u);
    Ask(800, ARP_PKT_SND_MISS, 'm');
    Ask(2560, ARP_PKT_SND_AGE, 'a');
    EXPECT_EQ(Tick(), 40u);
    EXPECT_EQ(device.Journal().Take(ARP_LOG_REQUESTS_WAIT).size(), 1u);  // many more than leave in a second
}

TEST_F(ConstantRate, SendsProbesOfShortLivedEntriesTwentyToABuffer)
{
    Switch(1, 60);
    Ask(27, ARP_PKT_SND_AGE, 'a', ARP_SEND_CONSTANT | ARP_SEND_PAYLOAD);
    device.Pass(10ms);
    const std::vector<board::Packet> sent = TakeSent();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].Link(25).U16(10), 20u);
    EXPECT_EQ(sent[1].Link(25).U16(10), 7u);

    device.Context()->pads->simulation.ucCombinePktFlag = 1;
    Ask(27, ARP_PKT_SND_AGE, 'a', ARP_SEND_CONSTANT | ARP_SEND_PAYLOAD);
    EXPECT_EQ(Tick(), 27u);
}

TEST_F(ConstantRate, StaysOffWhenAnythingForItIsMissing)
{
    const struct {
        const char *call;
        uint32_t skip;
        const char *code;
    } cases[] = {{"ZEL_Malloc_F", 0, "1"},
                 {"ZEL_ReltmrMsgStart", 0, "2"},
                 {"Qmb_SmoothSpeed_Create", 0, "3"},
                 {"Qmb_SmoothSpeed_Create", 1, "3"}};
    for (const auto &[call, skip, code] : cases) {
        device.Refuse({.call = call, .skip = skip});
        EXPECT_NE(device.Management().Set(ARP_SETTING_VR_ARP, board::Record(70).U8(48, 1).U16(49, 10)), 0u) << call;
        EXPECT_EQ(Count(std::string("= 0-10-") + code + "\r", device.Show(ARP_MNT_GetConSendInfo, {"0"})), 1u) << call;
    }
    device.ExpectCleanEnd();
}

TEST(ConstantRateProbes, AgeASilentHostEvenWhenTheyAreLost)
{
    const lab::Host own{"192.0.2.1", "02:00:00:00:00:01"}, host{"192.0.2.7", "02:00:00:00:00:07"};
    const struct {
        const char *what;
        uint32_t life;  // seconds
        const char *refused;
        size_t probes;
        bool isGone = true;
    } cases[] = {
        {"one by one", 300, "", 3},
        {"in common buffers", 20, "", 3},
        {"in common buffers that can't be made", 20, "MBUF_CreateForControlPacket_fl", 0},
        {"in common buffers that have to wait", 20, "MBUF_TokenAlloc_fl", 0, false},
    };
    constexpr uint32_t PAYLOAD = 300;
    for (const auto &test : cases) {
        lab::Device device({.expireTime = test.life});
        lab::Port port = device.AddInterface();
        device.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                                lab::settings::ProductItem{.item = lab::settings::ProductItem::SHORT_LIVES});
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
            vr->constSendRate = 10;
            ARP_ConstantSend_SetEnable(vr, 1, ctx);
            vr->PktPayloadVal = PAYLOAD;
        });
        port.Receive(lab::Request(host, own.ip));
        ASSERT_TRUE(device.Entry(host.ip)) << test.what;
        port.TakeSent();
        if (*test.refused) {
            device.Refuse({.call = test.refused, .times = board::ALWAYS});
        }
        device.Pass(std::chrono::seconds(test.life + 30));
        EXPECT_EQ(device.Entry(host.ip) == nullptr, test.isGone) << test.what;
        size_t probes = 0;
        for (const board::Packet &packet : device.Part<board::Packets>().TakeSent()) {
            probes += packet.data[27] == 7 && packet.data.size() == ARP_WIRE_LENGTH + PAYLOAD;
        }
        EXPECT_EQ(probes, test.probes) << test.what;
    }
}

}  // namespace
