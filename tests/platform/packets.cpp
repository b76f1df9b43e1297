#include "component.h"
#include "mbuf_board.h"
#include "rtf.h"
#include "sock_board.h"

namespace {

using board::Packet;
using board::Record;

/// A component that hands every packet it receives to the test.
struct Packets : testing::Test {
    Component component;
    board::Packets &packets = component.Part<board::Packets>();
    uint32_t pipe = 0, memory = 0;
    std::function<void(MBUF *buffer)> onPacket = [](MBUF *buffer) { MBUF_Destroy_fl(buffer); };
    std::vector<size_t> batches;

    Packets()
    {
        component.script.construct = [](uint32_t) { return RTF_PipeMsgProcessFuncRegister(2, Receive); };
        component.script.process = [](const ZEL_MSG *message) { ZEL_PipeOpenRsp(U32(message, 16), 1); };
        component.Start();
        component.Part<Packets *>() = this;
        pipe = component.OpenPipe(0x78001);
        board::Run();
    }

    static void Receive(uint32_t pipe, uint32_t data, uint32_t event, ARP_COMP_CB *ctx)
    {
        Packets &test = *board::Here().Part<Packets *>();
        MBUF *chain;
        uint32_t count = 100, discard;
        if (MBUF_MultiRecv_fl(pipe, &chain, &count, &discard, nullptr) != 0) {
            return;
        }
        test.batches.push_back(count);
        while (chain != nullptr) {
            MBUF *buffer = std::exchange(chain, MBUF_GetNextPktPtr(chain));
            test.onPacket(buffer);
        }
    }
};

TEST_F(Packets, ArriveInOrderWithAllTheyCarry)
{
    uint8_t next = 0;
    onPacket = [&](MBUF *buffer) {
        EXPECT_EQ(MBUF_GetTotalDataLength(buffer), 60u);
        EXPECT_EQ(*MBUF_GetData(buffer), next++);
        EXPECT_EQ(static_cast<MBUF_COMMON_INFO *>(MBUF_GetControlInfo(buffer, MBUF_INFO_COMMON))->receiveIfIndex, 7u);
        EXPECT_EQ(U32(static_cast<uint8_t *>(MBUF_GetControlInfo(buffer, MBUF_INFO_LINK)), 4 + 24 + 12), 9u);
        EXPECT_EQ(MBUF_GetControlInfo(buffer, MBUF_INFO_MPLS), nullptr);
        EXPECT_EQ(MBUF_GetControlInfo(buffer, 1000), nullptr);
        EXPECT_NE(MBUF_GetControlTlvInfo(buffer, 22, 34), nullptr);
        EXPECT_EQ(MBUF_GetControlTlvInfo(buffer, 22, 19), nullptr);
        EXPECT_TRUE(MBUF_TestFlag2(buffer, MBUF_FLAG2_REPLY_SENT));
        MBUF_Destroy_fl(buffer);
    };
    for (uint8_t number = 0; number < 150; ++number) {
        Packet &packet = packets.Receive(pipe);
        packet.data.assign(60, number);
        packet.Common().receiveIfIndex = 7;
        packet.AddLink(0, 24).AddLink(4, 16, Record().U16(4, 100).U32(12, 9));
        packet.tlvs[{22, 34}] = Record().U16(0, 34);
        packet.flags2 = MBUF_FLAG2_REPLY_SENT;
    }
    component.Refuse({.call = "MBUF_MultiRecv_fl"});
    board::Run();
    board::Advance(1);  // a refused call leaves them waiting
    EXPECT_EQ(batches, (std::vector<size_t>{100, 50}));
    component.Destroy();
    EXPECT_TRUE(component.Left().empty());
}

TEST_F(Packets, LeaveWithATokenAndShowWhatTheyCarry)
{
    const auto send = [&](uint8_t number) {
        MBUF *buffer = MBUF_CreateForControlPacket_fl(24, 4, 1, 0);
        EXPECT_EQ(MBUF_CopyDataFromBufferToMBuf(buffer, 2, &number, 1), 0u);
        EXPECT_NE(MBUF_CopyDataFromBufferToMBuf(buffer, 2, "123", 3), 0u);
        EXPECT_EQ(MBUF_CreateControlInfo_fl(buffer, MBUF_INFO_SEND, 20), 0u);
        MBUF_SetFlag2(buffer, 1);
        MBUF_SetFlag2(buffer, 4);
        if (MBUF_TokenAlloc_fl(pipe, buffer, 0) != 0) {
            MBUF_Destroy_fl(buffer);
            return false;
        }
        return MBUF_Send_fl(pipe, buffer, nullptr) == 0;
    };
    component.FindPipe(pipe)->tokens = 1;
    {
        board::Inside inside(component);
        EXPECT_TRUE(send(1));
        EXPECT_TRUE(send(2));  // the token came back
        component.Refuse({.call = "MBUF_Send_fl"});
        EXPECT_FALSE(send(3));
        EXPECT_TRUE(send(4));
        component.FindPipe(pipe)->tokens = 0;
        EXPECT_FALSE(send(5));
        MBUF_CreateForControlPacket_fl(24, 4, 1, 0, "lost.cpp", 7);
    }
    const std::vector<Packet> sent = packets.TakeSent();
    ASSERT_EQ(sent.size(), 3u);
    EXPECT_EQ(sent[2].data, (board::Bytes{0, 0, 4, 0}));
    EXPECT_EQ(sent[2].info[MBUF_INFO_SEND].size(), 20u);
    EXPECT_EQ(sent[2].flags2, 5u);
    EXPECT_EQ(sent[2].pipe, pipe);
    component.Destroy();
    EXPECT_EQ(component.Left(), (std::vector<std::string>{"a packet buffer at lost.cpp:7"}));
}

/// What the socket adapter told.
struct Told {
    std::vector<std::string> all;

    static void Add(const std::string &text)
    {
        board::Here().Part<Told>().all.push_back(text);
    }
};

TEST(Sockets, ComeUpWhenTheAdapterWorksAndCarryPackets)
{
    Component component;
    component.Start();
    auto &told = component.Part<Told>().all;
    auto &sockets = component.Part<board::Sockets>();
    static constexpr QMB_RAWLINK LINK{.vrId = 3};
    const QMB_SOCKADP_CALLBACKS callbacks{
        .start =
            [](ARP_COMP_CB *ctx) {
                Told::Add("start");
                QMB_SockAdp_CreateRawLink(QMB_SockAdp_Get(ctx), 5, &LINK);
            },
        .up = [](uint32_t handle, ARP_COMP_CB *) { Told::Add("up " + std::to_string(handle)); },
        .down = [](uint32_t handle, ARP_COMP_CB *) { Told::Add("down " + std::to_string(handle)); },
        .notifyPath =
            [](uint32_t, const uint32_t *path, uint32_t state, ARP_COMP_CB *) {
                Told::Add("path " + std::to_string(path[3]) + " " + std::to_string(path[5]) +
                          (state == 1 ? " up" : ""));
            }};
    const uint32_t option[31] = {0, 0, 0, 0, 0, 0, 0, 3, 1, 3, 0, 12};
    SOCK_INFO info;
    {
        board::Inside inside(component);
        QMB_SOCKADP *adapter = QMB_SockAdp_Get(component.Context());
        QMB_SockAdp_RegInfo(adapter, &callbacks, 0);
        QMB_SockAdp_CreateRawLink(adapter, 5, &LINK);
        QMB_SockAdp_StartWork(adapter, 0);
        QMB_SockAdp_SetOpt(adapter, 5, option, sizeof option);
        EXPECT_NE(QMB_SockAdp_GetSockInfo(adapter, 5, &info), 0u);
    }
    board::Run();
    sockets.SetPath(3, 12, false);
    EXPECT_EQ(told, (std::vector<std::string>{"start", "path 3 12 up", "up 5", "path 3 12"}));
    {
        board::Inside inside(component);
        QMB_SOCKADP *adapter = QMB_SockAdp_Get(component.Context());
        ASSERT_EQ(QMB_SockAdp_GetSockInfo(adapter, 5, &info), 0u);
        const SOCK_MBUF_CTL control{.pwIndex = 12};
        MBUF *buffer;
        EXPECT_EQ(SOCK_MBufAlloc_fl(&info, 0, 28, &buffer), 0u);
        EXPECT_EQ(SOCK_SetMbufCtlInfo_fl(buffer, &control, sizeof control), 0u);
        EXPECT_EQ(MBUF_TokenAlloc_fl(info.socket, buffer, 0), 0u);
        EXPECT_EQ(MBUF_Send_fl(info.socket, buffer, nullptr), 0u);
    }
    const std::vector<Packet> sent = component.Part<board::Packets>().TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].pipe, board::SOCKET_BIT | 5);
    EXPECT_EQ(sent[0].socketControl.U32(16), 12u);
    sockets.SetLink(5, false);
    EXPECT_EQ(told.back(), "down 5");
}

}  // namespace
