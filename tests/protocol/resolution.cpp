// How the device resolves addresses: what it answers, learns, asks and forgets.

#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "protocol/arp_bas_miss.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

const Host OWN{"192.0.2.1", "02:00:00:00:00:01"};
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};

Packet InFrame(Packet packet, const std::string &from, const std::string &to = BROADCAST)
{
    packet.from = from;
    packet.to = to;
    return packet;
}

/// A question of ours as it leaves: to everybody, or to the one MAC that is known.
Packet Asks(const std::string &ip, const std::string &mac = "")
{
    const bool isKnown = !mac.empty();
    return {.operation = 1,
            .sender = OWN,
            .target = {ip, isKnown ? mac : NO_MAC},
            .from = OWN.mac,
            .to = isKnown ? mac : BROADCAST};
}

struct Resolution : testing::Test {
    Device device{{.expireTime = 300, .partners = {ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});

    Resolution()
    {
        device.Pass(30s);  // until the interface has announced itself
        port.TakeSent();
    }

    /// The forwarding plane noticed something.
    void Notice(uint16_t type, const Wire &value)
    {
        Wire message;
        message.U16(static_cast<uint16_t>(20 + value.size())).U8(0).U8(23).U32(1).U32(0).U32(0);
        message.U16(type).U16(static_cast<uint16_t>(value.size())).Raw(value);
        device.Partner(ARP_COMP_TYPE_FES).Send(ARP_MSG_IID(ARP_SUBINTF_FES), message);
        board::Run();
    }

    /// It has traffic for an address without an entry.
    void Miss(const std::string &ip, uint8_t mode = 0)
    {
        Notice(1, Wire().U32(Ip(ip)).U32(port.ifIndex).U32(Ip(OTHER.ip)).U16(0).U8(mode).U8(0).U16(0).U16(0));
    }

    std::vector<Packet> Received(const Packet &packet)
    {
        port.Receive(packet);
        return port.TakeSent();
    }

    /// The entry of an address: its MAC, "asked" while it is incomplete, or "none".
    std::string Entry(const std::string &ip)
    {
        const ARP_TBL_ENTRY *entry = device.Entry(ip);
        return !entry ? "none" : entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE ? "asked" : Text(entry->MacAddr);
    }
};

using Packets = std::vector<Packet>;

TEST_F(Resolution, AnswersForItsOwnAddressAndLearnsTheAsker)
{
    const Packets answer{{.operation = 2, .sender = OWN, .target = HOST, .from = OWN.mac, .to = HOST.mac}};
    EXPECT_EQ(Received(Request(HOST, OWN.ip)), answer);
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
    EXPECT_EQ(Received(Request(HOST, OWN.ip)), answer);

    EXPECT_EQ(Received(Request(OTHER, HOST.ip)), Packets{});  // they talk among themselves
    EXPECT_EQ(Entry(OTHER.ip), "none");
    device.ExpectCleanEnd();
}

TEST_F(Resolution, CompletesAnEntryWithTheReply)
{
    Miss(HOST.ip);
    EXPECT_EQ(port.TakeSent(), Packets{Asks(HOST.ip)});
    EXPECT_EQ(Entry(HOST.ip), "asked");
    EXPECT_EQ(Received(Reply(HOST, OWN)), Packets{});
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);

    Miss(OWN.ip);
    EXPECT_EQ(port.TakeSent(), Packets{});
    device.Pass(60s);
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

TEST_F(Resolution, FollowsAHostToItsNewMac)
{
    const std::string newMac = "02:00:00:00:00:77";
    port.Receive(Request(HOST, OWN.ip));
    device.Pass(1s);
    port.Receive(Gratuitous({HOST.ip, newMac}));
    EXPECT_EQ(Entry(HOST.ip), newMac);
    device.Pass(1s);
    port.Receive(Request(HOST, OWN.ip));
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

/// What happens to a silent host, in seconds from now.
std::string Fate(Resolution &test, const Host &host)
{
    std::string fate;
    for (int second = 1; second < 1000; second++) {
        test.device.Pass(1s);
        for (const Packet &question : test.port.TakeSent()) {
            fate += std::to_string(second) + (question == Asks(host.ip, host.mac) ? " asked, "
                                              : question == Asks(host.ip)         ? " everybody asked, "
                                                                                  : " ?, ");
        }
        if (test.Entry(host.ip) == "none") {
            return fate + std::to_string(second) + " forgotten";
        }
    }
    return fate + "kept";
}

TEST_F(Resolution, AsksASilentHostThreeTimesAndForgetsIt)
{
    port.Receive(Request(HOST, OWN.ip));
    device.Pass(200s);
    port.Receive(Request(HOST, OWN.ip));  // heard of in between
    port.TakeSent();
    EXPECT_EQ(Fate(*this, HOST), "285 asked, 290 asked, 295 everybody asked, 300 forgotten");
}

TEST_F(Resolution, KeepsAHostThatAnswers)
{
    port.Receive(Request(HOST, OWN.ip));
    port.TakeSent();
    for (int second = 0; second < 1000; second++) {
        device.Pass(1s);
        for (const Packet &question : port.TakeSent()) {
            EXPECT_EQ(question, Asks(HOST.ip, HOST.mac));
            port.Receive(Reply(HOST, OWN));
        }
    }
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

TEST_F(Resolution, WaitsLongerForAnAddressThatKeepsMissing)
{
    std::vector<int> lives;
    for (int i = 0; i < 16; i++) {
        Miss(HOST.ip);
        EXPECT_EQ(port.TakeSent(), Packets{Asks(HOST.ip)});
        Miss(HOST.ip);  // asked for already
        EXPECT_EQ(port.TakeSent(), Packets{});
        int life = 0;
        for (; Entry(HOST.ip) == "asked"; life++) {
            device.Pass(1s);
        }
        lives.push_back(life);
    }
    EXPECT_EQ(lives, (std::vector<int>{3, 3, 3, 5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 60}));
    Miss(HOST.ip);
    port.Receive(Reply(HOST, OWN));
    device.Run([&](ARP_COMP_CB *ctx) { EXPECT_EQ(ctx->miss->penalties.count, 0u); });
}

TEST_F(Resolution, RemembersOnlySoManyMissingAddresses)
{
    constexpr uint32_t MAXIMUM = 131072, FIRST = 0x0A000001;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        for (uint32_t i = 0; i <= MAXIMUM; i++) {
            ARP_MISS_Amer_GetMissAmerceTime(ifnet, FIRST + i, ctx);
        }
        EXPECT_EQ(ctx->miss->penalties.count, MAXIMUM);
        EXPECT_FALSE(ARP_MISS_Amer_LookupNode(ifnet, FIRST, ctx));
        EXPECT_TRUE(ARP_MISS_Amer_LookupNode(ifnet, FIRST + 1, ctx));
    });
    device.ExpectCleanEnd();
}

TEST_F(Resolution, CountsEveryRefusalUnderItsOwnCode)
{
    const auto withCode = [](uint16_t operation) {
        Packet packet = Request(HOST, OWN.ip);
        packet.operation = operation;
        return packet;
    };
    const struct {
        Packet packet;
        uint32_t counter;
    } cases[] = {
        {withCode(3), ARP_PKT_STAT_CHKHEAD},
        {Request({HOST.ip, BROADCAST}, OWN.ip), ARP_PKT_STAT_CHKSRCMAC},
        {Request({HOST.ip, OWN.mac}, OWN.ip), ARP_PKT_STAT_CHKSRCMAC},
        {Request({"127.0.0.1", HOST.mac}, OWN.ip), ARP_PKT_STAT_CHKIP},
        {Request({"192.0.2.255", HOST.mac}, OWN.ip), ARP_PKT_STAT_IPNETORBROADCAST},
        {Request({"198.51.100.7", HOST.mac}, OWN.ip), ARP_PKT_STAT_IPNOTSAMENET},
        {Request({OWN.ip, HOST.mac}, OWN.ip), ARP_PKT_STAT_IPCONFLICT},
        {InFrame(Request(HOST, OWN.ip), HOST.mac, OTHER.mac), ARP_PKT_STAT_CHKMACVAL},
    };
    for (const auto &[packet, counter] : cases) {
        const ARP_PKT_STAT before = device.Context()->stat->pkt;
        EXPECT_EQ(Received(packet), Packets{}) << packet;
        EXPECT_EQ(Entry(packet.sender.ip), packet.sender.ip == OWN.ip ? OWN.mac : "none") << packet;
        for (uint32_t i = ARP_PKT_STAT_MALLOCALL; i < ARP_PKT_STAT_SNDGRATIS; i++) {
            EXPECT_EQ(device.Context()->stat->pkt.counter[i] - before.counter[i], i == counter) << packet << ", " << i;
        }
    }
}

}  // namespace
