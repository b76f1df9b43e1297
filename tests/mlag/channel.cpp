// How a device and the DFS component agree on what it is told.

#include "diagnostics/show_mlag.h"
#include "management/setting_classes.h"
#include "mlag/pair.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// One device with the DFS component played by the test. The tests open the channel, let time pass
// and then compare two things: the state the channel has reached, and the messages the device has
// sent to get there. The switches answers and skips of the device make the component silent or
// leave a gap in a batch, and Leave, Return and Tell let it go, come back or say something
// unasked.
struct Channel : testing::Test {
    MlagDevice device{"192.0.2.1", "02:00:00:00:00:01"};

    /// The types of the messages that were sent since, acknowledgements aside.
    std::vector<int> Asked()
    {
        std::vector<int> types;
        for (const board::Message &message : device.Dfs().TakeSent()) {
            // Data messages are left out as well, so the lists that the tests compare hold the
            // steps of the channel and not the entries that happen to be pushed meanwhile.
            if (!(message.bytes[ARP_MSG_AT_FLAG] & ARP_MSG_FLAG_ACK) && message.bytes[3] != ARP_DFS_MSG_DATA) {
                types.push_back(message.bytes[ARP_MSG_AT_TYPE]);
            }
        }
        return types;
    }

    uint32_t State()
    {
        return device.Channel().channel.FsmState;
    }
};

TEST_F(Channel, IsBuiltUpStepByStep)
{
    device.Open();
    Device::Pass(10s);
    EXPECT_EQ(State(), ARP_DFS_RUNNING);
    EXPECT_EQ(device.Channel().pair.GroupId, MlagDevice::GROUP);
    EXPECT_EQ(device.Channel().pair.PeerLinkIfIndex, MlagDevice::PEER_LINK);
    EXPECT_EQ(device.Channel().pair.MlagTree.count, 1u);
    // The device registers with 100 and then asks for three batches with 102, one after the other.
    // SpeaksAsTheOthersExpectIt shows what each of them asks for.
    EXPECT_EQ(Asked(), (std::vector<int>{100, 102, 102, 102}));
    // The channel can end in two ways: the component goes away, or it sends an unregister message.
    // Both lead back to idle, and after the first one the whole way must work again.
    device.Dfs().Leave();
    board::Run();
    EXPECT_EQ(State(), ARP_DFS_IDLE);
    device.Dfs().Return();
    device.Open();
    Device::Pass(10s);
    EXPECT_EQ(State(), ARP_DFS_RUNNING);
    device.Tell(MlagDevice::Message(ARP_DFS_MSG_UNREGISTER));
    board::Run();
    EXPECT_EQ(State(), ARP_DFS_IDLE);
    // What the component told the device holds no longer than the channel, so the M-LAG is gone
    // too.
    EXPECT_EQ(device.Channel().pair.MlagTree.count, 0u);
    device.ExpectCleanEnd();
}

TEST_F(Channel, RepeatsWhatIsNotAnswered)
{
    device.answers = false;
    device.Open();
    Device::Pass(10s);
    EXPECT_EQ(State(), ARP_DFS_REGISTERING);
    // In ten seconds the registration is sent four times, and no 102 follows because the channel
    // doesn't go on without an answer.
    EXPECT_EQ(Asked(), (std::vector<int>{100, 100, 100, 100}));
    // Open isn't called again: one of the repeated registrations gets the answer, and the channel
    // goes on from there.
    device.answers = true;
    Device::Pass(10s);
    EXPECT_EQ(State(), ARP_DFS_RUNNING);
    device.ExpectCleanEnd();
}

TEST_F(Channel, AsksForABatchWithAGapAgain)
{
    device.skips = 1;
    device.Open();
    Device::Pass(10s);
    EXPECT_EQ(State(), ARP_DFS_RUNNING);
    // The first 102 is answered with a gap, and 108 asks for that batch again. The two remaining
    // batches follow with 102 as usual, so the gap costs one message and doesn't start the channel
    // anew.
    EXPECT_EQ(Asked(), (std::vector<int>{100, 102, 108, 102, 102}));
    device.ExpectCleanEnd();
}

TEST_F(Channel, SpeaksAsTheOthersExpectIt)
{
    std::vector<board::Bytes> sent;
    // Replaces the list with what was sent since the last call, without acknowledgements, and
    // checks on the way that all of it goes to the same receive id.
    const auto takeSent = [&] {
        sent.clear();
        for (const board::Message &message : device.Dfs().TakeSent()) {
            if (!(message.bytes[ARP_MSG_AT_FLAG] & ARP_MSG_FLAG_ACK)) {
                EXPECT_EQ(message.receiveId, 988u);
                sent.push_back(message.bytes);
            }
        }
    };
    const auto message = [](uint8_t type, const Wire &records) { return MlagDevice::Message(type, records); };
    device.Open();
    Device::Pass(2s);
    takeSent();
    ASSERT_GE(sent.size(), 4u);
    EXPECT_EQ(sent[0], message(100, Wire()));
    // In these requests the length leaves out the four bytes of type and length: 4 + 4 + 12 makes
    // 20 here, 4 + 4 + 48 makes 56 and 4 + 4 makes 8 in the next two.
    EXPECT_EQ(sent[1], message(102, Wire().U16(1).U16(20).U32(0).U32(1).Raw(board::Bytes(12))));
    EXPECT_EQ(sent[2], message(102, Wire().U16(2).U16(56).U32(0).U32(1).Raw(board::Bytes(48))));
    EXPECT_EQ(sent[3], message(102, Wire().U16(0).U16(8).U32(1).U32(0)));

    const Host host{"192.0.2.7", "02:00:00:00:00:07"};
    // Wraps a record as a data message. The first length leaves out its own type and length, so it
    // is the record plus 8, or 44 for a record of 36 bytes. The number is the current one less 1,
    // because the counter has already moved on when the message is compared.
    const auto data = [&](const Wire &record) {
        const auto length = static_cast<uint16_t>(8 + record.size());
        const uint32_t number = device.Channel().channel.CurTransNum - 1;
        return message(109, Wire().U16(0).U16(length).U16(length).U16(0).U32(number).Raw(record));
    };
    // The part that both records begin with, 28 bytes. Here the length does include type and
    // length: 28 + 8 gives 36 and 28 + 4 gives 32.
    const auto key = [&](uint16_t type, uint16_t length, uint32_t mlag) {
        return Wire().U16(type).U16(length).U32(mlag).U32(7).U32(50).U32(Ip(host.ip)).U16(0).U16(10).U32(10);
    };
    Device::Pass(20s);  // the first pushes are done
    // The rows build on each other, as the same host is heard first on the M-LAG port and then on
    // a port of the device's own. The first record ends with the MAC of the host and two more
    // bytes, while the second has no MAC.
    for (const auto &[port, record] : {std::pair{MlagDevice::MLAG_PORT, key(2, 36, 1).Raw({2, 0, 0, 0, 0, 7, 2, 0})},
                                       std::pair{MlagDevice::OWN_PORT, key(3, 32, 1).Raw({2, 0, 0, 0})}}) {
        // Waiting and then emptying the list keeps earlier messages out of the count, and the
        // short wait after the request leaves room for just the one message it causes.
        Device::Pass(5s);
        device.Dfs().TakeSent();
        device.Hear(port, Request(host, "192.0.2.1"));
        Device::Pass(100ms);
        takeSent();
        ASSERT_EQ(sent.size(), 1u);
        EXPECT_EQ(sent[0], data(record)) << port;
    }
    device.ExpectCleanEnd();
}

TEST_F(Channel, EndsWithItsVrOrItsDeployment)
{
    const uint32_t pid = Device::Pid(ARP_COMP_TYPE_DFS, 2);
    const board::Record deployment = board::Record(36)
                                         .U32(0, ARP_COMP_TYPE_DFS)
                                         .U32(4, pid)
                                         .U32(12, device.place.environment[ZEL_ENV_LR])
                                         .U32(16, 1);
    // Both rounds stop the channel while it is still registering, when it repeats its message by a
    // timer, as RepeatsWhatIsNotAnswered shows.
    for (const bool isVrDeleted : {false, true}) {
        // The channel is part of the VR node, so this pointer is good only as long as the VR is.
        // That is why the state is checked after the deployment is deleted, but not after the VR
        // is.
        const ARP_DFS_CB *channel =
            &device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(1, ctx); })->dfs;
        device.Peer(pid);
        device.Management().Create(ARP_SETTING_VR_PARTNER, deployment);
        Device::Pass(1s);
        device.Peer(pid).Send(ARP_MSG_IID(ARP_SUBINTF_DFS), MlagDevice::Message(ARP_DFS_MSG_REGISTER));
        Device::Pass(1s);
        EXPECT_EQ(channel->channel.FsmState, ARP_DFS_REGISTERING);
        if (isVrDeleted) {
            device.Run([](ARP_COMP_CB *ctx) { ARP_VR_Delete(1, ctx); });
        } else {
            device.Management().Delete(ARP_SETTING_VR_PARTNER, deployment);
            EXPECT_EQ(channel->channel.FsmState, ARP_DFS_IDLE);
        }
        Device::Pass(5s);  // no timer may find what isn't there
    }
    device.ExpectCleanEnd();
}

TEST_F(Channel, IsShownWithWhatItKnows)
{
    device.Open();
    Device::Pass(10s);
    Wire vif;  // VLANIF 10 of the M-LAG peer: an address, its MAC, and that it is up
    // The outer length 64 covers three inner records of 24, 24 and 16 bytes. Their own lengths,
    // 20, 20 and 12, each leave out the four bytes of type and length.
    vif.U16(8).U16(64);
    vif.U16(1).U16(20).U32(0).U8(1).U8(0).U16(0).U32(10).U32(Ip("192.0.2.2")).U8(24).U8(1).U16(0);
    vif.U16(3).U16(20).U32(0).U8(1).U8(0).U16(0).U32(10).Raw({2, 0, 0, 0, 0, 2, 0, 0});
    vif.U16(4).U16(12).U32(0).U8(1).U8(0).U16(0).U32(11);
    device.Tell(MlagDevice::Message(ARP_DFS_MSG_REAL, vif));
    board::Run();
    // Each row has a command, its arguments and a text that must appear in the answer. Rows with
    // an "Info:" text ask for something that isn't there or isn't valid, such as M-LAG 2 when the
    // device has M-LAG 1 alone.
    const struct {
        ARP_INNER_DATA_PROC command;
        std::vector<std::string> arguments;
        const char *text;
    } displays[] = {
        {ARP_MNT_GetDFSInfo, {}, "CompFsmState        = 0xb"},
        {ARP_MNT_GetDFSInfo, {"9"}, "Info: The VS does not exist."},
        {ARP_MNT_GetMlagInfo, {"0", "1"}, "IfIndex             = 0x65"},
        {ARP_MNT_GetMlagInfo, {"0", "2"}, "Info: The mlag does not exist."},
        {ARP_MNT_GetDFSStatisticInfo, {"0"}, "Receive Register Ack           = 0x1"},
        {ARP_MNT_GetDFSFsmInfo, {"0"}, "old state = 0x0, new state = 0x1, event = 0x0"},
        {ARP_MNT_GetDFSFsmInfo, {"0", "1"}, "old state = 0x0, new state = 0x4, event = 0x3"},
        {ARP_MNT_GetDfsPeerInfo, {"0"}, "1         VLAN     10       1       0200-0000-0002 DOWN"},
        {ARP_MNT_GetDfsPeerInfo, {"0", "1", "10"}, "1         192.0.2.2       24   main   0"},
        {ARP_MNT_GetDfsPeerInfo, {"0", "3", "10"}, "Info: Input bdType error"},
    };
    for (const auto &[command, arguments, text] : displays) {
        const auto pages = device.Show(command, arguments);
        // The next line reads the first page, so an empty answer has to end the test here.
        ASSERT_FALSE(pages.empty()) << text;
        EXPECT_NE(pages[0].find(text), std::string::npos) << text << "\n" << pages[0];
    }
    device.ExpectCleanEnd();
}

TEST_F(Channel, SurvivesBrokenMessages)
{
    device.Open();
    Device::Pass(10s);
    for (const uint8_t type : {100, 101, 102, 103, 104, 105, 106, 107, 108, 109, 110}) {
        // An unregister message would be obeyed and end the channel, and then it couldn't be
        // expected to be running at the end.
        if (type == ARP_DFS_MSG_UNREGISTER) {
            continue;
        }
        // Several lengths come in pairs around a boundary, such as 3 and 4 or 19 and 20, so that a
        // part of the message is once just complete and once a byte short.
        for (const size_t length : {0, 3, 4, 19, 20, 23, 24, 31, 32, 36, 40, 67}) {
            for (const uint8_t value : {0, 1, 2, 3, 12, 255}) {
                board::Bytes bytes(length, value);
                // From four bytes on, the message states its true length and a known type, so that
                // it is the content that is broken. All lengths are below 256 and fit into the low
                // byte.
                if (length >= 4) {
                    bytes[0] = 0;
                    bytes[1] = static_cast<uint8_t>(length);
                    bytes[3] = type;
                }
                device.Tell(bytes);
            }
        }
    }
    board::Run();
    // Some of the messages may make the device ask for things again, so it gets time to settle
    // before its state is checked.
    Device::Pass(20s);
    EXPECT_EQ(State(), ARP_DFS_RUNNING);
    device.ExpectCleanEnd();
}

}  // namespace
