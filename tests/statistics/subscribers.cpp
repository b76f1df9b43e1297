// Applications that subscribe to alarms.

#include "chance.h"
#include "frame/message.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_stat_trace_swift.h"
#include "diagnostics/show_statistics.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr uint16_t SWIFT = 0x11, CONFLICT = 0x12, NO_CONFLICT = 0x14, EXCEED = 0x20, EXCEEDED = 0x22, THRESHOLD = 0x23;

struct Subscribers : testing::Test {
    static constexpr uint32_t FIRST = ARP_COMP_TYPE_VSM, SECOND = ARP_COMP_TYPE_LSC;
    Device device{{.partners = {FIRST, SECOND}}};
    Port port = device.AddInterface();

    void Tell(uint32_t application, const board::Bytes &items, uint32_t number = 0, bool isAck = false)
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        const uint8_t flag = isAck ? ARP_MSG_FLAG_ACK : 0;
        device.Partner(application)
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(flag).U8(8).U32(number).U32(0).U32(0).U32(0).Raw(items));
        board::Run();
    }

    /// What an application was sent since: the alarms of each message, "22 22"; its acknowledgements aside.
    std::vector<board::Bytes> Take(uint32_t application)
    {
        std::vector<board::Bytes> taken;
        for (const board::Message &message : device.Partner(application).TakeSent()) {
            if (!(message.bytes[2] & ARP_MSG_FLAG_ACK)) {
                taken.push_back(message.bytes);
            }
        }
        return taken;
    }

    void Acknowledge(uint32_t application, const board::Bytes &message)
    {
        Tell(application, {message.begin() + 20, message.end()}, WireReader(message.data(), message.size()).U32(4),
             true);
    }

    void Exceed(uint32_t vrId)
    {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_AddDynEntryExceed(vrId, ctx->table->maxDynamic, ctx); });
    }

    void Move(uint32_t ipAddr, uint32_t vrId = 0)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_STAT_SWIFT_NODE swift{
                .key = {ipAddr, vrId, 4},
                .peVid = 10,
                .last = {.oldIfIndex = 101, .newIfIndex = 102, .oldFlowId = 5, .newFlowId = 6}};
            ARP_ALARM_AddSwiftInfo(&swift, ctx);
        });
    }

    void SetSilence(uint32_t vrId, uint32_t seconds)
    {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(vrId, ctx)->SuppTime = seconds; });
    }

    static size_t Alarms(const board::Bytes &message)
    {
        size_t count = 0;
        for (WireItems items(WireReader(message.data(), message.size()).From(20)); items.Next();) {
            count++;
        }
        return count;
    }
};

TEST_F(Subscribers, AreRemindedAtGrowingIntervalsUntilTheNoticeIsOld)
{
    Tell(FIRST, Wire().U16(EXCEED).U16(0));
    Exceed(0);
    std::vector<int> heard;
    for (int second = 0; second < 700; second++) {
        if (!Take(FIRST).empty()) {
            heard.push_back(second);
        }
        Device::Pass(1s);
    }
    ASSERT_GT(heard.size(), 8u);
    EXPECT_EQ(std::vector<int>(heard.begin(), heard.begin() + 8), (std::vector<int>{0, 1, 11, 26, 46, 71, 101, 131}));
    EXPECT_GT(heard.back(), 560);
    EXPECT_LE(heard.back(), 600);
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, AcknowledgeEachNoticeAndHearItAgainAfterTenMinutes)
{
    for (const uint32_t application : {FIRST, SECOND}) {
        Tell(application, Wire().U16(EXCEED).U16(0));
    }
    Exceed(0);
    const auto first = Take(FIRST), second = Take(SECOND);
    ASSERT_EQ(first.size(), 1u);
    ASSERT_EQ(second.size(), 1u);
    EXPECT_EQ(first[0].size(), 40u);
    Acknowledge(FIRST, first[0]);
    Device::Pass(5s);
    EXPECT_TRUE(Take(FIRST).empty());
    const auto reminder = Take(SECOND);
    ASSERT_EQ(reminder.size(), 1u);
    Acknowledge(SECOND, second[0]);  // an old number: the reminder counts
    Device::Pass(30s);
    ASSERT_FALSE(Take(SECOND).empty());
    Exceed(0);
    EXPECT_TRUE(Take(FIRST).empty());
    Device::Pass(10min);
    Exceed(0);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, AreForgottenWhenTheyLeave)
{
    Tell(FIRST, Wire().U16(EXCEED).U16(0).U16(SWIFT).U16(0));
    Exceed(0);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    device.Partner(FIRST).Leave();
    board::Run();
    device.Partner(FIRST).Return();
    board::Run();
    Exceed(1);
    Device::Pass(1min);
    EXPECT_TRUE(Take(FIRST).empty());
    Tell(FIRST, Wire().U16(EXCEED).U16(0));
    Exceed(1);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_Partner_DeleteNode(ARP_Partner_GetItemByPid(Device::Pid(FIRST), ctx), ctx);  // it isn't deployed any more
    });
    Exceed(2);
    Device::Pass(1min);
    EXPECT_TRUE(Take(FIRST).empty());
}

TEST_F(Subscribers, ReadEachNoticeInItsAgreedForm)
{
    const uint32_t limit = device.Context()->table->maxDynamic;
    const uint32_t threshold = (uint64_t{limit} + device.Context()->table->maxStatic) * 80 / 100;
    const auto slot = static_cast<uint16_t>(device.Context()->spec->slot);
    Tell(FIRST, Wire().U16(EXCEED).U16(0).U16(SWIFT).U16(0).U16(THRESHOLD).U16(0));
    Move(Ip("192.0.2.7"));
    Exceed(3);
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_ALARM_AddDynEntryExceed(3, limit - 1, ctx);
        ARP_ALARM_AddThresholdExceed(threshold, ctx);
        ARP_ALARM_AddThresholdExceed(1, ctx);
    });
    const board::Bytes expected[] = {
        Wire().U16(0x11).U16(32).U32(101).U32(102).U32(5).U32(6).U32(0).U32(4).U32(Ip("192.0.2.7")).U16(10).U16(0),
        Wire().U16(0x22).U16(16).U32(3).U32(limit).U32(0).U16(slot).U8(1).U8(0),
        Wire().U16(0x22).U16(16).U32(3).U32(limit - 1).U32(0).U16(slot).U8(0).U8(0),
        Wire().U16(0x25).U16(20).U32(0).U32(threshold).U32(0).U32(0).U16(slot).U8(1).U8(0),
        Wire().U16(0x25).U16(20).U32(0).U32(1).U32(0).U32(0).U16(slot).U8(0).U8(0),
    };
    const auto heard = Take(FIRST);
    ASSERT_EQ(heard.size(), std::size(expected));
    for (size_t i = 0; i < heard.size(); i++) {
        EXPECT_EQ(board::Bytes(heard[i].begin() + 20, heard[i].end()), expected[i]) << i;
    }
}

TEST_F(Subscribers, HearOfOneMovedHostInTheTimeThatItsVrTells)
{
    SetSilence(0, 3600);
    SetSilence(1, 60);
    Tell(FIRST, Wire().U16(SWIFT).U16(0));
    Move(7);
    Move(8);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    Device::Pass(61s);
    Take(FIRST);
    Move(9);
    EXPECT_TRUE(Take(FIRST).empty());
    Move(7, 1);
    Device::Pass(50s);
    EXPECT_EQ(Alarms(Take(FIRST).back()), 2u);
    Device::Pass(50s);
    const auto reminders = Take(FIRST);
    ASSERT_FALSE(reminders.empty());
    EXPECT_EQ(Alarms(reminders.back()), 1u);  // the other has aged
    Acknowledge(FIRST, reminders.back());
    Device::Pass(2h);
    EXPECT_TRUE(Take(FIRST).empty());
    Move(9);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, AreNotFlooded)
{
    Tell(FIRST, Wire().U16(EXCEED).U16(0));
    for (uint32_t vrId = 0; vrId < 1100; vrId++) {
        Exceed(vrId);
    }
    EXPECT_EQ(Take(FIRST).size(), 1024u);
    Device::Pass(1s);
    const auto reminder = Take(FIRST);
    ASSERT_EQ(reminder.size(), 1u);
    EXPECT_EQ(Alarms(reminder[0]), 129u);
    Acknowledge(FIRST, reminder[0]);
    Acknowledge(FIRST, reminder[0]);  // twice is as good as once
    device.Partner(FIRST).SetFlowControl(true);
    Device::Pass(10s);
    EXPECT_TRUE(Take(FIRST).empty());
    device.Partner(FIRST).SetFlowControl(false);
    Device::Pass(15s);
    ASSERT_EQ(Take(FIRST).size(), 1u);
    for (uint32_t vrId = 2000; vrId < 2200; vrId++) {
        Exceed(vrId);
    }
    EXPECT_EQ(Take(FIRST).size(), 129u);
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, HearOfConflicts)
{
    const Host thief{"192.0.2.1", "02:00:00:00:00:66"};
    Tell(FIRST, Wire().U16(CONFLICT).U16(0));
    port.Receive(Gratuitous(thief));
    const auto heard = Take(FIRST);
    ASSERT_EQ(heard.size(), 1u);
    WireReader alarm = WireReader(heard[0].data(), heard[0].size()).From(24);
    EXPECT_EQ(alarm.U32(4), Ip(thief.ip));
    EXPECT_EQ(Text(alarm.Mac(12)), thief.mac);
    const std::vector<std::string> about = {std::to_string(Device::Pid(FIRST)), thief.ip, "ipconf"};
    const auto shown = device.Show(ARP_MNT_GetAlarmInfo, about);
    ASSERT_FALSE(shown.empty());
    EXPECT_NE(shown[0].find("flowId"), std::string::npos) << shown[0];
    Tell(FIRST, Wire().U16(NO_CONFLICT).U16(0));
    EXPECT_EQ(device.Show(ARP_MNT_GetAlarmInfo, about),
              std::vector<std::string>{"Info: The partner does not reg alarm srv.\r\n\r\n"});
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, SurviveWhatMakesNoSense)
{
    Tell(FIRST, Wire().U16(EXCEED).U16(0));
    Exceed(0);
    const auto heard = Take(FIRST);
    ASSERT_EQ(heard.size(), 1u);
    const uint32_t number = WireReader(heard[0].data(), heard[0].size()).U32(4);
    for (const board::Bytes &items : {Wire().U16(EXCEEDED).U16(4).U32(0), Wire().U16(EXCEEDED).U16(400).U32(0),
                                      Wire().U16(99).U16(0), Wire().U16(CONFLICT).U16(28).Raw(board::Bytes(28))}) {
        Tell(FIRST, items, number, true);
    }
    Tell(SECOND, Wire().U16(EXCEEDED).U16(16).Raw(board::Bytes(16)), number, true);
    Device::Pass(1s);
    EXPECT_EQ(Take(FIRST).size(), 1u);  // nothing was acknowledged
    device.Partner(SECOND).TakeSent();
    Tell(SECOND, Wire().U16(EXCEED).U16(4));
    EXPECT_TRUE(device.Partner(SECOND).TakeSent().empty());  // it would take the answer for a subscription
    device.faults.clear();                                   // an item that passes the end is asserted
    device.ExpectCleanEnd();
}

TEST_F(Subscribers, AreLeftInPeaceOnceTheyAcknowledgedAllTheyHeard)
{
    std::mt19937 random(Seed());
    const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(random() % limit); };
    constexpr uint16_t REQUESTS[] = {0x11, 0x12, 0x13, 0x14, 0x20, 0x21, 0x23, 0x24};
    std::vector<board::Bytes> heard;
    for (uint32_t step = Setting("ARP_TEST_STEPS", 3000); step > 0; step--) {
        switch (below(8)) {
        case 0:
            if (step % 8 == 0) {
                Tell(FIRST, Wire().U16(REQUESTS[below(std::size(REQUESTS))]).U16(0));
            }
            break;
        case 1:
            Exceed(below(5));
            break;
        case 2:
            device.Run([&](ARP_COMP_CB *ctx) { ARP_ALARM_AddThresholdExceed(below(5), ctx); });
            break;
        case 3:
            Move(below(5), below(2));
            break;
        case 4:
            port.Receive(Gratuitous({"192.0.2.1", "02:00:00:00:00:0" + std::to_string(2 + below(5))}));
            break;
        case 5:
            if (!heard.empty()) {
                Acknowledge(FIRST, heard[below(heard.size())]);  // maybe for the second time, or too late
            }
            break;
        case 6:
            device.Partner(FIRST).SetFlowControl(below(4) == 0);
            break;
        default:
            Device::Pass(std::chrono::seconds(below(below(10) == 0 ? 700 : 20)));
        }
        for (board::Bytes &message : Take(FIRST)) {
            heard.push_back(std::move(message));
        }
    }
    device.Partner(FIRST).SetFlowControl(false);
    for (const board::Bytes &message : heard) {
        Acknowledge(FIRST, message);
    }
    Device::Pass(31s);
    for (const board::Bytes &message : Take(FIRST)) {
        Acknowledge(FIRST, message);  // what flow control had kept back
    }
    Device::Pass(15min);
    EXPECT_TRUE(Take(FIRST).empty());

    Tell(FIRST, Wire().U16(EXCEED).U16(0));
    Exceed(99);
    EXPECT_EQ(Take(FIRST).size(), 1u);
    Device::Pass(31s);
    EXPECT_FALSE(Take(FIRST).empty());  // it is reminded
    device.ExpectCleanEnd();
}

}  // namespace
