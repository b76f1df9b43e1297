#include "component.h"
#include "fm.h"
#include "ssp.h"
#include "ssp_board.h"

namespace {

using Arguments = std::vector<std::string>;

TEST(Reports, AreDecodedByTheirSignature)
{
    Component component;
    component.Start();
    board::Inside inside(component);
    auto &journal = component.Part<board::Journal>();
    const uint32_t ifIndex = 7, address = 0xC0000207;
    const uint8_t mac[6] = {0x02, 0, 0, 0, 0, 0xA7};
    uint8_t peer[21] = {0x07, 0x02, 0x00, 0xC0, 0x20, 0x01, 0x0D, 0xB8};
    peer[19] = 1;

    const ZEL_SYSTIME now{.year = 2024};
    FM_Alarm(1, 1, 255, 2, &now, 0x08592001, 0, 0, "%_T_4%_ipv4%_T_6%hu%x%s%_VSID%_T_21", &ifIndex, address, mac, 12,
             0xABu, "text", 3u, peer);
    peer[20] = 1;
    SSP_EventLog(1, 0x08590014, "%_T_21%u", peer, 4294967295u);
    ZEL_MaintainLog(1, 0x08590015, "%s", "");
    SSP_Debug(1, 0x08590020, "pid=1", 0x859BC006, "%u%_unknown%u", 1u, 2u, 3u);

    const std::vector<board::Report> alarms = journal.Take(0x08592001);
    ASSERT_EQ(alarms.size(), 1u);
    EXPECT_EQ(alarms[0].arguments,
              (Arguments{"7", "192.0.2.7", "0200-0000-00a7", "12", "0xab", "text", "3", "192.0.2.7"}));
    EXPECT_EQ(alarms[0].kind, board::Report::ALARM);
    const std::vector<board::Report> others = journal.Take();
    ASSERT_EQ(others.size(), 3u);
    EXPECT_EQ(others[0].Line(), "event 0x08590014: 2001:db8::1 4294967295");
    EXPECT_EQ(others[1].arguments, Arguments{""});
    EXPECT_EQ(others[2].arguments, Arguments{"1"});  // what follows an unknown type can't be read
    EXPECT_EQ(component.faults.size(), 1u);
    EXPECT_TRUE(journal.Take().empty());
}

}  // namespace
