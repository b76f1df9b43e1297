// The component's own service: what partners push to it, and what they tell of redundancy.

#include <utility>

#include "access/arp_bas_dual_inst.h"
#include "access/arp_bas_nat.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/show_access.h"
#include "diagnostics/show_statistics.h"
#include "frame/message.h"
#include "lab.h"
#include "statistics/arp_bas_te.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// The types of the messages, found at byte 3. An acknowledgement carries the type of the message
// it answers, so "ack 11" belongs to BEGIN.
enum Type : uint8_t { REDUNDANCY = 7, ALARMS = 8, REGISTER = 9, UNREGISTER = 10, BEGIN = 11, END = 12, BATCH = 13 };
enum : uint8_t { CHANGE = 14, SEQUENCE_ERROR = 15 };

// Builds a header of 2 + 1 + 1 + 4 * 4 = 20 bytes with the items behind it. The length at byte 0
// covers both, and the sequence number is at byte 12. Without items the length is 20.
Wire Message(uint8_t type, const Wire &items = {}, uint32_t sequence = 0)
{
    Wire message;
    message.U16(static_cast<uint16_t>(20 + items.size())).U8(0).U8(type).U32(0).U32(0).U32(sequence).U32(0);
    return message.Raw(items);
}

// The length counts the value only, not the 4 bytes of type and length before it. A Range has a
// value of 16 bytes, so the item takes 20 and a message with one Range 40.
Wire Item(uint16_t type, const Wire &value)
{
    Wire item;
    return item.U16(type).U16(static_cast<uint16_t>(value.size())).Raw(value);
}

/// An address range of NAT, known by its first address.
Wire Range(uint32_t first)
{
    // Ten addresses, the last one included: Range(1) covers 1 to 10 and Range(20) covers 20 to 29,
    // so the ranges used together don't overlap.
    return Item(21, Wire().U32(0).U32(0).U32(first).U32(first + 9));
}

// A device with three partners that may push. The constructor drops what was sent to them at the
// start, so that Answers returns only what a test provoked.
struct Service : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_VSM, ARP_COMP_TYPE_L2VPN, ARP_COMP_TYPE_RGM}}};

    Service()
    {
        device.TakeSent();
    }

    /// What the partner is sent for this: "ack 11" and "error", one behind the other.
    std::string Send(uint32_t partner, const Wire &message)
    {
        device.Partner(partner).Send(ARP_MSG_IID(ARP_SUBINTF_ARPI), message);
        board::Run();
        return Answers(partner);
    }

    // Takes the messages sent to the partner, so each is returned once. Whatever isn't an
    // acknowledgement has to be an empty SEQUENCE_ERROR with sequence number 0, byte for byte.
    std::string Answers(uint32_t partner)
    {
        std::string text;
        for (const board::Message &answer : device.Partner(partner).TakeSent()) {
            const bool isAck = answer.bytes.at(2) == ARP_MSG_FLAG_ACK;
            text += (text.empty() ? "" : ", ") + (isAck ? "ack " + std::to_string(answer.bytes.at(3)) : "error");
            if (!isAck) {
                EXPECT_EQ(answer.bytes, Message(SEQUENCE_ERROR));
            }
        }
        return text;
    }

    /// How many items the component noted since the last call.
    size_t Taken()
    {
        // Counts the matching notes in the journal the component keeps under its own CID and
        // returns the growth since the last call: totals of 4, 4 and 5 give 4, 0 and 1. This needs
        // the journal to keep the notes already counted. Their text is read by its length and not
        // up to a terminator.
        size_t count = 0;
        const ARP_BB_PID_NODE *journal =
            device.Run([](ARP_COMP_CB *ctx) { return ARP_MNT_BB_LookupPidNode(ctx->CompCid, ctx); });
        for (const ARP_BBOX_NODE &note : ARP_LIST_Each<&ARP_BBOX_NODE::link>(journal->records)) {
            const std::string text(reinterpret_cast<const char *>(note.data), note.length);
            count += text.find("Pro NatNotify") != std::string::npos;
        }
        return count - std::exchange(taken, count);
    }

    size_t taken = 0;
};

TEST_F(Service, TakesPushedBatchesInTheirOrder)
{
    constexpr uint32_t NAT = ARP_COMP_TYPE_VSM;
    // Numbers are expected from 2 on after BEGIN. Batches that fit are not acknowledged one by
    // one; only BEGIN, END and a later CHANGE are. The second REGISTER, sent while a push is under
    // way, gets no answer.
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(1), 1)), "") << "nothing has begun";
    EXPECT_EQ(Send(NAT, Message(REGISTER)), "ack 9");
    EXPECT_EQ(Send(NAT, Message(BEGIN)), "ack 11");
    EXPECT_EQ(Send(NAT, Message(REGISTER)), "");
    EXPECT_EQ(Send(NAT, Message(BATCH, Wire(Range(1)).Raw(Range(20)), 2)), "");
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(40), 3)), "");
    EXPECT_EQ(Send(NAT, Message(END, {}, 4)), "ack 12");
    EXPECT_EQ(Send(NAT, Message(CHANGE, Range(60))), "ack 14");
    // One for each range and not for each message: 1 and 20 came in one batch, 40 in the next and
    // 60 as a change.
    EXPECT_EQ(Taken(), 4u);

    EXPECT_EQ(Send(NAT, Message(BEGIN)), "ack 11");
    // After the gap nothing more is taken, not even the batch with the right number or a change.
    // The error is repeated, twice within 7 seconds, until the partner answers with a
    // SEQUENCE_ERROR of its own.
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(1), 3)), "error") << "the one before is missing";
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(1), 2)), "");
    EXPECT_EQ(Send(NAT, Message(CHANGE, Range(1))), "");
    device.Pass(7s);
    EXPECT_EQ(Answers(NAT), "error, error");
    EXPECT_EQ(Taken(), 0u);
    EXPECT_EQ(Send(NAT, Message(SEQUENCE_ERROR)), "");
    device.Pass(7s);
    EXPECT_EQ(Answers(NAT), "");

    EXPECT_EQ(Send(NAT, Message(BEGIN)), "ack 11");
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(1), 2)), "");
    EXPECT_EQ(Taken(), 1u);
    // Batch 2 was taken, so END should carry 3. It is acknowledged all the same, but the error
    // follows, and here UNREGISTER is what ends its repeats.
    EXPECT_EQ(Send(NAT, Message(END, {}, 2)), "ack 12, error");
    EXPECT_EQ(Send(NAT, Message(UNREGISTER)), "ack 10");
    EXPECT_EQ(Send(NAT, Message(UNREGISTER)), "");
    device.Pass(7s);
    EXPECT_EQ(Answers(NAT), "");
    device.ExpectCleanEnd();
}

TEST_F(Service, BeginsAnewWhenItsBoardIsPrimaryAgain)
{
    constexpr uint32_t NAT = ARP_COMP_TYPE_VSM;
    Send(NAT, Message(BEGIN));
    EXPECT_EQ(Send(NAT, Message(BATCH, Range(1), 3)), "error") << "the one before is missing";
    // Stepping down has to stop the repeated error. It also drops the registration and the gap:
    // afterwards REGISTER and BEGIN are acknowledged as on a fresh board, and batch 2 is taken.
    device.Board().StopPrimary();
    device.Pass(7s);
    EXPECT_EQ(Answers(NAT), "") << "the partner pushes to the other board now";
    device.Board().BecomePrimary();
    board::Run();
    EXPECT_EQ(Send(NAT, Message(REGISTER)), "ack 9");
    EXPECT_EQ(Send(NAT, Message(BEGIN)), "ack 11");
    Send(NAT, Message(BATCH, Range(1), 2));
    EXPECT_EQ(Taken(), 1u);
}

TEST_F(Service, AcknowledgesEachBlockOfPseudowires)
{
    constexpr uint32_t L2VPN = ARP_COMP_TYPE_L2VPN;
    Send(L2VPN, Message(BEGIN));
    // The value has 20 bytes, the item 24 and the block 44. Two blocks sent in one message are
    // each acknowledged.
    const Wire block = Message(CHANGE, Item(23, Wire().U32(1).U32(0).U32(0).U32(7).U32(0x04010000)));
    EXPECT_EQ(Send(L2VPN, Wire(block).Raw(block)), "ack 14, ack 14");
    Wire longer = block;
    // The length now claims more than the 44 bytes that are there. Such a block gets no answer,
    // but the complete one in front of it still does.
    longer[1]++;
    EXPECT_EQ(Send(L2VPN, Wire(block).Raw(longer)), "ack 14");
    EXPECT_EQ(Send(L2VPN, longer), "");
    // The rest claims a length of 4, less than a header. It has to be left alone without harm to
    // the block before it.
    EXPECT_EQ(Send(L2VPN, Wire(block).U16(4).U16(0)), "ack 14");
}

TEST_F(Service, ForgetsHostsBehindCircuitsThatWentDown)
{
    constexpr uint32_t MANAGER = ARP_COMP_TYPE_RGM;
    // These number items inside a message, not messages, so they don't clash with CHANGE and
    // SEQUENCE_ERROR, which have the same values.
    constexpr uint16_t UP = 14, DOWN = 15;
    Port port = device.AddInterface(), other = device.AddInterface({.address = "198.51.100.1/24"});
    for (const uint16_t circuit : {10, 20}) {
        const std::string number = std::to_string(circuit);
        Packet request = Request({"192.0.2." + number, "02:00:00:00:00:" + number}, "192.0.2.1");
        // The outer VLAN ties the host to its circuit; this is the number that the events below
        // name.
        request.outerVlan = circuit;
        port.Receive(request);
    }
    other.Receive(Request({"198.51.100.10", "02:00:00:00:01:10"}, "198.51.100.1"));
    const auto event = [](uint16_t type, uint32_t ifIndex, uint16_t circuit) {
        return Item(type, Wire().U32(ifIndex).U16(circuit).U16(0));
    };
    EXPECT_TRUE(device.Entry("192.0.2.10") && device.Entry("192.0.2.20"));
    EXPECT_EQ(
        Send(MANAGER,
             Message(REDUNDANCY,
                     Wire(event(DOWN, port.ifIndex, 10)).Raw(event(DOWN, 999, 20)).Raw(event(UP, other.ifIndex, 0)))),
        "ack 7");
    EXPECT_FALSE(device.Entry("192.0.2.10"));
    EXPECT_TRUE(device.Entry("192.0.2.20") && device.Entry("198.51.100.10"));
    EXPECT_EQ(Send(MANAGER, Message(REDUNDANCY, event(13, port.ifIndex, 20))), "") << "no such event";
    EXPECT_EQ(Send(MANAGER, Message(ALARMS, Item(17, {}))), "ack 8");
    device.ExpectCleanEnd();
}

/// A partner that pushes all it has whenever it is asked to.
struct Pusher {
    Pusher(Device &device, uint32_t type, std::vector<Wire> items)
        : endpoint(device.Peer(Device::Pid(type))), items(std::move(items))
    {
        // The handler keeps a pointer to this object, so a Pusher must not be copied or moved once
        // it is constructed. It answers the error first, which ends its repeats, and then pushes
        // everything from the start.
        endpoint.onMessage = [this](const board::Message &message) {
            if (message.bytes.at(3) == SEQUENCE_ERROR) {
                asked++;
                Send(SEQUENCE_ERROR);
                Push();
            }
        };
    }

    void Send(uint8_t type, uint32_t number = 0, const Wire &items = {})
    {
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_ARPI), Message(type, items, number));
    }

    void Push()
    {
        // Numbers run without a gap from BEGIN to END: two items give 1, 2, 3 and 4.
        uint32_t number = 1;
        Send(BEGIN, number++);
        for (const Wire &item : items) {
            Send(BATCH, number++, item);
        }
        Send(END, number);
    }

    board::Endpoint &endpoint;
    const std::vector<Wire> items;
    uint32_t asked = 0;
};

TEST(PushedData, IsAskedForAgainWhenItFoundNoMemory)
{
    const auto pseudowire = [](uint32_t index) {
        return Item(23, Wire().U32(1).U32(2).U32(0).U32(index).U32(0x04010000));
    };
    const auto nextHop = [](uint32_t ip) { return Item(27, Wire().U32(5).U32(0).U32(0).U32(1).U32(ip).U32(0)); };
    const struct {
        uint32_t type;
        std::vector<Wire> items;
        ARP_INNER_DATA_PROC show;
        const char *line;  // one for each item
    } rows[] = {
        {ARP_COMP_TYPE_VSM, {Range(1), Range(20)}, ARP_MNT_GetNatPool, "StartAddr"},
        {ARP_COMP_TYPE_L2VPN, {pseudowire(7), pseudowire(8)}, ARP_MNT_Get_GetPwInfo, "PWIndex"},
        {ARP_COMP_TYPE_LSC, {nextHop(7), nextHop(8)}, ARP_MNT_GetTeInfo, "ARP Te Info"},
    };
    for (const auto &[type, items, show, line] : rows) {
        // Lets that many allocations succeed before the refusals begin, so that the shortage
        // strikes at another point of the processing in each round.
        for (uint32_t allocation = 0; allocation < 6; allocation++) {
            SCOPED_TRACE(std::to_string(type) + ", allocation " + std::to_string(allocation));
            Device device{{.partners = {type}}};
            device.AddInterface({.ifIndex = 1});
            device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });
            const auto count = [&] {
                size_t lines = 0;
                // The condition serves as the size: one argument "0" for the NAT display and none
                // for the others.
                const std::vector<std::string> arguments(type == ARP_COMP_TYPE_VSM, "0");
                for (const std::string &page : device.Show(show, arguments)) {
                    for (size_t at = page.find(line); at != std::string::npos; at = page.find(line, at + 1)) {
                        lines++;
                    }
                }
                return lines;
            };
            Pusher pusher(device, type, items);
            device.Refuse({.call = "ZEL_Malloc_F", .skip = allocation, .times = 100});
            pusher.Push();
            board::Run();
            device.Allow();
            // Memory is back, and 20 seconds have to be enough for the component to ask again and
            // for the pusher to deliver both items.
            Device::Pass(20s);
            EXPECT_EQ(count(), 2u);
            if (allocation != 0) {
                continue;
            }
            // The second half runs once for each type, on a device that already knows both items.
            // Pushing them again has to succeed without memory, while the added change brings an
            // item that was not pushed before.
            pusher.asked = 0;
            device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});
            pusher.Push();
            pusher.Send(CHANGE, 0, nextHop(9));
            Device::Pass(2h);
            EXPECT_EQ(count(), 2u) << "what is known needs no memory";
            // Asking must not go on at a fixed short pace: every 10 seconds would make 720 times
            // in two hours.
            EXPECT_LT(pusher.asked, 15u);
        }
    }
}

}  // namespace
