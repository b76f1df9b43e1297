// Counters, limits and kept records, as management asks for them.

#include "frame/list.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_limits.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "overlay/arp_bas_bd.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_anyway_proxy.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/arp_stat_trace_swift.h"
#include "management/query_classes.h"
#include "management/command_classes.h"

namespace {

using namespace lab;
using board::Condition;
using board::Record;

constexpr uint32_t ANY = 0xFFFFFFFF;
constexpr ZEL_SYSTIME NOON = {2026, 3, 4, 12, 5, 6};
const board::Bytes NOON_BYTES = {2026 & 0xFF, 2026 >> 8, 3, 4, 12, 5, 6};

struct RecordQueries : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"}),
         other = device.AddInterface({.address = "10.0.0.1/16"});

    RecordQueries()
    {
        port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        port.Receive(Request({"192.0.2.8", "02:00:00:00:00:08"}, "192.0.2.1"));
        other.Receive(Request({"10.0.0.7", "02:00:00:00:00:07"}, "10.0.0.1"));
    }

    /// The number at an offset of each record, asked for so many at a time.
    std::vector<uint32_t> Read(uint32_t classId, const std::vector<Condition> &conditions, size_t offset,
                               uint32_t number = 100, size_t room = 65'000)
    {
        std::vector<uint32_t> values;
        CMF_ANSWER page;
        do {
            page = device.Management().Ask({.classId = classId,
                                            .conditions = conditions,
                                            .number = number,
                                            .option = page.option,
                                            .answer = {.room = room}});
            for (const Record &record : page.records) {
                values.push_back(record.U32(offset));
            }
        } while (page.returnCode == board::MORE_FOLLOWS && values.size() < 50);
        return values;
    }

    Record One(uint32_t classId, const std::vector<Condition> &conditions)
    {
        const std::vector<Record> records = device.Management().Read(classId, conditions);
        EXPECT_EQ(records.size(), 1u);
        return records.empty() ? Record() : records[0];
    }
};

using Values = std::vector<uint32_t>;

TEST_F(RecordQueries, CountPacketsAndEntriesOfWhatIsNamed)
{
    const uint32_t first = port.ifIndex, second = other.ifIndex;
    const struct {
        uint32_t classId;
        std::vector<Condition> conditions;
        size_t offset;
        Values expected;
    } rows[] = {
        {ARP_QUERY_STATISTICS, {{28, 1u}, {25, first}}, 0, {2}},
        {ARP_QUERY_STATISTICS, {{28, 1u}}, 0, {2, 1}},
        {ARP_QUERY_STATISTICS, {{28, 1u}}, 116, {first, second}},
        {ARP_QUERY_STATISTICS, {{28, 1u}, {20, 5u}}, 0, {}},
        {ARP_QUERY_STATISTICS, {}, 112, {device.Context()->CompCid}},
        {ARP_QUERY_ENTRY_COUNTS, {{7, first}}, 0, {2}},
        {ARP_QUERY_ENTRY_COUNTS, {}, 0, {3}},
        {ARP_QUERY_ENTRY_COUNTS, {{10, 5u}}, 0, {0}},
        {ARP_QUERY_ENTRY_COUNTS, {{7, 99u}}, 0, {}},
        {ARP_QUERY_COUNTERS, {{1, 2u}}, 94, {3}},
        {ARP_QUERY_COUNTERS, {{1, 2u}, {8, first}}, 94, {2}},
        {ARP_QUERY_COUNTERS, {{1, 2u}, {8, 99u}}, 0, {}},
        {ARP_QUERY_COUNTERS, {{1, 2u}, {6, uint16_t{10}}}, 0, {}},
        {ARP_QUERY_COUNTERS, {{1, 1u}}, 0, {1}},
        {ARP_QUERY_IF_COUNTERS, {{1, first}}, 4, {2}},
        {ARP_QUERY_IF_COUNTERS, {{1, first}}, 28, {2}},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(Read(row.classId, row.conditions, row.offset), row.expected) << &row - rows;
        EXPECT_EQ(Read(row.classId, row.conditions, row.offset, 1), row.expected) << &row - rows;
    }
    EXPECT_EQ(Read(ARP_QUERY_STATISTICS, {{28, 1u}}, 0, 100, 300), (Values{2, 1}));  // the answer refuses the second
    EXPECT_NE(device.Management().Ask({.classId = ARP_QUERY_STATISTICS, .conditions = {{28, 1u}, {25, 99u}}}).result,
              0u);

    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(first, ctx);
        ifnet->pktStat->counter[ARP_PKT_STAT_RCVREQ] = ifnet->pktStat->counter[ARP_PKT_STAT_RCVREPLY] = ANY;
    });
    const Record sums = One(ARP_QUERY_IF_COUNTERS, {{1, first}});
    EXPECT_EQ(sums.U32(28), ANY - 1);
    EXPECT_EQ(sums.U32(32), 1u);
}

TEST_F(RecordQueries, ListTheLimitsOfInterfacesAndVlans)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        for (const uint32_t ifIndex : {port.ifIndex, other.ifIndex}) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
            ARP_IFNET_SetIfTblLimit(ifnet, 100 + ifIndex, 0, 0, 80, ctx);
            ARP_IFNET_SetIfTblLimit(ifnet, 200 + ifIndex, 10, 10, 80, ctx);
        }
    });
    const uint32_t first = port.ifIndex, second = other.ifIndex;
    const struct {
        std::vector<Condition> conditions;
        Values limits, alarms;
    } rows[] = {
        {{{2, uint16_t{0xFFFF}}}, {100 + first, 200 + first, 100 + second, 200 + second}, {80, 80, 80, 80}},
        {{{2, uint16_t{10}}}, {200 + first, 200 + second}, {0, 0}},
        {{{1, second}, {2, uint16_t{10}}}, {200 + second}, {80}},
        {{{1, second}, {2, uint16_t{0xFFFF}}}, {100 + second, 200 + second}, {80, 80}},
        {{{1, second}, {2, uint16_t{0xFFFF}}, {7, 5u}}, {}, {}},
    };
    for (const auto &row : rows) {
        for (const uint32_t number : {100, 1, 3}) {
            EXPECT_EQ(Read(ARP_QUERY_LIMITS, row.conditions, 6, number), row.limits);
        }
        EXPECT_EQ(Read(ARP_QUERY_LIMITS, row.conditions, 6, 100, 100), row.limits);
        EXPECT_EQ(Read(ARP_QUERY_LIMITS, row.conditions, 70), row.alarms);
    }
}

TEST_F(RecordQueries, BadPacketsAreShownAsTheyCame)
{
    board::Packet &packet = port.Queue(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    packet.data[7] = 9;  // no such operation
    board::Run();
    const Record record = One(ARP_QUERY_ERROR_PACKETS, {});
    EXPECT_EQ(record.U32(0), port.ifIndex);
    EXPECT_EQ(record.Text(59),
              " 00 01 08 00 06 04 00 09 02 00 00 00 00 07 C0 00\r\n 02 07 00 00 00 00 00 00 C0 00 02 01\r\n");
}

TEST_F(RecordQueries, BridgeDomainsShowTheirPacketsUntilTheyAreReset)
{
    constexpr uint32_t BD = 70, VNI = 5000;
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_BD_NODE *bd = ARP_BD_SearchOrCreateBD(0, BD, ctx);
        bd->VniId = VNI;
        bd->staticCount = 3;
        bd->pktStat.uiProxyCnt = 4;
        bd->pktStat.uiL2ProxyReplyCnt = 5;
    });
    EXPECT_TRUE(device.Management().Read(ARP_QUERY_DOMAIN_PACKETS, {{1, 0u}, {2, BD + 1}}).empty());
    const Record counted = One(ARP_QUERY_DOMAIN_PACKETS, {{1, 0u}, {2, BD}});
    EXPECT_EQ((Values{counted.U32(4), counted.U32(8), counted.U32(16), counted.U32(20), counted.U32(72)}),
              (Values{BD, VNI, 3, 4, 5}));
    EXPECT_EQ(device.Management().Act(ARP_COMMAND_RESET_DOMAIN_PACKETS, Record().U32(4, BD)), 0u);
    const Record reset = One(ARP_QUERY_DOMAIN_PACKETS, {{1, 0u}, {2, BD}});
    EXPECT_EQ((Values{reset.U32(16), reset.U32(20), reset.U32(72)}), (Values{3, 0, 0}));
    device.Run([](ARP_COMP_CB *ctx) { ARP_BD_GetBD(0, BD, ctx)->VniId = 0; });
}

TEST_F(RecordQueries, TheCustomerEdgeIsShownWithTheMinutesItHas)
{
    EXPECT_TRUE(device.Management().Read(ARP_QUERY_LOCAL_CE, {{1, port.ifIndex}}).empty());
    device.Management().Create(ARP_SETTING_L2VPN_EDGES,
                               Record().U32(0, port.ifIndex).U32(4, Ip("192.0.2.7")).U32(18, 4));
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    device.Pass(61s);
    const Record record = One(ARP_QUERY_LOCAL_CE, {{1, port.ifIndex}});
    EXPECT_EQ(record.U32(4), Ip("192.0.2.7"));
    EXPECT_EQ(record.U32(14), 19u);
    EXPECT_TRUE(device.Management().Read(ARP_QUERY_LOCAL_CE, {{1, other.ifIndex}}).empty());
}

TEST_F(RecordQueries, KeptRecordsAreShownFromListsThatSpanPages)
{
    ARP_COMP_CB *ctx = device.Context();
    ARP_STAT_SWIFT_NODE moves[4]{};
    ARP_STAT_ANYWAY_PROXY hosts[4]{};
    ARP_STAT_DROP_NODE drops[4]{};
    ARP_STAT_SUPP_REC misses[4]{};
    ARP_STAT_DROP_CB dropBlock{};
    ctx->drop->cb = &dropBlock;
    for (uint32_t i = 0; i < 4; i++) {
        const uint32_t vrId = i == 1 ? 5 : 0;
        moves[i].key = {100 + i, vrId, 0};
        moves[i].last = {.oldIfIndex = i, .oldFlowId = i / 2, .time = NOON};
        hosts[i].key = {100 + i, vrId, 0};
        hosts[i].time = NOON;
        drops[i].key = {.vrId = vrId, .srcIp = 100 + i};
        drops[i].time = NOON;
        misses[i] = {.srcIp = 100 + i, .vrId = vrId};
        ARP_LIST_Add(ctx->stat->missSupps, misses[i].link);
        ARP_LIST_Add(ctx->swift->nodes, moves[i].ageLink);
        ARP_LIST_Add(ctx->anywayProxy->nodes, hosts[i].ageLink);
        ARP_LIST_Add(dropBlock.nodes, drops[i].ageLink);
    }
    const struct {
        uint32_t classId;
        std::vector<Condition> conditions;
        size_t offset;
        Values expected;
    } rows[] = {
        {ARP_QUERY_MOVES, {}, 0, {100, 102, 103}},
        {ARP_QUERY_MOVES, {{2, 5u}}, 0, {101}},
        {ARP_QUERY_MOVES, {{1, 102u}}, 0, {102}},
        {ARP_QUERY_MOVES, {{16, 1u}}, 0, {102, 103}},
        {ARP_QUERY_MOVES, {{16, ANY}, {10, 3u}}, 0, {103}},
        {ARP_QUERY_ANYWAY_PROXY, {}, 0, {100, 102, 103}},
        {ARP_QUERY_SUPPRESSED, {{1, 2u}}, 4, {100, 102, 103}},
        {ARP_QUERY_SUPPRESSED, {{1, 1u}}, 4, {}},
        {ARP_QUERY_SUPPRESSED, {{1, 3u}}, 4, {}},
        {ARP_QUERY_DROPS, {}, 4, {100, 102, 103}},
        {ARP_QUERY_DROPS, {{1, ANY}}, 0, {3}},
        {ARP_QUERY_DROPS, {{1, ANY}, {13, 7u}}, 0, {0}},
    };
    for (const auto &row : rows) {
        for (const uint32_t number : {100, 1, 2}) {
            EXPECT_EQ(Read(row.classId, row.conditions, row.offset, number), row.expected) << &row - rows;
        }
        EXPECT_EQ(Read(row.classId, row.conditions, row.offset, 100, 150), row.expected) << &row - rows;
    }
    EXPECT_EQ(One(ARP_QUERY_MOVES, {{1, 100u}}).Raw(56, 7), NOON_BYTES);
    EXPECT_EQ(One(ARP_QUERY_DROPS, {{13, 5u}}).Raw(32, 7), NOON_BYTES);
    EXPECT_EQ(One(ARP_QUERY_ANYWAY_PROXY, {{2, 5u}}).Raw(68, 7), NOON_BYTES);
    EXPECT_EQ(One(ARP_QUERY_MOVE_COUNT, {{1, 1u}}).U16(4), 4u);
    ctx->swift->nodes = ctx->anywayProxy->nodes = ctx->stat->missSupps = {};
    ctx->drop->cb = nullptr;
}

}  // namespace
