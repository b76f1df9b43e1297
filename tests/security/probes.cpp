// Other components ask whether an address answers.

#include <algorithm>

#include "frame/message.h"
#include "lab.h"
#include "management/setting_classes.h"

namespace {

using namespace lab;

constexpr uint32_t ASKER = 0x990001, OTHER = 0x990002;
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, HOST{"192.0.2.9", "02:00:00:00:00:09"};

struct Probes : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    Port elsewhere = device.AddInterface({.address = "198.51.100.1/24"});

    void Ask(uint32_t asker, uint32_t word, const std::string &ip)
    {
        // The length of 52 covers everything: 20 bytes up to the 7, then 8, the address, 16 and
        // the interface. The word sits at offset 12, where the answer carries it back.
        Wire request = Wire().U16(52).U8(0).U8(0).Raw(board::Bytes(8)).U32(word).U32(7);
        request.Raw(board::Bytes(8)).U32(Ip(ip)).Raw(board::Bytes(16)).U32(port.ifIndex);
        device.Peer(asker).Send(ARP_MSG_IID(ARP_SUBINTF_ARPI), request);
        // No time goes by, but the question gets handled, so a refusal can be read right after
        // Ask.
        Device::Pass(0ms);
    }

    /// First word, result and MAC of each answer.
    std::vector<std::string> Answers(uint32_t asker)
    {
        std::vector<std::string> answers;
        for (const board::Message &message : device.Peer(asker).TakeSent()) {
            WireReader answer(message.bytes.data(), message.bytes.size());
            EXPECT_EQ(answer.Length(), 40u);
            EXPECT_EQ(answer.U32(0), 0x00280001u);
            EXPECT_EQ(answer.U32(20), 0x00020010u);
            // In these tests the result is 1 with a MAC, 2 after three seconds of silence and 3
            // for a question that can't be pursued. The last two carry a MAC of zeros.
            answers.push_back(std::to_string(answer.U32(12)) + " " + std::to_string(answer.U32(28)) + " " +
                              Text(answer.Mac(32)));
        }
        return answers;
    }
};

using Texts = std::vector<std::string>;

TEST_F(Probes, AreAnsweredWithTheMacOrAfterThreeSeconds)
{
    port.TakeSent();
    Ask(ASKER, 1, HOST.ip);
    Ask(ASKER, 1, HOST.ip);
    Ask(OTHER, 2, HOST.ip);
    // Every question sends a request, even a repeated one. The repetition by the same asker with
    // the same word still gets a single answer below.
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>(3, Request(OWN, HOST.ip)));
    // The right address on the wrong interface answers nobody.
    elsewhere.Receive(Reply(HOST, {"198.51.100.1", OWN.mac}));
    EXPECT_EQ(Answers(ASKER), Texts{});
    port.Receive(Reply(HOST, OWN));
    EXPECT_EQ(Answers(ASKER), Texts{"1 1 02:00:00:00:00:09"});
    EXPECT_EQ(Answers(OTHER), Texts{"2 1 02:00:00:00:00:09"});

    Ask(ASKER, 3, "192.0.2.10");
    // Two seconds and then one more pin the end of the wait to the third second.
    Device::Pass(2s);
    EXPECT_EQ(Answers(ASKER), Texts{});
    Device::Pass(1s);
    EXPECT_EQ(Answers(ASKER), Texts{"3 2 00:00:00:00:00:00"});
    // Neither address can be asked for on the port: the first is outside its network and the
    // second is its own.
    for (const char *ip : {"203.0.113.1", "192.0.2.1"}) {
        Ask(ASKER, 4, ip);
        EXPECT_EQ(Answers(ASKER), Texts{"4 3 00:00:00:00:00:00"}) << ip;
    }
    device.Refuse({.call = "APPTMR_CreateOnceTimer"});
    Ask(ASKER, 5, HOST.ip);
    EXPECT_EQ(Answers(ASKER), Texts{"5 3 00:00:00:00:00:00"});  // nobody would notice the silence
    // This question stays open on purpose, so that the clean end has to cover one that is still
    // waiting.
    Ask(ASKER, 6, HOST.ip);
    device.ExpectCleanEnd();
}

TEST_F(Probes, AreAnsweredLaterWhenNoMessageCanLeave)
{
    const auto refuse = [&](const char *call) { device.Refuse({.call = call, .times = board::ALWAYS}); };
    // An answer can fail when its message is allocated or when it is sent, and both have to keep
    // it for later.
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_SEND_MSG"}) {
        Ask(ASKER, 1, HOST.ip);
        Ask(ASKER, 2, "192.0.2.10");
        refuse(call);
        // Further replies while the answer is stuck must neither lose nor multiply it.
        for (int i = 0; i < 30; i++) {
            port.Receive(Reply(HOST, OWN));
        }
        Ask(ASKER, 3, "203.0.113.1");
        // Ten seconds are more than the three that question 2 waits, so its result is settled
        // while nothing can leave.
        Device::Pass(10s);
        EXPECT_EQ(Answers(ASKER), Texts{}) << call;
        device.Allow();
        Device::Pass(3s);
        auto answers = Answers(ASKER);
        // The order in which the kept answers leave isn't part of the test.
        std::ranges::sort(answers);
        EXPECT_EQ(answers, (Texts{"1 1 02:00:00:00:00:09", "2 2 00:00:00:00:00:00", "3 3 00:00:00:00:00:00"})) << call;
        Ask(ASKER, 4, "203.0.113.1");
        refuse(call);
        // Question 4 was answered before the refusal began. Question 5 is refused while nothing
        // can leave, and two minutes later its answer has been given up.
        Ask(ASKER, 5, "203.0.113.1");
        Device::Pass(2min);
        device.Allow();
        Device::Pass(1min);
        EXPECT_EQ(Answers(ASKER), Texts{"4 3 00:00:00:00:00:00"}) << "nobody waits that long";
    }
    device.ExpectCleanEnd();
}

TEST_F(Probes, AreAnsweredWhereRepliesCountOnlyWhenSomebodyAsked)
{
    constexpr uint32_t STRICT = 2;
    device.Management().Set(ARP_SETTING_IF_SECURITY, board::Record(33).U32(0, port.ifIndex).U32(20, STRICT).U8(32, 1));
    // Without a question the reply teaches nothing, which makes the entries below a result of
    // asking.
    port.Receive(Reply(HOST, OWN));
    EXPECT_FALSE(device.Entry(HOST.ip));
    for (int time = 0; time < 2; time++) {  // unknown at first, and then known
        Ask(ASKER, 1, HOST.ip);
        port.Receive(Reply(HOST, OWN));
        EXPECT_EQ(Answers(ASKER), Texts{"1 1 02:00:00:00:00:09"});
        ASSERT_TRUE(device.Entry(HOST.ip));
        EXPECT_EQ(Text(device.Entry(HOST.ip)->MacAddr), HOST.mac);
        // After this minute the entry still stands, yet the second question needs a reply of its
        // own in the same way.
        Device::Pass(1min);
    }
}

TEST_F(Probes, OfAPartnerThatWentAreForgotten)
{
    const uint32_t partner = Device::Pid(ARP_COMP_TYPE_LSC);
    device.AddPartner(ARP_COMP_TYPE_LSC);
    Ask(partner, 1, HOST.ip);
    // The partner leaves within the three seconds of its question. The five seconds after its
    // return would bring a late answer if the question had been kept.
    device.Peer(partner).Leave();
    Device::Pass(1s);
    device.Peer(partner).Return();  // with no question in mind
    Device::Pass(5s);
    EXPECT_EQ(Answers(partner), Texts{});
}

TEST_F(Probes, AreRefusedWhereTheBoardIsNotPrimary)
{
    Ask(ASKER, 1, HOST.ip);
    device.Board().StopPrimary();
    EXPECT_EQ(Answers(ASKER), Texts{"1 3 00:00:00:00:00:00"});  // the answer will go to the other board
    Ask(ASKER, 2, HOST.ip);
    EXPECT_EQ(Answers(ASKER), Texts{"2 3 00:00:00:00:00:00"});
    // The question was closed when the board stopped being primary, so its three seconds mustn't
    // bring a second answer.
    Device::Pass(10s);
    EXPECT_EQ(Answers(ASKER), Texts{});
}

}  // namespace
