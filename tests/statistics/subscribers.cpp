// Applications that subscribe to alarms.

#include "frame/message.h"
#include "lab.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_log_alarm_failure.h"

namespace {

using namespace lab;

constexpr uint16_t SWIFT = 0x11, CONFLICT = 0x12, NO_CONFLICT = 0x14, EXCEED = 0x20, EXCEEDED = 0x22;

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

    static size_t Alarms(const board::Bytes &message)
    {
        size_t count = 0;
        for (WireItems items(WireReader(message.data(), message.size()).From(20)); items.Next();) {
            count++;
        }
        return count;
    }
};

TEST_F(Subscribers, AreRemindedAtGrowingIntervalsUntilTheAlarmIsOld)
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

TEST_F(Subscribers, AcknowledgeEachAlarmAndHearItAgainAfterTenMinutes)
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
    device.Partner(FIRST).Leave();
    board::Run();
    Exceed(1);
    EXPECT_TRUE(Take(FIRST).empty());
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

TEST_F(Subscribers, HearOfConflictsAndMovedHosts)
{
    const Host thief{"192.0.2.1", "02:00:00:00:00:66"};
    Tell(FIRST, Wire().U16(CONFLICT).U16(0).U16(SWIFT).U16(0));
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
    device.faults.clear();              // an item that passes the end is asserted
    device.ExpectCleanEnd();
}

}  // namespace
