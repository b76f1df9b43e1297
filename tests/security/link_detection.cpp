// The state of a link as an address behind it proves it, up to what the interface manager is told.

#include "diagnostics/inner_data.h"
#include "frame/message.h"
#include "management/setting_classes.h"
#include "statistics/logs.h"

namespace {

using namespace inner_data;

constexpr uint8_t ANY_PACKET = 0, REPLIES = 1;
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, GATEWAY{"192.0.2.9", "02:00:00:00:00:09"};

struct LinkDetection : InnerData {
    board::Endpoint &manager = device.Partner(ARP_COMP_TYPE_IFM);
    board::Bytes change;

    LinkDetection()
    {
        device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_PORT_LINK, Wire().U32(1));
        Device::Pass(0ms);
        Tell(13);
    }

    /// A message of the interface manager to those who serve it: 13 register, 1 collect services, 4 collect data.
    void Tell(uint8_t type)
    {
        manager.Send(ARP_MSG_IID(ARP_SUBINTF_IFM), Wire().U16(20).U8(0).U8(type).U32(1).U32(0).U32(0).U32(0));
        Device::Pass(0ms);
    }

    void CollectAll()
    {
        Tell(1);
        Tell(4);
        manager.TakeSent();
    }

    /// Accepts the one change of services that was asked for.
    void Accept()
    {
        Device::Pass(0ms);
        const std::vector<board::Message> asked = manager.TakeSent();
        ASSERT_EQ(asked.size(), 1u);
        EXPECT_EQ(asked[0].bytes[3], 3);
        change = asked[0].bytes;
        Answer(true);
    }

    /// Accepts the last change of services again, or withdraws it.
    void Answer(bool accepted)
    {
        change[23] = accepted;
        Confirm(change);
    }

    void Confirm(board::Bytes message)
    {
        message[2] = 0x80;
        manager.Send(ARP_MSG_IID(ARP_SUBINTF_IFM), message);
        Device::Pass(0ms);
    }

    board::Record Settings(uint8_t mode, uint8_t times = 3, uint32_t interval = 1000)
    {
        return board::Record(18).U32(0, port.ifIndex).U8(4, mode).U8(5, times).U32(6, interval).U32(10, Ip(GATEWAY.ip));
    }

    /// The states of the link that the interface manager was told since the last time; it confirms them.
    std::vector<uint32_t> Told()
    {
        constexpr uint8_t REAL_TIME = 10;
        std::vector<uint32_t> states;
        for (const board::Message &message : manager.TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            if (read.U8(3) == REAL_TIME && read.U8(2) == 0) {
                EXPECT_EQ(read.U32(24), port.ifIndex);
                EXPECT_EQ(read.U32(40), read.U32(36) ? 110u : 109u);
                states.push_back(read.U32(36));
                Confirm(message.bytes);
            }
        }
        return states;
    }

    size_t Requests()
    {
        size_t requests = 0;
        for (const Packet &packet : port.TakeSent()) {
            requests += packet == Request(OWN, GATEWAY.ip);
        }
        return requests;
    }
};

using States = std::vector<uint32_t>;

TEST_F(LinkDetection, TellsTheInterfaceManagerWhenTheAddressAnswersAndWhenItFallsSilent)
{
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    Device::Pass(5s);
    EXPECT_EQ(Requests(), 0u);  // the interface manager has not taken the service yet
    CollectAll();
    EXPECT_EQ(Requests(), 1u);
    port.Receive(Request(GATEWAY, OWN.ip));
    EXPECT_EQ(Told(), States{});
    port.Receive(Reply(GATEWAY, OWN));
    EXPECT_EQ(Told(), States{1});

    device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
    Device::Pass(10s);
    EXPECT_EQ(Told(), States{}) << "while nobody can be asked";
    device.Allow();
    port.TakeSent();
    Device::Pass(3s);
    EXPECT_EQ(Told(), States{});
    Device::Pass(1s);
    EXPECT_EQ(Told(), States{0});
    EXPECT_EQ(Requests(), 4u);
    Device::Pass(500ms);
    port.Receive(Reply(GATEWAY, OWN));
    EXPECT_EQ(Told(), States{1});

    device.Management().Delete(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    Device::Pass(0ms);
    const std::vector<board::Message> last = manager.TakeSent();
    ASSERT_EQ(last.size(), 1u);
    EXPECT_EQ(last[0].bytes[3], 3);  // the service ends
    port.TakeSent();
    Device::Pass(10s);
    EXPECT_EQ(Requests(), 0u);
}

TEST_F(LinkDetection, BeginsAnewWhenItsBoardIsPrimaryAgain)
{
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    CollectAll();
    port.Receive(Reply(GATEWAY, OWN));
    EXPECT_EQ(Told(), States{1});
    device.Part<board::Journal>().Take();
    device.Board().StopPrimary();
    Device::Pass(60s);
    EXPECT_TRUE(device.Part<board::Journal>().Take(ARP_LOG_LINK).empty()) << "nobody asked, so nobody was silent";
    device.Board().BecomePrimary();
    Device::Pass(5s);
    Tell(13);
    port.TakeSent();
    CollectAll();
    EXPECT_EQ(Requests(), 1u);
    Device::Pass(2s);
    EXPECT_TRUE(device.Part<board::Journal>().Take(ARP_LOG_LINK).empty());
    Device::Pass(2s);
    EXPECT_EQ(device.Part<board::Journal>().Take(ARP_LOG_LINK).size(), 1u);
}

TEST_F(LinkDetection, IsWithdrawnEvenBeforeItWasAccepted)
{
    CollectAll();
    std::vector<int> operations;
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    device.Management().Delete(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    Device::Pass(20s);
    for (const board::Message &message : manager.TakeSent()) {
        operations.push_back(message.bytes[12]);
    }
    ASSERT_GE(operations.size(), 3u);  // the last one is repeated until it is confirmed
    EXPECT_EQ(operations.front(), 1);
    EXPECT_EQ(std::count(operations.begin() + 1, operations.end(), 0), operations.size() - 1);
}

TEST_F(LinkDetection, GoesByTheModeWhileTheInterfaceIsDown)
{
    const struct {
        uint8_t mode;
        Packet proof;
        size_t requests;
    } cases[] = {{ANY_PACKET, Gratuitous(GATEWAY), 0}, {REPLIES, Reply(GATEWAY, OWN), 4}};
    CollectAll();
    for (const auto &test : cases) {
        port.Up();
        manager.TakeSent();
        device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(test.mode));
        Accept();
        port.Receive(test.proof);
        EXPECT_EQ(Told(), States{1});
        port.Down();
        port.TakeSent();
        Device::Pass(4s);
        EXPECT_EQ(Requests(), test.requests);
        EXPECT_EQ(Told(), States{0});
        device.Management().Delete(ARP_SETTING_LINK_DETECTION, Settings(test.mode));
        Accept();
    }
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    EXPECT_TRUE(
        Show({"link-detect", std::to_string(port.ifIndex)})[0].ends_with("  uiSmthTransId    = 0x0 \r\n  \r\n"));
    device.ExpectCleanEnd();
}

TEST_F(LinkDetection, KeepsItsPaceThroughNewSettingsAndRestsWhileItIsNotWanted)
{
    CollectAll();
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES));
    Accept();
    EXPECT_EQ(Requests(), 1u);
    Device::Pass(500ms);
    device.Management().Set(ARP_SETTING_LINK_DETECTION, Settings(REPLIES, 5));
    EXPECT_EQ(Requests(), 0u);
    Device::Pass(500ms);
    EXPECT_EQ(Requests(), 1u);

    Device::Pass(500ms);
    device.Management().Set(ARP_SETTING_LINK_DETECTION, Settings(REPLIES, 5, 2000));
    Device::Pass(1900ms);
    EXPECT_EQ(Requests(), 0u);
    Device::Pass(100ms);
    EXPECT_EQ(Requests(), 1u);
    device.Management().Create(ARP_SETTING_LINK_DETECTION, Settings(REPLIES, 5, 1000));
    EXPECT_EQ(Requests(), 1u);
    Device::Pass(1s);
    EXPECT_EQ(Requests(), 1u);

    Answer(false);
    port.Receive(Reply(GATEWAY, OWN));
    Device::Pass(10s);
    EXPECT_EQ(Requests(), 0u);
    EXPECT_EQ(Told(), States{});
    Answer(true);
    EXPECT_EQ(Requests(), 1u);
    port.Receive(Reply(GATEWAY, OWN));
    EXPECT_EQ(Told(), States{1});
}

}  // namespace
