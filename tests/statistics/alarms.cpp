#include "frame/memory.h"
#include "host_distributor.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_limits.h"
#include "lab.h"
#include "protocol/address_claims.h"
#include "protocol/entry_thresholds.h"
#include "settings.h"
#include "ssp_board.h"
#include "statistics/arp_bas_log.h"
#include "statistics/limit_alarms.h"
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

    Port port{*this, 0};
    uint32_t learnt = 0;
};

TEST(Alarms, OfTooManyEntriesAreRaisedAgainWhileTheyLast)
{
    SmallTable device;
    device.Learn(79);
    device.Pass(1h);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "");
    device.Learn(80);
    device.Pass(1h);
    const auto alarms = TakeAlarms(device, ARP_ALARM_TABLE_FULL);
    ASSERT_EQ(alarms.size(), 11u);  // at once, and at the first minute after five
    EXPECT_EQ(alarms[10].arguments, (std::vector<std::string>{"0", "", "80", "80", "0"}));
    device.Learn(70);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "-");
    device.Pass(1h);
    EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), "");
}

TEST(Alarms, OfTooManyEntriesBeginAndEndAtTheirOwnCounts)
{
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
        while (service.hosts.size() < test.control) {
            const std::string ip = "192.0.2." + std::to_string(10 + service.hosts.size());
            service.Tell(ip,
                         {.mac = "02:00:00:00:00:07", .bdId = 0, .behind = HostDistributor::OutPath(ARP_HOST_CONTROL)});
        }
        device.Learn(test.learnt);
        if (test.fixed > configured) {
            configured++;
            device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip("10.0.0.250")});
        }
        device.Pass(1s);
        EXPECT_EQ(Trail(device, ARP_ALARM_TABLE_FULL), test.inAll) << test.what;
        EXPECT_EQ(Trail(device, ARP_ALARM_LEARNT_FULL), test.dynamic) << test.what;
    }
}

TEST(Alarms, OfAnInterfaceLimitEndWithTheirReason)
{
    const struct {
        const char *what;
        ARP_IF_TBL_LIMIT limit;
        uint32_t oldLimit;
        uint32_t code;  // 0: it stays
        const char *text;
    } cases[] = {
        {"still near the limit", {.limit = 100, .learntNum = 76, .alarmPercent = 80}, 100, 0, ""},
        {"enough entries went",
         {.limit = 100, .learntNum = 75, .alarmPercent = 80},
         100,
         1,
         "Reduce the number of learned ARP entries to the specified range"},
        {"a higher limit",
         {.limit = 200, .learntNum = 95, .alarmPercent = 80},
         100,
         3,
         "Increase the maximum number of ARP entries that an interface can learn"},
        {"a percentage without room below it", {.limit = 100, .learntNum = 1, .alarmPercent = 3}, 100, 0, ""},
    };
    for (auto test : cases) {
        Device device;
        device.Run([&](ARP_COMP_CB *ctx) {
            auto *alarm = ARP_New<ARP_IF_LIMIT_ALARM>(ARP_MEM_MAIN, ctx);
            alarm->ifIndex = 7;
            ARP_LIST_Add(ctx->log->limitAlarms, alarm->link);
            ARP_IFNET ifnet{};
            ifnet.IfIndex = 7;
            ARP_ALARM_ArpLimtParamChange(&test.limit, test.oldLimit, &ifnet, ctx);
        });
        const auto alarms = TakeAlarms(device, ARP_ALARM_INTERFACE_FULL);
        ASSERT_EQ(alarms.size(), test.code != 0) << test.what;
        if (test.code != 0) {
            EXPECT_EQ(alarms[0].kind, board::Report::ALARM_CLEARED) << test.what;
            EXPECT_EQ(alarms[0].numbers[0], test.code) << test.what;
            EXPECT_EQ(alarms[0].arguments[3], test.text) << test.what;
        }
        board::Advance(300'000);
        EXPECT_EQ(TakeAlarms(device, ARP_ALARM_INTERFACE_FULL).size(), test.code == 0)
            << test.what;  // a lasting one is raised again
    }
}

TEST(Alarms, OfAStaticEntrySeenElsewhereLastUntilItIsRightOrQuiet)
{
    Device device;
    ARP_TBL_ENTRY entry{.key = {.IpAddr = 0x0A000007}, .MacAddr = {{2, 7}}};
    const auto see = [&](const ARP_MAC &mac) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_MacMismatchAdd(&entry, mac, ctx); });
    };
    const auto configure = [&](const ARP_MAC &mac) {
        entry.MacAddr = mac;
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_MacMismatchForStaticModify(&entry, ctx); });
    };
    see({{2, 8}});
    see({{2, 9}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
    configure({{2, 8}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "+");
    configure({{2, 9}});
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "-");

    see({{2, 8}});
    board::Advance(29 * 60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), std::string(30, '+'));  // at once, and every minute
    board::Advance(2 * 60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS).back(), '-');
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, ARP_ALARM_STATIC_MAC_DIFFERS), "");
}

TEST(Alarms, OfAStaticHostDontCountThePacketsOfWhoSendsTwoMacs)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    const std::string right = "02:00:00:00:00:07", wrong = "02:00:00:00:00:08";
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.7"), .mac = Mac(right), .ifIndex = port.ifIndex});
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
    const auto state = [&](const char *what) {
        const ARP_MAC_CONFLICT_NODE *conflict =
            ARP_LIST_First<&ARP_MAC_CONFLICT_NODE::link>(device.Context()->log->conflicts[ARP_CONFLICT_MAC_IP].records);
        EXPECT_TRUE(conflict) << what;
        return conflict ? conflict->state : 0xFF;
    };
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_ALARM_KeepConflict({.kind = ARP_CONFLICT_MAC_IP, .ifIndex = 7}, ctx)->state = ARP_CONFLICT_NOT_RAISED;
    });
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, CONFLICT), "+");
    EXPECT_EQ(state("raised"), ARP_CONFLICT_RAISED);
    device.Refuse({.call = "FM_Alarm", .subject = CONFLICT, .times = board::ALWAYS});
    board::Advance(10 * 60'000);
    EXPECT_EQ(state("over"), ARP_CONFLICT_NOT_CLEARED);
    device.Allow();
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, CONFLICT), "-");
    EXPECT_EQ(device.Context()->log->conflicts[ARP_CONFLICT_MAC_IP].records.count, 0u);
}

}  // namespace
