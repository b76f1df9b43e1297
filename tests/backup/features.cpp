// What the standby board has beside entries.

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "backup/arp_svr_ha.h"
#include "frame/memory.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_func.h"
#include "security/arp_bas_mff.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/arp_stat_trace_swift.h"

namespace {

using namespace std::chrono_literals;

constexpr ARP_VLAN_KEY VLAN = {10, 0};
constexpr uint32_t GATEWAY = 0x0A000001, SERVER = 0x0A000002;

struct Half : lab::Device {
    Half(uint32_t pid, board::Role role) : Device({.place = {.pid = pid, .cid = pid + 1}, .role = role})
    {
        Run([](ARP_COMP_CB *ctx) {
            ARP_VLAN_SearchOrCreateVlan(&VLAN, ctx);
            ARP_MFF_Enable(&VLAN, ctx);
            ARP_MFF_SetStaticGateway(Vlan(ctx), GATEWAY, ctx);
            ARP_MFF_CreateServer(Vlan(ctx), SERVER, ctx);
        });
    }

    static ARP_VLAN_NODE *Vlan(ARP_COMP_CB *ctx)
    {
        return ARP_VLAN_GetVlan(&VLAN, ctx);
    }

    void FindGateway(uint32_t ip, uint8_t mac)
    {
        Run([&](ARP_COMP_CB *ctx) { ARP_MFF_RenewGatewayInfo(Vlan(ctx), ip, {{2, 0, 0, 0, 0, mac}}, 70 + mac, ctx); });
    }

    /// Hosts that claim addresses of ours.
    void Claim(uint8_t first, uint8_t count)
    {
        Run([&](ARP_COMP_CB *ctx) {
            for (uint8_t mac = first; mac < first + count; mac++) {
                ARP_PKT_HDR packet{};
                packet.uiSrcIp = GATEWAY + mac;
                ARP_LINK_INFO link{};
                link.uiWorkIfIndex = 7;
                link.aucSrcMac = {{2, 0, 0, 0, 1, mac}};
                link.uiVlanOrBdId = 300;
                link.uiTulEncapId = 4;
                link.uiTnlSrcIp = 5;
                link.uiTnlDstIp = 6;
                ARP_PROTOCOL_FUNC_DealDupMac(&packet, &link, ctx);
            }
        });
    }

    std::string Gateways()
    {
        std::string text;
        const ARP_MFF_VLAN_DATA *data = Run([](ARP_COMP_CB *ctx) { return Vlan(ctx)->mff; });
        for (const ARP_LIST *gateways : {&data->staticGateways, &data->dynamicGateways}) {
            for (const ARP_MFF_GW &gateway : ARP_LIST_Each<&ARP_MFF_GW::link>(*gateways)) {
                text += std::to_string(gateway.GwayIp) + " " + lab::Text(gateway.MacAddr) + " " +
                        std::to_string(gateway.Ifindex) + "\n";
            }
        }
        return text;
    }

    std::map<std::string, ARP_DUP_MAC_RECORD> DupMacs()
    {
        std::map<std::string, ARP_DUP_MAC_RECORD> all;
        for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(Context()->dupMac->nodes)) {
            all[lab::Text(node.record.mac)] = node.record;
        }
        return all;
    }
};

struct Boards {
    Half primary{0x08590001, board::PRIMARY}, standby{0x08590101, board::STANDBY};
    board::Endpoint &link = primary.Peer(standby.place.cid);

    Boards()
    {
        link.Connect(standby, primary.place.cid);
        standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
    }

    void Join()
    {
        primary.Board().NewStandby(standby.place.cid);
        board::Run();
    }

    void ExpectSame()
    {
        EXPECT_EQ(standby.Gateways(), primary.Gateways());
        EXPECT_EQ(standby.DupMacs(), primary.DupMacs());
    }
};

TEST(StandbyFeatures, AreThereFromTheStartAndFollowEveryChange)
{
    Boards boards;
    Half &primary = boards.primary;
    primary.FindGateway(GATEWAY, 1);
    primary.Claim(1, 20);
    boards.Join();
    EXPECT_EQ(boards.standby.DupMacs().size(), 20u);
    boards.ExpectSame();

    primary.FindGateway(SERVER, 2);  // the platform doesn't count the standby as ready yet
    primary.Claim(21, 5);
    board::Run();
    boards.ExpectSame();

    lab::Device::Pass(100s);
    primary.FindGateway(GATEWAY, 3);
    primary.Claim(1, 3);
    lab::Device::Pass(100s);
    EXPECT_EQ(primary.DupMacs().size(), 3u);
    boards.ExpectSame();
    primary.ExpectCleanEnd();
    boards.standby.ExpectCleanEnd();
}

TEST(StandbyFeatures, WaitWhileTheStandbyIsBusy)
{
    Boards boards;
    boards.primary.Claim(1, 20);
    boards.link.SetFlowControl(true);
    boards.Join();
    lab::Device::Pass(100s);
    boards.primary.Claim(5, 20);
    lab::Device::Pass(100s);  // the first four are gone before they could be told
    EXPECT_EQ(boards.standby.DupMacs().size(), 0u);
    boards.link.SetFlowControl(false);
    lab::Device::Pass(1s);
    EXPECT_EQ(boards.standby.DupMacs().size(), 20u);
    boards.ExpectSame();
}

TEST(StandbyFeatures, MovesOfEntriesAreToldWhole)
{
    Boards boards;
    const auto count = [&] { return boards.standby.Context()->swift->nodes.count; };
    ARP_STAT_SWIFT_NODE swift{.key = {1, 2, 3}, .peVid = 4, .moveNum = 5};
    swift.first = {{{1}}, {{2}}, 6, 7, 8, 9, {2026, 1, 2, 3, 4, 5, 6, 7}};
    swift.last = {{{3}}, {{4}}, 16, 17, 18, 19, {2027, 1, 2, 3, 4, 5, 6, 7}};
    boards.Join();
    const auto tell = [&](uint32_t operation) {
        boards.primary.Run([&](ARP_COMP_CB *ctx) { ARP_HA_RealBackUpSwiftNode(&swift, operation, ctx); });
        board::Run();
    };
    tell(1);  // never heard of
    tell(2);
    swift.moveNum++;
    tell(2);
    ASSERT_EQ(count(), 1u);
    const auto *told = ARP_LIST_First<&ARP_STAT_SWIFT_NODE::ageLink>(boards.standby.Context()->swift->nodes);
    EXPECT_EQ(std::tuple(told->key.ipAddr, told->key.vrId, told->key.vrfIndex), std::tuple(1u, 2u, 3u));
    EXPECT_EQ(std::tuple(told->peVid, told->moveNum), std::tuple(4, 6));
    EXPECT_EQ(std::memcmp(&told->first, &swift.first, sizeof swift.first), 0);
    EXPECT_EQ(std::memcmp(&told->last, &swift.last, sizeof swift.last), 0);
    tell(1);
    EXPECT_EQ(count(), 0u);
}

TEST(StandbyFeatures, BrokenMessagesEndAndChangeNothing)
{
    Boards boards;
    boards.primary.FindGateway(GATEWAY, 1);
    boards.primary.Claim(1, 3);
    boards.Join();
    const std::string gateways = boards.standby.Gateways();
    const auto dupMacs = boards.standby.DupMacs();
    for (uint16_t type = 0; type < 21; type++) {
        for (const uint16_t recordLength : {0, 1, 4, 15, 200, 65535}) {
            for (const size_t length : {16, 17, 20, 40, 120}) {
                board::Bytes bytes(length, 0xFF);
                WireWriter(bytes.data(), bytes.size())
                    .U16(static_cast<uint16_t>(length))
                    .U8(0)
                    .U8(3)
                    .Zeros(8)
                    .U16(type)
                    .U16(recordLength);
                boards.standby.Peer(boards.primary.place.cid).Send(ARP_MSG_IID(ARP_SUBINTF_ARP_HA), bytes);
                board::Run();
            }
        }
    }
    EXPECT_EQ(boards.standby.Gateways(), gateways);
    EXPECT_EQ(boards.standby.DupMacs(), dupMacs);
    boards.standby.ExpectCleanEnd();
}

}  // namespace
