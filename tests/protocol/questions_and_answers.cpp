#include "diagnostics/drop_codes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/interface_state.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_sec_suppresser.h"
#include "sender.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_policy.h"

namespace {

const lab::Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OWN{"192.0.2.1", "02:00:00:00:00:01"};

struct Talk : testing::Test {
    Sender device;
    lab::Port port{device, IF};
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(IF, device.Context());
    ARP_LINK_INFO link{.uiIfIndex = IF, .uiWorkIfIndex = IF, .uiFlowId = ARP_NO_FLOW};

    uint32_t Ask(const std::string &ip)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_PROTOCOL_PUB_SendRequestPkt(lab::Ip(ip), &link, ctx); });
    }

    uint32_t Answer(const lab::Packet &question, const ARP_IF_POLICY &source)
    {
        ARP_PKT_HDR request;
        ARP_PROTOCOL_PRI_TransPktNTOH(question.Bytes().data(), &request);
        return device.Run(
            [&](ARP_COMP_CB *ctx) { return ARP_PROTOCOL_PUB_SendReplyPkt(ifnet, &request, &link, &source, ctx); });
    }
};

lab::Packet Question(const lab::Host &from, const std::string &asks, const std::string &mac = lab::NO_MAC)
{
    lab::Packet packet = lab::Request(from, asks);
    packet.from = from.mac;
    packet.target.mac = mac;
    packet.to = mac == lab::NO_MAC ? lab::BROADCAST : mac;
    return packet;
}

TEST_F(Talk, AsksFromTheAddressThatFacesTheTarget)
{
    device.interfaces.SetAddresses(IF, {"192.0.2.1/24", "198.51.100.1/24"});
    board::Run();
    EXPECT_EQ(port.TakeSent().size(), 1u);  // the new address announces itself
    EXPECT_EQ(Ask("192.0.2.7"), 0u);
    EXPECT_EQ(Ask("198.51.100.7"), 0u);
    link.aucDstMac = lab::Mac(HOST.mac);
    EXPECT_EQ(Ask(HOST.ip), 0u);
    EXPECT_EQ(port.TakeSent(),
              (std::vector{Question(OWN, "192.0.2.7"), Question({"198.51.100.1", OWN.mac}, "198.51.100.7"),
                           Question(OWN, HOST.ip, HOST.mac)}));
}

TEST_F(Talk, AsksTheLocalEndOfALayer2VpnInTheNameOfTheRemoteOne)
{
    const std::string remote = "192.0.2.9";
    ARP_IF_CE_LOCAL ends{.IpInterworking = ARP_CE_INTERWORKING};
    ifnet->ceLocal = &ends;
    EXPECT_NE(Ask(HOST.ip), 0u);
    ends.LocalCeIp = lab::Ip(HOST.ip);
    EXPECT_EQ(Ask(HOST.ip), 0u);
    ends.RemoteCeIp = lab::Ip(remote);
    EXPECT_EQ(Ask(HOST.ip), 0u);
    ifnet->ceLocal = nullptr;
    EXPECT_EQ(port.TakeSent(),
              (std::vector{Question({HOST.ip, OWN.mac}, HOST.ip), Question({remote, OWN.mac}, HOST.ip)}));
}

TEST_F(Talk, SaysNothingWithoutAnAddressOrAMac)
{
    ifnet->MacAddr = {};
    EXPECT_NE(Answer(lab::Request(HOST, OWN.ip), {}), 0u);
    EXPECT_EQ(device.Run([&](ARP_COMP_CB *ctx) {
        return ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, lab::Ip(OWN.ip), ifnet->MacAddr, ctx);
    }),
              ARP_RESULT_FAIL);
    device.interfaces.SetAddresses(IF, {});
    board::Run();
    EXPECT_NE(Ask(HOST.ip), 0u);
    ifnet->IpUnnumber = 1;
    EXPECT_EQ(Ask(HOST.ip), ARP_RESULT_FAIL);
    EXPECT_EQ(port.TakeSent(), std::vector<lab::Packet>{});
    EXPECT_EQ(device.Context()->stat->pkt.counter[ARP_PKT_STAT_MACERR], 3u);
}

TEST_F(Talk, AnswersARequestOnce)
{
    const ARP_IF_POLICY source{.mac = lab::Mac(OWN.mac)};
    EXPECT_EQ(Answer(lab::Request(HOST, OWN.ip), source), 0u);
    EXPECT_EQ(Answer(lab::Request(HOST, OWN.ip), source), ARP_RESULT_FAIL);
    lab::Packet answer = lab::Reply(OWN, HOST);
    answer.from = OWN.mac;
    EXPECT_EQ(port.TakeSent(), std::vector{answer});
}

TEST_F(Talk, SharesTheHostsOfAVirtualAddressAmongItsGroup)
{
    constexpr uint8_t GROUP = 7;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_SH_CFG_Create_LbrgEntry(ctx, board::Record(5).U32(0, IF).U8(4, GROUP).data(), nullptr);
        for (const uint8_t member : {3, 2, 1}) {
            ARP_SH_CFG_Create_LbrgMem(ctx, board::Record(6).U32(0, IF).U8(4, member).U8(5, GROUP).data(), nullptr);
        }
    });
    const ARP_IF_POLICY source{
        .mac = lab::Mac("00:00:5e:00:01:07"), .vrrpId = GROUP, .policyType = ARP_POLICY_TYPE_VRRP};
    const std::string answers[] = {"07", "01", "02", "03", "07"};
    for (uint32_t host = 0; host < std::size(answers); host++) {
        link.ucReplySent = 0;
        EXPECT_EQ(Answer(lab::Request({"192.0.2." + std::to_string(host + 8), HOST.mac}, "192.0.2.100"), source), 0u);
        const std::vector<lab::Packet> sent = port.TakeSent();
        ASSERT_EQ(sent.size(), 1u);
        EXPECT_EQ(sent[0].sender.mac, "00:00:5e:00:01:" + answers[host]);
        EXPECT_EQ(sent[0].from, "00:00:5e:00:01:07");
    }
    ARP_IFNET_LookUpLbrgNode(ifnet, GROUP, device.Context())->state = 1;  // another device is the master now
    link.ucReplySent = 0;
    EXPECT_EQ(Answer(lab::Request(HOST, "192.0.2.100"), source), ARP_RESULT_FAIL);
}

TEST_F(Talk, DropsWhatTheRatesForbid)
{
    const ARP_PKT_HDR packet{.usOpCode = ARP_OP_REQUEST, .uiSrcIp = 1, .uiDstIp = 2};
    for (const uint32_t verdict : {ARP_SUPP_PASS, ARP_SUPP_SUPPRESS}) {
        device.Context()->protocol->CurSuppVerdict = verdict;
        const uint32_t code = device.Run(
            [&](ARP_COMP_CB *ctx) { return ARP_PROTOCOL_PRI_CheckCurrSecSuppress(&packet, ifnet, &link, ctx); });
        EXPECT_EQ(code, verdict == ARP_SUPP_SUPPRESS ? ARP_DROP_SPEED_LIMIT : 0u);
        EXPECT_EQ(device.Context()->stat->pkt.counter[ARP_PKT_STAT_CHKSUPP], verdict == ARP_SUPP_SUPPRESS);
    }
}

}  // namespace
