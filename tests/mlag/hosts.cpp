// What two devices with shared links know of each other's hosts.

#include <algorithm>

#include "management/command_classes.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/pair.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/logs.h"

namespace {

using namespace lab;

// Tests how two devices that share an M-LAG tell each other of hosts, and how their tables stay in
// step when links fail, messages get lost, memory runs out or a whole table is told anew. Most
// tests use the Pair fixture: Hear puts a request on a port of one device, Device::Pass lets time
// go by, and Place shows where a table has the host. What one device sends as data reaches the
// other through MlagDevice::Answer, which counts it and can drop it. Two tests use a single device
// and write the peer's messages by hand.
TEST_F(Pair, ASharedHostIsKnownToBothBehindTheirOwnLinks)
{
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    left.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.1"));
    EXPECT_EQ(left.Place(host), "101");
    EXPECT_EQ(left.Place(lone), "103");
    Device::Pass(1s);
    EXPECT_EQ(right.Place(host), "101");
    EXPECT_EQ(right.Place(lone), "peer link");
    EXPECT_EQ(left.Channel().buffer.Tree.count, 0u);  // all acknowledged
    ExpectCleanEnd();
}

TEST_F(Pair, AHostFollowsItsLinks)
{
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    Device::Pass(1s);
    // Each device is told of its own link first and of the other's second, so one failure needs
    // mirrored arguments. The left device then reaches the host over the peer link, while the
    // right one keeps it at its own port 101.
    left.SetLinks(false, true);
    right.SetLinks(true, false);
    EXPECT_EQ(left.Place(host), "peer link");
    EXPECT_EQ(right.Place(host), "101");
    left.SetLinks(true, true);
    right.SetLinks(true, true);
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    Device::Pass(2s);
    EXPECT_EQ(left.Place(host), "101");
    EXPECT_EQ(right.Place(host), "101");
    ExpectCleanEnd();
}

/// Where both devices have a host.
std::string Places(MlagDevice &left, MlagDevice &right, const Host &host)
{
    return left.Place(host) + ", " + right.Place(host);
}

TEST_F(Pair, AHostIsGoneWhenItsDeviceLostIt)
{
    constexpr uint32_t EXPIRE = 60;
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    left.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.1"));
    Device::Pass(1s);
    EXPECT_EQ(Places(left, right, lone), "103, peer link");
    left.interfaces.LeaveVlan(MlagDevice::OWN_PORT, MlagDevice::VLAN);
    board::Run();
    Device::Pass(std::chrono::seconds(EXPIRE));
    EXPECT_EQ(Places(left, right, lone), "none, none");  // the M-LAG peer asked and got no answer
    ExpectCleanEnd();
}

TEST_F(Pair, AHostThatSpeaksStaysKnownToTheDeviceThatDoesNotHearIt)
{
    for (int minute = 0; minute < 30; minute++) {  // longer than an entry lives
        const int relayed = left.relayed;
        left.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.1"));
        Device::Pass(1min);
        ASSERT_GT(left.relayed, relayed) << "nothing was told in minute " << minute;
        ASSERT_EQ(Places(left, right, lone), "103, peer link") << "after " << minute << " minutes";
    }
    ExpectCleanEnd();
}

TEST_F(Pair, WhatGetsLostIsSentAgain)
{
    // Answer acknowledges a data message to its sender even when it drops it, so the left device
    // can't notice the loss there. It has to miss the answer that the right device sends as data
    // of its own, and repeat the message: nothing has arrived after 1 second, and the host is
    // there after 4.
    left.loses = 1;
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    Device::Pass(1s);
    EXPECT_EQ(right.Place(host), "none");
    Device::Pass(3s);
    EXPECT_EQ(right.Place(host), "101");
    EXPECT_EQ(left.Journal().Take(ARP_LOG_NOT_ACKNOWLEDGED).at(0).arguments.at(1), host.ip);
    // This time the host arrives and only the answer is lost, so the change stays in the left
    // device's tree until a repeated message is answered.
    right.loses = 1;  // an acknowledgement
    left.Hear(MlagDevice::MLAG_PORT, Request(lone, "192.0.2.1"));
    Device::Pass(1s);
    EXPECT_EQ(left.Channel().buffer.Tree.count, 1u);
    Device::Pass(3s);
    EXPECT_EQ(left.Channel().buffer.Tree.count, 0u);
    left.Dfs().SetFlowControl(true);
    const Host late{"192.0.2.9", "02:00:00:00:00:09"};
    left.Hear(MlagDevice::MLAG_PORT, Request(late, "192.0.2.1"));
    Device::Pass(5s);
    EXPECT_EQ(right.Place(late), "none");
    left.Dfs().SetFlowControl(false);
    Device::Pass(1s);
    EXPECT_EQ(right.Place(late), "101");
    ExpectCleanEnd();
}

TEST_F(Pair, AHostThatFoundNoMemoryIsAskedForAgain)
{
    right.Refuse({.call = "ZEL_SimpleAlloc_F", .times = board::ALWAYS});
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    Device::Pass(5s);
    EXPECT_EQ(right.Place(host), "none");
    const int relayed = right.relayed;
    Device::Pass(60s);
    EXPECT_LT(right.relayed, relayed + 5) << "nobody is asked while there is no memory";
    right.Allow();
    Device::Pass(61s);
    EXPECT_EQ(right.Place(host), "101");
    ExpectCleanEnd();
}

TEST_F(Pair, AnMlagThatFoundNoMemoryIsAskedForAgain)
{
    const auto isKnown = [&] { return left.Channel().pair.MlagTree.count != 0; };
    constexpr uint16_t GONE = 3;
    // The M-LAG is taken out first, so that the record sent by SetLinks below has to create it
    // anew and needs memory for that.
    left.Tell(MlagDevice::Message(ARP_DFS_MSG_REAL, left.MlagRecord(GONE)));
    Device::Pass(1s);
    left.Refuse(
        {.call = "ZEL_Malloc_F", .subject = left.MemoryHandle(0x08590000 + ARP_MEM_DFS), .times = board::ALWAYS});
    left.SetLinks(true, true);
    // Twenty minutes without memory may add fewer than 10 subscriptions, so the attempts must lie
    // far apart. That is why the test waits another 20 minutes after Allow before it looks again.
    const uint32_t asked = left.Channel().channel.MsgStat[ARP_DFS_SND_SUB_MLAG];
    Device::Pass(20min);
    EXPECT_FALSE(isKnown());
    EXPECT_LT(left.Channel().channel.MsgStat[ARP_DFS_SND_SUB_MLAG], asked + 10) << "memory can be short for hours";
    left.Allow();
    Device::Pass(20min);
    EXPECT_TRUE(isKnown());
    right.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.2"));
    Device::Pass(1s);
    EXPECT_EQ(left.Place(host), "101");
    ExpectCleanEnd();
}

TEST_F(Pair, ADeviceThatComesLateLearnsTheWholeTable)
{
    left.SetPair(false);
    right.SetPair(false);
    for (int i = 10; i < 60; i++) {
        const std::string number = std::to_string(i);
        left.Hear(MlagDevice::MLAG_PORT, Request({"192.0.2." + number, "02:00:00:00:01:" + number}, "192.0.2.1"));
    }
    Device::Pass(10s);
    EXPECT_EQ(right.Place({"192.0.2.10", "02:00:00:00:01:10"}), "none");
    left.SetPair(true);
    right.SetPair(true);
    Device::Pass(3s);
    for (int i = 10; i < 60; i++) {
        const std::string number = std::to_string(i);
        EXPECT_EQ(right.Place({"192.0.2." + number, "02:00:00:00:01:" + number}), "101") << i;
    }
    ExpectCleanEnd();
}

/// One of very many hosts.
Host Numbered(uint32_t number)
{
    const ARP_MAC mac = {{2, 0, 0, 1, static_cast<uint8_t>(number >> 8), static_cast<uint8_t>(number)}};
    return {"192.0." + std::to_string(16 + number / 250) + "." + std::to_string(1 + number % 250), Text(mac)};
}

// Resets a single host, named by its IP address, through the management, so that a test needn't
// wait until the entry runs out. Only the given device gets the command; the peer has to learn of
// it over the channel.
void Forget(MlagDevice &device, const Host &host)
{
    constexpr uint32_t ONE = 1, ANY = 0xFFFFFFFF;
    device.Management().Act(ARP_COMMAND_RESET,
                            board::Record().U32(28, ONE).U32(100, Ip(host.ip)).U32(104, 0).U32(120, ANY));
}

TEST_F(Pair, ALargeTableComesWholeWhileItsHostsChange)
{
    constexpr uint32_t HOSTS = 6000;  // more than are pushed in one call
    left.SetPair(false);
    right.SetPair(false);
    for (uint32_t i = 0; i < HOSTS; i++) {
        left.Hear(MlagDevice::MLAG_PORT, Request(Numbered(i), "192.0.2.1"));
    }
    Device::Pass(5s);  // who was learnt only now doesn't move
    left.SetPair(true);
    right.SetPair(true);
    Device::Pass(100ms);
    // A count above 0 and below 6000 shows that the push has begun and isn't finished, so the
    // changes below meet it halfway.
    const uint32_t pushed = left.Channel().buffer.Tree.count;
    EXPECT_GT(pushed, 0u);
    EXPECT_LT(pushed, HOSTS);
    // Twenty hosts change, 1000 to 1009 and 5990 to 5999. Even ones, like 1000, move to port 103
    // on the left and must end up behind the peer link on the right; odd ones, like 1001, are
    // reset and must be gone. The loop that makes the changes and the one that checks them both go
    // by this rule.
    const auto place = [](uint32_t i) {  // some that wait to be sent, and some that aren't pushed yet, move or go
        const bool changes = (i >= 1000 && i < 1010) || i >= HOSTS - 10;
        return std::string(!changes ? "101" : i % 2 ? "none" : "peer link");
    };
    for (uint32_t i = 0; i < HOSTS; i++) {
        if (place(i) == "peer link") {
            left.Hear(MlagDevice::OWN_PORT, Request(Numbered(i), "192.0.2.1"));
        } else if (place(i) == "none") {
            Forget(left, Numbered(i));
        }
    }
    Device::Pass(40s);
    for (uint32_t i = 0; i < HOSTS; i++) {
        ASSERT_EQ(right.Place(Numbered(i)), place(i)) << i;
    }

    right.vlanIf.TakeSent();
    left.SetLinks(true, false);
    left.SetLinks(true, true);  // a batch begins, and ends when all hosts were told
    Device::Pass(15s);
    EXPECT_EQ(right.vlanIf.TakeSent().size(), 0u);  // nobody had to be asked

    left.SetLinks(true, false);
    left.SetLinks(true, true);
    Device::Pass(3s);
    // The channel goes down 3 seconds after the links changed and is opened again 2 seconds later.
    // The batch cut off by this mustn't make the right device ask for hosts that are still there.
    left.Dfs().Leave();  // in the midst of the next one
    Device::Pass(2s);
    left.Dfs().Return();
    left.Open();
    Device::Pass(30s);
    EXPECT_EQ(right.vlanIf.TakeSent().size(), 0u);

    using settings::ProductItem;
    for (const ProductItem::Item item : {ProductItem::PEER_RATE, ProductItem::HIGHEST_PEER_RATE}) {
        left.Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = item, .value = 100'000});
    }
    const ARP_MLAG_ENTRY &mlag = *ARP_MLAG_TREE::Find(left.Channel().pair.MlagTree, MlagDevice::MLAG);
    left.SetLinks(true, false);
    left.SetLinks(true, true);
    right.loses = 1;  // its answer comes late, so that a second ends between two steps, when all is told so far
    // WaitBatchAckTimes leaves 0 when the left device waits for the answer to its batch. Steps of
    // 10 ms catch that moment closely, as the 850 ms below are counted from it. The check of loses
    // then makes sure that a message of the right device was really dropped.
    while (mlag.WaitBatchAckTimes == 0) {
        Device::Pass(10ms);
    }
    ASSERT_EQ(right.loses, 0);
    Device::Pass(850ms);
    // Written as if the right device began a batch of its own. The control takes 12 bytes, and the
    // length of 20 in the message is these 12 plus 8 of the head.
    const auto begin = Wire().U16(ARP_DFS_DATA_BATCH_BEGIN).U16(12).U32(MlagDevice::GROUP).U32(MlagDevice::MLAG);
    left.Tell(MlagDevice::Message(ARP_DFS_MSG_DATA, Wire().U16(0).U16(20).U16(20).U8(1).U8(0).U32(1).Raw(begin)));
    Device::Pass(15s);
    EXPECT_EQ(right.vlanIf.TakeSent().size(), 0u);
    ExpectCleanEnd();
}

TEST_F(Pair, APeerThatNeverAnswersIsToldWhoWentByABatch)
{
    constexpr uint32_t MOST = 50;
    Device::Pass(5min);        // the three pushes at the start are over
    right.place.cpuLoad = 60;  // and nothing else tells in the next minutes that it still has the host
    left.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                          settings::ProductItem{.item = settings::ProductItem::MOST_LEARNT, .value = MOST});
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    left.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.1"));
    Device::Pass(1s);
    EXPECT_EQ(right.Place(host), "101");
    EXPECT_EQ(right.Place(lone), "peer link");
    left.loses = 1'000'000;
    Forget(left, host);
    Forget(left, lone);
    // Five hundred hosts come and go while nothing gets through, which makes up to 1000 changes.
    // No more than 102 may be waiting, so the left device can't keep a note of each host that went
    // and has to make up for it later.
    for (uint32_t i = 0; i < 10 * MOST; i++) {
        left.Hear(MlagDevice::MLAG_PORT, Request(Numbered(i), "192.0.2.1"));
        Forget(left, Numbered(i));
        ASSERT_LE(left.Channel().buffer.Tree.count, 2 * MOST + 2);
    }
    left.loses = 0;
    Device::Pass(2min);
    EXPECT_EQ(right.Place(host), "none");
    EXPECT_EQ(right.Place(lone), "none");  // in no batch
    ExpectCleanEnd();
}

TEST_F(Pair, AHostThatCouldNotBeTakenInIsToldAgain)
{
    // The right device's interface is down just while it is told of the host, so the message
    // arrives but the host can't be taken in.
    const auto miss = [&](const Host &missed) {
        right.vlanIf.Down();
        left.Hear(MlagDevice::MLAG_PORT, Request(missed, "192.0.2.1"));
        Device::Pass(1s);
        right.vlanIf.Up();
        EXPECT_EQ(right.Place(missed), "none");
    };
    /// Seconds until the other device has asked a host of which it was told, and got its answer.
    const auto wait = [&](const Host &missed) {
        for (int second = 1; second < 1200; second++) {
            Device::Pass(1s);
            for (const Packet &sent : right.vlanIf.TakeSent()) {
                if (sent.operation == ARP_OP_REQUEST && sent.target.ip == missed.ip) {
                    right.Hear(MlagDevice::MLAG_PORT, Reply(missed, right.address));
                    EXPECT_EQ(right.Place(missed), "101");
                    return second;
                }
            }
        }
        return 0;
    };
    Device::Pass(5min);  // the three pushes at the start are over
    miss(host);
    EXPECT_LE(wait(host), 10);
    left.place.cpuLoad = 60;  // this puts the next pass off for five minutes
    Device::Pass(10s);
    left.place.cpuLoad = 10;
    miss(lone);
    EXPECT_NEAR(wait(lone), 300, 20);
    ExpectCleanEnd();
}

TEST(Batches, OfSeveralMlagsInOneMessageMeanTheHostsBehindEach)
{
    constexpr uint32_t SECOND = 2;
    const Host first{"192.0.2.7", "02:00:00:00:00:07"}, second{"192.0.2.8", "02:00:00:00:00:08"};
    MlagDevice device("192.0.2.1", "02:00:00:00:00:01");
    device.Open();
    Wire mlag;
    // Port 103 becomes the port of a second M-LAG that is up on both sides. The length 20 counts
    // only what follows the type and length fields, unlike the 12 of a batch control below, which
    // includes them.
    mlag.U16(2).U16(20).U32(0).U32(MlagDevice::OWN_PORT).U32(SECOND).U32(0).U8(0).U8(1).U8(1).U8(0);
    device.Tell(MlagDevice::Message(ARP_DFS_MSG_REAL, mlag));
    Device::Pass(10s);
    device.Hear(MlagDevice::MLAG_PORT, Request(first, "192.0.2.1"));
    device.Hear(MlagDevice::OWN_PORT, Request(second, "192.0.2.1"));
    const auto tell = [&](std::vector<std::pair<uint16_t, uint32_t>> controls) {
        constexpr uint16_t HEAD = 8, LENGTH = 12;
        Wire message;
        // The length counts from its own field on: 8 bytes of head and 12 for each control, so
        // three controls give 44 and two give 32.
        message.U32(0).U16(static_cast<uint16_t>(HEAD + LENGTH * controls.size())).U16(0).U32(1);
        for (const auto &[type, mlagId] : controls) {
            message.U16(type).U16(LENGTH).U32(MlagDevice::GROUP).U32(mlagId);
        }
        device.Tell(MlagDevice::Message(ARP_DFS_MSG_DATA, message));
        Device::Pass(60s);  // who isn't told of any more is asked, and doesn't answer
        return device.Place(first) + ", " + device.Place(second);
    };
    // Both batches begin, but only that of the second M-LAG ends, and no host was told in it. The
    // host behind it is asked and dropped, while the first one stays because its batch is still
    // open.
    EXPECT_EQ(tell({{ARP_DFS_DATA_BATCH_BEGIN, MlagDevice::MLAG},
                    {ARP_DFS_DATA_BATCH_BEGIN, SECOND},
                    {ARP_DFS_DATA_BATCH_END, SECOND}}),
              "101, none");
    EXPECT_EQ(tell({{ARP_DFS_DATA_BATCH_END, SECOND}, {ARP_DFS_DATA_BATCH_END, MlagDevice::MLAG}}), "none, none");
    device.ExpectCleanEnd();
}

TEST(Links, OfSeveralMlagsChangeInOneMessage)
{
    constexpr uint32_t SECOND = 2;
    const Host first{"192.0.2.7", "02:00:00:00:00:07"}, second{"192.0.2.8", "02:00:00:00:00:08"};
    MlagDevice device("192.0.2.1", "02:00:00:00:00:01");
    device.Open();
    const auto mlag = [](uint32_t id, bool local, bool peer, uint16_t type = 2) {
        const uint32_t port = id == SECOND ? MlagDevice::OWN_PORT : MlagDevice::MLAG_PORT;
        return Wire().U16(type).U16(20).U32(0).U32(port).U32(id).U32(0).U8(0).U8(local).U8(peer).U8(0);
    };
    const auto tell = [&](const std::vector<Wire> &mlags) {
        Wire records;
        for (const Wire &record : mlags) {
            records.Raw(record);
        }
        device.Tell(MlagDevice::Message(ARP_DFS_MSG_REAL, records));
        board::Run();
        return device.Place(first) + ", " + device.Place(second);
    };
    constexpr uint16_t GONE = 3;
    tell({mlag(SECOND, true, true)});
    Device::Pass(10s);
    device.Hear(MlagDevice::MLAG_PORT, Request(first, "192.0.2.1"));
    device.Hear(MlagDevice::OWN_PORT, Request(second, "192.0.2.1"));
    // The first M-LAG goes and comes back within one message, so its host must stay at 101. The
    // second loses only its local link, which moves its host to the peer link at once, before any
    // time passes.
    EXPECT_EQ(tell({mlag(MlagDevice::MLAG, false, false, GONE), mlag(MlagDevice::MLAG, true, true),
                    mlag(SECOND, false, true)}),
              "101, peer link");
    EXPECT_EQ(tell({mlag(SECOND, true, true), mlag(MlagDevice::MLAG, false, true)}), "peer link, peer link");
    Device::Pass(30s);  // the port of the second is back: who is behind it is asked, and doesn't answer
    EXPECT_EQ(device.Place(second), "none");
    tell({mlag(MlagDevice::MLAG, false, false, GONE), mlag(SECOND, false, false, GONE)});
    EXPECT_EQ(device.Channel().pair.MlagTree.count, 0u);
    device.ExpectCleanEnd();
}

TEST_F(Pair, AnOperatorTellsThePeerOfOneHost)
{
    constexpr size_t AT_TYPE = ARP_DFS_DATA_HEAD + 34;
    left.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.1"));
    right.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.2"));
    Device::Pass(30s);
    const struct {
        const char *what;
        uint32_t vrId, ifIndex;
        std::string ip;
        bool isTold;
    } cases[] = {{"a host of ours", 0, left.vlanIf.ifIndex, host.ip, true},
                 {"a host behind the peer link", 0, left.vlanIf.ifIndex, lone.ip, false},
                 {"nobody", 0, left.vlanIf.ifIndex, "192.0.2.77", false},
                 {"another VR", 1, left.vlanIf.ifIndex, host.ip, false},
                 {"a port", 0, MlagDevice::MLAG_PORT, host.ip, false}};
    // Each case that isn't told changes one value of the first: the address, the VR or the
    // interface. TakeSent at the start of a round throws away what was sent before the command.
    for (const auto &[what, vrId, ifIndex, ip, isTold] : cases) {
        left.Dfs().TakeSent();
        left.Management().Act(ARP_COMMAND_TELL_PEER, board::Record(12).U32(0, vrId).U32(4, ifIndex).U32(8, Ip(ip)));
        Device::Pass(100ms);
        const std::vector<board::Message> sent = left.Dfs().TakeSent();
        ASSERT_EQ(!sent.empty(), isTold) << what;
        if (isTold) {
            EXPECT_EQ(sent[0].bytes.at(AT_TYPE), 0x42);
        }
    }
    ExpectCleanEnd();
}

TEST_F(Pair, EachDeviceKnowsTheOthersOwnAddress)
{
    // No host has spoken in this test, so the entry has to come from what the constructor of Pair
    // set off.
    const ARP_TBL_ENTRY *peer = left.Entry("192.0.2.2");
    ASSERT_NE(peer, nullptr);
    EXPECT_EQ(peer->WorkIfIndex, MlagDevice::PEER_LINK);
    EXPECT_TRUE(peer->Source & ARP_TBL_SOURCE_PEER_IF);
    ExpectCleanEnd();
}

TEST_F(Pair, ThePeerIsAskedBeforeItLosesItsPlaceAsAStaticHost)
{
    const Host &peer = right.address;
    left.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(peer.ip), .mac = Mac(peer.mac)});
    Device::Pass(30min);
    const std::vector<Packet> sent = left.vlanIf.TakeSent();
    EXPECT_TRUE(std::ranges::any_of(sent, [&](const Packet &packet) { return packet.target.ip == peer.ip; }));
    ExpectCleanEnd();
}

}  // namespace
