#include <array>

#include "diagnostics/arp_bas_pads.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "ssp_board.h"
#include "statistics/arp_bas_log.h"
#include "statistics/entry_history.h"
#include "statistics/logs.h"
#include "table/arp_bas_table.h"

namespace {

using namespace lab;

using Arguments = std::vector<std::string>;

std::vector<Arguments> TakeLogs(board::Instance &device, uint32_t id)
{
    std::vector<Arguments> logs;
    for (const board::Report &report : device.Part<board::Journal>().Take(id)) {
        logs.push_back(report.arguments);
    }
    return logs;
}

TEST(Logs, FoldRepeatedErrorsOfPeersAndTellTwoEveryThreeMinutes)
{
    Device device;
    board::Advance(60'000);  // the first minute only notes when it was
    device.Run([](ARP_COMP_CB *ctx) {
        for (int i = 0; i < 1000; i++) {
            ARP_EVENTLOG_AddRcvErrMsg(8, 122, 0x500, "Rcv Batch before RegisterAck from IFM", ctx);
        }
        for (uint32_t sender = 0; sender < 5000; sender++) {
            ARP_EVENTLOG_AddRcvErrMsg(14, 113, sender, "unknown", ctx);
        }
        EXPECT_EQ(ctx->log->rcvErrMsgs.count, 4096u);
    });
    board::Advance(120'000);
    EXPECT_EQ(TakeLogs(device, ARP_LOG_EARLY_MESSAGE).size(), 0u);
    board::Advance(60'000);
    EXPECT_EQ(TakeLogs(device, ARP_LOG_EARLY_MESSAGE),
              (std::vector<Arguments>{{"8", "122", "1280", "Rcv Batch before RegisterAck from IFM", "1000"},
                                      {"14", "113", "0", "unknown", "1"}}));
    device.ExpectCleanEnd();
}

TEST(Logs, TellHowLongADestinationRefusedMessages)
{
    const struct {
        uint32_t seconds, kind;
        size_t healthRecords, logs;
    } cases[] = {
        {19, ARP_FLOWCTRL_FES, 0, 0},    {20, ARP_FLOWCTRL_FES, 1, 0},    {299, ARP_FLOWCTRL_SLAVE, 1, 0},
        {300, ARP_FLOWCTRL_SLAVE, 1, 1}, {300, ARP_FLOWCTRL_L2VPN, 0, 1},
    };
    for (const auto &test : cases) {
        Device device;
        device.Context()->pads->globalSwitch = 1;
        device.Run([&](ARP_COMP_CB *ctx) { ARP_LOG_MsgFlowCtrl(0x77, test.kind, ctx); });
        board::Advance(test.seconds * 1000 - 1000);
        device.Run([&](ARP_COMP_CB *ctx) { ARP_LOG_MsgFlowCtrl(0x77, test.kind, ctx); });  // again, not anew
        board::Advance(1000);
        device.Part<board::Journal>().Take();
        device.Run([](ARP_COMP_CB *ctx) { ARP_LOG_FlowCtrlClearNotify(0x77, ctx); });
        size_t healthRecords = 0, logs = 0;
        for (const board::Report &report : device.Part<board::Journal>().Take()) {
            (report.kind == board::Report::MAINTENANCE ? healthRecords : logs)++;
        }
        EXPECT_EQ(healthRecords, test.healthRecords) << test.seconds << " s, kind " << test.kind;
        EXPECT_EQ(logs, test.logs) << test.seconds << " s, kind " << test.kind;
    }
}

TEST(Logs, TellAllThatADestinationRefusedWhenItTakesMessagesAgain)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_LOG_MsgFlowCtrl(0x77, ARP_FLOWCTRL_L2VPN, ctx);  // an application that is a manager too
        ARP_LOG_MsgFlowCtrl(0x77, ARP_FLOWCTRL_EUM, ctx);
    });
    board::Advance(300'000);
    device.Run([](ARP_COMP_CB *ctx) { ARP_LOG_FlowCtrlClearNotify(0x77, ctx); });
    EXPECT_EQ(TakeLogs(device, ARP_LOG_FLOW_CONTROL).size(), 2u);
    board::Advance(300'000);
    device.Run([](ARP_COMP_CB *ctx) { ARP_LOG_FlowCtrlClearNotify(0x77, ctx); });
    EXPECT_EQ(TakeLogs(device, ARP_LOG_FLOW_CONTROL).size(), 0u);
}

TEST(Logs, OfRefusedPacketsKeepToTheirRate)
{
    Device device;
    constexpr uint32_t PORT = 7, MANAGEMENT = 8;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET_SearchOrCreateIfnet(&MANAGEMENT, ctx)->IfType = 26;
        ARP_IFNET_SearchOrCreateIfnet(&PORT, ctx);
    });
    const auto refuse = [&](uint32_t ifIndex) {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_MAC mac{{2, 0, 0, 0, 0, 9}};
            for (uint32_t sender = 1; sender <= 20; sender++) {
                ARP_EVENTLOG_PktCheck(ifIndex, sender, mac, 0, 0, 0, ctx);
                ARP_EVENTLOG_EntryCheck(ifIndex, sender, mac, 0, 0, 0, ctx);
                ARP_EVENTLOG_LearnStrictCheck(ARP_IFNET_GetIfByIfIndex(ifIndex, ctx), sender, mac, 0, 0, 0, ctx);
            }
        });
        return std::array{TakeLogs(device, ARP_LOG_WRONG_PACKET).size(),
                          TakeLogs(device, ARP_LOG_CHANGE_REFUSED).size(),
                          TakeLogs(device, ARP_LOG_STRICT_LEARNING).size()};
    };
    const std::array<size_t, 3> none{0, 0, 0}, some{1, 1, 10};  // of strict learning one a sender, and ten senders
    EXPECT_EQ(refuse(MANAGEMENT), none);
    EXPECT_EQ(refuse(PORT), some);
    board::Advance(300'000);
    EXPECT_EQ(refuse(PORT), none);
    board::Advance(1'000);
    EXPECT_EQ(refuse(PORT), some);
}

TEST(Logs, HaveTheirArgumentsInTheOrderOfTheirTemplates)
{
    static const ARP_LOG_SPDLMT_REC source{
        .ifIndex = 7, .vrId = 5, .vrfIndex = 3, .suppressValue = 100, .packetNum = 120};
    static const ARP_MAC old{{2, 0, 0, 0, 0, 1}}, now{{2, 0, 0, 0, 0, 2}};
    const struct {
        uint32_t id;
        void (*write)(ARP_COMP_CB *ctx);
        Arguments arguments;
    } cases[] = {
        {ARP_LOG_RATE,
         [](ARP_COMP_CB *ctx) { ARP_EVENTLOG_SpeedLmt(source, "ARP-MISS", 0xC0000207, 0xC0000208, ctx); },
         {"7", "100", "120", "ARP-MISS", "192.0.2.7", "192.0.2.8", "3", "5", "7"}},
        {ARP_LOG_RATE_2,
         [](ARP_COMP_CB *ctx) { ARP_EVENTLOG_SpeedLmt(source, "ARP", 0xC0000207, 0xC0000208, ctx); },
         {"7", "100", "120", "ARP", "192.0.2.7", "192.0.2.8", "3", "5"}},
        {ARP_LOG_VLAN_RATE,
         [](ARP_COMP_CB *ctx) { ARP_EVENTLOG_ArpVlanSpeedLmt(100, 10, 5, ctx); },
         {"100", "10", "5"}},
        {ARP_LOG_VLAN_MISS_RATE,
         [](ARP_COMP_CB *ctx) { ARP_EVENTLOG_MissVlanSpeedLmt(100, 10, 5, ctx); },
         {"100", "10", "5"}},
        {ARP_LOG_GATEWAY_MAC,
         [](ARP_COMP_CB *ctx) { ARP_EVENTLOG_MacTrace(9, old, now, 10, 5, ctx); },
         {"9", "10", "0200-0000-0001", "0200-0000-0002", "5"}},
        {ARP_LOG_NOT_GRANTED,
         [](ARP_COMP_CB *ctx) { ARP_DIAGLOG_ResendMsgOvertime(0, 113, 9, 3, ctx); },
         {"0", "113", "9", "3"}},
        {ARP_LOG_LINK, [](ARP_COMP_CB *ctx) { ARP_DIAGLOG_LinkChg(7, 1, ctx); }, {"7", "UP"}},
        {ARP_LOG_BACKUP_WAITS, [](ARP_COMP_CB *ctx) { ARP_RBP_ProcBufferLog(400, ctx); }, {"400"}},
    };
    Device device;
    for (const auto &test : cases) {
        device.Run(test.write);
        EXPECT_EQ(TakeLogs(device, test.id), std::vector<Arguments>{test.arguments}) << std::hex << test.id;
        TakeLogs(device, 0);
    }
}

TEST(Logs, TellThirtyChangesOfVirtualMacsAMinute)
{
    Device device;
    for (int minute = 0; minute < 2; minute++) {
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_TBL_ENTRY entry{};
            for (const uint8_t last : {0, 1}) {  // 00-00-5E-00-00-... is nobody's virtual MAC
                entry.MacAddr = {{0x00, 0x00, 0x5E, 0x00, last, 0x0A}};
                for (int i = 0; i < 100; i++) {
                    ARP_STAT_CreateTblHistory(&entry, ARP_HISTORY_DELETE, ctx);
                }
            }
        });
        const auto logs = TakeLogs(device, ARP_LOG_VIRTUAL_MAC);
        ASSERT_EQ(logs.size(), 30u);
        EXPECT_EQ(logs[0], (Arguments{"0.0.0.0", "0000-5e00-010a", "0", "0", "0", "Delete", "Other"}));
        board::Advance(60'000);
    }
}

}  // namespace
