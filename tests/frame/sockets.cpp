/*
 * Checks the two sockets that the component keeps for each VR, one for pseudowires and one for the
 * packet service. The fixture adds VRs through the component and looks at the result from the
 * other side, in the links that the simulated board::Sockets holds. The tests follow the sockets
 * from creation to the deletion of their VR, hold them back until the adapter is ready, and send a
 * packet through one while single calls fail.
 */
#include "frame/arp_bas_socket.h"

#include "lab.h"
#include "sock_board.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr uint32_t VR = 5;

struct SocketDevice : testing::Test {
    Device device;
    // Refers to a part of the device, so it has to be declared after it: members are initialized
    // in the order of their declaration.
    board::Sockets &sockets = device.Part<board::Sockets>();

    void AddVr(uint32_t vrId)
    {
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(vrId, ctx); });
        board::Run();
    }

    uint32_t Handle(uint32_t vrId, uint32_t kind = ARP_SOCK_PSEUDOWIRE)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_SOCK_GetHandle(vrId, kind, ctx); });
    }

    bool IsUp(uint32_t vrId)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_SOCK_IsSockUp(vrId, ctx); });
    }
};

TEST_F(SocketDevice, GivesEachVrTwoSocketsAsLongAsItLives)
{
    // Without answers the links stay down until SetLink raises them one at a time, which makes the
    // states between visible.
    sockets.answers = false;
    AddVr(VR);
    const uint32_t pseudowire = Handle(VR), packetService = Handle(VR, ARP_SOCK_PACKET_SERVICE);
    EXPECT_EQ(sockets.links.at(pseudowire).vrId, VR);
    EXPECT_EQ(sockets.links.at(packetService).option.size(), 24u);
    EXPECT_FALSE(IsUp(VR));
    sockets.SetLink(packetService, true);
    // The packet service alone doesn't make the VR count as up. Losing the pseudowire socket later
    // takes it down again, although the other link still stands.
    EXPECT_FALSE(IsUp(VR));
    sockets.SetLink(pseudowire, true);
    EXPECT_TRUE(IsUp(VR));
    sockets.SetLink(pseudowire, false);
    EXPECT_FALSE(IsUp(VR));

    AddVr(VR + 1);
    device.Run([&](ARP_COMP_CB *ctx) { ARP_VR_Delete(VR, ctx); });
    EXPECT_FALSE(sockets.links.contains(pseudowire) || sockets.links.contains(packetService));
    AddVr(VR + 2);
    // The VR added after the deletion must not get a handle that a living one uses: two VRs with
    // two sockets each give four different handles.
    std::set<uint32_t> handles;
    for (const uint32_t vrId : {VR + 1, VR + 2}) {
        handles.insert({Handle(vrId), Handle(vrId, ARP_SOCK_PACKET_SERVICE)});
    }
    EXPECT_EQ(handles.size(), 4u);
    device.ExpectCleanEnd();
}

TEST_F(SocketDevice, OpensNoneUntilTheAdapterIsReady)
{
    device.Context()->ssp.sockWait = 1;
    AddVr(VR);
    EXPECT_FALSE(sockets.links.contains(Handle(VR)));
    device.Context()->ssp.sockWait = 0;
    // The end of the switch opens what had to wait. The second call below has to open the sockets
    // once more after their links were lost, even though the VR had them before.
    sockets.EndSwitch();
    EXPECT_TRUE(IsUp(VR));
    sockets.links.clear();  // the adapter moved to the other board
    sockets.EndSwitch();
    // The handle is asked for again, as the reopened socket may have another one.
    EXPECT_TRUE(sockets.links.contains(Handle(VR)));
}

TEST_F(SocketDevice, SendsPacketsAndKeepsNoneThatCantLeave)
{
    AddVr(VR);
    const board::Bytes data = {1, 2, 3, 4};
    const auto send = [&](uint32_t handle) {
        // Has no captures, so it can be passed as a plain function; the value 77 reaches it
        // through the argument. Finding 77 and not 5 in the sent packet proves that it was called.
        constexpr auto MARK = [](MBUF *buffer, uintptr_t argument, ARP_COMP_CB *) {
            MBUF_SetVrId(buffer, static_cast<uint32_t>(argument));
        };
        return device.Run([&](ARP_COMP_CB *ctx) {
            return ARP_SOCK_SendPktToSock(handle, data.data(), static_cast<uint32_t>(data.size()), 77, MARK, ctx);
        });
    };
    device.Part<board::Packets>().TakeSent();
    EXPECT_EQ(send(Handle(VR)), 0u);
    const std::vector<board::Packet> sent = device.Part<board::Packets>().TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].data, data);
    EXPECT_EQ(sent[0].vrId, 77u);
    EXPECT_TRUE(board::IsSocket(sent[0].pipe));

    EXPECT_EQ(send(12345), ARP_RESULT_FAIL);
    // Each call is refused once, so sending breaks off at a different step each time. It has to
    // report the failure and send nothing.
    for (const char *call : {"QMB_SockAdp_Get", "SOCK_MBufAlloc_fl", "MBUF_CopyDataFromBufferToMBuf",
                             "MBUF_TokenAlloc_fl", "MBUF_Send_fl"}) {
        device.Refuse({.call = call});
        EXPECT_EQ(send(Handle(VR)), ARP_RESULT_FAIL) << call;
        // Lifts a refusal that may not have been used up, so that the next round fails at its own
        // call only.
        device.Allow();
    }
    EXPECT_EQ(device.Part<board::Packets>().TakeSent().size(), 0u);
    device.ExpectCleanEnd();
}

}  // namespace
