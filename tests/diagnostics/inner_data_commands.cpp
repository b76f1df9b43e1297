// Commands of "display arp inner-data" that change something, and what they make visible.

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "inner_data.h"
#include "interface/interface_limits.h"
#include "management/setting_classes.h"
#include "statistics/arp_bas_log.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace inner_data;

// The rows run in order on one device, and later rows build on what earlier ones left. "msg-debug
// ON" is refused and still expects 1, because the row before it switched debugging on. Two
// different commands write the same limit, which goes to 500 and then to 7. A new row must fit the
// state at its place.
TEST_F(InnerData, CommandsAnswerAndTakeEffect)
{
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    // The references and the lambdas look into the live context, so each effect is read at the
    // moment it is called and not when the table is built.
    const ARP_COMP_CB &ctx = *device.Context();
    const ARP_PADS_SIM_PARAM &simulation = ctx.pads->simulation;
    // The whole flag word is compared, so a further debug flag beside this one would make the
    // result 0.
    const auto isDebugged = [&] { return ctx.vr->lastHit->debug.DbgFlag == ARP_DEBUG_MESSAGE; };
    const std::string info = "Info: ", end = "\r\n\r\n";
    // Some expected values differ from what was typed. SeqNo 300 reads back as 44, which is 300 -
    // 256. "pads-simulate Disable" expects 255 for a stage that an earlier row had set to 2, so
    // disabling also resets the parameters.
    const struct {
        Words command;
        std::string answer;  // its begin
        // A row without an effect compares 0 with 0, so only its answer is tested. This suits
        // refused commands.
        std::function<uint32_t()> effect = [] { return 0u; };
        uint32_t expected = 0;
    } rows[] = {
        {{"msg-debug", "on"}, info + "Set msg-debug on success." + end, isDebugged, 1},
        {{"msg-debug", "ON"}, info + "Pls input correct para.", isDebugged, 1},
        {{"msg-debug", "off"}, info + "Set msg-debug off success." + end, isDebugged, 0},
        {{"arp-paf-set", "19"}, info + "The paf-num's range is <20-1048576>." + end},
        {{"arp-paf-set", "500"},
         info + "The dynamic ARP paf is changed to 500 success(old num is 131072)" + end,
         [&] { return ctx.table->maxDynamic; },
         500},
        {{"entrynum", "set"}, "Please input correct maxnumber" + end},
        {{"entrynum", "set", "7"}, "  Currunt Max Entry number is 7\r\n", [&] { return ctx.table->maxDynamic; }, 7},
        {{"entrynum", "hide"}, info + "Pls input correct para. just support show or set \r\n\r\n"},
        {{"expire-residual", "enable"},
         info + "Set expire-residual success." + end,
         [&] { return ctx.timer->expireResidual; },
         1},
        {{"expire-residual", "disable"},
         info + "Set expire-residual success." + end,
         [&] { return ctx.timer->expireResidual; },
         0},
        {{"ifdown-residual", "99", "on"}, info + "Pls input correct para."},
        {{"ifdown-residual", "99", "enable"}, info + "The ifnet does not exist." + end},
        {{"mac-alarm", "set-max-count", "0"},
         info + "Pls input correct para.\r\n(For example: display arp inner-data mac-alarm set-max-count <1-1024>)"},
        {{"mac-ip-alarm", "set-max-count", "0"},
         info + "Pls input correct para.\r\n(For example: display arp inner-data mac-ip-alarm [set-max-count"},
        {{"mac-ip-alarm", "set-max-count", "5"},
         info + "arp mac ip alarm max number is changed to 5 success(old num is ",
         [&] { return ctx.log->conflicts[ARP_CONFLICT_MAC_IP].maxNum; },
         5},
        {{"mac-alarm", "set-resolve-time", "60"},
         info + "arp mac alarm resolve time is changed to 60 success(old time is ",
         [&] { return ctx.log->conflicts[ARP_CONFLICT_MAC].resolveSeconds; },
         60},
        {{"pads-simulate", "SeqNo", "300"}, "Enable: 0\r\n", [&] { return simulation.ucSeqNo; }, 44},
        {{"pads-simulate", "Enable"}, "Enable: 1\r\n", [&] { return simulation.ucEnable; }, 1},
        {{"pads-simulate", "CompHaStage", "2"}, "Enable: 1\r\n", [&] { return simulation.usCompHaStage; }, 2},
        {{"pads-simulate", "PV"}, info + "Input value error." + end},
        {{"pads-simulate", "Disable"}, "Enable: 0\r\n", [&] { return simulation.usCompHaStage; }, 255},
        {{"black-box-set", "Disable"}, info + "Pls input correct para."},
        {{"black-box-set", "big"}, info + "Change black-box mode to big mode success." + end},
        {{"black-box-brief"}, "  Pid           = ", [&] { return ctx.blackBox->BlackBoxMode; }, ARP_BB_BIG},
        {{"black-box-set", "disable"}, info + "Disable black-box success." + end},
        {{"black-box-brief"}, "  BlackBoxMode  = 2 (0:default, 1:big, 2:disable)\r\n  TotalBuffSize = 0 \r\n"},
    };
    for (const auto &row : rows) {
        // A page beyond the header must exist: at(0) throws on an empty list, which fails the test
        // instead of reading past the end.
        const std::string page = Show(row.command).at(0);
        EXPECT_TRUE(page.starts_with(row.answer)) << page;
        // Read after Show has returned, since the command takes effect while it is being answered.
        EXPECT_EQ(row.effect(), row.expected) << row.command[0];
    }
}

// The limit of 2 bounds the packets shown one by one but not the total. Three requests give "Total
// Pkt =3", two packet pages and a closing summary, hence four pages.
TEST_F(InnerData, TheFirstPacketsOfAnInterfaceAreTimed)
{
    const std::string index = std::to_string(port.ifIndex);
    EXPECT_EQ(Show({"pktrec-get"})[0], "Info: No data.\r\n\r\n");
    // The range includes its upper end, so 3001 is the first number to be refused.
    EXPECT_EQ(Show({"pktrec-set", index, "3001"})[0], "Info: The rec-num's range is <0-3000>.\r\n\r\n");
    Show({"pktrec-set", index, "2"});
    for (const char *host : {"192.0.2.7", "192.0.2.8", "192.0.2.9"}) {
        // Three different addresses, so that every packet has something new to learn.
        port.Receive(Request({host, "02:00:00:00:00:07"}, "192.0.2.1"));
    }
    const std::vector<std::string> pages = Show({"pktrec-get"});
    ASSERT_EQ(pages.size(), 4u);
    EXPECT_TRUE(pages[0].starts_with("Total Pkt =3, Totaltick="));
    EXPECT_TRUE(pages[2].starts_with("Pkt No=2, Beg="));
    // The learning time of the second packet must not begin with 0, which shows that this phase
    // was measured too.
    EXPECT_EQ(pages[2].find("Learn=0"), std::string::npos);
    EXPECT_TRUE(pages[3].starts_with("Total Pkt "));
    // Setting the limit starts the count anew. The one packet that follows gives a total of 1, not
    // 4, even though a limit of 0 keeps no packet pages.
    Show({"pktrec-set", index, "0"});
    port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    EXPECT_TRUE(Show({"pktrec-get"})[0].starts_with("Total Pkt =1, "));
    // Recording is switched on once more and left on, so that the device ends with a recording
    // still in place.
    Show({"pktrec-set", index, "100"});
    device.ExpectCleanEnd();
}

// Seconds are counted from "raterec-set". Two seconds pass before the hosts are heard and three
// after, so the current second is 5 and both learnt addresses fall into second 2.
TEST_F(InnerData, LearningIsCountedSecondBySecond)
{
    EXPECT_EQ(Show({"raterec-get"})[0], "Info: No data.\r\n\r\n");
    // The node of virtual router 0 is made before the recording is switched on.
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });
    Show({"raterec-set"});
    device.Pass(2s);
    for (const char *host : {"192.0.2.7", "192.0.2.8"}) {
        port.Receive(Request({host, "02:00:00:00:00:07"}, "192.0.2.1"));
    }
    device.Pass(3s);
    const std::vector<std::string> pages = Show({"raterec-get"});
    ASSERT_EQ(pages.size(), 257u);
    // The first page carries both the current second and the row of second 0. That is why page 2,
    // and not page 3, holds second 2.
    EXPECT_EQ(pages[0], "  cur sec = 5 \r\n  sec = 0  rate = 0 \r\n");
    EXPECT_EQ(pages[2], "  sec = 2  rate = 2 \r\n");
    device.ExpectCleanEnd();
}

TEST_F(InnerData, TroublesAreShownOneAPage)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        // Only the kind, the interface and the address are given. The other fields stay zero and
        // appear as such in the expected text, for instance as Mac=0000-0000-0000.
        ARP_ALARM_KeepConflict({.kind = ARP_CONFLICT_MAC, .ifIndex = 7, .srcIp = Ip("192.0.2.7")}, ctx);
    });
    // These three seconds come back as LiveTime=3.
    device.Pass(3s);
    const std::vector<std::string> conflicts = Show({"mac-alarm"});
    ASSERT_EQ(conflicts.size(), 2u);
    EXPECT_NE(conflicts[0].find(" Mac Alarm Current Count: 1 \r\nIfIndex=7, alarmStatus=0, VrId=0, "
                                "Mac=0000-0000-0000, SrcIp=192.0.2.7, PeVlan=0, CeVlan=0, WorkIfIndex=0, LiveTime=3"),
              std::string::npos)
        << conflicts[0];
    // The list is closed by a page that holds nothing but blanks and a line end.
    EXPECT_EQ(conflicts[1], "  \r\n");

    device.Context()->pads->globalSwitch = 1;
    device.Run([&](ARP_COMP_CB *ctx) {
        for (const uint32_t type : {ARP_EXCP_HOST_EXCEED, ARP_EXCP_MISS_SUPRESS, ARP_EXCP_PACKET_SUPRESS}) {
            ARP_PADS_BuildExcpNode(type, ARP_PADS_START, {5}, ctx);
        }
        // The list is headed by the node built last, and that is also the one shown on the first
        // page below.
        auto &newest = *ARP_LIST_First<&ARP_PADS_RECORD::link>(ctx->pads->exceptions);
        auto &detail = *ARP_LIST_First<&ARP_PADS_DETAIL_NODE::link>(newest.details);
        std::fill_n(detail.text, 100, 'x');
        // The fill writes no terminator, so the text must be ended by hand at position 100.
        detail.text[100] = '\0';
        // Moves the detail 31 days, or 2678400 seconds, into the past, so that it counts as old
        // when the pages are read.
        detail.createSecond -= 31 * 24 * 3600;
    });
    std::vector<std::string> exceptions = Show({"pads"});
    ASSERT_EQ(exceptions.size(), 4u);  // the last is empty
    // Round brackets matter here: with braces, 44 and 'x' would be taken as a string of two
    // characters.
    const std::string line(44, 'x'), indent(39, ' ');
    // Long text is broken after 44 characters, so 100 characters become lines of 44, 44 and 12.
    // The second and third are indented by 39 to stand under the first.
    EXPECT_TRUE(
        exceptions[0].ends_with("    " + line + "\n" + indent + line + "\n" + indent + std::string(12, 'x') + "\n"))
        << exceptions[0];
    // Reading has a side effect: the second query must give the same pages without the first one.
    // A further query put in between would change the result.
    exceptions.erase(exceptions.begin());
    EXPECT_EQ(Show({"pads"}), exceptions);  // the old one was shown for the last time
}

TEST_F(InnerData, PeersAreShownFromTheirFirstPageOn)
{
    // An empty beginning matches whatever page comes, so the last row only demands that there is a
    // page after the header.
    const struct {
        const char *keyword, *begin;
    } rows[] = {
        {"ifm-info", "  RegisterIfm      = 0x1\r\n"},
        {"rm-ser", "  ServiceCnt       = 0x0\r\n"},
        {"rm-sub", "Info: No data.\r\n\r\n"},
        {"fes-info", "Info: No data.\r\n\r\n"},
        {"arplimit-alarm", ""},
    };
    for (const auto &row : rows) {
        // The command is sent a second time just for the failure message, which is harmless as
        // long as showing it changes nothing.
        EXPECT_TRUE(Show({row.keyword}).at(0).starts_with(row.begin)) << row.keyword << Show({row.keyword})[0];
    }
}

TEST_F(InnerData, RemoteBackupIsShownAndDriven)
{
    board::Management &management = device.Management();
    // The three records are tied together by the 7 at offset 4, the number by which the commands
    // below address the profile. The profile comes first, as the other two refer to it. The 99 and
    // the interface index return on the pages of "rbp 7".
    management.Create(ARP_SETTING_BACKUP_PROFILE, board::Record(12).U32(4, 7).U32(8, 5));
    management.Create(ARP_SETTING_BACKUP_ID, board::Record(24).U32(4, 7).U32(8, 99));
    management.Create(ARP_SETTING_BACKUP_INTERFACE, board::Record(16).U32(4, 7).U32(8, port.ifIndex));
    const std::string index = std::to_string(port.ifIndex), end = "\r\n\r\n";
    // Limits are tried from both sides: 599 is refused and 600 taken, 10801 is refused and 10800
    // taken, 4 is refused and 3 taken. An empty answer stands for silent success.
    const struct {
        Words command;
        std::string answer;
    } rows[] = {
        {{"rbp-backup-state", "8", "receive"}, "Info: The RBP does not exist." + end},
        {{"rbp-backup-state", "7", "equal"}, "Info: Pls input correct para."},
        {{"rbp-backup-state", "7"}, "Info: Pls input correct para."},
        {{"rbp-backup-state", "7", "receive"}, "Info: Set rbp-backup-state receive success." + end},
        {{"backup-expire-time", "599"}, "Info: Input expire time error." + end},
        {{"backup-expire-time", "600"}, ""},
        {{"auto-backup-interval", "10801"}, "Info: Input interval time error." + end},
        {{"auto-backup-interval", "10800"}, ""},
        {{"set-if-failnum", index, "4"}, "Info: The fail-num's range is <1-3>." + end},
        {{"set-if-failnum", "99", "3"}, "Info: The ifnet does not exist." + end},
        {{"set-if-failnum", index, "3"}, "Info: Set fail-num success ifindex: " + index + ", fail-num: 3." + end},
        {{"backup-rate"}, "  0 => 0 => 0 => 0 => 0 => 0 => 0 => 0\r\n"},
        {{"remote-backup-statistics"},
         "  WaitingBackupEntryNum       = 0\r\n\r\n  RcvV1ReqByIfNum             = 0\r\n"},
    };
    for (const auto &row : rows) {
        const std::string page = Show(row.command).at(0);
        // The page is cut to the length of the expected answer. For an empty answer the whole page
        // is compared instead, since a cut to 0 characters would match any page.
        EXPECT_EQ(page.substr(0, row.answer.empty() ? std::string::npos : row.answer.size()), row.answer);
    }
    // The accepted limits must have been stored, not merely accepted without complaint.
    const std::string session = Show({"backup-info"}).at(0);
    EXPECT_NE(session.find("ExpireTime              = 600\r\n"), std::string::npos) << session;
    EXPECT_NE(session.find("AutoBackupTime          = 10800\r\n"), std::string::npos) << session;

    // Page 1 shows the 3 that "set-if-failnum" stored for the interface, page 2 the 99 from the
    // settings, and the last page is empty.
    const std::vector<std::string> pages = Show({"rbp", "7"});
    ASSERT_EQ(pages.size(), 4u);
    EXPECT_TRUE(pages[0].ends_with("DropReqAckFlowCtrlNum   = 0\r\n")) << "the page holds all: " << pages[0];
    EXPECT_NE(pages[1].find("BatchFailCnt  = 3\r\n"), std::string::npos) << pages[1];
    EXPECT_EQ(pages[2], "  [Req-Info:] ReqType  = 4  BackupId  = 99  PVid  = 0  CVid  = 0\r\n");
    EXPECT_EQ(pages[3], "");
}

}  // namespace
