#include "cmf_board.h"
#include "lab.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"
#include "management/query_classes.h"

namespace {

using namespace lab;

/// Records changes of the addresses 1, 2, 3 ... in turn, every other one in VR 5.
void Change(Device &device, uint32_t count)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t i = 1; i <= count; i++) {
            ARP_TBL_ENTRY entry{};
            entry.key = {.IpAddr = i, .VrIndex = i % 2 == 0 ? 5u : 0u};
            ARP_STAT_CreateTblHistory(&entry, ARP_HISTORY_MODIFY, ctx);
        }
    });
}

TEST(History, KeepsTheNewestChangesAndTellsThemPageByPage)
{
    Device device;
    Change(device, 5000);
    for (const size_t room : {65'000, 145 * 100 + 7}) {  // pages that end by themselves, and ones that are full
        std::vector<uint32_t> addresses;
        CMF_ATOM query{.classId = ARP_QUERY_HISTORY, .conditions = {{1, 5u}}};
        query.answer.room = room;
        for (bool more = true; more;) {
            const CMF_ANSWER page = device.Part<board::Management>().Ask(query);
            for (const board::Record &record : page.records) {
                EXPECT_EQ(record.U32(0), 5u);
                addresses.push_back(record.U32(12));
            }
            more = page.returnCode == board::MORE_FOLLOWS;
            query.option = page.option;
        }
        ASSERT_EQ(addresses.size(), 1024u);
        for (size_t i = 0; i < addresses.size(); i++) {
            EXPECT_EQ(addresses[i], 5000 - 2 * i);
        }
    }
    device.Run([](ARP_COMP_CB *ctx) { ARP_STAT_DelHistory(5, ctx); });
    EXPECT_EQ(device.Context()->history->records.count, 1024u);
    device.ExpectCleanEnd();
}

TEST(History, IsKeptOnThePrimaryBoardOnly)
{
    Device device({.role = board::STANDBY});
    Change(device, 3);
    EXPECT_EQ(device.Context()->history->records.count, 0u);
}

}  // namespace
