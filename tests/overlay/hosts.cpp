// How long bridge domains remember hosts, and what happens when hosts move.

#include <algorithm>

#include "host_distributor.h"
#include "qmb_board.h"
#include "interface/arp_bas_pv.h"
#include "management/query_classes.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;
using Texts = std::vector<std::string>;

// The last part of each address and MAC is how the expected texts name a host: "who has .7, to 07"
// is a request for HOST's address sent to HOST's own MAC. New hosts in these tests need endings
// that differ from these.
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};
constexpr uint32_t PORT = 101, OTHER_PORT = 102, ASKING_PRODUCT = 1;

/// The host-route service, once a device listens to it.
struct Elsewhere : HostDistributor {
    explicit Elsewhere(Device &device) : HostDistributor(device)
    {
        // The service goes down and comes up again while the device is already running, and the
        // second that follows gives the device time to connect. Without it a Tell() right after
        // construction could come before anybody listens.
        Crash();
        Start();
        Device::Pass(1s);
    }
};

// A domain that proxies for its hosts and has already heard HOST on PORT when the constructor
// returns. The tests therefore start with Knows() being true, and the time that HOST has left
// counts from construction.
struct Proxy : Bridge {
    explicit Proxy(uint32_t productType = 0) : Bridge(productType)
    {
        // Speak() comes last, so that HOST is heard by a domain that is already a proxy and
        // already has PORT as a member.
        Set({.l2Proxy = true});
        AddMember(PORT);
        AddMember(OTHER_PORT);
        Speak();
    }

    void Speak(uint32_t port = PORT)
    {
        // No host here owns .99, so the request serves just to make the sender known. Heard() then
        // takes away what the domain sent because of it, and a later Heard() returns nothing but
        // the effects of later steps.
        Say(port, Request(HOST, "192.0.2.99"));
        Heard();
    }

    bool Knows()
    {
        // A host that the service announced counts as known too. Tests that care whether it is
        // here or behind another device look at ucHostType as well.
        return Host(HOST.ip) != nullptr;
    }
};

// Traces the lifetime from both sides. 890 s of silence are survived twice, 1780 s in all, which
// works because Speak() in between starts the time anew.
TEST(BridgeDomainHosts, LiveAsLongAsTheySaySomething)
{
    Proxy bridge;
    Device::Pass(890s);
    EXPECT_TRUE(bridge.Knows());
    bridge.Speak();
    Device::Pass(890s);
    EXPECT_TRUE(bridge.Knows());

    // HOST has been silent for 890 s here, so the next 20 s take it to 910 s, past its lifetime of
    // about 900 s. It stays because of the CPU level, and goes within 905 s once the level is back
    // at 1.
    board::TellCpuLevel(bridge, 2);
    Device::Pass(20s);
    EXPECT_TRUE(bridge.Knows());  // nobody goes while the device is too busy to listen
    board::TellCpuLevel(bridge, 1);
    Device::Pass(905s);
    EXPECT_FALSE(bridge.Knows());

    // A lifetime of 0 means that hosts don't age, hence the whole day. The change to 30 s then
    // applies to a host that is already known: it is gone 32 s later without having spoken again.
    bridge.SetHosts(0);
    bridge.Speak();
    Device::Pass(24h);
    EXPECT_TRUE(bridge.Knows());
    bridge.SetHosts(30);
    Device::Pass(32s);
    EXPECT_FALSE(bridge.Knows());
    bridge.ExpectCleanEnd();
}

// The probe goes out by 897 s of silence and the host goes by 903 s. Speaking after the first
// probe starts the whole time anew: 100 s and 797 s later, 897 s in all, there is a second probe,
// and 6 s after that the unanswered host is gone.
TEST(BridgeDomainHosts, AreProbedBeforeTheyGoWhereTheProductCan)
{
    Proxy bridge(ASKING_PRODUCT);
    Device::Pass(897s);
    EXPECT_EQ(bridge.Heard(), Texts{"who has .7, to 07"});
    bridge.Speak();
    Device::Pass(100s);
    EXPECT_TRUE(bridge.Knows());
    Device::Pass(797s);
    EXPECT_EQ(bridge.Heard(), Texts{"who has .7, to 07"});
    EXPECT_TRUE(bridge.Knows());
    Device::Pass(6s);
    EXPECT_FALSE(bridge.Knows());
}

// A host may go because it didn't answer, but not because the question could never be sent. This
// is tried for the probe at the end of its age and for the probes of a gateway, the latter with
// and without the constant rate.
TEST(BridgeDomainHosts, StayWhileNobodyCanBeProbed)
{
    enum Asker { THEIR_AGE, GATEWAY, GATEWAY_AT_A_CONSTANT_RATE };
    for (const Asker asker : {THEIR_AGE, GATEWAY, GATEWAY_AT_A_CONSTANT_RATE}) {
        Proxy bridge(asker == THEIR_AGE ? ASKING_PRODUCT : 0);
        bridge.Management().Create(ARP_SETTING_VR_ARP,
                                   board::Record(70).U8(48, asker == GATEWAY_AT_A_CONSTANT_RATE).U16(49, 10));
        // With every allocation refused no probe can be built, however often the device tries
        // again. Allow() below ends that, and from then on silence counts against the host.
        bridge.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
        if (asker != THEIR_AGE) {
            Port gateway = bridge.AddGateway();
            // Coming up is what makes a gateway probe the hosts of its domain, so it is taken down
            // and brought up again while the allocations are refused.
            gateway.Down();
            Device::Pass(1s);
            gateway.Up();
        }
        // 20 minutes are 1200 s, well beyond the lifetime of about 900 s. A host whose age alone
        // decided would be gone by now.
        Device::Pass(20min);
        EXPECT_TRUE(bridge.Knows()) << asker;
        bridge.Allow();
        Device::Pass(20min);
        EXPECT_FALSE(bridge.Knows()) << asker;
    }
}

// The port that goes down must be the host's own: losing OTHER_PORT changes nothing for HOST. A
// port that goes down gets a second to take effect, whereas removing the member takes its hosts
// away before the call returns.
TEST(BridgeDomainHosts, GoWithTheirPort)
{
    Proxy bridge;
    bridge.interfaces.SetState(OTHER_PORT, false);
    Device::Pass(1s);
    EXPECT_TRUE(bridge.Knows());
    bridge.interfaces.SetState(PORT, false);
    Device::Pass(1s);
    EXPECT_FALSE(bridge.Knows());

    bridge.interfaces.SetState(PORT, true);
    Device::Pass(1s);
    bridge.Speak();
    EXPECT_TRUE(bridge.Knows());
    bridge.RemoveMember(PORT);
    EXPECT_FALSE(bridge.Knows());
    bridge.ExpectCleanEnd();
}

/// What becomes of a port's VLAN matters to a host only while it is there.
TEST(BridgeDomainHosts, GoWithTheirVlanUnlessTheyMoved)
{
    constexpr uint16_t VLAN = 20;
    // The last case repeats the move on the product that asks a host at its old place when it is
    // announced elsewhere. That question stays unanswered here, and the announcement must still
    // hold.
    const struct {
        uint32_t product;
        bool moves;
    } cases[] = {{0, false}, {0, true}, {ASKING_PRODUCT, true}};
    for (const auto &[product, moves] : cases) {
        Proxy bridge(product);
        Elsewhere service(bridge);
        bridge.BindVlan(VLAN);
        bridge.interfaces.JoinVlan(PORT, VLAN, ARP_PV_FORWARDING);
        Device::Pass(1s);
        Packet tagged = Request(HOST, "192.0.2.99");
        tagged.outerVlan = VLAN;
        // The constructor let HOST speak without a tag. Now it speaks with one, so that the VLAN
        // it was last heard in is the one that PORT is about to leave.
        bridge.Say(PORT, tagged);
        if (moves) {
            service.Tell(HOST.ip, {.mac = HOST.mac});
        }
        bridge.interfaces.LeaveVlan(PORT, VLAN);
        Device::Pass(1s);
        // A host that was announced elsewhere in the meantime no longer depends on PORT and its
        // VLAN, so it stays exactly in the cases where it moved.
        EXPECT_EQ(bridge.Knows(), moves) << product;
        bridge.ExpectCleanEnd();
    }
}

/// A gateway that comes up takes over the hosts that answer it.
TEST(BridgeDomainHosts, AreProbedByTheirGateway)
{
    Proxy bridge;
    bridge.Say(OTHER_PORT, Request(OTHER, "192.0.2.99"));
    Port gateway = bridge.AddGateway();
    gateway.Down();
    Device::Pass(5s);
    gateway.Up();
    // 100 ms are too short for the gateway to ask anybody. Going down again must leave the hosts
    // with the domain, rather than lose them halfway through the takeover.
    Device::Pass(100ms);
    gateway.Down();
    Device::Pass(5s);
    EXPECT_TRUE(bridge.Knows());  // it was gone before it could ask
    bridge.Heard();
    gateway.Up();
    Device::Pass(1100ms);
    // The answer is addressed to the gateway's own address and MAC and arrives on its interface.
    // HOST then changes tables: Host() no longer finds it, while Entry() has it with the same MAC.
    bridge.Say(PORT, Reply(HOST, {"192.0.2.1", "02:00:00:00:00:01"}), gateway.ifIndex);
    Device::Pass(5s);
    EXPECT_EQ(bridge.Host(HOST.ip), nullptr);
    ASSERT_NE(bridge.Entry(HOST.ip), nullptr);
    EXPECT_EQ(bridge.Entry(HOST.ip)->MacAddr, Mac(HOST.mac));
    EXPECT_EQ(bridge.Host(OTHER.ip), nullptr);  // silent
    const Texts heard = bridge.Heard();
    // A silent host is asked three times, twice at the MAC it was known by and once by broadcast,
    // before it is given up.
    EXPECT_EQ(std::ranges::count(heard, "who has .8, to 08"), 2);
    EXPECT_EQ(std::ranges::count(heard, "who has .8, to ff"), 1);
    bridge.ExpectCleanEnd();
}

/// The gateway went to another domain, and was still handed packets of this one.
TEST(BridgeDomainHosts, AreLearntWhateverTheGatewayOfAnotherDomainKnows)
{
    Bridge bridge;
    const Port gateway = bridge.AddGateway();
    bridge.Management().Create(ARP_SETTING_DOMAIN_GATEWAY,
                               settings::DomainGateway{.ifIndex = gateway.ifIndex, .domain = BD + 1});
    bridge.AddMember(PORT);
    // The domain isn't a proxy yet, so this packet leaves an entry for HOST at the gateway. When
    // the same packet comes again after the proxy is switched on, that entry must not keep the
    // domain from learning HOST itself.
    bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
    ASSERT_NE(bridge.Entry(HOST.ip), nullptr);
    bridge.Set({.l2Proxy = true});
    bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
    EXPECT_NE(bridge.Host(HOST.ip), nullptr);
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomainHosts, MoveToOtherDevicesAndBack)
{
    Proxy bridge;
    Elsewhere service(bridge);
    // The announcement gives another MAC than the one HOST was heard with. The remote host
    // replaces the local one at once, and the proxy answers OTHER with the announced MAC, 77.
    service.Tell(HOST.ip, {.mac = "02:00:00:00:00:77"});
    ASSERT_TRUE(bridge.Knows());
    EXPECT_EQ(bridge.Host(HOST.ip)->ucHostType, ARP_HOST_REMOTE);
    bridge.Say(OTHER_PORT, Request(OTHER, HOST.ip));
    EXPECT_EQ(bridge.Heard(), Texts{".7 is at 77, to 08"});
    Device::Pass(20min);
    EXPECT_TRUE(bridge.Knows());  // the service tells when it goes

    // A packet from the host itself outweighs the announcement: the host is local again with its
    // own MAC. It also ages again, so 16 minutes, 960 s, are enough to lose it, while 20 minutes
    // did nothing to the remote host.
    bridge.Speak();
    EXPECT_EQ(bridge.Host(HOST.ip)->ucHostType, ARP_HOST_LOCAL);
    EXPECT_EQ(bridge.Host(HOST.ip)->MacAddr, Mac(HOST.mac));
    Device::Pass(16min);
    EXPECT_FALSE(bridge.Knows());
}

/// Where the product can ask, it asks at the old place, in case the host is still there.
TEST(BridgeDomainHosts, AnnouncedElsewhereAreProbedWhereTheyWere)
{
    Proxy bridge(ASKING_PRODUCT);
    Elsewhere service(bridge);
    service.Tell(HOST.ip, {.mac = "02:00:00:00:00:77"});
    EXPECT_EQ(bridge.Heard(), Texts{"who has .7, to 07"});
    EXPECT_EQ(bridge.Host(HOST.ip)->ucHostType, ARP_HOST_REMOTE);
    bridge.Say(PORT, Reply(HOST, {"0.0.0.0", "02:00:00:00:01:00"}));
    EXPECT_EQ(bridge.Host(HOST.ip)->ucHostType, ARP_HOST_LOCAL);
    EXPECT_EQ(bridge.Host(HOST.ip)->MacAddr, Mac(HOST.mac));
}

/// The gateway reaches a host behind another device by the entry that its announcement gives.
TEST(BridgeDomainHosts, OfOtherDevicesGetEntries)
{
    for (const Settings &settings : {Settings{.suppress = true}, Settings{.l2Proxy = true}}) {
        Bridge bridge;
        bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1")});
        bridge.Set(settings);
        bridge.BindVni();
        bridge.AddGateway();
        Elsewhere service(bridge);
        const auto redirect = [&](const std::string &vtep) {
            service.Tell(HOST.ip,
                         {.mac = HOST.mac, .vtep = vtep, .behind = HostDistributor::OutPath(ARP_HOST_REDIRECT)});
        };
        // Gives 0 where there is no entry, so that an expected 0 also covers the case in which
        // Entry() returns null.
        const auto type = [&] { return bridge.Entry(HOST.ip) ? bridge.Entry(HOST.ip)->key.ArpType : 0; };

        redirect("198.51.100.1");  // our own end
        EXPECT_EQ(type(), 0);
        redirect("198.51.100.2");
        ASSERT_EQ(type(), ARP_TBL_TYPE_RD);
        EXPECT_EQ(bridge.Entry(HOST.ip)->tunnel->TunnellDstIp, Ip("198.51.100.2"));
        EXPECT_EQ(bridge.Find()->redirectCount, 1u);

        // The same host announced without a redirect path loses its entry but stays known. It
        // changes from one count to the other: redirectCount falls to 0 and dynamicCount is 1.
        service.Tell(HOST.ip, {.mac = HOST.mac});
        EXPECT_EQ(type(), 0);
        EXPECT_EQ(bridge.Find()->redirectCount, 0u);
        EXPECT_EQ(bridge.Find()->dynamicCount, 1u);

        redirect("198.51.100.2");
        const auto withdraw = [&](uint8_t kind) {
            // The service's record is replaced before it is withdrawn, so that the withdrawal is
            // for a host of the given kind. One of another kind than the device was told must
            // leave the redirect entry alone.
            service.hosts[HOST.ip] = {.mac = HOST.mac, .kind = kind};
            service.Withdraw(HOST.ip);
        };
        withdraw(ARP_HOST_LOCAL);  // another one
        EXPECT_EQ(type(), ARP_TBL_TYPE_RD);
        withdraw(ARP_HOST_REMOTE);
        EXPECT_EQ(bridge.Host(HOST.ip), nullptr);
        Device::Pass(30s);  // it may have come here: it is asked first
        EXPECT_EQ(type(), 0);
        bridge.ExpectCleanEnd();
    }
}

TEST(BridgeDomainHosts, ThatMovedToAnotherDeviceAreNotBackAfterARestart)
{
    // The host may be announced with the MAC that was heard here or with a new one. In both cases
    // the stored record has to go, or the restart would bring back an entry for a host that is no
    // longer here.
    for (const std::string &mac : {HOST.mac, std::string("02:00:00:00:00:77")}) {
        Bridge bridge;
        bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1")});
        bridge.Set(Settings{.suppress = true});
        bridge.BindVni();
        const Port gateway = bridge.AddGateway();
        Elsewhere service(bridge);
        const auto stored = [&] { return bridge.Part<board::WarmStore>().tables["ARP_CACHE_DATA"].records.size(); };
        bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
        Device::Pass(2s);
        EXPECT_EQ(stored(), 1u) << mac;
        service.Tell(HOST.ip,
                     {.mac = mac, .vtep = "198.51.100.2", .behind = HostDistributor::OutPath(ARP_HOST_REDIRECT)});
        Device::Pass(2s);
        ASSERT_EQ(bridge.Entry(HOST.ip)->key.ArpType, ARP_TBL_TYPE_RD) << mac;
        EXPECT_EQ(stored(), 0u) << mac;
        service.Withdraw(HOST.ip);
        Device::Pass(1h);
        // By now the withdrawal and an hour have passed, so the store is the one place from which
        // an entry could still come back.
        bridge.Destroy();
        bridge.Start();
        EXPECT_FALSE(bridge.Entry(HOST.ip)) << mac;
    }
}

/// The gateway ends the redirect entries that it made itself. Until that is done, another device may ask for one.
TEST(BridgeDomainHosts, AreRedirectedAsTheyWereToldLast)
{
    for (const Settings &settings : {Settings{.suppress = true}, Settings{.l2Proxy = true}}) {
        Bridge bridge;
        bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1")});
        bridge.Set(settings);
        bridge.BindVni();
        const Port gateway = bridge.AddGateway();
        const auto redirectAll = [&](bool on) {
            bridge.Management().Set(ARP_SETTING_IF_ARP,
                                    settings::IfArp{.ifIndex = gateway.ifIndex, .redirectEntries = on});
        };
        // With this setting the gateway makes redirect entries by itself, even for a host that is
        // announced without a redirect path.
        redirectAll(true);
        Elsewhere service(bridge);
        service.Tell(HOST.ip, {.mac = HOST.mac, .learnt = ARP_HOST_LEARNT_FAR});
        ASSERT_NE(bridge.Entry(HOST.ip), nullptr);
        // The refused job holds up the removal of the gateway's own entries. The next
        // announcement, which asks for a redirect on behalf of another device, thus arrives while
        // the old entry is still there, and the late removal must not take it away.
        bridge.Refuse({.call = "ZEL_JOB_Create"});
        redirectAll(false);
        service.Tell(HOST.ip, {.mac = HOST.mac, .learnt = ARP_HOST_REDIRECTED_FAR});
        Device::Pass(10s);
        bridge.Management().Set(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.9")});
        Device::Pass(10s);
        EXPECT_NE(bridge.Entry(HOST.ip), nullptr) << settings.l2Proxy;
        bridge.ExpectCleanEnd();
    }
}

// Five moves raise the alarm if they are close enough together. The first four are 181 s old when
// the next four come, so they no longer count, and it takes one more move to reach five. About 600
// s without a move clear it: not yet after 590 s, but after 602 s.
TEST(BridgeDomainHosts, AreReportedWhenTheyKeepMoving)
{
    Proxy bridge;
    const auto alarms = [&] {
        std::string trail;  // raised (+) and cleared (-)
        for (const board::Report &alarm : bridge.Journal().Take(ARP_ALARM_HOST_MOVES)) {
            trail += alarm.kind == board::Report::ALARM ? '+' : '-';
        }
        return trail;
    };
    const auto move = [&](int times) {
        for (int i = 0; i < times; i++) {
            // HOST speaks on whichever port it isn't on, so every round is a real move. Host()
            // must find it, which holds because the longest pause here, 602 s, is shorter than its
            // lifetime.
            bridge.Speak(bridge.Host(HOST.ip)->uiOutIfIndex == PORT ? OTHER_PORT : PORT);
        }
    };
    move(4);
    Device::Pass(181s);
    move(4);
    EXPECT_EQ(alarms(), "");
    move(1);
    EXPECT_EQ(alarms(), "+");
    Device::Pass(590s);
    EXPECT_EQ(alarms(), "");
    Device::Pass(12s);
    EXPECT_EQ(alarms(), "-");
    move(5);
    EXPECT_EQ(alarms(), "+");
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomainHosts, HaveNotMovedWhenTheyAreConfiguredWithoutAPort)
{
    for (const bool hasInterface : {false, true}) {
        Bridge bridge;
        bridge.AddMember(PORT);
        const Port gateway = bridge.AddGateway();
        bridge.Say(PORT, Request(HOST, "192.0.2.1"), gateway.ifIndex);
        // Address and MAC are the learnt ones and no port is given, with or without an interface.
        // There is thus no port that could differ from PORT, and nothing to report.
        settings::StaticHost host{.ip = Ip(HOST.ip), .mac = Mac(HOST.mac)};
        if (hasInterface) {
            host.ifIndex = gateway.ifIndex;
            host.vlan = BD;
        }
        bridge.Management().Create(ARP_SETTING_STATIC_HOST, host);
        EXPECT_EQ(bridge.Journal().Take(ARP_ALARM_HOST_MOVES).size(), 0u) << hasInterface;
    }
}

/// Page by page the display has everything once.
TEST(BridgeDomainHosts, AreShown)
{
    constexpr uint32_t HOSTS = 1, REDIRECTS = 3, TOTAL = 0xFFFFFFFF;
    Proxy bridge;
    Elsewhere service(bridge);
    service.Tell(OTHER.ip, {.mac = OTHER.mac});
    bridge.AddGateway();
    const auto addresses = [&](uint32_t view, size_t records) {
        Texts shown;
        CMF_ATOM query{.classId = ARP_QUERY_DOMAIN_HOSTS, .conditions = {{1, view}, {2, 0u}, {3, BD}}};
        // A record takes 179 bytes, so the room decides how many fit on a page. With room for one,
        // the three hosts need three pages, joined by handing each answer's option back in the
        // next query. Ten pages are the limit, so that a display that never ends fails the
        // comparison instead of hanging the test.
        query.answer.room = records * 179;
        for (int pages = 0; pages < 10; pages++) {
            const CMF_ANSWER answer = bridge.Management().Ask(query);
            for (const board::Record &record : answer.records) {
                shown.push_back("." + std::to_string(record.U32(12) & 0xFF) + static_cast<char>(record.U8(38)));
            }
            if (answer.returnCode != board::MORE_FOLLOWS) {
                break;
            }
            query.option = answer.option;
        }
        return shown;
    };
    for (const size_t records : {1, 2, 100}) {
        // .1 is the gateway's own address, .7 was heard on PORT and .8 came from the service. The
        // gateway is among the hosts but not among the redirects, and the total below counts the
        // same three.
        EXPECT_EQ(addresses(HOSTS, records), (Texts{".1D", ".7D", ".8D"}));
        EXPECT_EQ(addresses(REDIRECTS, records), (Texts{".7R", ".8R"}));
    }
    const std::vector<board::Record> total =
        bridge.Management().Read(ARP_QUERY_DOMAIN_HOSTS, {{1, HOSTS}, {2, 0u}, {3, BD}, {15, TOTAL}});
    ASSERT_EQ(total.size(), 1u);
    EXPECT_EQ(total[0].U32(158), 3u);
}

}  // namespace
