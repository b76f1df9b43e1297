// Addresses that NAT uses are the device's own on the wire.

#include "access/arp_bas_nat.h"
#include "diagnostics/show_access.h"
#include "frame/message.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"

namespace {

using namespace lab;

struct Nat : testing::Test {
    enum : uint8_t { BEGIN = 11, END = 12, BATCH = 13, CHANGE = 14 };
    static constexpr uint16_t ADD = 21, DELETE = 22;
    Device device{{.partners = {ARP_COMP_TYPE_VSM}}};
    Port port = device.AddInterface({.address = "10.0.0.1/22"});
    const Host host{"10.0.0.7", "02:00:00:00:00:07"};

    static Wire Range(const std::string &first, const std::string &last, uint16_t what = ADD)
    {
        return Wire().U16(what).U16(16).U32(0).U32(0).U32(Ip(first)).U32(Ip(last));
    }

    void Tell(uint8_t type, const board::Bytes &items = {}, uint32_t number = 0)
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        device.Partner(ARP_COMP_TYPE_VSM)
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
        board::Run();
    }

    void Push(const std::vector<Wire> &ranges)
    {
        uint32_t number = 1;
        Tell(BEGIN, {}, number++);
        for (const Wire &range : ranges) {
            Tell(BATCH, range, number++);
        }
        Tell(END, {}, number);
    }

    bool Answers(const std::string &ip)
    {
        port.TakeSent();
        port.Receive(Request(host, ip));
        return port.TakeSent() == std::vector<Packet>{Reply({ip, "02:00:00:00:00:01"}, host)};
    }

    /// How many addresses of NAT are announced within the next second.
    size_t Announced()
    {
        port.TakeSent();
        Device::Pass(1s);
        size_t count = 0;
        for (const Packet &packet : port.TakeSent()) {
            count += packet.sender.ip == packet.target.ip && packet.sender.ip != "10.0.0.1";
        }
        return count;
    }
};

TEST_F(Nat, HasItsAddressesAnsweredFor)
{
    Push({Range("10.0.0.100", "10.0.0.109"), Range("10.0.0.200", "10.0.0.200")});
    EXPECT_FALSE(Answers("10.0.0.99"));
    EXPECT_TRUE(Answers("10.0.0.100"));
    EXPECT_TRUE(Answers("10.0.0.109"));
    EXPECT_FALSE(Answers("10.0.0.110"));
    EXPECT_TRUE(Answers("10.0.0.200"));

    device.Management().Set(ARP_SETTING_PRODUCT_WORD, settings::ProductWord{.word = ARP_SPEC_PROBE_DEFENCE});
    const Host asker{"0.0.0.0", host.mac};  // whether the address is free
    port.Receive(Request(asker, "10.0.0.109"));
    port.Receive(Request(asker, "10.0.0.110"));
    EXPECT_EQ(port.TakeSent(), (std::vector<Packet>{Reply({"10.0.0.109", "02:00:00:00:00:01"}, asker)}));
    EXPECT_EQ(device.Entry(host.ip)->MacAddr, Mac(host.mac));
    Push({Range("10.0.0.200", "10.0.0.200")});
    EXPECT_FALSE(Answers("10.0.0.100"));
    EXPECT_TRUE(Answers("10.0.0.200"));
    Tell(CHANGE, Range("10.0.0.200", "10.0.0.200", DELETE));
    EXPECT_FALSE(Answers("10.0.0.200"));
    Tell(CHANGE, Range("10.0.0.50", "10.0.0.50"));
    EXPECT_TRUE(Answers("10.0.0.50"));
    device.Partner(ARP_COMP_TYPE_VSM).Leave();
    board::Run();
    EXPECT_FALSE(Answers("10.0.0.50"));
    device.ExpectCleanEnd();
}

TEST_F(Nat, HasRangesThatLieInOneAnother)
{
    const auto answered = [&] {
        std::string ends;
        for (const char *end : {"0.19", "0.20", "0.99", "0.100", "0.103", "0.104", "1.19", "1.20"}) {
            ends += Answers(std::string("10.0.") + end) ? std::string(end) + " " : "";
        }
        return ends;
    };
    const auto remove = [&](const std::string &first, const std::string &last) {
        Tell(CHANGE, Range(first, last, DELETE));
        return answered();
    };
    Push({Range("10.0.0.20", "10.0.1.19"), Range("10.0.0.100", "10.0.0.103"), Range("10.0.0.99", "10.0.0.100"),
          Range("10.0.0.100", "10.0.0.103"), Range("10.0.0.103", "10.0.0.100")});
    EXPECT_EQ(answered(), "0.20 0.99 0.100 0.103 0.104 1.19 ");
    EXPECT_EQ(remove("10.0.0.20", "10.0.1.19"), "0.99 0.100 0.103 ");
    EXPECT_EQ(remove("10.0.0.100", "10.0.0.103"), "0.99 0.100 ");  // which it had told twice
    EXPECT_EQ(remove("10.0.0.99", "10.0.0.100"), "");
}

TEST_F(Nat, AnnouncesItsAddressesInTheNetworksOfAnInterface)
{
    const board::Record announces = board::Record(9).U32(0, port.ifIndex).U8(8, 1);
    Push({Range("10.0.1.0", "10.0.9.9"), Range("10.0.0.251", "10.0.1.3"), Range("198.51.100.1", "198.51.100.9")});
    EXPECT_EQ(Announced(), 0u);
    device.Management().Create(ARP_SETTING_IF_NAT_ANNOUNCEMENTS, announces);
    EXPECT_EQ(Announced(), 500u);
    device.place.cpuLoad = 60;
    EXPECT_EQ(Announced(), 100u);
    EXPECT_NE(device.Show(ARP_MNT_GetNatGra, {"0"}).at(0).find("RemainNum   = 173"), std::string::npos);
    const std::vector<std::string> ranges = device.Show(ARP_MNT_GetNatPool, {"0"});
    ASSERT_EQ(ranges.size(), 1u);
    EXPECT_EQ(std::count(ranges[0].begin(), ranges[0].end(), '\n'), 3 * 5);
    device.place.cpuLoad = 10;
    EXPECT_EQ(Announced(), 768u + 5 - 600);
    EXPECT_EQ(Announced(), 0u);

    port.Down();
    port.Up();
    size_t seconds = 4;  // since the first announcement
    while (Announced() == 0 && seconds < 60) {
        seconds++;
    }
    EXPECT_EQ(seconds, 30u);
    port.Down();
    EXPECT_EQ(Announced(), 0u);
    port.Up();
    Device::Pass(30s);
    device.ExpectCleanEnd();  // while it announces
}

}  // namespace
