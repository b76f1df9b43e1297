// The two tables of network management, row by row and page by page.

#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "table/arp_bas_table_add.h"
#include "management/query_classes.h"

namespace {

using namespace lab;
using board::Record;

constexpr uint32_t ANY = 0xFFFFFFFF;

std::string Text(uint32_t ip)
{
    char text[16];
    return DUX_IpAddrToStr(ip, text, sizeof text);
}

struct Mib : testing::Test {
    Device device;
    Port first = device.AddInterface({.address = "192.0.2.1/24"}),
         second = device.AddInterface({.address = "10.0.0.1/16"});

    Mib()
    {
        first.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        second.Receive(Request({"10.0.0.7", "02:00:00:00:00:07"}, "10.0.0.1"));
        Configure("192.0.2.9", first.ifIndex);
        Configure("203.0.113.9", 0);
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_TBL_KEY key = {.IpAddr = Ip("10.0.0.8"), .ArpType = ARP_TBL_TYPE_DYNAMIC};
            return ARP_TABLE_AddFakeTable(&key, ARP_IFNET_GetIfByIfIndex(second.ifIndex, ctx), ctx);
        });
    }

    void Configure(const std::string &ip, uint32_t ifIndex)
    {
        device.Management().Create(
            ARP_SETTING_STATIC_HOST,
            settings::StaticHost{.ip = Ip(ip), .mac = Mac("02:00:00:00:00:09"), .ifIndex = ifIndex});
    }

    static std::vector<board::Condition> Row(uint32_t classId, uint32_t ifIndex, const std::string &ip,
                                             uint32_t addressType = 1)
    {
        if (classId == ARP_QUERY_MEDIA_ROWS) {
            return {{1, ifIndex}, {3, Ip(ip)}};
        }
        const uint32_t address = Ip(ip);
        board::Bytes value = {4, 0, 0, 0};
        for (int shift = 24; shift >= 0; shift -= 8) {
            value.push_back(static_cast<uint8_t>(address >> shift));
        }
        return {{1, ifIndex}, {2, addressType}, {3, value}};
    }

    /// "interface address type", and of physical rows the state.
    static std::vector<std::string> Rows(uint32_t classId, const std::vector<Record> &records)
    {
        std::vector<std::string> rows;
        for (const Record &record : records) {
            const std::string index = std::to_string(record.U32(0)) + " ";
            if (classId == ARP_QUERY_MEDIA_ROWS) {
                rows.push_back(index + Text(record.U32(10)) + " " + std::to_string(record.U32(14)));
            } else {
                rows.push_back(index + Text(__builtin_bswap32(record.U32(12))) + " " + std::to_string(record.U32(72)) +
                               " " + std::to_string(record.U32(76)));
            }
        }
        return rows;
    }

    /// All rows behind one, `number` asked for at once, with room for so many bytes.
    std::vector<std::string> Next(uint32_t classId, const std::vector<board::Condition> &from, uint32_t number,
                                  size_t room = 65'000)
    {
        std::vector<std::string> all;
        CMF_ANSWER page;
        do {
            page = device.Management().Ask({.classId = classId,
                                            .conditions = from,
                                            .number = number,
                                            .option = page.option,
                                            .answer = {.room = room}},
                                           board::GET_NEXT);
            const auto rows = Rows(classId, page.records);
            all.insert(all.end(), rows.begin(), rows.end());
            EXPECT_LE(all.size(), 50u);
        } while (page.returnCode == board::MORE_FOLLOWS && all.size() <= 50);
        return all;
    }
};

TEST_F(Mib, NextWalksTheTablesInOrderWhateverThePages)
{
    const std::vector<std::string> media = {"0 203.0.113.9 4", "1 192.0.2.1 1", "1 192.0.2.7 3", "1 192.0.2.9 4",
                                            "2 10.0.0.1 1",    "2 10.0.0.7 3",  "2 10.0.0.8 2"},
                                   physical = {"0 203.0.113.9 4 1", "1 192.0.2.1 5 1", "1 192.0.2.7 3 1",
                                               "1 192.0.2.9 4 1",   "2 10.0.0.1 5 1",  "2 10.0.0.7 3 1",
                                               "2 10.0.0.8 2 7"};
    const struct {
        uint32_t number;
        size_t room;
    } pages[] = {{100, 65'000}, {2, 65'000}, {3, 65'000}, {100, 200}};
    for (const auto &[number, room] : pages) {
        EXPECT_EQ(Next(ARP_QUERY_MEDIA_ROWS, {}, number, room), media) << number << " " << room;
        EXPECT_EQ(Next(ARP_QUERY_PHYSICAL_ROWS, {}, number, room), physical) << number << " " << room;
    }
    const std::vector<std::string> behindFirstHost(physical.begin() + 3, physical.end()),
        onSecond(physical.begin() + 4, physical.end());
    EXPECT_EQ(Next(ARP_QUERY_PHYSICAL_ROWS, Row(ARP_QUERY_PHYSICAL_ROWS, 1, "192.0.2.7"), 100), behindFirstHost);
    EXPECT_EQ(Next(ARP_QUERY_PHYSICAL_ROWS, Row(ARP_QUERY_PHYSICAL_ROWS, 1, "192.0.2.7"), 1), behindFirstHost);
    EXPECT_EQ(Next(ARP_QUERY_PHYSICAL_ROWS, Row(ARP_QUERY_PHYSICAL_ROWS, 1, "0.0.0.0", 2), 2), onSecond);
    EXPECT_EQ(Next(ARP_QUERY_PHYSICAL_ROWS, {}, 100, 50), std::vector<std::string>{});  // no endless display
}

TEST_F(Mib, GetFindsOneRow)
{
    const struct {
        uint32_t ifIndex;
        std::string ip;
        std::vector<std::string> expected;
    } rows[] = {
        {1, "192.0.2.7", {"1 192.0.2.7 3"}},     {2, "192.0.2.7", {}},
        {0, "203.0.113.9", {"0 203.0.113.9 4"}}, {0, "192.0.2.9", {}},
        {1, "192.0.2.9", {"1 192.0.2.9 4"}},     {1, "0.0.0.0", {}},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(Rows(ARP_QUERY_MEDIA_ROWS,
                       device.Management().Read(ARP_QUERY_MEDIA_ROWS, Row(ARP_QUERY_MEDIA_ROWS, row.ifIndex, row.ip))),
                  row.expected)
            << row.ip;
    }
    EXPECT_NE(device.Management()
                  .Ask({.classId = ARP_QUERY_MEDIA_ROWS, .conditions = Row(ARP_QUERY_MEDIA_ROWS, 99, "192.0.2.7")})
                  .result,
              0u);
}

}  // namespace
