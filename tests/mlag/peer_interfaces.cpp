// The M-LAG peer's own interfaces: packets for them are answered in its name, by whichever board is at work.

#include "diagnostics/show_mlag.h"
#include "mlag/pair.h"

namespace {

using namespace lab;

/// What the component between the devices tells of the M-LAG peer's interface in a VLAN.
struct PeerInterface {
    std::vector<std::string> ips = {"192.0.2.2"};
    std::string mac = "02:00:00:00:00:02";
    uint16_t status = 1;  // up
    uint32_t vlan = MlagDevice::VLAN;

    Wire Record() const
    {
        constexpr uint16_t IPS = 1, MAC = 3, STATUS = 4, SYNC_DATA = 8;
        Wire addresses;
        for (const std::string &ip : ips) {
            addresses.U32(Ip(ip)).U8(24).U8(1).U16(0);
        }
        const ARP_MAC bytes = Mac(mac);
        const Wire parts = Part(IPS, addresses)
                               .Raw(Part(MAC, Wire().Raw({bytes.byte, bytes.byte + sizeof bytes.byte}).U16(0)))
                               .Raw(Part(STATUS, Wire().U16(status).U16(0)));
        return Wire().U16(SYNC_DATA).U16(static_cast<uint16_t>(parts.size())).Raw(parts);
    }

private:
    Wire Part(uint16_t type, const Wire &value) const
    {
        const auto length = static_cast<uint16_t>(12 + value.size());
        return Wire().U16(type).U16(length).U32(0).U8(1).Raw({0, 0, 0}).U32(vlan).Raw(value);
    }
};

const PeerInterface GONE{.ips = {}, .mac = NO_MAC, .status = 0};

struct Half : MlagDevice {
    explicit Half(Plan plan = {}) : MlagDevice("192.0.2.1", "02:00:00:00:00:01", std::move(plan)) {}

    void TellOf(const PeerInterface &peer)
    {
        Tell(Message(ARP_DFS_MSG_REAL, peer.Record()));
        board::Run();
    }

    /// Who answers a host: "192.0.2.2 at 02:00:00:00:00:02", or nobody.
    std::string Ask(const std::string &ip, const std::string &to = BROADCAST)
    {
        Packet packet = Request({"192.0.2.7", "02:00:00:00:00:07"}, ip);
        packet.to = to;
        vlanIf.TakeSent();
        Hear(MLAG_PORT, packet);
        const std::vector<Packet> sent = vlanIf.TakeSent();
        return sent.empty() ? "nobody" : sent[0].sender.ip + " at " + sent[0].sender.mac;
    }

    std::string Known()
    {
        std::string text;
        for (const std::string &page : Show(ARP_MNT_GetDfsPeerInfo, {"0"})) {
            text += page;
        }
        return text;
    }
};

TEST(PeerInterfaces, AreAnsweredForWhileTheyAreUp)
{
    constexpr const char *PEER = "192.0.2.2 at 02:00:00:00:00:02";
    Half device;
    device.Open();
    Device::Pass(10s);
    EXPECT_EQ(device.Ask("192.0.2.2"), "nobody");
    device.TellOf({});
    EXPECT_EQ(device.Ask("192.0.2.2"), PEER);
    EXPECT_EQ(device.Ask("192.0.2.2", "02:00:00:00:00:02"), PEER);
    EXPECT_EQ(device.Ask("192.0.2.2", "02:00:00:00:00:03"), "nobody");
    EXPECT_EQ(device.Ask("192.0.2.3"), "nobody");
    EXPECT_EQ(device.Ask("192.0.2.1", "02:00:00:00:00:02"), "192.0.2.1 at 02:00:00:00:00:01");
    device.TellOf({.status = 2});
    EXPECT_EQ(device.Ask("192.0.2.2"), "nobody");
    device.ExpectCleanEnd();
}

TEST(PeerInterfaces, AreKnownToTheStandbyWhichTakesOver)
{
    Half first, second({.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY});
    const auto connect = [](Half &from, Half &to) {
        from.Peer(to.place.cid).onMessage = [&](const board::Message &message) {
            to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
        };
    };
    connect(first, second);
    connect(second, first);
    first.Open();
    Device::Pass(10s);
    first.TellOf({.ips = {"192.0.3.2", "192.0.3.3"}, .vlan = 11});
    first.Board().NewStandby(second.place.cid);
    Device::Pass(2s);
    EXPECT_NE(second.Known().find("VLAN     11       2"), std::string::npos);
    PeerInterface gone = GONE;
    gone.vlan = 11;
    first.TellOf(gone);
    first.TellOf({});
    Device::Pass(2s);
    EXPECT_EQ(second.Known(), first.Known());
    first.Board().StopPrimary();
    second.Board().BecomePrimary();
    board::Run();
    EXPECT_EQ(second.Ask("192.0.2.2"), "192.0.2.2 at 02:00:00:00:00:02");

    // What goes before the first board is back must not live on there.
    second.Open();
    Device::Pass(10s);
    second.TellOf(GONE);
    second.Board().NewStandby(first.place.cid);
    Device::Pass(2s);
    EXPECT_EQ(first.Known(), second.Known());
    EXPECT_EQ(first.Known().find("VLAN"), std::string::npos);
    first.ExpectCleanEnd();
    second.ExpectCleanEnd();
}

TEST(PeerInterfaces, AreShownInFullPages)
{
    Half device;
    device.Open();
    Device::Pass(10s);
    for (uint32_t vlan = 1; vlan <= 100; vlan++) {
        device.TellOf({.vlan = vlan});
    }
    EXPECT_EQ(device.Show(ARP_MNT_GetDfsPeerInfo, {"0"}).size(), 3u);
    const std::string all = device.Known();
    for (uint32_t vlan = 1; vlan <= 100; vlan++) {
        const ARP_Text<96> line("\n  %-9u VLAN     %-8u 1       0200-0000-0002 UP\r", vlan, vlan);
        EXPECT_NE(all.find(line.text), std::string::npos) << vlan;
    }
}

}  // namespace
