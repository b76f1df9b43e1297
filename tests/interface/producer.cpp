// What the interface manager is told of links that this device tests.

#include "interface/link_reports.h"

#include "frame/message.h"
#include "lab.h"
#include "security/arp_bas_arp_link.h"

namespace {

using namespace lab;

// The types stand in byte 3 of a message. ANSWER is a bit of the flags in byte 2 and is therefore
// tested with a mask.
constexpr uint8_t SERVICE = 1, CHANGE = 3, DATA = 4, STATE = 10, REGISTER = 13, ANSWER = 0x80;

class Producer : public testing::Test {
protected:
    Producer()
    {
        manager.TakeSent();
    }

    // The nodes belong to the vector, which is destroyed before the device because it is declared
    // after it. They must leave the device's tree first, or the tree would point to freed memory.
    ~Producer() override
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            for (ARP_LINK_NODE &link : links) {
                ARP_LINK_TREE::Remove(ctx->link->links, link);
            }
            return 0;
        });
        device.ExpectCleanEnd();
    }

    void Detect(std::initializer_list<std::pair<uint32_t, int32_t>> states)
    {
        // The tree refers to the nodes where they lie, so the vector must not move them while it
        // grows. Room is made for these states alone, so call this once, with links still empty.
        links.reserve(states.size());
        device.Run([&](ARP_COMP_CB *ctx) {
            for (const auto &[ifIndex, state] : states) {
                links.push_back({.IfIndex = ifIndex, .LinkState = state});
                ARP_LINK_TREE::Add(ctx->link->links, links.back(), ifIndex);
            }
            return 0;
        });
    }

    void Tell(uint8_t type, uint32_t number = 0, uint8_t flag = 0)
    {
        // The first field is the length of the whole message: 2 + 1 + 1 bytes and four numbers of
        // 4 bytes make 20. The transaction number stands at offset 4.
        manager.Send(ARP_MSG_IID(ARP_SUBINTF_IFM), Wire().U16(20).U8(flag).U8(type).U32(number).U32(0).U32(0).U32(0));
        Device::Pass(0ms);
    }

    void Change(ARP_LINK_NODE &link, int32_t state)
    {
        // The state is set before the device is notified, since the notification passes just the
        // node.
        link.LinkState = state;
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFM_LinkDtcNotify(&link, ctx);
            return 0;
        });
        Device::Pass(0ms);
    }

    /// Type, transaction and interfaces of what the manager was told, one text each.
    std::vector<std::string> Told()
    {
        std::vector<std::string> told;
        for (const board::Message &message : manager.TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            const uint8_t type = read.U8(3);
            // Kept whole so that a test can send it back as a confirmation.
            last = message.bytes;
            // Both fields must be zero, so their sum is zero too.
            EXPECT_EQ(read.U16(14) + read.U32(16), 0u) << "what stood in the memory before";
            std::string text = std::to_string(type) + (read.U8(2) & ANSWER ? " answer" : "");
            if (type == SERVICE || type == DATA) {
                // The number of links follows from the length: 24 bytes come first, then 8 per
                // link for a service or 16 for data. Three links in a service answer make 48
                // bytes, and (48 - 24) / 8 = 3.
                text += " progress " + std::to_string(read.U8(13)) + " links " +
                        std::to_string((read.U16(0) - 24) / (type == SERVICE ? 8 : 16));
            } else if (type == STATE) {
                text += " link " + std::to_string(read.U32(24)) + " state " + std::to_string(read.U32(36));
            }
            told.push_back(text);
        }
        return told;
    }

    Device device;
    // Taken from the device, so it must be declared after it.
    board::Endpoint &manager = device.Partner(ARP_COMP_TYPE_IFM);
    std::vector<ARP_LINK_NODE> links;
    board::Bytes last;
};

TEST_F(Producer, AnswersCollectionsAndThenTellsEveryChangeUntilItIsConfirmed)
{
    using Texts = std::vector<std::string>;
    Detect({{5, 1}, {6, 0}, {7, -1}});
    Tell(DATA, 1);
    EXPECT_EQ(Told(), Texts{});  // not registered yet
    Tell(REGISTER);
    EXPECT_EQ(Told(), Texts{"13 answer"});
    Tell(SERVICE, 2);
    EXPECT_EQ(Told(), Texts{"1 answer progress 4 links 3"});

    Change(links[1], 1);
    EXPECT_EQ(Told(), Texts{});  // the collection of data comes first
    Tell(DATA, 3);
    // Two of the three links come with data. Link 7 stands at -1.
    EXPECT_EQ(Told(), Texts{"4 answer progress 4 links 2"});
    device.Pass(5s);
    EXPECT_EQ(Told(), Texts{"10 link 6 state 1"});

    const board::Bytes old = last;
    // A confirmation is the told message itself with the answer flag set. It is taken by value, so
    // the kept original stays as it was.
    const auto confirm = [&](board::Bytes message) {
        message[2] = ANSWER;
        manager.Send(ARP_MSG_IID(ARP_SUBINTF_IFM), message);
        Device::Pass(0ms);
    };
    // The manager takes nothing for now, so the change back to 0 has to wait in realData.
    manager.SetFlowControl(true);
    Change(links[1], 0);
    EXPECT_EQ(Told(), Texts{});
    // This confirms state 1, but the link is at 0 by now. The waiting change must survive, or the
    // manager would never hear of it.
    confirm(old);
    EXPECT_EQ(device.Context()->ifmProducer->realData.count, 1u);
    manager.SetFlowControl(false);
    device.Pass(5s);
    EXPECT_EQ(Told(), Texts{"10 link 6 state 0"});
    const board::Bytes current = last;
    // One byte short, the confirmation doesn't count. The same message in full length ends the
    // wait.
    confirm(board::Bytes(current.begin(), current.end() - 1));
    EXPECT_EQ(device.Context()->ifmProducer->realData.count, 1u);
    confirm(current);
    EXPECT_EQ(device.Context()->ifmProducer->realData.count, 0u);
}

TEST_F(Producer, AnswersARegistrationLaterWhenNoMessageCanLeave)
{
    using Texts = std::vector<std::string>;
    // The answer can fail at two points, when its message is allocated and when it is sent. Both
    // must lead to a later attempt.
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_SEND_MSG"}) {
        device.Refuse({.call = call, .times = board::ALWAYS});
        Tell(REGISTER);
        device.Pass(20s);
        EXPECT_EQ(Told(), Texts{}) << call;
        device.Allow();
        device.Pass(30s);
        EXPECT_EQ(Told(), Texts{"13 answer"}) << call;
        // The second registration is again left without an answer. Once the manager goes on to ask
        // for the service, the late answer is dropped and only the service is answered, with 0
        // links as none was detected.
        device.Refuse({.call = call, .times = board::ALWAYS});
        Tell(REGISTER);
        device.Allow();
        Tell(SERVICE, 2);  // a manager that doesn't wait for the answer
        device.Pass(30s);
        EXPECT_EQ(Told(), Texts{"1 answer progress 4 links 0"}) << call;
    }
}

}  // namespace
