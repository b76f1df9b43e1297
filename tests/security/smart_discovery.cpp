// Hosts around the device are looked for before anybody needs them.

#include "diagnostics/inner_data.h"

namespace {

using namespace inner_data;

// Checks that the device asks by itself for addresses of its networks that it does not know, a
// limited number at each tick. SetPace chooses the seconds between ticks and the requests in each,
// Discover turns the search on for one interface, and Asked sums up what was sent since the last
// look. The tests then follow where the search stands across ticks, changes of pace, slow answers
// and refused calls. Because Asked empties the port's queue, tests clear it before the first tick
// that counts.
struct SmartDiscovery : testing::Test {
    Device device;

    SmartDiscovery()
    {
        SetPace(1, 128);
    }

    void SetPace(uint16_t seconds, uint16_t requests)
    {
        device.Management().Set(ARP_SETTING_VR_ARP, board::Record(70).U32(4, 1200).U16(58, seconds).U16(60, requests));
    }

    void Discover(const Port &port, bool on = true)
    {
        device.Management().Set(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = port.ifIndex, .smartDiscovery = on});
    }

    /// First and last address that were asked for, and how many.
    static std::string Asked(Port &port)
    {
        // Announcements name the same address as sender and target and are no part of the search,
        // so they are left out before first, last and number are taken.
        std::vector<Packet> sent = port.TakeSent();
        std::erase_if(sent, [](const Packet &packet) { return packet.sender.ip == packet.target.ip; });
        return sent.empty()
                   ? "none"
                   : sent.front().target.ip + " to " + sent.back().target.ip + ": " + std::to_string(sent.size());
    }

    std::string Show()
    {
        return Texts(device.Management().Read(ARP_QUERY_INNER_DATA, Command({"smart-discover", "0"})))[1];
    }
};

TEST_F(SmartDiscovery, GoesThroughANetworkAndBeginsAgain)
{
    Port port = device.AddInterface({.address = "10.0.0.1/24"});
    port.TakeSent();
    Discover(port);
    // A /24 without the device's own .1 leaves 253 addresses, .2 to .254. The second tick asks the
    // 125 from .130 to .254 and then .2 to .4, which makes 128 again.
    for (const char *expected :
         {"10.0.0.2 to 10.0.0.129: 128", "10.0.0.130 to 10.0.0.4: 128", "10.0.0.5 to 10.0.0.132: 128"}) {
        Device::Pass(1s);
        EXPECT_EQ(Asked(port), expected);
    }
    SetPace(1, 2);
    Device::Pass(1s);
    EXPECT_EQ(Asked(port), "10.0.0.133 to 10.0.0.134: 2");
    // A longer interval holds back the next tick: nothing for two seconds, then two requests in
    // the third, continuing at .135.
    SetPace(3, 2);
    Device::Pass(2s);
    EXPECT_EQ(Asked(port), "none");
    Device::Pass(1s);
    EXPECT_EQ(Asked(port), "10.0.0.135 to 10.0.0.136: 2");
    // More requests than addresses do not ask anybody twice in a tick: .137 to .254 are 118, .2 to
    // .136 are 135, together 253.
    SetPace(1, 300);
    Device::Pass(1s);
    EXPECT_EQ(Asked(port), "10.0.0.137 to 10.0.0.136: 253");  // once round

    SetPace(1, 128);
    EXPECT_NE(Show().find("  IntfNum         = 1\r\n      0001  "), std::string::npos);
    Discover(port, false);
    EXPECT_EQ(Show(), "Info: The VS data does not exist.\r\n\r\n");
    Device::Pass(3s);
    EXPECT_EQ(Asked(port), "none");
    device.ExpectCleanEnd();
}

TEST_F(SmartDiscovery, AsksOnlyWhereAHostMayBeUnknown)
{
    // The /29 has .1 to .6, of which .1 is the device and .2 becomes known through its request, so
    // four are left. In a /31 both addresses are hosts, which leaves one; a /32 has no neighbours.
    Port small = device.AddInterface({.address = "10.0.0.1/29"}),
         pair = device.AddInterface({.address = "10.1.0.0/31"}),
         single = device.AddInterface({.address = "10.2.0.1/32"}),
         down = device.AddInterface({.address = "10.3.0.1/29"});
    small.Receive(Request({"10.0.0.2", "02:00:00:00:00:02"}, "10.0.0.1"));
    down.Down();
    for (Port *port : {&small, &pair, &single, &down}) {
        Discover(*port);
        port->TakeSent();
    }
    // Both networks fit into one tick, so the second tick asks for the same silent addresses
    // again.
    for (int tick = 0; tick < 2; tick++) {
        Device::Pass(1s);
        EXPECT_EQ(Asked(small), "10.0.0.3 to 10.0.0.6: 4");
        EXPECT_EQ(Asked(pair), "10.1.0.1 to 10.1.0.1: 1");
        EXPECT_EQ(Asked(single), "none");
        EXPECT_EQ(Asked(down), "none");
    }
}

TEST_F(SmartDiscovery, FindsHostsWhereOnlyAnswersTeachHoweverSlowTheyAre)
{
    constexpr uint32_t STRICT = 2;
    const Host own{"10.0.0.1", "02:00:00:00:00:01"};
    Port port = device.AddInterface({.address = own.ip + "/24"});
    device.Management().Set(ARP_SETTING_IF_SECURITY, board::Record(33).U32(0, port.ifIndex).U32(20, STRICT));
    // Nobody asked for this host, so under this setting its reply must teach nothing. The replies
    // below differ just in that a request went before them.
    port.Receive(Reply({"10.0.0.10", "02:00:00:00:00:10"}, own));
    EXPECT_FALSE(device.Entry("10.0.0.10"));
    Discover(port);
    int number = 10;
    for (const uint16_t requests : {300, 128, 60}) {
        SetPace(1, requests);
        for (int seconds = 0; seconds < 5; seconds++) {
            // A fresh address each time, .10 to .24 in all, because a host once learned would no
            // longer be asked for.
            const Host host{"10.0.0." + std::to_string(number++), "02:00:00:00:00:02"};
            port.TakeSent();
            // The list starts empty, so at least one tick passes before the request is found.
            for (std::vector<Packet> sent; std::find(sent.begin(), sent.end(), Request(own, host.ip)) == sent.end();
                 sent = port.TakeSent()) {
                Device::Pass(1s);
            }
            // At 60 a tick a round of 253 takes over four seconds, so a reply four seconds late
            // arrives after some 240 requests for others and must still be accepted.
            Device::Pass(std::chrono::seconds(seconds));
            port.Receive(Reply(host, own));
            ASSERT_TRUE(device.Entry(host.ip));
            EXPECT_EQ(Text(device.Entry(host.ip)->MacAddr), host.mac)
                << requests << " at a time, answered after " << seconds;
        }
    }
}

TEST_F(SmartDiscovery, GoesOnElsewhereWhenNothingLeavesAnInterface)
{
    Port large = device.AddInterface({.address = "10.0.0.1/8"}),
         other = device.AddInterface({.address = "192.0.2.1/29"});
    Device::Pass(3s);  // both have announced themselves
    SetPace(1, 20);
    Discover(large);
    Discover(other);
    large.TakeSent();
    other.TakeSent();
    // As many refusals as one tick has requests, so the large network uses them all up and the
    // small one still gets its five out.
    device.Refuse({.call = "MBUF_Send_fl", .times = 20});
    Device::Pass(1s);
    EXPECT_EQ(Asked(large), "none");
    EXPECT_EQ(Asked(other), "192.0.2.2 to 192.0.2.6: 5");
    Device::Pass(1s);
    // Requests that failed to leave do not count as asked, so the large network starts at .2
    // again.
    EXPECT_EQ(Asked(large), "10.0.0.2 to 10.0.0.21: 20");
}

TEST_F(SmartDiscovery, GoesOnWhereItWasOnceSomethingCanLeaveTheDeviceAgain)
{
    Port port = device.AddInterface({.address = "10.0.0.1/24"});
    Device::Pass(3s);  // it has announced itself
    Discover(port);
    port.TakeSent();
    // The first 50 requests pass and the 51st ends its tick; the second refusal ends the next tick
    // at once. The third goes on at .52, the address that was refused, and 128 requests take it to
    // .179.
    device.Refuse({.call = "MBUF_TokenAlloc_fl", .skip = 50, .times = 2});  // one for each tick
    for (const char *expected : {"10.0.0.2 to 10.0.0.51: 50", "none", "10.0.0.52 to 10.0.0.179: 128"}) {
        Device::Pass(1s);
        EXPECT_EQ(Asked(port), expected);
    }
}

}  // namespace
