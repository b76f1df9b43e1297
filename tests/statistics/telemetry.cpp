#include <algorithm>
#include <functional>

#include "dux_board.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "statistics/arp_cor_telemetry.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"

namespace {

using namespace lab;

/// The library, played. Its functions get no state, so the present one is found here.
struct Library {
    struct Report {
        uint32_t taskId, operation, ipAddr;
        bool operator==(const Report &) const = default;
    };

    Library()
    {
        present = this;
    }

    static inline Library *present;
    TELEMETRY_PARA parameter{};
    TELEMETRY_START_TASK start = nullptr;
    TELEMETRY_STOP_TASK stop = nullptr;
    TELEMETRY_SELECTS ask{};
    std::vector<Report> reports;
    board::Bytes record;  // the last one
    int taken = 0, destroyed = 0;
    bool refuses = false, isInterested = false;
    std::function<void()> whileReporting = [] {};

    board::Libraries::Entries Entries()
    {
        return {
            {"TELEMETRY_LIB_Init", board::Entry(+[](const TELEMETRY_PARA *parameter) -> uintptr_t {
                 present->parameter = *parameter;
                 return 1;
             })},
            {"TELEMETRY_LIB_Destroy", board::Entry(+[](uintptr_t) { present->destroyed++; })},
            {"TELEMETRY_LIB_MsgProc", board::Entry(+[](uintptr_t, const ZEL_MSG *) -> uint32_t {
                 present->taken++;
                 return 0;
             })},
            {"TELEMETRY_LIB_TimeoutProc", board::Entry(+[](uintptr_t, ARP_COMP_CB *) {})},
            {"TELEMETRY_LIB_ReportDataEx",
             board::Entry(+[](uintptr_t, uint32_t, uint32_t, const void *data, uint32_t length, uint32_t,
                              const ZEL_SYSTIME *, const TELEMETRY_REPORT *report) -> uint32_t {
                 const auto *bytes = static_cast<const uint8_t *>(data);
                 present->record.assign(bytes, bytes + length);
                 present->reports.push_back({report->taskId, report->operation, HostReader(bytes, length).U32(0)});
                 present->whileReporting();
                 return present->refuses;
             })},
            {"TELEMETRY_LIB_IsTelmAppcfgiMsg",
             board::Entry(+[](uintptr_t, const ZEL_MSG *) -> uint32_t { return present->isInterested; })},
            {"TELEMETRY_LIB_RegisterTaskFunc", board::Entry(+[](uintptr_t, uint32_t, TELEMETRY_START_TASK start,
                                                                TELEMETRY_STOP_TASK stop, uint32_t) -> uint32_t {
                 present->start = start;
                 present->stop = stop;
                 return 0;
             })},
            {"TELEMETRY_LIB_RegisterSelects",
             board::Entry(+[](uintptr_t, uint32_t, const TELEMETRY_SELECTS *selects) -> uint32_t {
                 present->ask = *selects;
                 return 0;
             })},
        };
    }
};

class Telemetry : public testing::Test {
protected:
    void SetUp() override
    {
        Install(library.Entries());
        port = device.AddInterface();
    }

    void Install(const board::Libraries::Entries &entries)
    {
        device.Part<board::Libraries>().played["/usr/lib/arp/libtelemetry.so"] = entries;
        device.Start();
    }

    uint32_t Start(uint32_t taskId, uint32_t classId = ARP_TLMT_CLASS)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return library.start(ctx, taskId, classId, 0); });
    }

    uint32_t Stop(uint32_t taskId)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return library.stop(ctx, taskId, ARP_TLMT_CLASS); });
    }

    void Hear(uint8_t host)
    {
        port.Receive(Request({"192.0.2." + std::to_string(host), "02:00:00:00:00:07"}, "192.0.2.1"));
    }

    void Forget(uint8_t host)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_TBL_KEY key = {.IpAddr = Ip("192.0.2.0") + host};
            ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
        });
    }

    /// What a query answers, and the last numbers of the addresses.
    struct Answer {
        uint32_t result;
        std::vector<uint32_t> hosts;
        bool operator==(const Answer &) const = default;
    };

    /// Takes an answer out and gives it back, as the library does.
    template <class Ask>
    Answer Take(Ask ask)
    {
        return device.Run([&](ARP_COMP_CB *ctx) {
            TELEMETRY_RECORDS *records = nullptr;
            Answer answer = {ask(ctx, &records), {}};
            if (records) {
                for (const TELEMETRY_LINK *link = records->head.next; link != &records->head; link = link->next) {
                    const auto *record = reinterpret_cast<const TELEMETRY_RECORD *>(link);
                    answer.hosts.push_back(static_cast<const uint8_t *>(record->data)[0]);
                    EXPECT_EQ(record->length, 348u);
                }
                EXPECT_EQ(records->count, answer.hosts.size());
                library.ask.freeRecords(ctx, 0, ARP_TLMT_CLASS, records);
            }
            return answer;
        });
    }

    void *Ask(const TELEMETRY_CONDITION &condition = {})
    {
        return device.Run(
            [&](ARP_COMP_CB *ctx) { return library.ask.startFullQuery(ctx, 0, ARP_TLMT_CLASS, &condition); });
    }

    Answer Next(void *query, uint32_t maximum = 100)
    {
        return Take([&](ARP_COMP_CB *ctx, TELEMETRY_RECORDS **records) {
            return library.ask.batchQuery(ctx, 0, ARP_TLMT_CLASS, query, maximum, records);
        });
    }

    Library library;
    Device device{{.starts = false}};
    Port port{device, 0};
};

TEST_F(Telemetry, ReportsEachChangeToEachTask)
{
    constexpr uint32_t HOST = 0xC0000207;
    Hear(6);  // nobody collects yet
    EXPECT_EQ(Start(1, 0x08592117), 1u);
    EXPECT_EQ(Start(1) | Start(2) | Start(2), 0u);
    Hear(7);
    EXPECT_EQ(std::exchange(library.reports, {}), (std::vector<Library::Report>{{1, 1, HOST}, {2, 1, HOST}}));
    HostReader record(library.record.data(), library.record.size());
    EXPECT_EQ(Text(record.Mac(4)), "02:00:00:00:00:07");
    EXPECT_EQ(record.U32(10), 20u);  // minutes
    EXPECT_EQ(record.U32(14), ARP_TBL_TYPE_DYNAMIC);
    EXPECT_EQ(record.U32(66), port.ifIndex);
    EXPECT_EQ(library.record.size(), 348u);

    Stop(1);
    Forget(7);
    device.Pass(1s);
    EXPECT_EQ(std::exchange(library.reports, {}), (std::vector<Library::Report>{{2, 3, HOST}}));
    Stop(2);
    Hear(8);
    EXPECT_EQ(library.reports.size(), 0u);
    device.ExpectCleanEnd();
    EXPECT_EQ(library.destroyed, 1);
}

TEST_F(Telemetry, TakesATaskThatStopsInItsOwnReport)
{
    Start(1);
    library.whileReporting = [&] { library.stop(device.Context(), 1, ARP_TLMT_CLASS); };
    Hear(7);
    Hear(8);
    EXPECT_EQ(library.reports.size(), 1u);
    device.ExpectCleanEnd();
}

TEST_F(Telemetry, HearsThatALearntHostIsConfiguredNow)
{
    Start(1);
    Hear(7);
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.7"), .mac = Mac("02:00:00:00:00:07")});
    EXPECT_EQ(library.reports.size(), 2u);
    EXPECT_EQ(HostReader(library.record.data(), library.record.size()).U32(14), ARP_TBL_TYPE_STATIC);
}

TEST_F(Telemetry, ChangesWaitForTheLibraryAndForTheProcessor)
{
    Start(1);
    library.refuses = true;
    Hear(7);
    EXPECT_EQ(std::exchange(library.reports, {}).size(), 1u);
    library.refuses = false;
    device.Pass(6s);
    EXPECT_EQ(std::exchange(library.reports, {}).size(), 1u);
    for (const auto &[load, budget] : std::vector<std::pair<uint32_t, size_t>>{{10, 500}, {52, 250}, {60, 125}}) {
        device.place.cpuLoad = load;
        device.Pass(5s);
        device.Run([](ARP_COMP_CB *ctx) {
            std::vector<ARP_BUFF_TBL> changes(600);
            for (uint32_t i = 0; i < changes.size(); i++) {
                changes[i] = {.IpAddr = i, .operation = ARP_BUFF_ADD, .receivers = ARP_TO_TELEMETRY};
            }
            ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(0x77FFFF, ctx);
            ARP_TLMT_FlushArpTbl(cache, changes.data(), 600, ctx);
            ARP_TLMT_FlushTblSendTree(cache, ctx);
        });
        EXPECT_EQ(library.reports.size(), budget);
        board::Run();
        EXPECT_EQ(std::exchange(library.reports, {}).size(), 600u);  // in later turns
    }
}

TEST_F(Telemetry, AChangeForEachHostThatEverWasDoesNotWait)
{
    for (const auto item : {settings::ProductItem::MOST_LEARNT, settings::ProductItem::MOST_STATIC}) {
        device.Management().Set(ARP_SETTING_PRODUCT_ITEM, settings::ProductItem{.item = item, .value = 10});
    }
    Start(1);
    library.refuses = true;
    for (uint8_t host = 10; host < 210; host++) {
        Hear(host);
        Forget(host);
    }
    device.Pass(6s);
    library.refuses = false;
    library.reports.clear();
    device.Pass(10s);
    EXPECT_GT(library.reports.size(), 30u);
    EXPECT_LT(library.reports.size(), 50u);
    Hear(7);
    EXPECT_EQ(library.reports.back().ipAddr, Ip("192.0.2.7"));
}

TEST_F(Telemetry, TellsTheTableInBatches)
{
    const uint32_t ipAddr = Ip("192.0.2.9"), vrfIndex = 3;
    EXPECT_EQ(Ask(), nullptr);  // nobody collects
    Start(1);
    for (const uint8_t host : {6, 7, 8, 9}) {
        Hear(host);
    }
    void *query = Ask();
    EXPECT_EQ(Next(query, 2), (Answer{1, {1, 6}}));
    Forget(7);  // where it wanted to go on
    EXPECT_EQ(Next(query, 2), (Answer{0, {8, 9}}));
    EXPECT_EQ(Next(query, 2), (Answer{0, {}}));
    device.Run([&](ARP_COMP_CB *ctx) { library.ask.stopFullQuery(ctx, 0, ARP_TLMT_CLASS, query); });
    EXPECT_EQ(Next(query).result, 4u);

    const struct {
        TELEMETRY_CONDITION condition;
        std::vector<uint32_t> hosts;
        uint32_t found;  // when one entry is asked for
    } rows[] = {
        {{1, {{1, 4, 0, &ipAddr}}}, {9}, 0},
        {{2, {{1, 4, 0, &ipAddr}, {16, 4, 0, &vrfIndex}}}, {}, 2},
        {{3, {{1, 4, 0, &ipAddr}}}, {1, 6, 8, 9}, 2},  // more than it can have
        {{1, {{1, 2, 0, &ipAddr}}}, {1, 6, 8, 9}, 2},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(Next(Ask(row.condition)), (Answer{0, row.hosts}));
        const Answer one = Take([&](ARP_COMP_CB *ctx, TELEMETRY_RECORDS **records) {
            return library.ask.incrementQuery(ctx, 0, ARP_TLMT_CLASS, &row.condition, records);
        });
        EXPECT_EQ(one, (Answer{row.found, row.found == 0 ? row.hosts : std::vector<uint32_t>{}}));
    }
    device.ExpectCleanEnd();  // some queries never ended
}

TEST_F(Telemetry, HasTheFirstLookAtConfiguration)
{
    const board::Record entry = settings::StaticHost{.ip = Ip("192.0.2.9"), .mac = Mac("02:00:00:00:00:09")};
    library.isInterested = true;
    device.Management().Create(ARP_SETTING_STATIC_HOST, entry);
    EXPECT_EQ(library.taken, 1);
    EXPECT_FALSE(device.Entry("192.0.2.9"));

    device.Destroy();
    library.isInterested = false;
    auto entries = library.Entries();
    entries.erase("TELEMETRY_LIB_RegisterSelects");  // an older library
    Install(entries);
    EXPECT_TRUE(device.Entry("192.0.2.9"));
    EXPECT_EQ(device.Context()->telemetry->instance, 0u);
}

}  // namespace
