/*
 * Checks the text pages that answer the inner-data query: how a long display is split and
 * continued, how wrong commands are explained and how known data is shown. A command is a list of
 * words and Show returns its pages; the paging test uses Ask itself, because it has to choose the
 * number of records, the room and the position. Where a display needs data, a test first puts it
 * in through packets, Configure or settings.
 */
#include "inner_data.h"

#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"

namespace {

using namespace inner_data;

TEST_F(InnerData, LongDisplaysGoOnWhereThePageBeforeEnded)
{
    // Asks for one part of the display. The option of an answer tells where it ended, and handing
    // it back with the same command makes the next answer go on there; an empty option begins at
    // the top.
    const auto ask = [&](uint32_t number, const board::Bytes &option, size_t room = 65'000) {
        return device.Management().Ask({.classId = ARP_QUERY_INNER_DATA,
                                        .conditions = Command({"timer-queue"}),
                                        .number = number,
                                        .option = option,
                                        .answer = {.room = room}});
    };
    const size_t slots = device.Context()->timer->mainWheel.slotCount;
    const struct {
        uint32_t number;
        size_t room;
    } rows[] = {{100, 65'000}, {1, 65'000}, {100, 3 * 2148 + 100}};
    // The rows limit an answer in different ways, by a number of 100 or 1 or by a room of 3 * 2148
    // + 100 = 6544. However it is cut, the pages must add up to the same total, with none lost or
    // repeated at a seam.
    for (const auto &row : rows) {
        size_t pages = 0;
        CMF_ANSWER answer;
        do {
            answer = ask(row.number, answer.option, row.room);
            pages += answer.records.size();
            // Stops a display that repeats itself; without this bound the loop would run for as
            // long as more is promised.
            ASSERT_LE(pages, slots + 2);
        } while (answer.returnCode == board::MORE_FOLLOWS);
        EXPECT_EQ(pages, 1 + slots + 1) << row.number;  // header, one a slot, the end
        EXPECT_EQ(Texts(answer.records).back(), "  \r\n");
    }
    // An answer that cannot go on in so little room must not promise more, or a caller that
    // follows the promise would ask again and again.
    EXPECT_EQ(ask(100, {}, 100).returnCode, 0u);                    // no endless display
    // No answer gave out this position. It must still lead to a single closing record.
    EXPECT_EQ(ask(100, board::Bytes(8, 0xFF)).records.size(), 1u);  // wherever it goes on
}

TEST_F(InnerData, WrongCommandsAreExplained)
{
    const std::string index = std::to_string(port.ifIndex), usage =
                                                                "Info: Pls input correct para. (For example: display "
                                                                "arp inner-data ";
    // Case does not matter in the first word, as LOCAL in the next test shows, but it does in
    // SPEC, which gets the usage text. Too few or too many words get it as well, while a
    // well-formed command for an object that is not there is told what is missing.
    const struct {
        Words command;
        std::string answer;
    } rows[] = {
        {{"nothing"}, ""},
        {{std::string(200, 'x')}, ""},
        {{"local", "SPEC"}, usage + "local [spec])\r\n\r\n"},
        {{"if-data"}, usage + "if-data <ifindex> )\r\n\r\n"},
        {{"if-data", "1", "2", "3", "4", "5", "6"}, usage + "if-data <ifindex> )\r\n\r\n"},
        {{"if-data", "one"}, "Info: Input ifindex error.\r\n\r\n"},
        {{"if-data", "99"}, "Info: The ifnet does not exist.\r\n\r\n"},
        {{"if-qinq-info", "99"}, "Info: The ifnet does not exist.\r\n\r\n"},
        {{"vchannel", index, "4095"}, "Info: Input peVlanId error.\r\n\r\n"},
        {{"vchannel", index, "10"}, "Info: the vchannel is up.\r\n\r\n"},
        {{"dot1q-match", index, "10"}, "Info: No vlan info in this ifindex.\r\n\r\n"},
        {{"arp-by-ip", "192.0.2"}, "Info: Input ipaddr error.\r\n\r\n"},
        {{"arp-by-ip", "192.0.2.7"}, "Info: No data.\r\n\r\n"},
        {{"tbl-probe-cache", "12", "10.1.1.1"}, "Info: No data.\r\n\r\n"},
        {{"white-list", "10.1.1.1"}, ""},
        {{"pkt-stat", "10", "0"}, "Info: The VLAN does not exist.\r\n\r\n"},
        {{"test", "192.0.2.7", "9"}, "Info: Pls input correct para.\r\n\r\n"},
        {{"black-box", "5"}, "Info: The black-box of this component does not exsit.\r\n\r\n"},
    };
    for (const auto &row : rows) {
        // An unknown keyword still gets a page, though an empty one, so the comparison is with a
        // list of one.
        EXPECT_EQ(Show(row.command), std::vector{row.answer}) << row.command[0];
    }
    // Without conditions there is no command, yet one record comes back. The next query has a word
    // with no zero among its four bytes, and that gives no record.
    EXPECT_EQ(device.Management().Read(ARP_QUERY_INNER_DATA).size(), 1u);
    EXPECT_TRUE(
        device.Management().Read(ARP_QUERY_INNER_DATA, {{1, 0x6c61636fu}}).empty());  // a keyword without an end
}

TEST_F(InnerData, ShowsWhatTheDeviceKnows)
{
    // Two requests come in and one reply goes out, which the counters below show as RCVREQ 2 and
    // SNDREPLY 1. Both have the same sender, so they leave one dynamic entry, as ArpDynNum tells.
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "198.51.100.1"));
    Configure("192.0.2.8", 0);
    const std::string index = std::to_string(port.ifIndex), own = std::to_string(device.Context()->CompCid);
    const struct {
        Words command;
        std::vector<std::string> lines;
    } rows[] = {
        {{"LOCAL"}, {"CompCid          = 0x8590002", "DynEntryNum      = 0x1 Backup", "ArpNodesCnt      = 0x3"}},
        {{"local", "spec"}, {"agingRateLmt     = 0x64"}},
        {{"if-data", index}, {"MacAddr          = 0200-0000-0001", "ArpDynNum        = 0x1", "pktPayloadVal"}},
        {{"arp-by-ip", "192.0.2.7", index}, {"IpAddr           = 0xc0000207", "ArpType          = 0x2"}},
        {{"arp-by-ip", "192.0.2.8"}, {"IpAddr           = 0xc0000208", "MacAddr          = 0200-0000-0009"}},
        {{"pkt-stat"}, {"RCVREQ             = 2 ", "SNDREPLY           = 1 ", "OTHERS             = 0 "}},
        {{"pkt-stat", index}, {"RCVREQ             = 2 "}},
        {{"tbl-stat"}, {"DATAAGTDEL         = 0 ", "ArpTblAddCnt"}},
        {{"test", "192.0.2.8", "1"},
         {"Total ARP number = 3 ", "  Find ARP info = IP:3221225992 TYPE:1 VR:0 VPN:0 ",
          "\n  ARP info = IP:3221225992 TYPE:1"}},
        {{"test", "192.0.2.9", "1"}, {"  Cannot Find ARP info = IP:3221225993 TYPE:1 VR:0 VPN:0 "}},
        {{"white-list"}, {"IP Address                 VrId       PeerIndex\n"}},
        {{"soft-resume"}, {"SupportFlag      = 0x1"}},
        {{"black-box-brief"}, {"Pid           = " + own}},
        {{"black-box", own}, {"Restore configuration From ifGroup start."}},
    };
    for (const auto &row : rows) {
        std::string pages;
        for (const std::string &page : Show(row.command)) {
            // The pages are joined before the search, since a line may stand on a later page. A
            // row names a few lines and leaves the rest of the display open.
            pages += page;
        }
        for (const std::string &line : row.lines) {
            EXPECT_NE(pages.find(line), std::string::npos) << row.command[0] << " lacks " << line << ":\n" << pages;
        }
    }
    // The pid may be given in decimal or in hexadecimal. The buffer has room for "0x", eight
    // digits and the closing zero.
    char hexadecimal[16];
    std::snprintf(hexadecimal, sizeof hexadecimal, "0x%x", device.Context()->CompCid);
    EXPECT_EQ(Show({"black-box", hexadecimal}), Show({"black-box", own}));
}

TEST_F(InnerData, ShowsTheVlansThatEndOnAnInterface)
{
    constexpr uint32_t SUB = 5, MAIN = 7;
    // The range 10 to 20 includes its end: 20 matches and 21 does not.
    device.Management().Create(ARP_SETTING_IF_VLAN_RANGE, board::Record().U32(0, port.ifIndex).U16(4, 10).U16(6, 20));
    const std::string index = std::to_string(port.ifIndex);
    EXPECT_EQ(Show({"dot1q-match", index, "20"})[0], "Info: The vlan is in this ifindex.\r\n\r\n");
    EXPECT_EQ(Show({"dot1q-match", index, "21"})[0], "Info: The vlan not in this ifindex.\r\n\r\n");
    for (const uint16_t outer : {10, 30}) {
        // A setting covers two outer VLANs and the ten inner ones from 100 to 109, so two settings
        // make 2 * 2 * 10 = 40, the total in the heading. The first match shares a page with the
        // heading, the second has its own, and a blank page ends the display.
        device.Management().Create(
            ARP_SETTING_SUB_QINQ,
            board::Record().U32(4, SUB).U16(12, outer).U16(14, outer + 1).U16(16, 100).U16(18, 109).U32(24, MAIN));
    }
    EXPECT_EQ(Show({"if-qinq-info", "5"}),
              (std::vector<std::string>{"  Current QinQ VLAN matches(total 40): \r\n"
                                        "  (peBegin, peEnd) - (ceBegin, ceEnd)\r\n  (10, 11) - (100, 109)\r\n",
                                        "  (30, 31) - (100, 109)\r\n", "  \r\n"}));
    EXPECT_EQ(Show({"if-qinq-info", "7"})[0], "  ====Mainif:7==== \r\n  Subif : 5\r\n");
}

TEST_F(InnerData, OfAnInterfaceStaysWhenASettingNamesNothingElse)
{
    const Words command = {"if-data", std::to_string(port.ifIndex)};
    const std::vector<std::string> usual = Show(command);
    // Just the interface is named here and the other fields keep their defaults. The displays
    // before and after must agree in full, so a default must not replace a value in force.
    device.Management().Create(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = port.ifIndex});
    EXPECT_EQ(Show(command), usual);
}

TEST_F(InnerData, InvalidStaticEntriesFollowThoseThatHold)
{
    Configure("198.51.100.7", port.ifIndex);  // in no network of the interface
    // The command names no interface. The entry must still be found, although its address keeps it
    // from taking effect.
    const std::vector<std::string> pages = Show({"arp-by-ip", "198.51.100.7"});
    EXPECT_EQ(pages.size(), 2u);  // the second is empty: no more
    EXPECT_NE(pages[0].find("TblControlFlag   = 0x1"), std::string::npos);
}

}  // namespace
