// Answers for hosts of the interface's own networks that the asker can't reach itself.

#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "protocol/arp_cor_proxy.h"

namespace {

using namespace lab;

constexpr uint16_t SUPER = 10, RED = 11, BLUE = 12;
const std::string GATEWAY_MAC = "02:00:00:00:00:01";

struct Station {
    Host host;
    uint16_t vlanId;
    uint32_t port;
};

/// A super VLAN whose interface serves hosts in two sub-VLANs.
struct Proxy : testing::Test {
    Device device;
    Port vlanIf = device.AddInterface({.mac = GATEWAY_MAC, .phyType = ARP_IF_VLANIF});
    Station asker{{"192.0.2.7", "02:00:00:00:00:07"}, RED, 101};
    Station sameVlan{{"192.0.2.8", "02:00:00:00:00:08"}, RED, 102};
    Station otherVlan{{"192.0.2.9", "02:00:00:00:00:09"}, BLUE, 103};

    Proxy()
    {
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = SUPER});
        device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = SUPER, .subVlans = {RED, BLUE}});
        for (const Station &station : {asker, sameVlan, otherVlan}) {
            const auto member = static_cast<uint16_t>(station.vlanId << 4 | ARP_PV_FORWARDING << 1 | 1);
            device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = station.vlanId}, ARP_IFM_ATTR_PV_MEMBER,
                                     Wire().U32(station.port).U16(0).U16(member));
        }
        device.Pass(5s);
        Heard();
    }

    void SwitchOn(uint8_t kinds)
    {
        device.Management().Set(ARP_SETTING_IF_ARP,
                                settings::IfArp{.ifIndex = vlanIf.ifIndex,
                                                .proxyWithinVlan = (kinds & ARP_PROXY_WITHIN_VLAN) != 0,
                                                .proxyBetweenVlans = (kinds & ARP_PROXY_BETWEEN_VLANS) != 0});
    }

    void SwitchOnVlan(uint16_t vlanId)
    {
        device.Management().Create(ARP_SETTING_VLAN, board::Record(18).U16(4, vlanId).U32(6, 1));
    }

    void Say(const Station &station, const Packet &packet)
    {
        board::Packet &buffer = vlanIf.Queue(packet);
        buffer.Common().vlanOrBdId = station.vlanId;
        buffer.info[MBUF_INFO_LINK].U32(20, station.port);
        board::Run();
    }

    /// The hosts speak to the gateway, which so gets to know them.
    void Introduce()
    {
        for (const Station &station : {sameVlan, otherVlan}) {
            Say(station, Request(station.host, "192.0.2.1"));
        }
        Heard();
    }

    /// What the gateway said since, and where.
    std::string Heard()
    {
        constexpr uint16_t TAG = 4, VLAN_FLOOD = 3, ETHERNET = 0;
        std::string text;
        for (const board::Packet &packet : device.Part<board::Packets>().TakeSent()) {
            WireReader arp(packet.data.data(), packet.data.size());
            const board::Record flood = packet.Link(VLAN_FLOOD), tag = packet.Link(TAG);
            const std::string target = "." + std::to_string(arp.U8(27)), sender = "." + std::to_string(arp.U8(17));
            if (arp.U16(6) == 2) {
                text += sender + " is at " + Text(arp.Mac(8)) + " to port " +
                        std::to_string(packet.Link(ETHERNET).U32(16)) + " VLAN " + std::to_string(tag.U16(4));
            } else {
                text += "who has " + target + " in " + std::to_string(flood.U16(8)) +
                        (flood.U16(10) ? " but " + std::to_string(flood.U16(10)) : "");
            }
        }
        return text;
    }

    std::string Ask(const Station &target)
    {
        Say(asker, Request(asker.host, target.host.ip));
        return Heard();
    }
};

TEST_F(Proxy, AnswersForKnownHostsWhereItIsSwitchedOn)
{
    const std::string forSame = ".8 is at 02:00:00:00:00:01 to port 101 VLAN 11",
                      forOther = ".9 is at 02:00:00:00:00:01 to port 101 VLAN 11";
    Introduce();
    const struct {
        uint8_t kinds;
        std::string sameVlan, otherVlan;
    } cases[] = {
        {0, "", ""},
        {ARP_PROXY_WITHIN_VLAN, forSame, ""},
        {ARP_PROXY_BETWEEN_VLANS, "", forOther},
        {ARP_PROXY_WITHIN_VLAN | ARP_PROXY_BETWEEN_VLANS, forSame, forOther},
    };
    for (const auto &test : cases) {
        SwitchOn(test.kinds);
        EXPECT_EQ(Ask(sameVlan), test.sameVlan) << int{test.kinds};
        EXPECT_EQ(Ask(otherVlan), test.otherVlan) << int{test.kinds};
    }
    SwitchOn(0);
    SwitchOnVlan(RED);  // answers for whomever, by its own setting
    EXPECT_EQ(Ask(otherVlan), forOther);
    device.ExpectCleanEnd();
}

TEST_F(Proxy, LooksForUnknownHostsWhereTheyMayBe)
{
    const struct {
        uint8_t kinds;
        bool wholeVlan;
        const char *asked;
    } cases[] = {
        {0, false, ""},
        {ARP_PROXY_WITHIN_VLAN, false, "who has .9 in 11"},
        {ARP_PROXY_BETWEEN_VLANS, false, "who has .9 in 0 but 11"},
        {ARP_PROXY_WITHIN_VLAN | ARP_PROXY_BETWEEN_VLANS, false, "who has .9 in 0"},
        {0, true, "who has .9 in 11"},
    };
    for (const auto &test : cases) {
        SwitchOn(test.kinds);
        if (test.wholeVlan) {
            SwitchOnVlan(RED);
        }
        EXPECT_EQ(Ask(otherVlan), test.asked) << int{test.kinds};
        EXPECT_EQ(Ask(otherVlan), "") << "is being asked for already";
        device.Pass(10s);  // nobody answered
        Heard();
    }
    SwitchOn(ARP_PROXY_BETWEEN_VLANS);
    Ask(otherVlan);
    Say(otherVlan, Reply(otherVlan.host, {"192.0.2.1", GATEWAY_MAC}));
    EXPECT_EQ(Ask(otherVlan), ".9 is at 02:00:00:00:00:01 to port 101 VLAN 11");
    device.ExpectCleanEnd();
}

TEST_F(Proxy, LooksForThePortOfAStaticHostNowAndThen)
{
    SwitchOn(ARP_PROXY_BETWEEN_VLANS);
    const ARP_MAC mac = Mac(otherVlan.host.mac);
    device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(otherVlan.host.ip), .mac = mac});
    Heard();
    EXPECT_EQ(Ask(otherVlan), "who has .9 in 0 but 11");
    EXPECT_EQ(Ask(otherVlan), "");
    device.Pass(3s);
    EXPECT_EQ(Ask(otherVlan), "who has .9 in 0 but 11");
    Say(otherVlan, Reply(otherVlan.host, {"192.0.2.1", GATEWAY_MAC}));
    EXPECT_EQ(Ask(otherVlan), ".9 is at 02:00:00:00:00:01 to port 101 VLAN 11");
    device.ExpectCleanEnd();
}

TEST(ProxyInterfaces, AnswerByTheKindThatTheirTypeGoesBy)
{
    const Host asker{"192.0.2.7", "02:00:00:00:00:07"}, neighbour{"192.0.2.8", "02:00:00:00:00:08"};
    const struct {
        uint8_t phyType, kinds;
        bool answers;
    } cases[] = {
        {1, ARP_PROXY_WITHIN_VLAN, true},
        {1, ARP_PROXY_BD, true},
        {1, 0, false},
        {ARP_IF_SUB, ARP_PROXY_WITHIN_VLAN, true},
        {ARP_IF_SUB, ARP_PROXY_BETWEEN_VLANS, true},
        {ARP_IF_SUB, ARP_PROXY_BD, false},
        {ARP_IF_VBDIF, ARP_PROXY_WITHIN_VLAN, false},
        {ARP_IF_VBDIF, ARP_PROXY_BD, true},
    };
    for (const auto &test : cases) {
        Device device;
        const uint32_t main = device.AddInterface({.address = ""}).ifIndex;
        Port port = device.AddInterface({.phyType = test.phyType});
        if (test.phyType == ARP_IF_SUB) {
            device.Management().Create(ARP_SETTING_SUB_INTERFACE, board::Record(8).U32(0, port.ifIndex).U32(4, main));
        }
        port.Receive(Request(neighbour, "192.0.2.1"));
        port.TakeSent();
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_PROXY_PUB_SetProxyType(port.ifIndex, test.kinds, ctx); });
        port.Receive(Request(asker, neighbour.ip));
        EXPECT_EQ(port.TakeSent().size(), test.answers) << int{test.phyType} << " with " << int{test.kinds};
    }
}

TEST_F(Proxy, LeavesTheAnswerToTheVrrpMaster)
{
    constexpr uint8_t GROUP = 7;
    const auto hold = [&](const Wire &address) {
        device.interfaces.Set({.ifIndex = vlanIf.ifIndex}, ARP_IFM_ATTR_VRRP_IP, address);
        board::Run();
        Heard();
    };
    Introduce();
    SwitchOn(ARP_PROXY_WITHIN_VLAN);
    device.Management().Create(
        ARP_SETTING_VRRP_ADDRESS,
        settings::VrrpAddress{.ifIndex = vlanIf.ifIndex, .group = GROUP, .ip = Ip("192.0.2.100")});
    EXPECT_EQ(Ask(sameVlan), "") << "another device holds the address";
    hold(Wire().U32(Ip("192.0.2.100")).U8(GROUP).U8(0).U16(0));
    EXPECT_EQ(Ask(sameVlan), ".8 is at 00:00:5e:00:01:07 to port 101 VLAN 11");
    device.Management().Create(ARP_SETTING_LOAD_GROUP, board::Record(5).U32(0, vlanIf.ifIndex).U8(4, GROUP));
    device.interfaces.Set({.ifIndex = vlanIf.ifIndex}, ARP_IFM_ATTR_VRRP_STATE, Wire().U8(GROUP).U8(1).U16(0));
    board::Run();
    EXPECT_EQ(Ask(sameVlan), "") << "another device is the master of the group";
}

}  // namespace
