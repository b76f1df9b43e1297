/*
 * Checks when alarms about full tables, interface limits, static hosts and MAC conflicts are
 * raised, repeated and cleared. The tests drive a simulated device with packets, settings and its
 * clock, or call the alarm functions directly, and then take the reports from its journal. Trail
 * turns these into a row of + and -. Taking a report removes it, so a check sees only what came
 * since the last one for the same alarm, and adding or dropping a check changes what the next one
 * finds. SmallTable gives the first two tests a table that few hosts can fill.
 */
#include "frame/memory.h"
#include "host_distributor.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "protocol/address_claims.h"
#include "protocol/entry_thresholds.h"
#include "ssp_board.h"
#include "statistics/arp_bas_log.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"
#include "tunnel_service.h"
#include "statistics/alarms.h"
#include "management/command_classes.h"

namespace {

using namespace lab;

std::vector<board::Report> TakeAlarms(board::Instance &device, uint32_t id)
{
    return device.Part<board::Journal>().Take(id);
}

/// Which alarms were raised (+) and cleared (-).
std::string Trail(board::Instance &device, uint32_t id)
{
    std::string trail;
    for (const board::Report &alarm : TakeAlarms(device, id)) {
        trail += alarm.kind == board::Report::ALARM ? '+' : '-';
    }
    return trail;
}

/// A device with room for 90 learnt and 10 static hosts.
struct SmallTable : Bridge {
    // Entries last a day, so that none expires while the tests let hours pass.
    SmallTable() : Bridge(Plan{.expireTime = 86'400, .partners = {ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_NVO3}})
    {
        using settings::ProductItem;
        Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = ProductItem::MOST_LEARNT, .value = 90});
        Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = ProductItem::MOST_STATIC, .value = 10});
        port = AddInterface({.address = "10.0.0.1/24"});
    }

    /// Hears or forgets hosts until it has so many.
    void Learn(uint32_t count)
    {
        constexpr uint32_t ONE = 1;
        while (learnt < count) {
            port.Receive(Request({"10.0.0." + std::to_string(10 + learnt++), "02:00:00:00:00:07"}, "10.0.0.1"));
        }
        while (learnt > count) {
            const uint32_t ip = Ip("10.0.0.10") + --learnt;
            Management().Act(ARP_COMMAND_RESET, board::Record().U32(28, ONE).U32(100, ip).U32(120, 0xFFFFFFFF));
            Pass(2s);
        }
    }

    // A placeholder until the constructor has set the limits and added the interface.
    Port port{*this, 0};
    uint32_t learnt = 0;
};

TEST(Alarms, OfTooManyEntriesAreRaisedAgainWhileTheyLast)
{
    SmallTable device;
    // There is room for 90 + 10 = 100 entries, and the alarm for the whole table begins at 80.
    device.Learn(79);
    device.Pass(1h);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "");
    device.Learn(80);
    device.Pass(1h);
    const auto alarms = TakeAlarms(device, ARP_ALARM_TABLE_FULL);
    // Repeats are six minutes apart, so an hour holds ten of them besides the first alarm.
    ASSERT_EQ(alarms.size(), 11u);  // at once, and at the first minute after five
    EXPECT_EQ(alarms[10].arguments, (std::vector<std::string>{"0", "", "80", "80", "0"}));
    // The alarm ends at 70, and no repeat may follow in the next hour.
    device.Learn(70);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "-");
    device.Pass(1h);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "");
    device.Learn(90);
    using settings::ProductItem;
    // The higher limit ends both alarms without any host going: 90 entries are few where there is
    // room for 130 + 10.
    device.Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = ProductItem::MOST_LEARNT, .value = 130});
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "+-");
    EXPECT_EQ(Trail(device, ARP_ALARM_LEARNT_FULL), "+-");
}

TEST(Alarms, OfTooManyEntriesBeginAndEndAtTheirOwnCounts)
{
    // Rows build on each other, and their texts hold only what changed since the row before. In
    // all, learnt and static hosts count: the alarm begins at 79 + 1 = 80 and ends at 69 + 1 = 70.
    // The other alarm counts learnt and control hosts: it begins at 79 + 11 = 90 and ends at 74 +
    // 11 = 85, but not yet at 86.
    const struct {
        const char *what;
        uint32_t learnt, fixed, control;
        const char *inAll, *dynamic;
    } cases[] = {
        {"just below", 78, 0, 11, "", ""},
        {"control ones count among the learnt ones", 79, 0, 11, "", "+"},
        {"static ones count in all", 79, 1, 11, "+", ""},
        {"not enough went", 75, 1, 11, "", ""},
        {"enough for the learnt ones went", 74, 1, 11, "", "-"},
        {"not enough went in all", 70, 1, 11, "", ""},
        {"enough went", 69, 1, 11, "-", ""},
    };
    uint32_t configured = 0;
    SmallTable device;
    // Distributor, tunnel and gateway are needed for control entries, which Learn cannot make.
    HostDistributor service(device);
    TunnelService tunnels(device);
    service.Start();
    device.Management().Set(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1")});
    device.Set({.suppress = true});
    device.BindVni();
    const Port gateway = device.AddGateway();
    device.Management().Set(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = gateway.ifIndex, .controlEntries = true});
    tunnels.Add({"198.51.100.1", "198.51.100.2", {VNI}});
    device.Pass(10s);
    for (const auto &test : cases) {
        // Adds only what is missing, so the eleven hosts are told in the first row and stay for
        // the others.
        while (service.hosts.size() < test.control) {
            const std::string ip = "192.0.2." + std::to_string(10 + service.hosts.size());
            service.Tell(ip,
                         {.mac = "02:00:00:00:00:07", .bdId = 0, .behind = HostDistributor::OutPath(ARP_HOST_CONTROL)});
        }
        device.Learn(test.learnt);
        if (test.fixed > configured) {
            configured++;
            // Lies above the addresses that Learn gives out, so the static host does not replace a
            // learnt one.
            device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip("10.0.0.250")});
        }
        device.Pass(1s);
        EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), test.inAll) << test.what;
        EXPECT_EQ(Trail(device, ARP_ALARM_LEARNT_FULL), test.dynamic) << test.what;
    }
}

TEST(Alarms, OfAnInterfaceLimitLastWhileOneOfItsLimitsIsNearlyReached)
{
    constexpr uint32_t MEMBER = 101, HOSTS = 8;
    constexpr uint16_t VLAN = 5;
    const std::string fewer = "- Reduce the number of learned ARP entries to the specified range",
                      off = "- Disable the alarm function",
                      more = "- Increase the maximum number of ARP entries that an interface can learn";
    // Eight hosts stay learnt while the limits change. 80 percent of 10 is 8, which raises the
    // alarm; 90 percent is 9, which ends it. 3 percent of 200 is 6, still reached, so the alarm
    // ends and begins again, while 3 percent of 300 is 9. The limit with vlanId 0 and that of the
    // VLAN share one alarm, which lasts while either is nearly reached.
    const struct {
        const char *what;
        uint16_t vlanId;
        uint32_t limit, percent;  // no limit: it is deleted
        std::string alarms;
        bool lasts;
    } steps[] = {
        {"a limit that leaves room", 0, 11, 80, "", false},
        {"a lower one", 0, 10, 80, "+", true},
        {"still near it", 0, 10, 84, "", true},
        {"a higher percentage", 0, 10, 90, fewer, false},
        {"a percentage without room below it", 0, 10, 3, "+", true},
        {"a limit that isn't high enough", 0, 200, 3, more + "+", true},
        {"one that is", 0, 300, 3, more, false},
        {"reached", 0, 8, 100, "+", true},
        {"switched off", 0, 8, 0, off, false},
        {"switched on again", 0, 8, 100, "+", true},
        {"a VLAN with room", VLAN, 100, 80, "", true},
        {"its alarm is switched off", VLAN, 100, 0, "", true},
        {"its limit goes", VLAN, 0, 0, "", true},
        {"a VLAN without room", VLAN, 8, 100, "", true},
        {"the other limit goes", 0, 0, 0, "", true},
        {"the last one goes", VLAN, 0, 0, off, false},
        {"a new one", 0, 8, 100, "+", true},
    };
    Bridge device({.expireTime = 86'400, .partners = {ARP_COMP_TYPE_VSTM}});
    device.Set({});
    device.AddMember(MEMBER);
    const uint32_t gateway = device.AddGateway().ifIndex;
    const auto hear = [&](uint32_t host) {
        Packet packet = Request({"192.0.2." + std::to_string(host), "02:00:00:00:00:07"}, "192.0.2.1");
        packet.outerVlan = VLAN;
        device.Say(MEMBER, packet, gateway);
    };
    const auto alarms = [&] {
        std::string all;
        for (const board::Report &alarm : TakeAlarms(device, ARP_ALARM_INTERFACE_FULL)) {
            // The fourth argument of a clearing is its reason, which tells a raised limit from a
            // switched-off alarm or fewer entries.
            all += alarm.kind == board::Report::ALARM ? "+" : "- " + alarm.arguments[3];
        }
        return all;
    };
    for (uint32_t host = 10; host < 10 + HOSTS; host++) {
        hear(host);
    }
    for (const auto &step : steps) {
        board::Record limit(24);
        limit.U32(0, gateway).U32(4, step.limit).U16(8, step.vlanId).U16(10, step.vlanId).U32(20, step.percent);
        step.limit ? device.Management().Create(ARP_SETTING_IF_LIMIT, limit)
                   : device.Management().Delete(ARP_SETTING_IF_LIMIT, limit);
        // The change has to show at once. The five minutes after it then hold one repeat if the
        // alarm lasts, and nothing otherwise.
        EXPECT_EQ(alarms(), step.alarms) << step.what;
        device.Pass(5min);
        EXPECT_EQ(alarms(), step.lasts ? "+" : "") << step.what;
    }
    // Seven hosts are left under a limit of 8 at 100 percent, which ends the alarm. The host that
    // comes back raises it again.
    device.Management().Act(ARP_COMMAND_RESET, board::Record().U32(28, 1).U32(100, Ip("192.0.2.10")).U32(120, ~0u));
    device.Pass(2s);
    EXPECT_EQ(alarms(), fewer);
    hear(10);
    EXPECT_EQ(alarms(), "+");
}

TEST(Alarms, OfAStaticEntrySeenElsewhereLastUntilItIsRightOrQuiet)
{
    Device device;
    // The entry is not put into the device's table; the alarm functions are handed it directly,
    // with only its key and MAC set.
    ARP_TBL_ENTRY entry{.key = {.IpAddr = 0x0A000007}, .MacAddr = {{2, 7}}};
    const auto see = [&](const ARP_MAC &mac) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_MacMismatchAdd(&entry, mac, ctx); });
    };
    const auto configure = [&](const ARP_MAC &mac) {
        entry.MacAddr = mac;
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_MacMismatchForStaticModify(&entry, ctx); });
    };
    // The second MAC raises no further alarm but replaces the first as the one last seen.
    // Configuring 8 therefore leaves the alarm standing, and configuring 9 ends it.
    see({{2, 8}});
    see({{2, 9}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
    configure({{2, 8}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
    configure({{2, 9}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "-");

    see({{2, 8}});
    // One alarm at once and one in each of 29 minutes make 30. With no further sighting the alarm
    // ends within the next two minutes, and after that nothing more is sent.
    board::Advance(29 * 60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), std::string(30, '+'));  // at once, and every minute
    board::Advance(2 * 60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS).back(), '-');
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "");
}

TEST(Alarms, OfAStaticHostEndWhenItsNewInterfaceIsMissing)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    settings::StaticHost host{.ip = Ip("192.0.2.7"), .mac = Mac("02:00:00:00:00:07"), .ifIndex = port.ifIndex};
    device.Management().Create(ARP_SETTING_STATIC_HOST, host);
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:08"}, "192.0.2.1"));
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
    // Creating the host again changes it. There is no interface 99, so the entry goes, and its
    // alarm must not outlive it.
    host.ifIndex = 99;
    device.Management().Create(ARP_SETTING_STATIC_HOST, host);
    EXPECT_EQ(device.Entry("192.0.2.7"), nullptr);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS).back(), '-');
}

TEST(Alarms, OfAStaticHostDontCountThePacketsOfWhoSendsTwoMacs)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    const std::string right = "02:00:00:00:00:07", wrong = "02:00:00:00:00:08";
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.7"), .mac = Mac(right), .ifIndex = port.ifIndex});
    // No time passes in the loop, so twenty packets with alternating MACs give one alarm and one
    // clearing instead of ten of each. A second later the wrong MAC counts again.
    for (int i = 0; i < 10; i++) {
        port.Receive(Request({"192.0.2.7", wrong}, "192.0.2.1"));
        port.Receive(Request({"192.0.2.7", right}, "192.0.2.1"));
    }
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+-");
    device.Pass(1s);
    port.Receive(Request({"192.0.2.7", wrong}, "192.0.2.1"));
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
}

TEST(Alarms, ThatThePlatformRefusesAreTriedAgainEveryMinute)
{
    constexpr uint32_t CONFLICT = 0x8590002;
    Device device;
    // State of the first conflict kept, or 0xFF if there is none, so that a lost record fails the
    // test instead of being read through null.
    const auto state = [&](const char *what) {
        const ARP_MAC_CONFLICT_NODE *conflict =
            ARP_LIST_First<&ARP_MAC_CONFLICT_NODE::link>(device.Context()->log->conflicts[ARP_CONFLICT_MAC_IP].records);
        EXPECT_TRUE(conflict) << what;
        return conflict ? conflict->state : 0xFF;
    };
    // Put in by hand, in the state of a conflict whose alarm was refused. The next minute has to
    // raise it.
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_ALARM_KeepConflict({.kind = ARP_CONFLICT_MAC_IP, .ifIndex = 7}, ctx)->state = ARP_CONFLICT_NOT_RAISED;
    });
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, CONFLICT), "+");
    EXPECT_EQ(state("raised"), ARP_CONFLICT_RAISED);
    // The conflict runs out within the ten minutes, but its clearing is refused as well. The
    // record has to stay until the clearing gets through, since nothing else remembers that the
    // alarm still stands; only then is it dropped.
    device.Refuse({.call = "FM_Alarm", .subject = CONFLICT, .times = board::ALWAYS});
    board::Advance(10 * 60'000);
    EXPECT_EQ(state("over"), ARP_CONFLICT_NOT_CLEARED);
    device.Allow();
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, CONFLICT), "-");
    EXPECT_EQ(device.Context()->log->conflicts[ARP_CONFLICT_MAC_IP].records.count, 0u);
}

}  // namespace
