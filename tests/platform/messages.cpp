/*
 * Tests how messages pass between a component, its simulated peers and a second component. Say
 * sends from whichever component is being run or entered through board::Inside; the receiver's
 * script or the peer's onMessage gets the message during board::Run. The tests cover order, failed
 * sending, flow control and the names under which both ends know each other.
 */
#include "component.h"

namespace {

constexpr uint32_t PEER = 0x24001;

/// Sends a message that holds the text, as a component does it.
uint32_t Say(uint32_t destination, uint32_t receiveId, const std::string &text)
{
    // Allocated ten bytes longer than the text, while the send names the text's own length. The
    // receiver must see the latter.
    ZEL_MSG *message = ZEL_MsgAlloc_F(1, text.size() + 10);
    std::memcpy(message, text.data(), text.size());
    return ZEL_SEND_MSG(destination, ZEL_SEND_USUAL, receiveId, message, text.size());
}

std::string Text(const board::Message &message)
{
    return {message.bytes.begin(), message.bytes.end()};
}

TEST(Messages, ArriveWithTheirLengthAfterTheRunningCall)
{
    Component component;
    std::vector<std::string> story;
    component.script.process = [&](const ZEL_MSG *message) {
        const std::string text(message, message + DMS_MsgLenGet(message));
        story.push_back("begin " + text);
        if (text == "question") {
            EXPECT_EQ(DMS_MsgSendCidGet(message), PEER);
            // The receive id 0x326 is split into its bytes: 0x3 is 3 and 0x26 is 38.
            EXPECT_EQ(DMS_ZEL_MSG_GET_INTF(message), 3);
            EXPECT_EQ(DMS_ZEL_MSG_GET_SUB_INTF(message), 38);
            // Queued until this call has returned, so "end question" comes before "begin to
            // myself" in the story.
            EXPECT_EQ(Say(component.place.cid, 0x34D, "to myself"), 0u);
            EXPECT_EQ(Say(PEER, 0x326, "answer"), 0u);
        }
        story.push_back("end " + text);
    };
    component.Peer(PEER).onMessage = [&](const board::Message &message) {
        story.push_back("peer got " + Text(message));
        component.Peer(PEER).Send(0x326, {'b', 'y', 'e'});
        board::Run();  // too early: the peer is still speaking
    };
    component.Start().Peer(PEER).Send(0x326, {'q', 'u', 'e', 's', 't', 'i', 'o', 'n'});
    board::Run();
    EXPECT_EQ(story, (std::vector<std::string>{"begin question", "end question", "begin to myself", "end to myself",
                                               "peer got answer", "begin bye", "end bye"}));
    const auto sent = component.TakeSent();
    // Only what goes to a peer counts as sent, not the message to itself.
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(Text(sent[0]), "answer");
    EXPECT_EQ(sent[0].destination, PEER);
    EXPECT_EQ(sent[0].receiveId, 0x326u);
}

TEST(Messages, AreTakenAlsoWhenTheyCannotBeSent)
{
    Component component;
    component.Peer(PEER).Leave();
    component.Peer(PEER + 1);
    component.Start().Refuse({.call = "ZEL_SEND_MSG", .subject = PEER + 1});
    {
        board::Inside inside(component);
        // Nobody, an unknown component, one that has left and one whose next message is refused.
        // The refusal is used up by the first try, so the "sent" below succeeds.
        for (const uint32_t destination : {0u, 0x666u, PEER, PEER + 1}) {
            EXPECT_NE(Say(destination, 0x326, "lost"), 0u) << destination;
        }
        EXPECT_EQ(Say(PEER + 1, 0x326, "sent"), 0u);
    }
    component.Peer(PEER).Return();
    component.Destroy();
    EXPECT_EQ(component.TakeSent().size(), 1u);
    // Say doesn't free a message that couldn't be sent. That nothing is left shows that sending
    // takes it over in either case.
    EXPECT_EQ(component.Left(), std::vector<std::string>{});
    EXPECT_EQ(component.faults, std::vector<std::string>{});
}

TEST(Messages, EndOfFlowControlIsToldToWhoWasRefused)
{
    Component component;
    std::vector<uint32_t> released;
    component.script.process = [&](const ZEL_MSG *message) {
        ASSERT_EQ(DMS_MsgRecvIidGet(message), 7);
        released.push_back(U32(message, 8));
    };
    component.Peer(PEER + 1).SetFlowControl(true);
    component.Start().Peer(PEER).SetFlowControl(true);
    {
        board::Inside inside(component);
        // Refused twice, yet told once when the flow control ends. PEER + 1 was under flow control
        // too, but nobody asked for a message to it, so its end isn't told.
        EXPECT_EQ(ZEL_MsgFlowCtrlAlloc_F(1, PEER, 8), nullptr);
        EXPECT_EQ(ZEL_MsgFlowCtrlAlloc_F(1, PEER, 8), nullptr);
        EXPECT_EQ(Say(PEER, 0x326, "needs no leave"), 0u);
    }
    component.Peer(PEER).SetFlowControl(false);
    component.Peer(PEER + 1).SetFlowControl(false);
    board::Run();
    EXPECT_EQ(released, std::vector<uint32_t>{PEER});
}

TEST(Messages, TwoComponentsKnowEachOtherByTheirOwnNames)
{
    Component primary({.cid = 10}), standby({.cid = 20});
    // What primary sends to 20 reaches standby as coming from 10. In the other direction standby
    // sends to 777 and primary sees 888, so the names needn't match the cid of either.
    primary.Start().Peer(20).Connect(standby, 10);
    standby.Start().Peer(777).Connect(primary, 888);
    uint32_t seenByStandby = 0, seenByPrimary = 0;
    standby.script.process = [&](const ZEL_MSG *message) {
        seenByStandby = DMS_MsgSendCidGet(message);
        Say(777, 0x346, "reply");
    };
    primary.script.process = [&](const ZEL_MSG *message) { seenByPrimary = DMS_MsgSendCidGet(message); };
    {
        board::Inside inside(primary);
        Say(20, 0x346, "hello");
    }
    board::Run();
    EXPECT_EQ(seenByStandby, 10u);
    EXPECT_EQ(seenByPrimary, 888u);
    standby.Destroy();
    board::Inside inside(primary);
    // The connection ends with the other component, and the name 20 can no longer be reached.
    EXPECT_NE(Say(20, 0x346, "anybody?"), 0u);
}

}  // namespace
