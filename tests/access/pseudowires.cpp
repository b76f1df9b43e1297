// Applications see the gratuitous packets of pseudowires, and say which are sent on.

#include "access/arp_bas_l2vpn.h"
#include "diagnostics/show_access.h"
#include "frame/message.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"

namespace {

using namespace lab;

// Drives the device with gratuitous packets that carry pseudowire data and plays the applications
// that are told of them. Register signs an application up by pid, Arrive lets a packet in, Heard
// drains what that application was sent, and Answer returns the same items with a verdict under
// their transaction number. The test goes from a first telling over late and timely answers to the
// repeats of a backlog too big for one message.
struct Pseudowires : testing::Test {
    static constexpr uint32_t ONE = Device::Pid(ARP_COMP_TYPE_L2VPN), OTHER = Device::Pid(ARP_COMP_TYPE_RGM);
    Device device{{.partners = {ARP_COMP_TYPE_L2VPN, ARP_COMP_TYPE_RGM}}};
    Port port = device.AddInterface();

    Pseudowires()
    {
        device.TakeSent();
    }

    uint32_t Register(uint32_t pid)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_L2VPN_ReqSrv(pid, ctx); });
    }

    void Arrive(const std::string &ip, uint32_t instance = 9)
    {
        const Host host{ip, "02:00:00:00:00:07"};
        // The instance at offset 4 comes back at offset 16 of the told item, as the 9 that the
        // test reads there.
        port.Queue(Gratuitous(host)).info[MBUF_INFO_L2VPN] = board::Record(24).U32(4, instance).U8(22, 6);
        board::Run();
    }

    struct Told {
        uint32_t transaction;
        std::vector<board::Bytes> items;
    };

    std::vector<Told> Heard(uint32_t pid)
    {
        std::vector<Told> all;
        for (const board::Message &message : device.Peer(pid).TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            EXPECT_EQ(read.U16(0), message.bytes.size());
            Told told{read.U32(4), {}};
            for (WireItems item(read.From(20)); item.Next();) {
                EXPECT_TRUE(item.type == 13 && item.value.Length() == 44);
                told.items.emplace_back(item.value.Data(), item.value.Data() + item.value.Length());
            }
            all.push_back(told);
        }
        return all;
    }

    void Answer(uint32_t pid, const Told &told, uint8_t prune)
    {
        for (board::Bytes item : told.items) {
            // Byte 36 holds the verdict: with 2 the packet is sent on, with 1 it isn't.
            item[36] = prune;
            device.Run([&](ARP_COMP_CB *ctx) {
                return ARP_L2VPN_ProAckMsg(pid, WireReader(item.data(), item.size()), told.transaction, ctx);
            });
        }
        board::Run();
    }
};

TEST_F(Pseudowires, HaveTheirGratuitousPacketsToldUntilTheyAreAnsweredFor)
{
    EXPECT_EQ(Register(0x990001), ARP_RESULT_FAIL);
    EXPECT_EQ(Register(ONE), 0u);
    // Only ONE is registered here, so it hears of both packets and OTHER just of the second.
    // Transactions count per application: ONE is at 2 when OTHER is at 1.
    Arrive("192.0.2.7");
    EXPECT_EQ(Register(OTHER), 0u);
    Arrive("192.0.2.7");
    const std::vector<Told> one = Heard(ONE), other = Heard(OTHER);
    ASSERT_TRUE(one.size() == 2 && other.size() == 1);
    EXPECT_EQ(one[1].transaction, 2u);
    EXPECT_EQ(other[0].transaction, 1u);
    WireReader item(one[1].items.at(0).data(), 44);
    EXPECT_EQ(item.U32(4), Ip("192.0.2.7"));
    EXPECT_EQ(item.U32(8), port.ifIndex);
    EXPECT_EQ(item.U32(16), 9u);

    port.TakeSent();
    device.Part<board::Packets>().TakeSent();
    Answer(ONE, one[0], 2);  // of the packet before
    EXPECT_EQ(device.Part<board::Packets>().TakeSent().size(), 0u);
    Answer(ONE, one[1], 2);
    EXPECT_EQ(device.Part<board::Packets>().TakeSent().size(), 1u);
    Answer(OTHER, other[0], 1);
    EXPECT_EQ(device.Part<board::Packets>().TakeSent().size(), 0u);
    Device::Pass(5s);
    EXPECT_TRUE(Heard(ONE).empty() && Heard(OTHER).empty());

    // The instance tells packets of the same address apart, so 600 of them wait, told as 512 and
    // 88.
    for (uint32_t i = 0; i < 600; i++) {
        Arrive("192.0.2.8", i);
    }
    Heard(ONE);
    // The first message gets its memory and the second doesn't, so this round is cut short; the
    // next one tells everything anew.
    device.Refuse({.call = "ZEL_MsgFlowCtrlAlloc_F", .subject = ONE, .skip = 1});
    Device::Pass(5s);
    const std::vector<Told> cut = Heard(ONE);
    ASSERT_EQ(cut.size(), 1u);
    Device::Pass(5s);
    const std::vector<Told> again = Heard(ONE);
    ASSERT_EQ(again.size(), 2u);
    EXPECT_NE(again[0].transaction, cut[0].transaction);  // an answer is to what was told last
    EXPECT_EQ(again[0].items.size(), 512u);
    EXPECT_EQ(again[1].items.size(), 88u);
    EXPECT_EQ(again[0].transaction, again[1].transaction);
    // This settles the 512 items of the first message; the 88 of the second stay open, though they
    // share its transaction.
    Answer(ONE, again[0], 1);
    Device::Pass(5s);
    EXPECT_EQ(Heard(ONE).at(0).items.size(), 88u);
    EXPECT_EQ(device.Show(ARP_MNT_GetL2VpnInfo, {std::to_string(ONE)}).size(), 89u);
    device.ExpectCleanEnd();
}

}  // namespace
