// VLANs of an EVN: requests for hosts that were heard of are answered here.

#include "management/setting_classes.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "switch.h"
#include "management/query_classes.h"
#include "management/command_classes.h"

namespace {

using namespace lab;

constexpr uint32_t EVN = 7;
const Host ASKER{"192.0.2.7", "02:00:00:00:00:07"}, TARGET{"192.0.2.8", "02:00:00:00:00:08"};

board::Record VlanList(const std::vector<uint16_t> &vlans)
{
    board::Bytes bitmap(512);
    for (const uint16_t vlanId : vlans) {
        bitmap[vlanId / 8] |= static_cast<uint8_t>(1 << (vlanId % 8));
    }
    return board::Record(524).U32(4, EVN).Raw(12, bitmap);
}

struct Evn : testing::Test {
    Switch device;

    Evn()
    {
        device.Management().Create(ARP_SETTING_EVN_VLANS, VlanList({0, Switch::VLAN, 20, 4095}));
        device.JoinPorts();
    }

    void SetCache(uint32_t disabled, uint32_t expireTime = 240, uint32_t vrrpFilter = 0)
    {
        device.Management().Create(ARP_SETTING_EVN_HOSTS,
                                   board::Record(16).U32(4, disabled).U32(8, expireTime).U32(12, vrrpFilter));
    }

    /// Lets the device hear of a host.
    void Hear(const Host &host, uint32_t port)
    {
        EXPECT_EQ(device.Switched(port, Reply(host, ASKER)), "");
    }

    std::string Ask(const Host &asker, uint32_t port, const std::string &ip = TARGET.ip)
    {
        return device.Switched(port, Request(asker, ip));
    }

    std::vector<board::Record> Read(uint16_t kind, uint16_t vlanId = 0)
    {
        return device.Management().Read(ARP_QUERY_SNOOPED_HOSTS, {{1, 0u}, {2, EVN}, {3, vlanId}, {13, kind}});
    }
};

TEST_F(Evn, AnswersForTheHostsItHeardOf)
{
    EXPECT_EQ(Ask(ASKER, 11), "") << "the cache is off until it is configured";
    SetCache(0);
    EXPECT_EQ(Ask(ASKER, 11), "flood but 11");
    EXPECT_EQ(Ask(TARGET, 12, ASKER.ip), "flood but 12") << "requests make nobody known";
    Hear(TARGET, 12);
    EXPECT_EQ(Ask(ASKER, 11), "to 11");
    EXPECT_EQ(device.LastFrame(), TARGET.mac + " > " + ASKER.mac);
    EXPECT_EQ(Ask(ASKER, 12), "") << "the host hears the request itself";
    EXPECT_EQ(device.Switched(11, Gratuitous(ASKER)), "flood but 11");

    const Host router{"192.0.2.1", "00:00:5e:00:01:05"};
    EXPECT_EQ(Ask(router, 11), "to 11");
    SetCache(0, 240, 1);
    EXPECT_EQ(Ask(router, 11), "flood but 11");
    device.ExpectCleanEnd();
}

TEST_F(Evn, LeavesAddressesOfGatewaysToThemWhoeverClaimedThem)
{
    const std::string own = "192.0.2.1", shared = "192.0.2.100", mac = "02:00:00:00:00:01";
    Port gateway = device.AddInterface({.address = own + "/24", .mac = mac, .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = gateway.ifIndex, .vlan = Switch::VLAN});
    device.Management().Create(ARP_SETTING_VRRP_ADDRESS,
                               settings::VrrpAddress{.ifIndex = gateway.ifIndex, .ip = Ip(shared)});
    SetCache(0);
    const auto ask = [&](const std::string &asked, const std::string &to) {
        Packet request = Request(ASKER, asked);
        request.to = to;
        board::Packet &buffer = Port(device, 11).Queue(request);
        buffer.Common().receiveIfIndex = gateway.ifIndex;
        buffer.Common().vlanOrBdId = Switch::VLAN;
        board::Run();
        return device.Left();
    };
    const struct {
        const char *what;
        std::string asked, to, outcome;
    } cases[] = {
        {"of this device", own, BROADCAST, "flood but 11 to 11"},
        {"of this device, which alone is asked", own, mac, "to 11"},
        {"that another device holds", shared, BROADCAST, "flood but 11"},
    };
    for (const auto &[what, asked, to, outcome] : cases) {
        Hear({asked, TARGET.mac}, 12);
        EXPECT_EQ(ask(asked, to), outcome) << what;
        EXPECT_EQ(device.LastFrame(), asked == own ? mac + " > " + ASKER.mac : ASKER.mac + " > " + BROADCAST) << what;
    }
    gateway.Down();
    EXPECT_EQ(ask(own, mac), "to 11");
    EXPECT_EQ(device.LastFrame(), TARGET.mac + " > " + ASKER.mac) << "it took over";
}

TEST_F(Evn, KeepsHostsAsLongAsTheyAreHeardOf)
{
    SetCache(0, 100);
    Hear(TARGET, 12);
    device.Pass(60s);
    Ask(TARGET, 12, ASKER.ip);  // a request lets a known host live on
    device.Pass(60s);
    EXPECT_EQ(Ask(ASKER, 11), "to 11");
    device.Pass(60s);
    EXPECT_EQ(Ask(ASKER, 11), "flood but 11");

    Hear(TARGET, 12);
    device.Management().Set(ARP_SETTING_EVN_VLANS, VlanList({Switch::VLAN, 30}));
    EXPECT_EQ(Ask(ASKER, 11), "to 11") << "a VLAN that stays keeps its hosts";
    SetCache(1, 100);
    SetCache(0, 100);
    EXPECT_EQ(Ask(ASKER, 11), "flood but 11");
    Hear(TARGET, 12);
    device.Management().Delete(ARP_SETTING_EVN_VLANS, VlanList({}));
    EXPECT_FALSE(device.Vlan());
    EXPECT_EQ(device.Run([](ARP_COMP_CB *ctx) { return ctx->evn->hostCount; }), 0u);
    device.ExpectCleanEnd();
}

TEST_F(Evn, LeavesRequestsOutOfTunnelsToOthersAndAnswersForHostsBehindThem)
{
    SetCache(0);
    const auto receive = [&](const Packet &packet, uint8_t tunnelFlag) {
        const ARP_PKT_HDR header{.usOpCode = packet.operation,
                                 .aucSrcMac = Mac(packet.sender.mac),
                                 .uiSrcIp = Ip(packet.sender.ip),
                                 .uiDstIp = Ip(packet.target.ip)};
        ARP_LINK_INFO link{.uiWorkIfIndex = 11, .ucTunnelFlag = tunnelFlag, .ucTunnelType = 3, .uiTunnelId = 4};
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_VLAN_KEY key{Switch::VLAN, 0};
            return ARP_EVN_ReceiveArpPkt(ARP_VLAN_GetVlan(&key, ctx), false, &header, &link, ctx);
        });
        return device.Left();
    };
    receive(Reply(TARGET, ASKER), 1);
    EXPECT_EQ(Read(2)[0].U8(128), 3u);
    EXPECT_EQ(receive(Request(ASKER, TARGET.ip), 1), "");
    EXPECT_EQ(receive(Request(ASKER, TARGET.ip), 0), "to 11");
    receive(Request(TARGET, ASKER.ip), 0);  // it moved to the port itself
    EXPECT_EQ(receive(Request(ASKER, TARGET.ip), 0), "");
}

TEST_F(Evn, KeepsNoMoreHostsThanItsVlansMayHave)
{
    constexpr uint32_t MOST = 32768;
    SetCache(0);
    const auto learn = [&](uint32_t ipAddr) {
        const ARP_USER_MATCH_KEY key{.ipAddr = ipAddr, .vlanId = Switch::VLAN, .portIfIndex = 11};
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_VLAN_KEY vlan{Switch::VLAN, 0};
            return ARP_SNP_AddHost(ARP_VLAN_GetVlan(&vlan, ctx), &key, ctx);
        });
    };
    for (uint32_t ipAddr = 1; ipAddr <= MOST; ipAddr++) {
        ASSERT_EQ(learn(ipAddr), 0u);
    }
    EXPECT_EQ(learn(MOST + 1), ARP_RESULT_FAIL);
    EXPECT_EQ(learn(1), 0u);

    SetCache(1);
    EXPECT_EQ(Read(1)[0].U32(24), 0u);
    EXPECT_EQ(learn(1), ARP_SNP_IS_OFF);
    device.ExpectCleanEnd();
}

TEST_F(Evn, ShowsItsHostsPageByPageAndForgetsThem)
{
    SetCache(0);
    constexpr uint32_t HOSTS = 1000;
    for (uint32_t i = 0; i < HOSTS; i++) {
        Hear({"198.51." + std::to_string(100 + i / 200) + "." + std::to_string(1 + i % 200), TARGET.mac}, 12);
    }
    const std::vector<board::Record> hosts = Read(2);
    ASSERT_EQ(hosts.size(), HOSTS);
    for (uint32_t i = 1; i < HOSTS; i++) {
        ASSERT_LT(hosts[i - 1].U32(16), hosts[i].U32(16));
    }
    EXPECT_EQ(hosts[0].U16(8), Switch::VLAN);
    EXPECT_EQ(hosts[0].U32(20), 4u);
    EXPECT_EQ(hosts[0].U32(28), 12u);
    EXPECT_EQ(Read(2, 20).size(), 0u);
    EXPECT_EQ(Read(1)[0].U32(24), HOSTS);
    device.Management().Act(ARP_COMMAND_RESET_SNOOPED, board::Record(42).U32(4, EVN).U16(8, 20));
    EXPECT_EQ(Read(1, Switch::VLAN)[0].U32(24), HOSTS);
    device.Management().Act(ARP_COMMAND_RESET_SNOOPED, board::Record(42).U32(4, EVN));
    EXPECT_EQ(Read(1)[0].U32(24), 0u);
    device.ExpectCleanEnd();
}

}  // namespace
