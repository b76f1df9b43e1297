#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_limits.h"
#include "lab.h"
#include "protocol/entry_thresholds.h"
#include "ssp_board.h"
#include "statistics/arp_bas_log.h"
#include "statistics/limit_alarms.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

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

TEST(Alarms, OfTooManyEntriesAreRaisedAgainWhileTheyLast)
{
    Device device;
    ARP_COMP_CB &ctx = *device.Context();
    ctx.table->maxDynamic = 900;
    ctx.table->maxStatic = 100;
    ctx.table->dynamicCount = 601;
    ctx.table->staticCount = 100;
    board::Advance(3'600'000);
    EXPECT_EQ(TakeAlarms(device, 0x859200b).size(), 0u);  // was never raised

    ctx.log->exceedSecond = device.Run([](ARP_COMP_CB *) { return ARP_TIMER_PUB_GetCurSecond(); });
    board::Advance(3'600'000);
    const auto alarms = TakeAlarms(device, 0x859200b);
    ASSERT_EQ(alarms.size(), 10u);  // at the first minute after five
    EXPECT_EQ(alarms[0].arguments, (std::vector<std::string>{"0", "", "800", "601", "100"}));

    ctx.table->staticCount = 99;  // 70 percent: over
    board::Advance(3'600'000);
    EXPECT_EQ(TakeAlarms(device, 0x859200b).size(), 0u);
}

TEST(Alarms, OfTooManyEntriesBeginAndEndAtTheirOwnCounts)
{
    constexpr uint32_t IN_ALL = 0x859200b, DYNAMIC = 0x859202b;
    struct Counts {
        uint32_t dynamic, fixed, control;
    };
    const struct {
        const char *what;
        Counts counts;
        const char *inAll, *dynamic;
    } cases[] = {
        {"just below", {117'963, 0, 13'108}, "", ""},
        {"static ones count in all", {101'580, 16'384, 0}, "+", ""},
        {"control ones count among the dynamic ones", {101'580, 16'384, 29'492}, "", "+"},
        {"not enough went", {86'836, 16'384, 37'683}, "", ""},
        {"enough went", {86'835, 16'384, 37'683}, "-", "-"},
    };
    Device device;
    ARP_COMP_CB &ctx = *device.Context();
    ctx.table->maxDynamic = 131'072;
    ctx.table->maxStatic = 16'384;
    for (const auto &[what, counts, inAll, dynamic] : cases) {
        ctx.table->dynamicCount = counts.dynamic;
        ctx.table->staticCount = counts.fixed;
        ctx.table->controlCount = counts.control;
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_VR_SearchOrCreateVrNode(0, ctx);
            ARP_PROTOCOL_FUNC_AlarmExceedEntries(ctx);
            ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(0, ctx);
            ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ctx);
            ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ctx);
        });
        EXPECT_EQ(Trail(device, IN_ALL), inAll) << what;
        EXPECT_EQ(Trail(device, DYNAMIC), dynamic) << what;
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
        const auto alarms = TakeAlarms(device, 0x859201c);
        ASSERT_EQ(alarms.size(), test.code != 0) << test.what;
        if (test.code != 0) {
            EXPECT_EQ(alarms[0].kind, board::Report::ALARM_CLEARED) << test.what;
            EXPECT_EQ(alarms[0].numbers[0], test.code) << test.what;
            EXPECT_EQ(alarms[0].arguments[3], test.text) << test.what;
        }
        board::Advance(300'000);
        EXPECT_EQ(TakeAlarms(device, 0x859201c).size(), test.code == 0) << test.what;  // a lasting one is raised again
    }
}

TEST(Alarms, OfAStaticEntrySeenElsewhereLastUntilItIsRightOrQuiet)
{
    constexpr uint32_t MISMATCH = 0x8592008;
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
    EXPECT_EQ(Trail(device, MISMATCH), "+");
    configure({{2, 8}});
    EXPECT_EQ(Trail(device, MISMATCH), "+");
    configure({{2, 9}});
    EXPECT_EQ(Trail(device, MISMATCH), "-");

    see({{2, 8}});
    board::Advance(29 * 60'000);
    EXPECT_EQ(Trail(device, MISMATCH), std::string(30, '+'));  // at once, and every minute
    board::Advance(2 * 60'000);
    EXPECT_EQ(Trail(device, MISMATCH).back(), '-');
    board::Advance(60'000);
    EXPECT_EQ(Trail(device, MISMATCH), "");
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
