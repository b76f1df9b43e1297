#include "../frame/component.h"
#include "diagnostics/arp_bas_pads.h"
#include "ssp_board.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_stat_history.h"

namespace {

using Arguments = std::vector<std::string>;

std::vector<Arguments> TakeLogs(board::Instance &arp, uint32_t id)
{
    std::vector<Arguments> logs;
    for (const board::Report &report : arp.Part<board::Journal>().Take(id)) {
        logs.push_back(report.arguments);
    }
    return logs;
}

TEST(Logs, FoldRepeatedErrorsOfPeersAndTellTwoEveryThreeMinutes)
{
    Component arp;
    arp.Start();
    board::Advance(60'000);  // the first minute only notes when it was
    arp.Run([](ARP_COMP_CB *ctx) {
        for (int i = 0; i < 1000; i++) {
            ARP_EVENTLOG_AddRcvErrMsg(8, 122, 0x500, "Rcv Batch before RegisterAck from IFM", ctx);
        }
        for (uint32_t sender = 0; sender < 5000; sender++) {
            ARP_EVENTLOG_AddRcvErrMsg(14, 113, sender, "unknown", ctx);
        }
        EXPECT_EQ(ctx->log->rcvErrMsgs.count, 4096u);
    });
    board::Advance(120'000);
    EXPECT_EQ(TakeLogs(arp, 0x8590000).size(), 0u);
    board::Advance(60'000);
    EXPECT_EQ(TakeLogs(arp, 0x8590000),
              (std::vector<Arguments>{{"8", "122", "1280", "Rcv Batch before RegisterAck from IFM", "1000"},
                                      {"14", "113", "0", "unknown", "1"}}));
    arp.Destroy();
    arp.ExpectNothingLeft();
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
        Component arp;
        arp.Start().pads->globalSwitch = 1;
        arp.Run([&](ARP_COMP_CB *ctx) { ARP_LOG_MsgFlowCtrl(0x77, test.kind, ctx); });
        board::Advance(test.seconds * 1000 - 1000);
        arp.Run([&](ARP_COMP_CB *ctx) { ARP_LOG_MsgFlowCtrl(0x77, test.kind, ctx); });  // again, not anew
        board::Advance(1000);
        arp.Part<board::Journal>().Take();
        arp.Run([](ARP_COMP_CB *ctx) { ARP_LOG_FlowCtrlClearNotify(0x77, ctx); });
        size_t healthRecords = 0, logs = 0;
        for (const board::Report &report : arp.Part<board::Journal>().Take()) {
            (report.kind == board::Report::MAINTENANCE ? healthRecords : logs)++;
        }
        EXPECT_EQ(healthRecords, test.healthRecords) << test.seconds << " s, kind " << test.kind;
        EXPECT_EQ(logs, test.logs) << test.seconds << " s, kind " << test.kind;
    }
}

}  // namespace
