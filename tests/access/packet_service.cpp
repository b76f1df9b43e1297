// Applications have packets sent and addresses resolved, and each hears of its own requests.

#include "access/arp_bas_pkt_srv.h"

#include <set>

#include "diagnostics/show_access.h"
#include "frame/message.h"
#include "interface/arp_bas_ifm.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_vr.h"
#include "management/query_classes.h"

namespace {

using namespace lab;

constexpr uint16_t REQUEST = 8, CANCEL = 9, RELAY = 13;
constexpr const char *OWN_MAC = "02:00:00:00:00:01";
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"};

struct Ask {
    uint32_t service = ARP_PKT_SRV_WAIT, attributes = 0;
    std::string ip = HOST.ip;
    uint16_t times = 1, seconds = 0;
    std::string from = "0.0.0.0", fromMac = NO_MAC, mac = NO_MAC;
    uint16_t outerVlan = 0;
    uint32_t ifIndex = 1;
};

Wire Item(const Ask &ask, uint16_t type = REQUEST)
{
    const ARP_MAC source = Mac(ask.fromMac), target = Mac(ask.mac);
    Wire item = Wire().U16(type).U16(88).U32(ask.service).U32(ask.attributes).U8(1).U8(0).U16(0).U32(0).U32(0);
    item.U32(ask.ifIndex).U32(0).U32(Ip(ask.from)).U32(Ip(ask.ip)).Raw({source.byte, source.byte + 6});
    item.Raw({target.byte, target.byte + 6}).U16(0).U16(ask.outerVlan).U32(0).U16(ask.times).U16(ask.seconds);
    item.resize(92);
    return item;
}

struct Answer {
    uint32_t sequence, result;
    std::string mac;
    bool operator==(const Answer &) const = default;
};

std::ostream &operator<<(std::ostream &out, const Answer &answer)
{
    return out << answer.sequence << ": " << answer.result << " " << answer.mac;
}

struct PacketService : testing::Test {
    static constexpr uint32_t ONE = Device::Pid(ARP_COMP_TYPE_L2VPN), OTHER = Device::Pid(ARP_COMP_TYPE_RGM);
    Device device{{.partners = {ARP_COMP_TYPE_L2VPN, ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface();
    uint32_t acknowledged = 0;

    PacketService()
    {
        EXPECT_EQ(port.ifIndex, 1u);
        Device::Pass(5s);
        port.TakeSent();
        device.TakeSent();
    }

    void Send(uint32_t pid, const std::vector<Wire> &items, uint32_t sequence = 1, uint8_t flag = 0,
              uint32_t transaction = 0)
    {
        Wire body;
        for (const Wire &item : items) {
            body.Raw(item);
        }
        const auto length = static_cast<uint16_t>(20 + body.size());
        device.Peer(pid).Send(
            ARP_MSG_IID(ARP_SUBINTF_ARPI),
            Wire().U16(length).U8(flag).U8(6).U32(transaction).U32(0).U32(sequence).U32(77).Raw(body));
        board::Run();
    }

    /// What an application was told, without acknowledgements, which are counted.
    std::vector<Answer> Heard(uint32_t pid)
    {
        std::vector<Answer> answers;
        for (const board::Message &message : device.Peer(pid).TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            if (read.U8(2) & ARP_MSG_FLAG_ACK) {
                acknowledged++;
                continue;
            }
            EXPECT_EQ(read.U16(0), message.bytes.size());
            EXPECT_EQ(read.U32(16), 77u);
            EXPECT_EQ(read.U32(24 + 64), 1u);  // the interface it asked about
            answers.push_back({read.U32(12), read.U32(24 + 60), Text(read.Mac(24 + 42))});
        }
        return answers;
    }

    size_t Sent()
    {
        return port.TakeSent().size();
    }
};

using Answers = std::vector<Answer>;

TEST_F(PacketService, TellsEachApplicationOnceWhatBecameOfItsRequest)
{
    Send(ONE, {Item({.seconds = 3})}, 1);
    EXPECT_EQ(port.TakeSent(), std::vector{Request({"192.0.2.1", OWN_MAC}, HOST.ip)});
    Send(OTHER, {Item({})}, 2);
    Device::Pass(2s);
    Send(ONE, {Item({.seconds = 3})}, 1);  // goes on waiting
    port.Receive(Reply(HOST, {"192.0.2.1", OWN_MAC}));
    EXPECT_EQ(Heard(ONE), (Answers{{1, ARP_PKT_SRV_RESOLVED, HOST.mac}}));
    EXPECT_EQ(Heard(OTHER), (Answers{{2, ARP_PKT_SRV_RESOLVED, HOST.mac}}));

    Send(ONE, {Item({.ip = "192.0.2.8", .seconds = 3})}, 3);
    Send(OTHER, {Item({.ip = "192.0.2.8"})}, 4);
    Device::Pass(2s);
    Send(ONE, {Item({.ip = "192.0.2.8", .seconds = 3})}, 3);
    Device::Pass(2s);
    EXPECT_EQ(Heard(ONE), (Answers{{3, ARP_PKT_SRV_NO_REPLY, NO_MAC}}));
    EXPECT_EQ(Heard(OTHER), Answers{});
    Device::Pass(2s);
    EXPECT_EQ(Heard(OTHER), (Answers{{4, ARP_PKT_SRV_NO_REPLY, NO_MAC}}));
    EXPECT_EQ(acknowledged, 0u);

    Send(ONE, {Item({.ip = "192.0.2.9"})});
    device.ExpectCleanEnd();
}

TEST_F(PacketService, AnswersFromTheTableWhatIsKnown)
{
    device.Miss(port.ifIndex, HOST.ip);
    board::Run();
    ASSERT_TRUE(device.Entry(HOST.ip));
    Sent();
    Send(ONE, {Item({.service = ARP_PKT_SRV_TABLE})}, 1);
    EXPECT_EQ(Sent(), 1u);
    port.Receive(Reply(HOST, {"192.0.2.1", OWN_MAC}));
    EXPECT_EQ(Heard(ONE), (Answers{{1, ARP_PKT_SRV_RESOLVED, HOST.mac}}));
    Sent();

    Send(ONE, {Item({.service = ARP_PKT_SRV_TABLE | ARP_PKT_SRV_PACED})}, 2);
    EXPECT_EQ(Heard(ONE), (Answers{{2, ARP_PKT_SRV_RESOLVED, HOST.mac}}));
    const Ask other{.service = ARP_PKT_SRV_TABLE, .attributes = ARP_PKT_SRV_SAME_MAC, .mac = "02:00:00:00:00:08"};
    Device::Pass(1s);
    EXPECT_EQ(Sent(), 0u);
    Send(ONE, {Item(other)}, 3);
    EXPECT_EQ(Heard(ONE), Answers{});
    EXPECT_EQ(Sent(), 1u);
    EXPECT_EQ(acknowledged, 0u);
}

TEST_F(PacketService, SendsPacedPacketsNewestFirstWithinItsBudget)
{
    const auto ask = [](uint32_t i, uint16_t times = 1) {
        return Item({.service = ARP_PKT_SRV_PACED, .ip = "192.0.2." + std::to_string(2 + i), .times = times});
    };
    for (uint32_t i = 0; i < 250; i++) {
        Send(ONE, {ask(i)});
    }
    EXPECT_EQ(Heard(ONE), Answers{});
    EXPECT_EQ(acknowledged, 250u);
    Device::Pass(100ms);
    const std::vector<Packet> first = port.TakeSent();
    ASSERT_EQ(first.size(), 200u);
    EXPECT_EQ(first[0].target.ip, "192.0.2.251");
    Device::Pass(100ms);
    EXPECT_EQ(Sent(), 50u);

    Device::Pass(800ms);
    Send(ONE, {ask(0, 5000)});
    Device::Pass(1s);
    EXPECT_EQ(Sent(), 2000u);
    Device::Pass(2s);
    EXPECT_EQ(Sent(), 3000u);

    for (uint32_t i = 0; i < 4000; i += 500) {
        Send(ONE, std::vector<Wire>(500, ask(0)));
    }
    Heard(ONE);
    acknowledged = 0;
    Send(ONE, {ask(0), Item({.ip = HOST.ip})});  // dropped whole
    EXPECT_EQ(Sent(), 0u);
    Send(ONE, {Item({.ip = HOST.ip})});
    EXPECT_EQ(Sent(), 1u);
    Heard(ONE);
    EXPECT_EQ(acknowledged, 0u);
    device.ExpectCleanEnd();
}

TEST_F(PacketService, ManyPacketsOfARequestDontHoldUpOthers)
{
    const struct {
        std::vector<uint16_t> times;  // of the requests in a message
        size_t atOnce, later;
    } CASES[] = {{{1000}, 200, 800}, {{150, 150, 1}, 201, 100}, {std::vector<uint16_t>(50, 200), 249, 9751}};
    for (const auto &[times, atOnce, later] : CASES) {
        std::vector<Wire> requests;
        for (const uint16_t each : times) {
            requests.push_back(Item({.times = each}));
        }
        Send(ONE, requests);
        EXPECT_EQ(Sent(), atOnce);
        Device::Pass(10s);
        EXPECT_EQ(Sent(), later);
    }
}

TEST_F(PacketService, FindsTheSenderThatTheRequestLeavesOpen)
{
    const Host own{"192.0.2.1", OWN_MAC}, given{"192.0.2.50", "02:00:00:00:00:50"};
    const struct {
        Ask ask;
        std::vector<Packet> sent;
    } cases[] = {
        {{.fromMac = BROADCAST}, {Request(own, HOST.ip)}},
        {{.from = given.ip, .fromMac = given.mac}, {Request(given, HOST.ip)}},
        {{.attributes = ARP_PKT_SRV_GRATUITOUS, .ip = "0.0.0.0"}, {Gratuitous(own)}},
        {{.ip = "198.51.100.7"}, {}},
        {{.ip = "127.0.0.1"}, {}},
        {{.from = given.ip, .fromMac = NO_MAC, .ifIndex = 99}, {}},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.ask.ip + " from " + each.ask.from);
        Send(ONE, {Item(each.ask)});
        EXPECT_EQ(port.TakeSent(), each.sent);
    }
    port.Down();
    Sent();
    Send(ONE, {Item({})});
    EXPECT_EQ(Sent(), 0u);
}

TEST_F(PacketService, SendsFromAVirtualAddressOnlyWhileTheDeviceHoldsIt)
{
    const Host own{"192.0.2.1", "00:00:5e:00:01:07"};
    device.Management().Create(ARP_SETTING_VRRP_ADDRESS,
                               settings::VrrpAddress{.ifIndex = port.ifIndex, .ip = Ip(own.ip)});
    Sent();
    Send(ONE, {Item({.fromMac = BROADCAST})});
    EXPECT_EQ(Sent(), 0u);
    device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                          Wire().U32(Ip(own.ip)).U8(24).U8(7).U16(0));
    Device::Pass(5s);
    Sent();
    Send(ONE, {Item({.fromMac = BROADCAST})});
    EXPECT_EQ(port.TakeSent(), std::vector{Request(own, HOST.ip)});
}

TEST_F(PacketService, SendsThroughItsSocketWithACopyForTheDeviceItself)
{
    device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(0, ctx); });
    board::Run();
    Send(ONE, {Item({.service = ARP_PKT_SRV_SOCKET, .fromMac = OWN_MAC, .outerVlan = 10})});
    const std::vector<board::Packet> sent = device.Part<board::Packets>().TakeSent();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].data, sent[1].data);
    EXPECT_TRUE(sent[0].sendIfIndex == port.ifIndex && sent[0].receiveIfIndex == 0);
    EXPECT_TRUE(sent[1].receiveIfIndex == port.ifIndex && sent[1].sendIfIndex == 0);
    WireReader packet(sent[0].data.data(), sent[0].data.size());
    EXPECT_EQ(packet.U32(24), Ip(HOST.ip));
}

TEST_F(PacketService, RelaysGratuitousPacketsUntilTheApplicationAnswers)
{
    Send(ONE, {Item({.service = ARP_PKT_SRV_RELAY})});
    port.Queue(Gratuitous(HOST)).info[MBUF_INFO_L2VPN] = board::Record(24).U32(4, 9).U8(22, 6);
    board::Run();
    const auto told = device.Peer(ONE).TakeSent();
    ASSERT_EQ(told.size(), 1u);
    Wire item;
    item.Raw({told[0].bytes.begin() + 20, told[0].bytes.end()});
    Send(ONE, {item}, 0, 0, 1);  // is no answer
    Device::Pass(5s);
    const auto again = device.Peer(ONE).TakeSent();
    ASSERT_EQ(again.size(), 1u);
    WireReader number(again[0].bytes.data(), again[0].bytes.size());
    Send(ONE, {item}, 0, ARP_MSG_FLAG_ACK, number.U32(4));
    Device::Pass(5s);
    EXPECT_TRUE(device.Peer(ONE).TakeSent().empty());
}

TEST_F(PacketService, StopsAtAnItemThatIsLongerThanItsMessage)
{
    Wire cut = Item({});
    cut.pop_back();
    const Wire paced = Item({.service = ARP_PKT_SRV_PACED}), tooShort = Wire().U16(REQUEST).U16(4).U32(1);
    Send(ONE, {paced, cut});
    Heard(ONE);
    EXPECT_EQ(acknowledged, 0u);
    Send(ONE, {tooShort, paced, Item({}, CANCEL)});
    Heard(ONE);
    EXPECT_EQ(acknowledged, 1u);
    EXPECT_EQ(Sent(), 0u);
    Device::Pass(100ms);
    EXPECT_EQ(Sent(), 2u);
    for (uint32_t i = 0; i < 8; i++) {
        Send(OTHER, {Wire().U16(RELAY).U16(4).U32(i)});
    }
    const std::vector<board::Record> records =
        device.Management().Ask({.classId = ARP_QUERY_SERVICE_RECORDS, .number = 0}).records;
    ASSERT_EQ(records.size(), 10u);
    EXPECT_EQ(records[0].U32(10), OTHER);
    EXPECT_EQ(records[0].U32(70), 7u);
    EXPECT_EQ(records[9].U32(10), ONE);
    EXPECT_EQ(records[9].U32(18), Ip(HOST.ip));
    device.Show(ARP_MNT_ClearServiceRecord);
    EXPECT_TRUE(device.Management().Read(ARP_QUERY_SERVICE_RECORDS).empty());
}

/// A request with what is appended to it.
Wire With(const Ask &ask, const Wire &appended, uint32_t period = 0)
{
    Wire item = Item(ask);
    const auto length = static_cast<uint16_t>(appended.size());
    const Wire head = Wire().U16(REQUEST).U16(static_cast<uint16_t>(88 + length)), seconds = Wire().U32(period);
    std::copy(head.begin(), head.end(), item.begin());
    std::copy(seconds.begin(), seconds.end(), item.begin() + 4 + 64);
    item.resize(90);
    return item.U16(length).Raw(appended);
}

TEST_F(PacketService, WatchesGatewaysUntilNoneAnswers)
{
    const Ask watch{.service = ARP_PKT_SRV_GATEWAY, .times = 3, .seconds = 2};
    const Wire gateways = Wire().U32(0).U32(Ip("192.0.2.8")).U32(0).U32(Ip(HOST.ip)).U32(0).U32(Ip(HOST.ip));
    const auto unreachable = [&] {
        size_t count = 0;
        for (const board::Message &message : device.Peer(ONE).TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            count += !(read.U8(2) & ARP_MSG_FLAG_ACK) && read.U32(24 + 60) == ARP_PKT_SRV_UNREACHABLE;
        }
        return count;
    };
    Send(ONE, {With(watch, gateways, 30)});
    EXPECT_EQ(Sent(), 2u);
    Device::Pass(5s);
    EXPECT_EQ(Sent(), 4u);
    port.Receive(Reply(HOST, {"192.0.2.1", OWN_MAC}));
    Device::Pass(29s);
    EXPECT_EQ(Sent(), 0u);
    Device::Pass(2s);
    EXPECT_EQ(Sent(), 2u);
    device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
    Device::Pass(60s);
    EXPECT_EQ(unreachable(), 0u) << "while nobody can be asked";
    device.Allow();
    port.Down();  // tries that the interface holds back count
    Device::Pass(5s);
    EXPECT_EQ(unreachable(), 1u);
    port.Up();
    Device::Pass(60s);
    Sent();

    Send(ONE, {With(watch, gateways)});
    Send(ONE, {Item(watch, CANCEL)});
    Send(OTHER, {With(watch, gateways)});
    Send(OTHER, {With(watch, {})});
    Sent();
    Device::Pass(10s);
    EXPECT_EQ(Sent(), 0u);
    EXPECT_EQ(unreachable(), 0u);
    Send(ONE, {With(watch, gateways)});
    device.ExpectCleanEnd();
}

TEST_F(PacketService, TellsLaterWhatCantLeaveNow)
{
    const Wire gateway = Wire().U32(0).U32(Ip("192.0.2.9"));
    const auto results = [&] {
        std::multiset<uint32_t> told;
        for (const board::Message &message : device.Peer(ONE).TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            told.insert(read.U32(24 + 60));
        }
        return told;
    };
    device.Miss(port.ifIndex, HOST.ip);
    board::Run();
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_SEND_MSG"}) {
        Send(ONE, {Item({}), Item({.ip = "192.0.2.8"}), With({.service = ARP_PKT_SRV_GATEWAY, .seconds = 2}, gateway)});
        device.Refuse({.call = call, .times = board::ALWAYS});
        for (int i = 0; i < 20; i++) {
            port.Receive(Reply(HOST, {"192.0.2.1", OWN_MAC}));
        }
        Send(ONE, {Item({.service = ARP_PKT_SRV_TABLE, .times = 2})}, 2);  // it is known by now
        Device::Pass(10s);
        EXPECT_EQ(results(), std::multiset<uint32_t>{}) << call;
        device.Allow();
        Device::Pass(10s);
        EXPECT_EQ(results(), (std::multiset<uint32_t>{ARP_PKT_SRV_RESOLVED, ARP_PKT_SRV_RESOLVED, ARP_PKT_SRV_NO_REPLY,
                                                      ARP_PKT_SRV_UNREACHABLE}))
            << call;
    }
    device.ExpectCleanEnd();
}

TEST_F(PacketService, AnnouncesAStackAndHandsBackWhatAnotherOneAnnounces)
{
    const Ask announce{.service = ARP_PKT_SRV_STACK};
    const Wire extension = Wire().U16(1).U16(4).U32(0xABCD);
    const auto extended = [&] {
        size_t count = 0;
        for (const board::Packet &packet : device.Part<board::Packets>().TakeSent()) {
            count += packet.data.size() >= 36 && std::equal(extension.begin(), extension.end(), &packet.data[28]);
        }
        return count;
    };
    Send(OTHER, {With(announce, Wire().U32(0x1234))});
    extended();
    Send(ONE, {With(announce, Wire().U32(0xABCD))});
    EXPECT_EQ(extended(), 1u);
    Send(OTHER, {Item(announce, CANCEL)});  // no longer its own
    Device::Pass(3s);
    EXPECT_EQ(extended(), 3u);

    device.TakeSent();
    for (const size_t cut : {0u, 1u}) {
        board::Packet &packet = port.Queue(Gratuitous({"192.0.2.1", "02:00:00:00:00:99"}));
        packet.data.resize(28);
        packet.data.insert(packet.data.end(), extension.begin(), extension.end() - static_cast<std::ptrdiff_t>(cut));
        board::Run();
    }
    const auto told = device.Peer(ONE).TakeSent();
    ASSERT_EQ(told.size(), 1u);
    ASSERT_EQ(told[0].bytes.size(), 116u);
    EXPECT_EQ(WireReader(told[0].bytes.data(), 116).U32(112), 0xABCDu);

    Send(ONE, {Item(announce, CANCEL)});
    extended();
    Device::Pass(3s);
    EXPECT_EQ(extended(), 0u);
    Send(ONE, {With(announce, Wire().U32(0xABCD))});
    device.Peer(ONE).Leave();
    board::Run();
    extended();
    Device::Pass(3s);
    EXPECT_EQ(extended(), 0u) << "nobody wants it any more";
    device.Peer(ONE).Return();
    Device::Pass(0ms);
    Send(ONE, {With(announce, Wire().U32(0xABCD))});
    device.ExpectCleanEnd();
}

TEST_F(PacketService, EndsWithoutAWordWhenTheBoardStepsDown)
{
    Send(ONE, {Item({.seconds = 3})});
    Send(ONE, {With({.service = ARP_PKT_SRV_GATEWAY, .times = 3, .seconds = 2}, Wire().U32(0).U32(Ip(HOST.ip)))});
    Send(OTHER, {With({.service = ARP_PKT_SRV_STACK}, Wire().U32(0xABCD))});
    device.Board().StopPrimary();
    device.TakeSent();
    device.Peer(ONE).TakeSent();
    Device::Pass(60s);
    EXPECT_TRUE(device.Peer(ONE).TakeSent().empty()) << "it asks the other board";
    device.Board().BecomePrimary();
    Device::Pass(10s);
    Sent();
    Device::Pass(10s);
    EXPECT_EQ(Sent(), 0u) << "nobody asked this board for anything";
    device.ExpectCleanEnd();
}

TEST_F(PacketService, AcknowledgesWhatItWillDoWhenTheApplicationWantsToKnow)
{
    const Wire gateway = Wire().U32(0).U32(Ip("192.0.2.8"));
    const struct {
        uint32_t kind;
        Wire appended;
        const char *refused;
        size_t acknowledged;  // nevertheless: timers are made up for
    } cases[] = {{ARP_PKT_SRV_STACK, Wire().U32(7), "APPTMR_CreatePeriodTimer", 1},
                 {ARP_PKT_SRV_GATEWAY, gateway, "ZEL_Malloc_F", 0},
                 {ARP_PKT_SRV_GATEWAY, gateway, "APPTMR_CreateOnceTimer", 1},
                 {ARP_PKT_SRV_RELAY, {}, "ZEL_Malloc_F", 0}};
    for (const auto &each : cases) {
        SCOPED_TRACE(each.refused);
        const auto acknowledgements = [&](uint32_t wish) {
            Send(ONE, {With({.service = each.kind | wish, .seconds = 1}, each.appended)});
            return device.Peer(ONE).TakeSent().size();
        };
        device.Refuse({.call = each.refused, .times = board::ALWAYS});
        EXPECT_EQ(acknowledgements(ARP_PKT_SRV_PACED), each.acknowledged);
        device.Allow();
        EXPECT_EQ(acknowledgements(ARP_PKT_SRV_PACED), 1u);
        EXPECT_EQ(acknowledgements(0), 0u);
    }
}

/// Whichever call of the platform fails, the next request is served and nothing is left behind.
TEST_F(PacketService, OutlivesEveryRefusal)
{
    const Wire gateway = Wire().U32(0).U32(Ip("192.0.2.8"));
    const std::vector<Wire> all = {Item({.service = ARP_PKT_SRV_WAIT | ARP_PKT_SRV_PACED, .seconds = 1}),
                                   With({.service = ARP_PKT_SRV_GATEWAY, .times = 2, .seconds = 1}, gateway, 1),
                                   With({.service = ARP_PKT_SRV_STACK}, Wire().U32(7))};
    uint32_t refused = 0;
    for (bool failed = true; failed; refused++) {
        device.lastRefused.clear();
        device.Refuse({.call = "", .skip = refused});
        Send(ONE, all);
        port.Receive(Reply({"192.0.2.8", HOST.mac}, {"192.0.2.1", OWN_MAC}));
        Device::Pass(4s);
        failed = !device.lastRefused.empty();
        // A timer that can't be deleted is reported by the timers themselves.
        EXPECT_EQ(device.faults.size(), device.lastRefused == "APPTMR_DeleteTimer" ? 1u : 0u) << device.lastRefused;
        device.faults.clear();
        device.Allow();
        device.TakeSent();
        device.Peer(ONE).TakeSent();
        Sent();
        Send(ONE, {Item({.seconds = 1})}, 5);
        EXPECT_EQ(Sent(), 1u);
        Device::Pass(1s);
        EXPECT_EQ(Heard(ONE).size(), 1u) << "after refusal " << refused;
        Send(ONE, {With({.service = ARP_PKT_SRV_GATEWAY}, {}), Item({.service = ARP_PKT_SRV_STACK}, CANCEL)});
        Sent();
    }
    EXPECT_GT(refused, 20u);
    device.ExpectCleanEnd();
}

}  // namespace
