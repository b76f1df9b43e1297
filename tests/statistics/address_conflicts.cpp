// Two hosts that use one address: what is reported and what is kept of it.

#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"
#include "management/query_classes.h"

namespace {

using namespace lab;

struct AddressConflicts : testing::Test {
    // Has to be declared before the port, which is made from it.
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    // Gives each CollideAgain a new MAC. It would wrap after 255; the longest test uses 201.
    uint8_t others = 0;

    AddressConflicts()
    {
        // Collisions between two remote hosts are reported only while this is set, and it is set
        // for each VR on its own.
        device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx)->remoteIpConflict = 1; });
    }

    static std::string Address(int host)
    {
        return "192.0.2." + std::to_string(host);
    }

    void Hear(int host, const std::string &mac)
    {
        port.Receive(Request({Address(host), mac}, "192.0.2.1"));
    }

    /// The host is known, and then another one speaks up.
    void Collide(int host)
    {
        Hear(host, "02:00:00:00:00:0a");
        Hear(host, "02:00:00:00:00:0b");
    }

    /// Yet another host speaks up.
    void CollideAgain(int host)
    {
        Hear(host, Text({{2, 0, 0, 1, ++others, 0}}));
    }

    // Taking the reports removes them, so each call counts those since the last one.
    size_t Traps()
    {
        return device.Journal().Take(ARP_LOG_ADDRESS_CONFLICT).size();
    }

    std::vector<board::Record> Tracks(const std::vector<board::Condition> &conditions = {})
    {
        return device.Management().Read(ARP_QUERY_IP_CONFLICTS, conditions);
    }
};

TEST_F(AddressConflicts, AreReportedWithBothHostsAndKept)
{
    Collide(7);
    const auto traps = device.Journal().Take(ARP_LOG_ADDRESS_CONFLICT);
    ASSERT_EQ(traps.size(), 1u);
    // The host that was known comes first, with its MAC at 1, and the newcomer second, at 5. The
    // reason is at 9.
    const auto &told = traps[0].arguments;
    ASSERT_EQ(told.size(), 11u);
    EXPECT_EQ(told[1], "0200-0000-000a");
    EXPECT_EQ(told[5], "0200-0000-000b");
    EXPECT_EQ(told[9], "Remote IP conflict");

    const auto tracks = Tracks();
    ASSERT_EQ(tracks.size(), 1u);
    const board::Record &track = tracks[0];
    // Fields are packed without gaps for alignment, so the count lies at 19 and the interface at
    // 27. The MACs end at bytes 48 and 54, which are enough to tell the two hosts apart.
    EXPECT_EQ(track.size(), 217u);
    EXPECT_EQ(track.U32(4), ARP_IP_CONFLICT_REMOTE);
    EXPECT_EQ(track.U32(8), Ip("192.0.2.7"));
    EXPECT_EQ(track.U32(19), 1u);
    EXPECT_EQ(track.U32(27), port.ifIndex);
    EXPECT_EQ(track[48], 0x0a);
    EXPECT_EQ(track[54], 0x0b);
    EXPECT_STREQ(reinterpret_cast<const char *>(&track[67]), "Remote IP conflict");
    device.ExpectCleanEnd();
}

TEST_F(AddressConflicts, AreNoneWhereAnAddressIsClaimedOpenlyOrByItsHost)
{
    // Three cases that report nothing: the same MAC again, another MAC that claims the address
    // with a gratuitous packet, and a collision while reports are switched off for the VR.
    Hear(7, "02:00:00:00:00:0a");
    Hear(7, "02:00:00:00:00:0a");
    port.Receive(Gratuitous({"192.0.2.7", "02:00:00:00:00:0b"}));
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_GetVrNode(0, ctx)->remoteIpConflict = 0; });
    Collide(8);
    EXPECT_EQ(Traps(), 0u);
    EXPECT_TRUE(Tracks().empty());
}

TEST_F(AddressConflicts, AreReportedAgainAfterTenMinutes)
{
    Collide(7);
    EXPECT_EQ(Traps(), 1u);
    // Sixty more collisions, the last at exactly 600 seconds, are held back and counted in the
    // field at 23. The one at 610 seconds is reported.
    for (int second = 10; second <= 600; second += 10) {
        device.Pass(10s);
        CollideAgain(7);
    }
    EXPECT_EQ(Traps(), 0u);
    EXPECT_EQ(Tracks().back().U32(23), 60u);
    device.Pass(10s);
    CollideAgain(7);
    EXPECT_EQ(Traps(), 1u);

    device.Pass(30min);  // long enough to be forgotten
    // With no address left to watch, the timer must be gone too. The next collision starts a new
    // count at 1.
    EXPECT_EQ(device.Context()->ipConflict->traps.count, 0u);
    EXPECT_EQ(device.Context()->ipConflict->timer, 0u);
    Collide(7);
    EXPECT_EQ(Traps(), 1u);
    EXPECT_EQ(Tracks().back().U32(19), 1u);
}

TEST_F(AddressConflicts, OfManyAddressesAreReportedTenAtATime)
{
    // Eleven addresses for ten places. The eleventh is neither reported nor recorded until places
    // are free again after 600 seconds.
    for (int host = 10; host <= 20; host++) {
        Collide(host);
    }
    EXPECT_EQ(Traps(), 10u);
    EXPECT_EQ(Tracks().size(), 10u);  // nothing is kept of the eleventh
    device.Pass(601s);
    Collide(20);
    EXPECT_EQ(Traps(), 1u);
}

TEST_F(AddressConflicts, AreReportedAgainAfterATimerWasRefused)
{
    const auto collideAll = [&] {
        for (int host = 10; host < 20; host++) {
            CollideAgain(host);
        }
    };
    // The first round makes the ten hosts known; the second collides with each of them and takes
    // all ten places.
    collideAll();
    collideAll();
    EXPECT_EQ(Traps(), 10u);
    // The places have to become free although timers are refused meanwhile, which the next ten
    // reports show. Those take all places again, so host 30 gets none, and host 31 gets one after
    // another 601 seconds.
    device.Refuse({.call = "APPTMR_CreateOnceTimer", .times = 100});
    device.Pass(606s);
    device.Allow();
    collideAll();
    EXPECT_EQ(Traps(), 10u);
    Collide(30);
    EXPECT_EQ(Traps(), 0u);
    device.Pass(601s);
    Collide(31);
    EXPECT_EQ(Traps(), 1u);
}

TEST_F(AddressConflicts, KeepTheLastTwoHundredSightingsAndTellThemInPages)
{
    Collide(7);
    Collide(8);
    // With the two collisions before and the one after, this makes 203 sightings, of which 200
    // stay. Gone are the first two of .7 and the first of .8, so .7 keeps numbers 3 to 201 and .8
    // keeps one.
    for (int i = 0; i < 200; i++) {
        CollideAgain(7);
    }
    CollideAgain(8);
    EXPECT_EQ(Tracks().size(), 200u);
    EXPECT_EQ(Tracks({{3, Ip("192.0.2.8")}}).size(), 1u);  // the first one made room

    CMF_ATOM query{.classId = ARP_QUERY_IP_CONFLICTS, .conditions = {{3, Ip("192.0.2.7")}}};
    // Room for 50 records of 217 bytes and a rest that is too small for another, so the 199
    // records need several pages.
    query.answer.room = 217 * 50 + 9;
    std::vector<uint32_t> counts;
    for (bool more = true; more;) {
        const CMF_ANSWER page = device.Management().Ask(query);
        for (const board::Record &track : page.records) {
            counts.push_back(track.U32(19));
        }
        more = page.returnCode == board::MORE_FOLLOWS;
        // Tells the next query where to go on; the loop relies on it to get past the first page.
        query.option = page.option;
    }
    ASSERT_EQ(counts.size(), 199u);
    for (size_t i = 0; i < counts.size(); i++) {
        EXPECT_EQ(counts[i], 3 + i);  // of 201
    }
}

TEST_F(AddressConflicts, LeaveTheLocalEndOfALayer2VpnItsEntryAndAreAnsweredAllTheSame)
{
    const Host edge{"192.0.2.7", "02:00:00:00:00:0a"}, stranger{edge.ip, "02:00:00:00:00:0b"};
    // Configures address and MAC of the local end and, at 14, the address that isAnswered asks
    // for.
    const auto configure = [&](const std::string &mac) {
        const ARP_MAC bytes = Mac(mac);
        device.Management().Set(ARP_SETTING_L2VPN_EDGES, board::Record(22)
                                                             .U32(0, port.ifIndex)
                                                             .U32(4, Ip(edge.ip))
                                                             .Raw(8, {bytes.byte, bytes.byte + 6})
                                                             .U32(14, Ip("198.51.100.9")));
    };
    device.Management().Create(ARP_SETTING_L2VPN_INTERWORKING, board::Record(6).U32(0, port.ifIndex).U8(4, 3).U8(5, 4));
    configure(edge.mac);
    // What was sent before is cleared, so the one packet that is expected belongs to this request.
    const auto isAnswered = [&](const Host &host) {
        port.TakeSent();
        port.Receive(Request(host, "198.51.100.9"));
        return port.TakeSent().size() == 1;
    };
    // The stranger has the address of the local end but another MAC: it is answered, yet no entry
    // is made for it.
    EXPECT_TRUE(isAnswered(stranger));
    EXPECT_FALSE(device.Entry(edge.ip));
    EXPECT_TRUE(isAnswered(edge));
    Device::Pass(2min);
    EXPECT_TRUE(isAnswered(stranger));
    // After its request, neither a reply nor a gratuitous packet of the stranger may take over the
    // entry of the configured end.
    port.Receive(Reply(stranger, {"192.0.2.1", "02:00:00:00:00:01"}));
    port.Receive(Gratuitous(stranger));
    EXPECT_EQ(Text(device.Entry(edge.ip)->MacAddr), edge.mac);
    for (int i = 1; i < 30; i++) {  // more than are reported in a while
        EXPECT_TRUE(isAnswered({"198.51.100." + std::to_string(i), stranger.mac})) << i;
    }
    // Once its MAC is the configured one, the former stranger gets the entry.
    configure(stranger.mac);
    EXPECT_TRUE(isAnswered(stranger));
    Device::Pass(1s);
    EXPECT_TRUE(isAnswered(stranger));
    EXPECT_EQ(Text(device.Entry(edge.ip)->MacAddr), stranger.mac);
}

TEST_F(AddressConflicts, TellHowTheyWereFound)
{
    const auto told = [&] {
        std::string all;
        for (const board::Report &trap : device.Journal().Take(ARP_LOG_ADDRESS_CONFLICT)) {
            all += trap.arguments.at(1) + " " + trap.arguments.at(5) + " " + trap.arguments.at(9) + " in " +
                   trap.arguments.at(10) + "\n";
        }
        return all;
    };
    device.Management().Set(ARP_SETTING_PRODUCT_WORD, settings::ProductWord{.word = ARP_SPEC_PROBE_DEFENCE});
    port.Receive(Request({"0.0.0.0", "02:00:00:00:00:0b"}, "192.0.2.1"));
    EXPECT_EQ(told(), "0200-0000-000b 0200-0000-000b Probe IP conflict in 0\n");

    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(3, ctx); });
    Port vpn = device.AddInterface({.address = "198.51.100.1/24", .vrId = 3});
    ARP_IFNET *ifnet = device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(vpn.ifIndex, ctx); });
    ARP_IF_CE_LOCAL ends{.IpInterworking = ARP_CE_INTERWORKING};
    ends.configured = ARP_CE_HAS_MAC | ARP_CE_HAS_IP;
    ends.LocalCeIp = Ip("198.51.100.7");
    ends.LocalCeMacAddr = Mac("02:00:00:00:00:0a");
    // The interface only points to this local struct, so the pointer is taken back before the
    // struct goes out of scope.
    ifnet->ceLocal = &ends;
    // The configured MAC is told as that of the first host, although that host has sent nothing.
    vpn.Receive(Request({"198.51.100.7", "02:00:00:00:00:0b"}, "198.51.100.9"));
    ifnet->ceLocal = nullptr;
    EXPECT_EQ(told(), "0200-0000-000a 0200-0000-000b Local-ce IP conflict in 3\n");
}

}  // namespace
