// What an interface says of itself without being asked.

#include <set>

#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "management/setting_classes.h"

namespace {

using namespace lab;

// A first change is announced within 100 ms, a second one 200 ms after it has to wait, and all is
// taken from the port in between so that each check sees only what is new.
TEST(Announcements, NewMacsAreToldAtMostTwiceASecond)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    // Lets the announcements of the new interface go out, so that they are not mistaken for those
    // of a changed MAC.
    device.Pass(5s);
    port.TakeSent();
    const auto change = [&](const char *mac) { device.interfaces.SetMac(port.ifIndex, Mac(mac)); };
    const std::vector<Packet> first = {Gratuitous({"192.0.2.1", "02:00:00:00:00:02"})},
                              second = {Gratuitous({"192.0.2.1", "02:00:00:00:00:03"})};
    change("02:00:00:00:00:02");
    // Nothing leaves within the change itself; the announcement needs time to pass.
    EXPECT_TRUE(port.TakeSent().empty());
    device.Pass(100ms);
    EXPECT_EQ(port.TakeSent(), first);
    device.Pass(100ms);
    change("02:00:00:00:00:03");
    EXPECT_TRUE(port.TakeSent().empty());
    // The second change came 200 ms after the first, so by now 600 ms have gone by and the half
    // second between announcements is over.
    device.Pass(400ms);
    EXPECT_EQ(port.TakeSent(), second);
    // The MAC is the one already set, so there is no news to announce.
    change("02:00:00:00:00:03");
    device.Pass(5s);
    EXPECT_TRUE(port.TakeSent().empty());
    device.ExpectCleanEnd();
}

TEST(Announcements, EndWhenTheInterfaceGoesDown)
{
    constexpr uint32_t MANAGEMENT = 26;  // announces itself every second for minutes
    Device device;
    // Created down, so that its type can be changed before it first comes up and starts to
    // announce itself.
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

// The round has 2 * 260 + 1 = 521 addresses, of which 500 may leave in a second, so 21 are left
// over for the next.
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
    // Throws away what the interfaces announced when they were set up.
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
    // The clock is now at 119 s. The next round is due at 120 s, counted from the start of the
    // first round and not from its delayed end at 61 s or later.
    device.Pass(INTERVAL - 4s);
    EXPECT_EQ(sent(), 0u);
    device.Pass(10s);
    EXPECT_EQ(sent(), ALL);
    device.ExpectCleanEnd();
}

/// Products differ in whether an interface that comes up announces itself; it goes on periodically on each.
TEST(Announcements, GoOnWhenTheInterfaceIsBack)
{
    constexpr auto INTERVAL = 60s;
    Device device;
    Port port = device.AddInterface();
    device.Management().Create(ARP_SETTING_IF_ANNOUNCEMENTS,
                               board::Record().U32(4, port.ifIndex).U32(8, 1).U32(12, INTERVAL.count()));
    device.Pass(5s);
    port.TakeSent();
    const auto state = [&](uint16_t attribute, uint32_t value) {
        device.interfaces.Set({.ifIndex = port.ifIndex}, attribute, Wire().U32(value));
    };
    // Runs through both products on one device, so each pass also starts from what the former one
    // left behind.
    for (const uint8_t onComingUp : {0, 1}) {
        // Takes the record as it stands and changes only its first field, so the rest of the
        // product stays the same.
        board::Record product = device.Management().database.Records(ARP_SETTING_PRODUCT).at(0);
        device.Management().Set(ARP_SETTING_PRODUCT, product.U32(0, onComingUp));
        // Either attribute alone can take the interface down, and must stop and resume the
        // announcements.
        for (const uint16_t attribute : {ARP_IFM_ATTR_STATE, ARP_IFM_ATTR_ON_OFF}) {
            state(attribute, 0);
            device.Pass(5 * INTERVAL);
            EXPECT_EQ(port.TakeSent(), std::vector<Packet>{}) << attribute;
            state(attribute, 1);
            // What coming up itself causes falls into this half interval and is dropped. The
            // window that follows runs from 30 s to 150 s and holds the rounds at 60 s and 120 s.
            device.Pass(INTERVAL / 2);
            port.TakeSent();
            device.Pass(2 * INTERVAL);
            EXPECT_EQ(port.TakeSent().size(), 2u) << attribute;
        }
    }
    device.ExpectCleanEnd();
}

/// The latest setting counts, whichever switch is on, and whether or not the board was a standby in between.
TEST(Announcements, OfAVirtualRouterFollowItsSettings)
{
    constexpr uint32_t MANAGEMENT = 26;  // on this product it needs the second switch only
    const struct {
        uint32_t on, interval, goesOn;
        size_t packets;  // in ten minutes
    } cases[] = {{1, 300, 0, 2}, {1, 60, 0, 10}, {1, 0, 0, 0}, {0, 60, 1, 10}, {0, 120, 1, 5}, {0, 60, 0, 0}};
    for (const bool wasStandby : {false, true}) {
        for (const auto &row : cases) {
            // A new device for each case, so that no timer or setting of an earlier row has a say.
            Device device({.productType = 10});
            Port port = device.AddInterface();
            device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->IfType = MANAGEMENT; });
            const auto set = [&](uint32_t on, uint32_t interval, uint32_t goesOn) {
                device.Management().Create(
                    ARP_SETTING_VR_GLOBAL,
                    board::Record().U32(0, 0).U32(4, on).U32(8, interval).U32(16, 1200).U32(20, goesOn));
            };
            set(1, 300, 1);
            set(row.on, row.interval, row.goesOn);
            // Giving up the primary role and taking it again must neither lose the second setting
            // nor bring back the first.
            if (wasStandby) {
                device.Board().StopPrimary();
                board::Run();
                device.Board().BecomePrimary();
            }
            // The count covers 330 s to 930 s. Every 300 s gives 600 and 900, so 2; every 60 s
            // gives 360 to 900, so 10; every 120 s gives 360 to 840, so 5. Starting between rounds
            // keeps small delays from changing the count.
            device.Pass(330s);
            port.TakeSent();
            device.Pass(10min);
            EXPECT_EQ(port.TakeSent().size(), row.packets) << row.on << " " << row.interval << " " << row.goesOn;
        }
    }
}

TEST(Announcements, AVirtualRouterTellsEveryAddressOnceARound)
{
    constexpr uint32_t OFF = 3, EACH = 260, ALL = 2 * EACH;
    constexpr auto INTERVAL = 60s;
    Device device;
    std::vector<Port> ports;
    // Of the five ports only the first two count: the third goes down, the fourth has its own
    // announcements switched off and the fifth belongs to VR 1. That leaves 2 * 260 = 520
    // addresses.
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
    // The checks fall at 50 s and 65 s, then at 115 s and 130 s, around the rounds at 60 s and 120
    // s. The 15 s leave room for a round that needs more than one second.
    for (uint32_t round = 1; round <= 2; round++) {
        device.Pass(INTERVAL - 10s);
        EXPECT_EQ(sent().size(), 0u) << round;
        device.Pass(15s);
        const std::vector<std::string> told = sent();
        EXPECT_EQ(told.size(), ALL) << round;
        // The total alone would not notice one address told twice while another is left out.
        EXPECT_EQ(std::set(told.begin(), told.end()).size(), ALL) << round;
    }
    device.ExpectCleanEnd();
}

}  // namespace
