#include <numeric>

#include "frame/arp_bas_pipe.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "sender.h"
#include "table/arp_bas_vr.h"

namespace {

using board::Record;
using namespace std::chrono_literals;

constexpr uint32_t PORT = 3, MAIN = 2;
constexpr uint32_t DATA_CENTRE = 5;  // product type
constexpr ARP_MAC OWN = {{2, 0, 0, 0, 0, 1}}, HOST = {{2, 0, 0, 0, 0, 7}};

ARP_PKT_HDR Packet(uint16_t opcode, const ARP_MAC &target = {}, uint32_t targetIp = 0x0A000007)
{
    ARP_PKT_HDR packet;
    ARP_PACKET_Build(&packet, opcode, targetIp, 0x0A000001, target, OWN);
    return packet;
}

struct LinkRecord {
    uint16_t kind;
    size_t size;
    Record record;
};

LinkRecord Ethernet(const ARP_MAC &to, uint32_t ifIndex, uint16_t flag = 0x13)
{
    return {0, 24,
            Record()
                .Raw(4, {OWN.byte, OWN.byte + 6})
                .Raw(10, {to.byte, to.byte + 6})
                .U32(16, ifIndex)
                .U8(20, 6)
                .U16(22, flag)};
}

LinkRecord Flow(uint32_t flowId = ARP_NO_FLOW)
{
    return {18, 12, Record().U32(4, flowId)};
}

LinkRecord Class(uint16_t packetClass)
{
    return {12, 16, Record().U16(4, packetClass)};
}

LinkRecord Tag(uint16_t vlan, uint32_t ifIndex, uint8_t priority = 6, uint8_t flag = 1)
{
    return {4, 16, Record().U16(4, vlan).U8(6, priority).U8(7, flag).U32(8, ifIndex)};
}

TEST(Sending, TellsTheLinkLayerHowToFrameAPacket)
{
    constexpr uint8_t NONE = 0, ROUTED = 1;
    static const uint16_t tags[800] = {1, 100, 2, 200};
    const struct {
        const char *what;
        uint8_t phyType;
        uint32_t product;
        ARP_PKT_HDR packet;
        ARP_LINK_INFO link;  // flow 0 here: none
        std::vector<LinkRecord> records;
    } cases[] = {
        {"a request to all", ROUTED, 0, Packet(1), {}, {Ethernet(ARP_MAC_BROADCAST, IF), Flow()}},
        {"a probe of one host", ROUTED, 0, Packet(1, HOST), {}, {Ethernet(HOST, IF), Flow()}},
        {"an announcement, whatever its target",
         ROUTED,
         0,
         Packet(1, HOST, 0x0A000001),
         {},
         {Ethernet(ARP_MAC_BROADCAST, IF), Flow()}},
        {"a reply with one tag and its priority",
         ROUTED,
         0,
         Packet(2, HOST),
         {.uiWorkIfIndex = PORT,
          .usPeVid = 100,
          .usLinkFlags = ARP_LINK_PRIORITY | ARP_LINK_TAG_FLAG,
          .ucPePriority = 2},
         {Ethernet(HOST, PORT), Flow(), Tag(100, IF, 2, 5)}},
        {"a request with two tags",
         ROUTED,
         0,
         Packet(1),
         {.uiWorkIfIndex = PORT, .usCeVid = 30, .usPeVid = 20},
         {Ethernet(ARP_MAC_BROADCAST, PORT),
          Flow(),
          {2, 20, Record().U16(4, 30).U16(6, 20).U32(8, IF).U8(12, 6).U8(13, 6).U16(14, 3)}}},
        {"a reply through a VLAN's port",
         ARP_IF_VLANIF,
         0,
         Packet(2, HOST),
         {.uiWorkIfIndex = PORT, .usPeVid = 10, .uiVlanOrBdId = 10},
         {Ethernet(HOST, PORT), Flow(), Tag(10, IF)}},
        {"a request to a whole VLAN",
         ARP_IF_VLANIF,
         0,
         Packet(1),
         {.uiVlanOrBdId = 10, .usOvValue = 11, .uiPruneIfIndex = 5},
         {Ethernet(ARP_MAC_BROADCAST, IF),
          Flow(),
          {3, 24, Record().U32(4, IF).U16(8, 10).U16(10, 11).U32(12, 5).U8(20, 6).U16(22, 2)}}},
        {"a reply on a flow over TRILL",
         ARP_IF_VLANIF,
         0,
         Packet(2, HOST),
         {.uiWorkIfIndex = PORT, .usEgressNickName = 77, .uiFlowId = 5},
         {Class(6), Ethernet(HOST, PORT), Flow(5), {6, 12, Record().U16(6, 77).U16(10, 4)}}},
        {"a flood of a bridge domain, not back to its port and tags",
         NONE,
         0,
         Packet(1),
         {.uiWorkIfIndex = PORT, .usCeVid = 30, .usPeVid = 20, .uiVlanOrBdId = 9, .usLinkFlags = ARP_LINK_VSI},
         {Class(8),
          Ethernet(ARP_MAC_BROADCAST, PORT),
          Flow(),
          {11, 24, Record().U32(4, 9).U8(10, 1).U32(16, PORT).U16(20, 20).U16(22, 30)}}},
        {"an inspected one",
         NONE,
         0,
         Packet(1),
         {.uiWorkIfIndex = PORT, .usPeVid = 20, .uiVlanOrBdId = 9, .usLinkFlags = ARP_LINK_BRIDGE | ARP_LINK_INSPECTED},
         {Class(2), Ethernet(ARP_MAC_BROADCAST, PORT), Flow(), {11, 24, Record().U32(4, 9).U8(10, 3).U32(16, PORT)}}},
        {"a pseudowire",
         NONE,
         0,
         Packet(1),
         {.usPeVid = 20, .uiVsiWord = 4, .uiPruneIfIndex = 5},
         {Ethernet(ARP_MAC_BROADCAST, 0), Flow(), {9, 40, Record().U8(4, 4).U32(8, 4).U32(16, 5)}, Tag(20, 0)}},
        {"an EVPN",
         NONE,
         0,
         Packet(1),
         {.usLinkFlags = ARP_LINK_EVPN, .uiEvpnIndex = 6},
         {Class(9), Ethernet(ARP_MAC_BROADCAST, 0), Flow(), {15, 16, Record().U32(8, 6).U16(12, 0xFFFF)}}},
        {"a request on a bridge domain's interface",
         ARP_IF_VBDIF,
         0,
         Packet(1),
         {.uiWorkIfIndex = PORT, .usPeVid = 20},
         {Class(4), Ethernet(ARP_MAC_BROADCAST, IF), Flow()}},
        {"a reply through an IPv6 tunnel of a data centre",
         ARP_IF_VBDIF,
         DATA_CENTRE,
         Packet(2, HOST),
         {.uiWorkIfIndex = PORT,
          .uiWorkMainIfIndex = MAIN,
          .usPeVid = 20,
          .ucTunnelFlag = 1,
          .ucTunnelType = 42,
          .uiTunnelId = 8,
          .uiTulVrfId = 3,
          .uiTulEncapId = 5000},
         {{21, 84, Record().U32(4, 3).U8(8, 42).U32(12, 8).U32(20, 5000)},
          Ethernet(HOST, MAIN),
          Flow(),
          Tag(20, PORT)}},
        {"several VLANs at once",
         ROUTED,
         0,
         Packet(1),
         {.usTagNum = 2, .ucTagKind = 2, .pTagList = tags},
         {Class(15),
          Ethernet(ARP_MAC_BROADCAST, IF),
          Flow(),
          {23, 20, Record().U32(4, IF).U16(8, 2).U8(10, 2).U16(12, 1).U16(14, 100).U16(16, 2).U16(18, 200)}}},
        {"more VLANs than fit",
         ROUTED,
         0,
         Packet(1),
         {.usTagNum = 400, .ucTagKind = 2, .pTagList = tags},
         {Class(15), Ethernet(ARP_MAC_BROADCAST, IF), Flow()}},
    };
    for (const auto &test : cases) {
        Sender device(test.product, test.phyType);
        ARP_LINK_INFO link = test.link;
        link.uiIfIndex = test.phyType == NONE ? 0 : IF;
        link.uiFlowId = link.uiFlowId ? link.uiFlowId : ARP_NO_FLOW;
        link.usAnValue = 6;
        board::Packet expected;
        for (const auto &[kind, size, record] : test.records) {
            expected.AddLink(kind, size, record);
        }
        EXPECT_EQ(device.Sent(test.packet, link).info[MBUF_INFO_LINK], expected.info[MBUF_INFO_LINK]) << test.what;
    }
}

TEST(Sending, MarksTheBufferWithWhereItLeavesAndHow)
{
    Sender device;
    const ARP_LINK_INFO link{.uiIfIndex = IF,
                             .uiWorkIfIndex = PORT,
                             .usLinkFlags = ARP_LINK_BUFFER_2 | ARP_LINK_KNOWN_UNICAST | ARP_LINK_MAC_FORWARD,
                             .uiRcvIfIndexForSend = 5,
                             .uiCommonWord = 99,
                             .uiFlowId = ARP_NO_FLOW};
    board::Packet sent = device.Sent(Packet(2, HOST), link);
    EXPECT_EQ(sent.sendIfIndex, IF);
    EXPECT_EQ(sent.receiveIfIndex, 5u);
    EXPECT_EQ(sent.flags2, MBUF_FLAG2_LINK_2 | MBUF_FLAG2_LINK_4 | MBUF_FLAG2_RECEIVE_IF);
    EXPECT_EQ(sent.priority, 6u);
    EXPECT_EQ(sent.protocol, 11u);
    EXPECT_EQ(sent.direction, 1u);
    EXPECT_EQ(sent.Common().commonWord, 99u);
    EXPECT_EQ(sent.Common().one, 1);
    EXPECT_EQ(sent.Common().opcodeBits, 0x2001);
    EXPECT_EQ(sent.tlvs.count({18, 0}), 1u);

    sent = device.Sent(Packet(1, {}, 0x0A000001), {.uiWorkIfIndex = PORT, .uiCommonWord = 99, .uiFlowId = ARP_NO_FLOW});
    EXPECT_EQ(sent.sendIfIndex, PORT);
    EXPECT_EQ(sent.flags2, 0u);
    EXPECT_EQ(sent.Common().commonWord, 0u);
    EXPECT_EQ(sent.Common().opcodeBits, 1);  // an announcement tells no opcode
    EXPECT_TRUE(sent.tlvs.empty());
}

TEST(Sending, PutsBehindThePacketWhatBelongsThere)
{
    Sender device;
    const board::Bytes wire = {0, 1, 8, 0, 6, 4, 0, 2, 2, 0, 0, 0, 0, 1, 10, 0, 0, 1, 2, 0, 0, 0, 0, 7, 10, 0, 0, 7};
    board::Bytes received(60);
    std::iota(received.begin(), received.end(), 0);
    const board::Bytes extension = {0, 1, 0, 6, 1, 2};
    const auto with = [&](board::Bytes behind) {
        behind.insert(behind.begin(), wire.begin(), wire.end());
        return behind;
    };
    const auto sent = [&] { return device.Sent(Packet(2, HOST), {.uiIfIndex = IF, .uiFlowId = ARP_NO_FLOW}).data; };
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });  // without one the settings don't count
    ARP_PACKET_BLOCK &packet = *device.Context()->packet;
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(IF, device.Context());

    EXPECT_EQ(sent(), with(board::Bytes(24)));
    ifnet->pktPayloadVal = 200;
    EXPECT_EQ(sent(), with(board::Bytes(200)));
    ifnet->pktPayloadVal = 0xFFFFFFF0;
    EXPECT_EQ(sent(), with(board::Bytes(9216 - 28)));  // a jumbo frame takes no more
    ifnet->pktPayloadVal = 0;
    EXPECT_EQ(sent(), wire);
    packet.current.data = received.data();
    packet.current.length = 60;
    EXPECT_EQ(sent(), with({received.begin() + 28, received.end()}));
    packet.current.length = 28;
    EXPECT_EQ(sent(), wire);
    packet.extension = {extension.data(), 6};
    EXPECT_EQ(sent(), with(extension));
}

TEST(Sending, FailsWithoutLeavingAnythingBehind)
{
    Sender device;
    const auto isFailing = [&] { return device.Run(ARP_SH_TRANS_PUB_CheckPktSendFail); };
    const auto send = [&] {
        ARP_LINK_INFO link{.uiIfIndex = IF, .uiFlowId = ARP_NO_FLOW};
        const bool isSent = device.Send(Packet(2, HOST), link) == 0;
        EXPECT_EQ(link.ucReplySent, isSent);
        return isSent;
    };
    for (const char *call : {"MBUF_CreateForControlPacket_fl", "MBUF_CopyDataFromBufferToMBuf", "MBUF_Send_fl"}) {
        device.Refuse({.call = call});
        EXPECT_FALSE(send()) << call;
        EXPECT_FALSE(isFailing());
    }
    device.Refuse({.call = "MBUF_TokenAlloc_fl"});
    EXPECT_FALSE(send());
    EXPECT_TRUE(isFailing());
    device.Pass(999ms);
    EXPECT_TRUE(isFailing());
    device.Pass(1ms);
    EXPECT_FALSE(isFailing());
    EXPECT_TRUE(send());

    device.Context()->pipe->SendPipeStatus = ARP_LLA_PIPE_CLOSED;
    EXPECT_FALSE(send());
    device.ExpectCleanEnd();
}

TEST(Sending, CarriesSeveralPacketsInOneBuffer)
{
    Sender device;
    const ARP_LINK_INFO link{.uiIfIndex = IF, .uiWorkIfIndex = PORT, .usCeVid = 30, .usPeVid = 20, .ucPayloadLen = 18};
    MBUF *buffer = nullptr;
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_PKT_HDR first = Packet(1), second = Packet(1, HOST);
        buffer = ARP_MBUF_CreateCombinedPktMbuf(&first, &link, ctx);
        ARP_MBUF_LINK_INFO block;
        ARP_MBUF_BuildCombinePktCopyList(2, &block, ctx);
        ARP_MBUF_BuildCombinePktCopyArp(&first, &link, &block, ctx);
        ARP_MBUF_BuildCombinePktCopyArp(&second, &link, &block, ctx);
        ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
        for (uint32_t i = 0; i < 30; i++) {  // more than a block has room for
            ARP_MBUF_BuildCombinePktCopyArp(&second, &link, &block, ctx);
        }
    });
    EXPECT_EQ(buffer->data.size(), 46u);
    const Record list = buffer->Link(25);
    EXPECT_EQ(list.Raw(4, 8), (board::Bytes{1, 0, 0, 0, 64, 0, 2, 0}));
    EXPECT_EQ(list.size(), 12u + 2 * 64);
    EXPECT_EQ(buffer->info[MBUF_INFO_LINK].size(), 4 + list.size());
    const size_t second = 12 + 64;
    EXPECT_EQ(list.Raw(second, 12), (board::Bytes{2, 0, 0, 0, 0, 1, 2, 0, 0, 0, 0, 7}));
    EXPECT_EQ(list.U16(second + 12), 30);
    EXPECT_EQ(list.U16(second + 14), 20);
    EXPECT_EQ(list.U32(second + 16), IF);
    EXPECT_EQ(list.U32(second + 20), PORT);
    EXPECT_EQ(list.U16(second + 32), 18);
    EXPECT_EQ(list.Raw(second + 36, 28),
              (board::Bytes{0, 1, 8, 0, 6, 4, 0, 1, 2, 0, 0, 0, 0, 1, 10, 0, 0, 1, 2, 0, 0, 0, 0, 7, 10, 0, 0, 7}));
    device.Run([&](ARP_COMP_CB *) { MBUF_Destroy_fl(buffer); });
}

TEST(Acknowledgements, EchoTheBlockThatTheyAnswer)
{
    const struct {
        const char *what;
        size_t at;  // of the block in the message
        board::Bytes message, answer;
    } cases[] = {
        {"a message", 0, {0, 6, 5, 2, 7, 8}, {0, 6, 0x85, 2, 7, 8}},
        {"marked already", 0, {0, 4, 0x81, 2}, {0, 4, 0x81, 2}},
        {"one of its blocks", 4, {0, 9, 0, 1, 0, 5, 1, 2, 3, 9, 9}, {0, 5, 0x81, 2, 3}},
        {"shorter than it tells", 0, {0, 7, 0, 2, 7, 8}, {}},
        {"shorter than a head", 0, {0, 3, 0, 2}, {}},
        {"without its length", 3, {0, 4, 0, 2}, {}},
    };
    for (const auto &test : cases) {
        lab::Device device;
        board::Endpoint &peer = device.Peer(0x77001);
        uint32_t result = 1;
        device.AtMessage([&](const ZEL_MSG *message) {
            if (DMS_MsgSendCidGet(message) == peer.Id()) {
                result = ARP_SH_TRANS_PUB_ReplyAckMsg(message, message + test.at, device.Context());
            }
        });
        peer.Send(0x0326, test.message);
        board::Run();
        const std::vector<board::Message> answers = peer.TakeSent();
        if (test.answer.empty()) {
            EXPECT_EQ(result, ARP_ACK_NO_MESSAGE) << test.what;
            EXPECT_TRUE(answers.empty()) << test.what;
            continue;
        }
        EXPECT_EQ(result, 0u) << test.what;
        ASSERT_EQ(answers.size(), 1u) << test.what;
        EXPECT_EQ(answers[0].bytes, test.answer) << test.what;
        EXPECT_EQ(answers[0].receiveId, 0x0326u);
    }
}

}  // namespace
