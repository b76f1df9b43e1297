// A device with two boards that shares M-LAGs with another one.

#include "backup/arp_bas_ha_msg.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/pair.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// Passes on what one board sends to the other: the handler on the sender's endpoint hands the same
// bytes and receive id to the receiver, which sees them as coming from the sender's cid. It covers
// one direction, so two boards that talk both ways need two calls. The handler holds references,
// so both devices must outlive it.
void Connect(Device &from, Device &to)
{
    from.Peer(to.place.cid).onMessage = [&from, &to](const board::Message &message) {
        to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
    };
}

// The boards first and second have the same address and MAC and differ in their place and role,
// while peer is the other device of the pair. The constructor pairs first with peer and brings up
// their DFS channels, but leaves second unopened. Until a test calls TakeOver and second.Open,
// what second knows of the pair has come to it from first. A test has to announce second with
// NewStandby before it can rely on that.
struct Boards : testing::Test {
    MlagDevice first{"192.0.2.1", "02:00:00:00:00:01"};
    MlagDevice second{
        "192.0.2.1", "02:00:00:00:00:01", {.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY}};
    MlagDevice peer{"192.0.2.2", "02:00:00:00:00:02", {.place = {.pid = 0x08590011, .cid = 0x08590012}}};
    const Host host{"192.0.2.7", "02:00:00:00:00:07"}, late{"192.0.2.8", "02:00:00:00:00:08"};

    Boards()
    {
        Connect(first, second);
        Connect(second, first);
        first.other = &peer;
        peer.other = &first;
        first.Open();
        peer.Open();
        Device::Pass(10s);
    }

    // Makes second the primary in place of first. The old primary stops and its messages are
    // worked off before the new one starts, so the two are not at work at the same time. The
    // partner links are changed last, for both ends. The DFS channel of second isn't opened here:
    // tests call second.Open() themselves, and what happens before that meets a primary without a
    // channel.
    void TakeOver()
    {
        first.Board().StopPrimary();
        board::Run();
        second.Board().BecomePrimary();
        board::Run();
        second.other = &peer;
        peer.other = &second;
    }
};

TEST_F(Boards, TheNewPrimaryGoesOnWhereTheOldOneStopped)
{
    first.Run([](ARP_COMP_CB *ctx) {  // another VR, which no DFS component serves any more
        ARP_VR_SearchOrCreateVrNode(1, ctx);
        ARP_DFS_DeleteDfsEntry(1, 0, ctx);
    });
    // The host is learned before there is a standby and the link state changes after, so the test
    // covers both what a new standby is given at the start and what it is told later.
    first.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    first.Board().NewStandby(second.place.cid);
    Device::Pass(2s);
    first.SetLinks(true, false);
    Device::Pass(2s);
    // The DFS channel of second has not been opened yet, so the pair, its group and its M-LAG can
    // only have come from first.
    const ARP_DFS_CB &known = second.Channel();
    EXPECT_EQ(known.pair.Status, 1u);
    EXPECT_EQ(known.pair.GroupId, MlagDevice::GROUP);
    EXPECT_EQ(known.pair.PeerLinkIfIndex, MlagDevice::PEER_LINK);
    const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(known.pair.MlagTree, MlagDevice::MLAG);
    ASSERT_NE(mlag, nullptr);
    EXPECT_EQ(mlag->IfIndex, MlagDevice::MLAG_PORT);
    // SetLinks(true, false) gives the own side first and the peer's side second, hence 1 here and
    // 0 below.
    EXPECT_EQ(mlag->LocalLinkState, 1);
    EXPECT_EQ(mlag->PeerLinkState, 0);

    TakeOver();
    second.Open();
    Device::Pass(8s);
    EXPECT_EQ(second.Place(host), "101");
    EXPECT_TRUE(second.Entry("192.0.2.2")->Source & ARP_TBL_SOURCE_PEER_IF);
    // A host that first never heard shows that the channel of the new primary carries news of its
    // own to the peer.
    second.Hear(MlagDevice::MLAG_PORT, Request(late, "192.0.2.1"));
    Device::Pass(1s);
    EXPECT_EQ(peer.Place(late), "101");
    first.ExpectCleanEnd();
    second.ExpectCleanEnd();
    peer.ExpectCleanEnd();
}

TEST_F(Boards, TheirLoadIsKnownToThePeerOnlyWhileTheyAreAtWork)
{
    first.Board().NewStandby(second.place.cid);
    // The load is set on first alone. It keeps this value after the takeover, so the 0 expected at
    // the end shows that a board which has stopped no longer counts for the peer.
    first.place.cpuLoad = 60;
    Device::Pass(10s);
    EXPECT_NE(peer.Channel().pair.PeerCpuLevel, 0);
    TakeOver();
    second.Open();
    Device::Pass(10s);
    EXPECT_EQ(peer.Channel().pair.PeerCpuLevel, 0);
}

TEST_F(Boards, ChangesThatABoardDidNotGetAcrossEndWithItsTurn)
{
    first.Board().NewStandby(second.place.cid);
    Device::Pass(2s);
    TakeOver();
    // The change can't leave yet, so it waits in the buffer of the channel. The check below makes
    // sure that there is something to drop when the board stops being primary.
    second.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));  // before the DFS component is back
    EXPECT_NE(second.Channel().buffer.Tree.count, 0u);
    second.Board().StopPrimary();
    board::Run();
    EXPECT_EQ(second.Channel().buffer.Tree.count, 0u);
}

TEST_F(Boards, WhatComesTooLateForTheOldPrimaryIsToldToTheNewOne)
{
    first.Board().NewStandby(second.place.cid);
    Device::Pass(2s);
    first.Board().StopPrimary();
    board::Run();
    // The old primary is addressed once more although it has stopped. Its channel must stay idle,
    // and since peer.other is still first, the news of the host goes to the board that no longer
    // takes it.
    first.Open();
    peer.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.2"));
    Device::Pass(1s);
    EXPECT_EQ(first.Channel().channel.FsmState, ARP_DFS_IDLE);
    second.Board().BecomePrimary();
    // The links are changed before board::Run, so that what the new primary sends on starting
    // already goes the new way.
    second.other = &peer;
    peer.other = &second;
    board::Run();
    second.Open();
    Device::Pass(10s);
    EXPECT_EQ(second.Place(host), "101");
}

/// The news of a change gets lost, or can't be sent.
TEST_F(Boards, TheStandbyHearsOfMlagsThatComeAndGoWhateverIsLost)
{
    // Writes the M-LAGs of a board as one text in the order of its tree, such as "11 down 12 up ",
    // so that a missing M-LAG, a surplus one and a wrong state all show in a single comparison.
    const auto mlags = [](MlagDevice &board) {
        std::string all;
        for (const ARP_MLAG_ENTRY &entry : ARP_RBT_Each<&ARP_MLAG_ENTRY::node>(board.Channel().pair.MlagTree)) {
            all += std::to_string(entry.MlagId) + (entry.LocalLinkState ? " up " : " down ");
        }
        return all;
    };
    // Sends first one record about an M-LAG. The record has 24 bytes and gives its length as 20,
    // because the type and the length field themselves are not counted.
    const auto tell = [&](uint16_t type, uint32_t id, uint8_t up) {
        first.Tell(MlagDevice::Message(
            ARP_DFS_MSG_REAL, Wire().U16(type).U16(20).U32(0).U32(1000 + id).U32(id).U32(0).U8(0).U8(up).U8(0).U8(0)));
        board::Run();
    };
    constexpr uint16_t CHANGED = 2, GONE = 3;
    first.Board().NewStandby(second.place.cid);
    Device::Pass(10s);
    board::Endpoint &link = first.Peer(second.place.cid);
    // The relay set by Connect is kept, since cutting the line means clearing this handler and it
    // has to be put back afterwards.
    const auto relay = link.onMessage;
    uint32_t id = 10;
    // News can fail in two ways: it is sent and lost on the line between the boards, or the call
    // that sends it to the standby is refused twice.
    const std::pair<const char *, uint32_t> rows[] = {{"", 0}, {"ZEL_SEND_MSG", second.place.cid}};
    for (const auto &[refused, subject] : rows) {
        tell(CHANGED, id, 1);
        tell(CHANGED, id + 1, 1);
        Device::Pass(10s);
        if (*refused) {
            first.Refuse({.call = refused, .subject = subject, .times = 2});
        } else {
            link.onMessage = nullptr;
        }
        // The three messages cover the kinds of change: with id 10, M-LAG 10 goes, 11 changes its
        // state and 12 is new. For that, 10 and 11 had to reach the standby before the fault
        // began.
        tell(GONE, id, 0);
        tell(CHANGED, id + 1, 0);
        tell(CHANGED, id + 2, 1);
        Device::Pass(1500ms);
        // Without this check the test could pass though nothing was lost. The boards must differ
        // first, and agree after the fault has ended without any further change to the M-LAGs.
        EXPECT_NE(mlags(second), mlags(first)) << refused;
        first.Allow();
        link.onMessage = relay;
        Device::Pass(30s);
        EXPECT_EQ(mlags(second), mlags(first)) << refused;
        // Three ids were used, so the next row works with 13 to 15 and doesn't meet what this one
        // left behind.
        id += 3;
    }
}

TEST_F(Boards, TheStandbyFollowsMlagsWhileTheirMemoryIsShort)
{
    first.Board().NewStandby(second.place.cid);
    Device::Pass(10s);
    board::Endpoint &standby = first.Peer(second.place.cid);
    // Switches the link 20 times, checks the standby after each change and returns how many
    // messages that took. Messages sent earlier are taken out first so that they aren't counted.
    // Since the last value of i is 19, the link ends up, and another run starts with a real change
    // again.
    const auto messages = [&] {
        standby.TakeSent();
        for (int i = 0; i < 20; i++) {
            first.SetLinks(i % 2, true);
            Device::Pass(30s);
            const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(second.Channel().pair.MlagTree, MlagDevice::MLAG);
            EXPECT_EQ(mlag->LocalLinkState, i % 2);
        }
        return standby.TakeSent().size();
    };
    const size_t usual = messages();
    // From here on each allocation from this memory fails. The standby still has to follow, and
    // the bound below keeps the shortage from being made up for by a flood of messages.
    first.Refuse(
        {.call = "ZEL_Malloc_F", .subject = first.MemoryHandle(0x08590000 + ARP_MEM_DFS), .times = board::ALWAYS});
    EXPECT_LE(messages(), usual + 5);
}

TEST_F(Boards, TheStandbyIsToldOfManyMlagsInFewMessages)
{
    // One more than fits into one message: a message has 16 bytes before its records and a record
    // has 40, so 150 records make the 6016 bytes expected below and the last one needs a second
    // message of 56 bytes.
    constexpr uint32_t MLAGS = 151;
    first.Board().NewStandby(second.place.cid);
    Device::Pass(2s);
    Wire records;
    for (uint32_t id = 1; id <= MLAGS; id++) {
        records.U16(2).U16(20).U32(0).U32(1000 + id).U32(id).U32(0).U8(0).U8(1).U8(0).U8(0);
    }
    board::Endpoint &standby = first.Peer(second.place.cid);
    standby.TakeSent();
    first.Tell(MlagDevice::Message(ARP_DFS_MSG_REAL, records));
    Device::Pass(1500ms);
    std::vector<board::Bytes> told;
    for (const board::Message &message : standby.TakeSent()) {
        // Byte 13 is the low byte of the record type that follows the first 12 bytes. Other
        // messages to the standby are passed over.
        if (message.bytes[13] == ARP_HA_TYPE_MLAG) {
            told.push_back(message.bytes);
        }
    }
    ASSERT_EQ(told.size(), 2u);
    EXPECT_EQ(told[0].size(), 6016u);
    // The number at offset 8 goes up by one from message to message, so the second message must
    // carry the successor of the first one's.
    const uint32_t number = WireReader(told[0].data(), told[0].size()).U32(8) + 1;
    EXPECT_EQ(told[1], Wire().U16(56).U8(0).U8(3).U32(0).U32(number).U16(17).U16(40).Raw(
                           board::Record(40).U32(4, first.Dfs().Id()).U32(12, MLAGS).U32(16, 1000 + MLAGS).U8(20, 1)));
    // The ids start at 1, which the device already had as an M-LAG, so that one is updated and the
    // count is 151 and not 152.
    EXPECT_EQ(second.Channel().pair.MlagTree.count, MLAGS);
}

}  // namespace
