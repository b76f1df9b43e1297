// What an interface says of itself without being asked.

#include <set>

#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/setting_classes.h"

namespace {

using namespace lab;

TEST(Announcements, NewMacsAreToldAtMostTwiceASecond)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    device.Pass(5s);
    port.TakeSent();
    const auto change = [&](const char *mac) { device.interfaces.SetMac(port.ifIndex, Mac(mac)); };
    const std::vector<Packet> first = {Gratuitous({"192.0.2.1", "02:00:00:00:00:02"})},
                              second = {Gratuitous({"192.0.2.1", "02:00:00:00:00:03"})};
    change("02:00:00:00:00:02");
    EXPECT_TRUE(port.TakeSent().empty());
    device.Pass(100ms);
    EXPECT_EQ(port.TakeSent(), first);
    device.Pass(100ms);
    change("02:00:00:00:00:03");
    EXPECT_TRUE(port.TakeSent().empty());
    device.Pass(400ms);
    EXPECT_EQ(port.TakeSent(), second);
    change("02:00:00:00:00:03");
    device.Pass(5s);
    EXPECT_TRUE(port.TakeSent().empty());
    device.ExpectCleanEnd();
}

TEST(Announcements, EndWhenTheInterfaceGoesDown)
{
    constexpr uint32_t MANAGEMENT = 26;  // announces itself every second for minutes
    Device device;
    Port port = device.AddInterface({.up = false});
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->IfType = MANAGEMENT; });
    port.Up();
    device.Pass(10s);
    EXPECT_GE(port.TakeSent().size(), 10u);
    port.Down();
    device.Pass(10s);
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{});
}

std::vector<std::string> ManyAddresses(const std::string &net, uint32_t count)
{
    std::vector<std::string> addresses;
    for (uint32_t i = 1; i <= count; i++) {
        addresses.push_back(net + std::to_string(i / 256) + "." + std::to_string(i % 256) + "/16");
    }
    return addresses;
}

TEST(Announcements, RoundsOfManyAddressesShareWhatMayLeaveInASecond)
{
    constexpr uint32_t ON = 1, EACH = 260, ALL = 2 * EACH + 1;
    constexpr auto INTERVAL = 60s;
    Device device;
    Port ports[] = {device.AddInterface({.address = ""}), device.AddInterface({.address = ""}),
                    device.AddInterface({.address = "10.3.0.1/16"})};  // the last one finds nothing left at first
    device.interfaces.SetAddresses(ports[0].ifIndex, ManyAddresses("10.1.", EACH));
    device.interfaces.SetAddresses(ports[1].ifIndex, ManyAddresses("10.2.", EACH));
    device.Pass(5s);
    const auto sent = [&] {
        return ports[0].TakeSent().size() + ports[1].TakeSent().size() + ports[2].TakeSent().size();
    };
    sent();
    for (const Port &port : ports) {
        device.Management().Create(ARP_SETTING_IF_ANNOUNCEMENTS,
                                   board::Record().U32(4, port.ifIndex).U32(8, ON).U32(12, INTERVAL.count()));
    }
    device.Pass(INTERVAL - 1s);
    EXPECT_EQ(sent(), 0u);
    device.Pass(1s);
    EXPECT_EQ(sent(), 500u);
    device.Pass(3s);
    EXPECT_EQ(sent(), ALL - 500);
    device.Pass(INTERVAL - 4s);
    EXPECT_EQ(sent(), 0u);
    device.Pass(10s);
    EXPECT_EQ(sent(), ALL);
    device.ExpectCleanEnd();
}

TEST(Announcements, AVirtualRouterTellsEveryAddressOnceARound)
{
    constexpr uint32_t OFF = 3, EACH = 260, ALL = 2 * EACH;
    constexpr auto INTERVAL = 60s;
    Device device;
    std::vector<Port> ports;
    for (uint32_t vrId : {0, 0, 0, 0, 1}) {
        ports.push_back(device.AddInterface({.address = "", .vrId = vrId}));
        device.interfaces.SetAddresses(ports.back().ifIndex,
                                       ManyAddresses("10." + std::to_string(ports.size()) + ".", EACH));
    }
    ports[2].Down();
    device.Management().Create(ARP_SETTING_IF_ANNOUNCEMENTS, board::Record().U32(4, ports[3].ifIndex).U32(8, OFF));
    device.Pass(5s);
    const auto sent = [&] {
        std::vector<std::string> addresses;
        for (Port &port : ports) {
            for (const Packet &packet : port.TakeSent()) {
                addresses.push_back(packet.sender.ip);
            }
        }
        return addresses;
    };
    sent();
    device.Management().Create(ARP_SETTING_VR_GLOBAL,
                               board::Record().U32(0, 0).U32(4, 1).U32(8, INTERVAL.count()).U32(16, 1200).U32(20, 1));
    for (uint32_t round = 1; round <= 2; round++) {
        device.Pass(INTERVAL - 10s);
        EXPECT_EQ(sent().size(), 0u) << round;
        device.Pass(15s);
        const std::vector<std::string> told = sent();
        EXPECT_EQ(told.size(), ALL) << round;
        EXPECT_EQ(std::set(told.begin(), told.end()).size(), ALL) << round;
    }
    device.ExpectCleanEnd();
}

}  // namespace
