// Next hops that are kept resolved.

#include "diagnostics/inner_data.h"
#include "interface/arp_bas_ifnet.h"
#include "management/command_classes.h"

namespace {

using namespace inner_data;

// OWN has to match the address and MAC that the port itself sends with, since AskedIn compares
// whole packets and a difference in either would leave its result empty.
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, HOP{"192.0.2.9", "02:00:00:00:00:09"};

struct NextHops : InnerData {
    /// The seconds, from 1, in which requests left.
    std::vector<int> AskedIn(int seconds)
    {
        // Taking the sent packets after each second dates a request by the second in which it
        // left. Requests still waiting from before the call would count as second 1, so a test
        // that caused traffic takes them first. Two requests in one second give that second twice.
        std::vector<int> asked;
        for (int second = 1; second <= seconds; second++) {
            Device::Pass(1s);
            for (const Packet &packet : port.TakeSent()) {
                if (packet == Request(OWN, HOP.ip)) {
                    asked.push_back(second);
                }
            }
        }
        return asked;
    }
};

using Seconds = std::vector<int>;

TEST_F(NextHops, AreAskedForLessAndLessOftenUntilTheyAnswer)
{
    port.TakeSent();
    // Creation has to succeed although its timer is refused; the timer is made up for later, which
    // costs a second.
    device.Refuse({.call = "APPTMR_CreatePeriodTimer"});
    EXPECT_EQ(
        device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)}),
        0u);
    // Each pause is three seconds longer than the one before: 2 + 3 = 5, 5 + 6 = 11, 11 + 9 = 20,
    // and so on up to 86 + 24 = 110. A pause of 27 would end at 137, outside the 130 seconds.
    EXPECT_EQ(AskedIn(130), (Seconds{2, 5, 11, 20, 32, 47, 65, 86, 110}));  // a little late without a timer at first
    port.Receive(Reply(HOP, OWN));
    ASSERT_TRUE(device.Entry(HOP.ip));
    EXPECT_EQ(AskedIn(60), Seconds{});

    constexpr uint32_t OF_INTERFACE = 3;
    // The record names the interface at offset 0 and the scope of the reset at offset 28. The
    // reset drops the learnt entry but not the next hop, whose pauses start over at three seconds.
    device.Management().Act(ARP_COMMAND_RESET, board::Record(124).U32(0, port.ifIndex).U32(28, OF_INTERFACE));
    EXPECT_EQ(AskedIn(5), (Seconds{1, 4}));
    EXPECT_FALSE(device.Entry(HOP.ip));

    port.Receive(Reply(HOP, OWN));
    // Deleting the next hop leaves the learnt entry alone, which is what the next hop created
    // right after it finds.
    device.Management().Delete(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    EXPECT_EQ(AskedIn(5), Seconds{});  // it has its entry already
    // The address is shown in hexadecimal, c0 00 02 09 for 192.0.2.9. With its entry in place the
    // next hop has neither a pause nor seconds left to count.
    EXPECT_EQ(Show({"arp-detect-info", std::to_string(port.ifIndex), HOP.ip}),
              Words{"  IfIndex = 1      Detect IP = c0000209\r\n  Can Detect = 0\r\n  Backoff Interval = 0\r\n"
                    "  Second Left = 0\r\n  VrfIndex = 0\r\n  VrID = 0\r\n\r\n"});
    // Without a next hop there is nothing to wait for, so the timer has to stop along with the
    // last one.
    device.Management().Delete(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    EXPECT_TRUE(
        Show({"arp-detect-info"})[0].starts_with("ARP detect info:\r\n  Timer      = Stop\r\n  Nodes      = 0"));
    device.ExpectCleanEnd();
}

TEST_F(NextHops, AreAskedForAtOnceByABoardThatBecomesPrimary)
{
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    // Fifty seconds let the pauses grow, so that 1, 4 and 10 further down can only come from a
    // fresh start and not from a resumed one.
    AskedIn(50);
    device.Board().StopPrimary();
    // A board that isn't primary keeps the next hop but stays silent about it.
    EXPECT_EQ(AskedIn(100), Seconds{});
    device.Board().BecomePrimary();
    EXPECT_EQ(AskedIn(12), (Seconds{1, 4, 10}));
}

TEST_F(NextHops, AreNotAskedForHoweverTheyGotTheirEntry)
{
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    Device::Pass(30s);
    // Traffic to the next hop makes the entry here, even before an answer arrives: it exists at
    // the assertion, and the reply then completes it. The next hop has to notice an entry that its
    // own requests didn't bring.
    device.Miss(port.ifIndex, HOP.ip);
    board::Run();
    ASSERT_TRUE(device.Entry(HOP.ip));
    port.Receive(Reply(HOP, OWN));
    port.TakeSent();
    EXPECT_EQ(AskedIn(60), Seconds{}) << "traffic had them asked for";

    // Nothing is configured again after the restart, so both the entry and the next hop have to
    // come back by themselves.
    device.Destroy();
    device.Start();
    ASSERT_TRUE(device.Entry(HOP.ip));
    port.TakeSent();
    EXPECT_EQ(AskedIn(60), Seconds{}) << "a restart brought it back";

    // The 5 at offset 12 moves the interface to another VPN. The entry learnt in the old one no
    // longer serves, and asking starts over.
    device.Management().Set(ARP_SETTING_INTERFACE, board::Record(32).U32(0, port.ifIndex).U32(4, 1).U32(12, 5));
    EXPECT_EQ(AskedIn(5), (Seconds{1, 4}));
    port.Receive(Reply(HOP, OWN));
    EXPECT_EQ(AskedIn(60), Seconds{}) << "their interface is in another VPN";

    // Leaving out offset 12 moves the interface back, which again costs the next hop its entry.
    device.Management().Set(ARP_SETTING_INTERFACE, board::Record(32).U32(0, port.ifIndex).U32(4, 1));
    EXPECT_EQ(AskedIn(5), (Seconds{1, 4}));
    Configure(HOP.ip, port.ifIndex);
    EXPECT_EQ(AskedIn(60), Seconds{}) << "it is a static one";
}

TEST_F(NextHops, AreAskedForAgainWhenTheStaticEntryGoesThatTookOverTheirOwn)
{
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    port.Receive(Reply(HOP, OWN));
    // A static entry without an interface replaces the learnt one, and counts as an answer for as
    // long as it exists.
    Configure(HOP.ip, 0);
    ASSERT_EQ(device.Entry(HOP.ip)->key.ArpType, ARP_TBL_TYPE_STATIC);
    EXPECT_EQ(AskedIn(5), Seconds{});
    // The learnt entry doesn't return from under the static one, so the next hop is without any
    // and asks from the beginning.
    device.Management().Delete(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(HOP.ip)});
    EXPECT_EQ(AskedIn(5), (Seconds{1, 4}));
}

TEST_F(NextHops, OutsideTheNetworksAreLearntOnlyWhereTheyWereAskedFor)
{
    // Both addresses lie outside the networks of the two interfaces, so only the next hop setting
    // can be a reason to learn one of them.
    const Host hop{"203.0.113.9", HOP.mac}, stranger{"203.0.113.10", "02:00:00:00:00:66"};
    Port other = device.AddInterface({.address = "198.51.100.1/24", .mac = OWN.mac});
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(hop.ip)});
    // No request has left yet, and a reply that comes before the first one teaches nothing. The
    // second that passes next lets it leave.
    port.Receive(Reply(hop, OWN));
    EXPECT_FALSE(device.Entry(hop.ip));
    Device::Pass(1s);
    port.Receive(Reply(stranger, OWN));
    EXPECT_FALSE(device.Entry(stranger.ip));
    port.Receive(Reply(hop, OWN));
    ASSERT_TRUE(device.Entry(hop.ip));

    // The next hop is tied to the first port. A reply with another MAC on the other interface must
    // not change the entry.
    other.Receive(Reply({hop.ip, stranger.mac}, {"198.51.100.1", OWN.mac}));
    ASSERT_TRUE(device.Entry(hop.ip));
    EXPECT_EQ(Text(device.Entry(hop.ip)->MacAddr), hop.mac);
    Device::Pass(5s);
    const std::string moved = "02:00:00:00:00:19";
    // On its own port the next hop may change its MAC later.
    port.Receive(Reply({hop.ip, moved}, OWN));
    EXPECT_EQ(Text(device.Entry(hop.ip)->MacAddr), moved);
}

TEST_F(NextHops, AreLearntFromTheirAnswersWhereOnlyAnswersTeach)
{
    constexpr uint32_t STRICT = 2;
    device.Management().Set(ARP_SETTING_IF_SECURITY, board::Record(33).U32(0, port.ifIndex).U32(20, STRICT));
    device.Management().Create(ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip(HOP.ip)});
    // This reply comes too early, before the first request. After ten seconds requests have left,
    // but a request from the next hop still isn't an answer; only the reply after it teaches.
    port.Receive(Reply(HOP, OWN));
    EXPECT_FALSE(device.Entry(HOP.ip));
    Device::Pass(10s);
    port.Receive(Request(HOP, OWN.ip));
    EXPECT_FALSE(device.Entry(HOP.ip));
    port.Receive(Reply(HOP, OWN));
    EXPECT_TRUE(device.Entry(HOP.ip));
}

TEST_F(NextHops, AreAskedForAHundredAtATime)
{
    Device::Pass(1s);  // the port has announced itself
    for (uint32_t i = 2; i < 452; i++) {
        device.Management().Create(ARP_SETTING_NEXT_HOP,
                                   settings::NextHop{.ifIndex = port.ifIndex, .ip = Ip("192.0.2.0") + i});
    }
    port.TakeSent();
    std::vector<std::string> last;
    std::vector<size_t> sent;
    for (int tick = 0; tick < 5; tick++) {
        Device::Pass(1s);
        const std::vector<Packet> packets = port.TakeSent();
        sent.push_back(packets.size());
        last.push_back(packets.empty() ? "" : packets.back().target.ip);
    }
    EXPECT_EQ(sent, (std::vector<size_t>{100, 100, 100, 100, 50}));
    EXPECT_EQ(last,
              (std::vector<std::string>{"192.0.2.101", "192.0.2.201", "192.0.3.45", "192.0.3.145", "192.0.3.195"}));
}

TEST_F(NextHops, AreAskedForWhateverInterfacesOthersLost)
{
    Port between = device.AddInterface({.address = "198.51.100.1/24", .ifIndex = 20});
    // Only interface 20 exists. The next hops on either side of it can't be asked for and mustn't
    // keep the middle one from its turn.
    for (const uint32_t ifIndex : {10, 20, 30}) {
        device.Management().Create(ARP_SETTING_NEXT_HOP,
                                   settings::NextHop{.ifIndex = ifIndex, .ip = Ip("198.51.100.9")});
    }
    // If the pauses went on growing by three seconds, they would be near 147 seconds after an
    // hour. A request within 30 seconds shows that the growth has an end.
    Device::Pass(1h);
    between.TakeSent();
    Device::Pass(30s);
    EXPECT_EQ(between.TakeSent().size(), 1u);
}

TEST_F(NextHops, BehindASuperVlanCountOnceForEachSubVlan)
{
    constexpr uint16_t SUPER = 10;
    Port vlanIf = device.AddInterface({.address = "198.51.100.1/24", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = SUPER});
    board::Bytes subVlans(512);
    // Each VLAN is one bit, so five full bytes are 40 sub-VLANs, and asking for one next hop costs
    // 40 requests.
    std::fill_n(subVlans.begin() + 2, 5, 0xFF);  // 40 of them
    device.Management().Create(ARP_SETTING_SUPER_VLAN, board::Record().U32(0, 0).U16(4, SUPER).Raw(6, subVlans));
    for (uint32_t i = 2; i < 10; i++) {
        device.Management().Create(ARP_SETTING_NEXT_HOP,
                                   settings::NextHop{.ifIndex = vlanIf.ifIndex, .ip = Ip("198.51.100.0") + i});
    }
    std::vector<std::string> reached;  // the last one that a full tick asked for
    for (int second = 0; second < 5; second++) {
        Device::Pass(1s);
        const std::string info = Show({"arp-detect-info"})[0];
        // The five characters skipped are "IP = " itself, which leaves the address and the line
        // end.
        reached.push_back(info.substr(info.find("IP = ") + 5));
    }
    // Three at a time, and then a pause of a second.
    EXPECT_EQ(reached, (Words{"0xc6336404\r\n", "0xc6336404\r\n", "0xc6336407\r\n", "0xc6336407\r\n", "0x0\r\n"}));
}

}  // namespace
