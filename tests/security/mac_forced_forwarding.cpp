// Users of a VLAN that reach each other through their gateway only.

#include "diagnostics/show_security.h"
#include "management/setting_classes.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_mffcfg.h"
#include "vlan_hosts.h"
#include "management/query_classes.h"

namespace {

using namespace vlan_hosts;

constexpr uint32_t NETWORK = 1, ISOLATED = 2;

struct Settings {
    uint32_t detects = 0, transparent = 0, learnsNothing = 0, maximum = 0;
    const char *gateway = "10.0.0.1";
};

/// Users sit at ports 11 and 12, gateways at port 13.
struct Mff : VlanHosts {
    Mff()
    {
        SetPort(13, NETWORK);
        Set({});
        device.JoinPorts();
    }

    void SetPort(uint32_t port, uint32_t roles)
    {
        device.Management().Create(ARP_SETTING_MFF_PORT, board::Record(12).U32(0, port).U32(8, roles));
    }

    void Set(const Settings &settings)
    {
        device.Management().Set(ARP_SETTING_MFF_VLAN, board::Record(32)
                                                          .U16(4, VLAN)
                                                          .U32(12, settings.detects)
                                                          .U32(16, settings.transparent)
                                                          .U32(20, settings.learnsNothing)
                                                          .U32(24, settings.maximum)
                                                          .U32(28, Ip(settings.gateway)));
    }

    /// The gateways and how many need each.
    Texts Gateways()
    {
        return device.Run([](ARP_COMP_CB *ctx) {
            Texts texts;
            const ARP_VLAN_KEY key = {VLAN, 0};
            const ARP_MFF_VLAN_DATA &data = *ARP_VLAN_GetVlan(&key, ctx)->mff;
            for (const DUX_RBT_TREE *list : {&data.staticGateways, &data.dynamicGateways}) {
                for (const ARP_MFF_GW &gateway : ARP_MFF_GATEWAYS(*list)) {
                    texts.push_back(std::to_string(gateway.GwayIp & 0xFF) + " x" + std::to_string(gateway.UserCnt));
                }
            }
            return texts;
        });
    }
};

TEST_F(Mff, UsersHearTheMacOfTheirGatewayWhoeverTheyAskFor)
{
    EXPECT_EQ(Hear(11, Gratuitous(At(7))), Texts{"13: 7 asks for 1 from 07"});  // the gateway is looked for
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{});                   // it was just asked for
    EXPECT_EQ(Hear(12, Gratuitous(At(8))), Texts{"13: 8 asks for 8 from 08"});  // he may have sat elsewhere
    Device::Pass(5s);
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{});
    Device::Pass(1s);
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{"13: 7 asks for 1 from 07"});
    EXPECT_EQ(Hear(13, Reply(At(1), At(7))), Texts{"all: 1 asks for 1 from 01"});

    Hear(11, Gratuitous(At(9)));
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{"11: 1 answers 7 from 01"});
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.8")), Texts{"11: 8 answers 7 from 01"});
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.9")), Texts{});  // hears it itself
    SetPort(11, ISOLATED);
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.9")), Texts{"11: 9 answers 7 from 01"});
    EXPECT_EQ(Hear(11, Reply(At(7), At(8))), Texts{});
    EXPECT_EQ(Hear(11, Request(At(1, 66), "10.0.0.8")), Texts{});  // a gateway is no user
}

TEST_F(Mff, GatewaysHearWhereUsersSit)
{
    Hear(11, Gratuitous(At(7)));
    Hear(13, Reply(At(1), At(7)));
    EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.7")), Texts{"13: 7 answers 1 from 07"});
    EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.8")), Texts{"all: 1 asks for 8 from 01"});
    EXPECT_EQ(Hear(13, Request(At(20), "10.0.0.7")),
              Texts{"13: 7 answers 20 from 01"});  // no gateway: goes through one
    AddUser({"10.0.0.9", BROADCAST}, 11);
    EXPECT_EQ(Hear(13, Request(At(20), "10.0.0.9")), Texts{"all: 20 asks for 9 from 20"});  // to hear its MAC
    Hear(11, Reply(At(9), At(20)));
    EXPECT_EQ(Hear(13, Request(At(20), "10.0.0.9")), Texts{"13: 9 answers 20 from 01"});
    EXPECT_EQ(Hear(11, Gratuitous(At(7, 17))), Texts{"13: 7 asks for 7 from 17"});
    Hear(13, Gratuitous(At(7, 17)));  // sits elsewhere now
    EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.7")), Texts{"all: 1 asks for 7 from 01"});

    Set({.transparent = 1});
    EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.7")), Texts{"all: 1 asks for 7 from 01"});
    EXPECT_EQ(Hear(11, Reply(At(7, 17), At(1))), (Texts{"13: 7 asks for 7 from 17", "13: 7 answers 1 from 17"}));
    Set({.learnsNothing = 1});
    EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.8")), Texts{});

    SetPort(12, NETWORK);
    EXPECT_EQ(Hear(13, Reply(At(1), At(7))), Texts{"12: 1 answers 7 from 01"});
    EXPECT_EQ(Hear(12, Request(At(20), "10.0.0.1")), Texts{"12: 1 answers 20 from 01"});
    EXPECT_EQ(Hear(13, Request(At(20), "10.0.0.1")), Texts{"12: 20 asks for 1 from 20"});  // it answers itself
    EXPECT_EQ(Hear(12, Gratuitous(At(1))), Texts{"13: 1 asks for 1 from 01"});             // another router took over
    EXPECT_EQ(Hear(12, Gratuitous(At(1, 2))), Texts{"all: 1 asks for 1 from 02"});
}

TEST_F(Mff, GatewaysLiveAsLongAsAnybodyNeedsThem)
{
    const auto server = [](const char *ip) { return board::Record(12).U16(4, VLAN).U32(8, Ip(ip)); };
    device.Management().Create(ARP_SETTING_MFF_SERVER, server("10.0.0.1"));
    device.Management().Create(ARP_SETTING_MFF_SERVER, server("10.0.0.3"));
    AddUser(At(7), 11, {"10.0.0.2", "10.0.0.1"});
    AddUser(At(8), 11, {"10.0.0.2"});
    EXPECT_EQ(Gateways(), (Texts{"1 x2", "3 x1", "1 x1", "2 x2"}));

    const auto show = [&](uint8_t kind, size_t at) {
        Texts texts;
        for (const board::Record &record :
             device.Management().Read(ARP_QUERY_FORCED_VLANS, {{1, 0u}, {2, VLAN}, {8, kind}})) {
            texts.push_back(std::to_string(record.U32(at) & 0xFF));
        }
        return texts;
    };
    EXPECT_EQ(show(0, 8), (Texts{"1", "3"}));        // a record a server
    EXPECT_EQ(show(2, 12), (Texts{"1", "3", "2"}));  // gateways
    EXPECT_EQ(show(3, 12), (Texts{"2", "2"}));       // users' gateways
    EXPECT_EQ(device.Management().Read(ARP_QUERY_FORCED_PORTS, {{1, 0u}, {4, NETWORK}}).size(), 1u);

    device.Management().Delete(ARP_SETTING_MFF_SERVER, server("10.0.0.1"));
    Set({.gateway = "10.0.0.4"});
    const ARP_EUM_DEL_USER_ITEM gone{.ipAddr = Ip("10.0.0.7"), .peVid = VLAN};
    device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_DelDynL2Usr(&gone, ctx); });
    EXPECT_EQ(Gateways(), (Texts{"3 x1", "4 x1", "2 x1"}));
    device.Management().Delete(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN));
    EXPECT_EQ(device.Context()->mff->dhcpUsers, 0u);
    device.ExpectCleanEnd();
}

/// Servers and the roles of ports hold from when they are configured, whatever comes first.
TEST_F(Mff, SettingsMayComeInAnyOrder)
{
    device.Management().Delete(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN));
    device.Management().Create(ARP_SETTING_MFF_SERVER, board::Record(12).U16(4, VLAN).U32(8, Ip("10.0.0.3")));
    for (int i = 0; i < 2; i++) {
        Set({});
        EXPECT_EQ(Gateways(), (Texts{"1 x1", "3 x1"}));
        device.Management().Delete(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN));
    }
    Set({});
    const auto networkPorts = [&] {
        return device.Management().Read(ARP_QUERY_FORCED_PORTS, {{1, 0u}, {4, NETWORK}}).size();
    };
    SetPort(13, ISOLATED);
    EXPECT_EQ(networkPorts(), 0u);
    AddUser(At(8), 11, {"10.0.0.2"});
    Device::Pass(6s);
    Sent();
    SetPort(13, NETWORK);
    EXPECT_EQ(networkPorts(), 1u);
    EXPECT_EQ(Sent(), Texts{"13: 8 asks for 2 from 08"});
}

TEST_F(Mff, GatewaysAreAskedForRegularlyWhereWanted)
{
    Hear(11, Gratuitous(At(7)));
    Set({.detects = 1});
    Sent();
    Device::Pass(29s);
    EXPECT_EQ(Sent(), Texts{});
    Device::Pass(2s);
    EXPECT_EQ(Sent(), Texts{"13: 7 asks for 1 from 07"});
    Set({.detects = 0});
    Device::Pass(60s);
    EXPECT_EQ(Sent(), Texts{});
    for (const int mac : {11, 12, 13}) {
        Hear(13, Reply(At(1, mac), At(7)));
    }
    const auto pages = device.Show(ARP_MNT_GetMffInfo, {std::to_string(VLAN), "0"});
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_NE(pages[1].find("  ChangeNum       = 2\r\n"), std::string::npos);
    device.ExpectCleanEnd();
}

TEST_F(Mff, GatewaysAreAskedForWhenAWayToThemOpens)
{
    Hear(11, Gratuitous(At(7)));
    AddUser(At(8), 11, {"10.0.0.2"});
    Device::Pass(6s);
    Sent();
    SetPort(14, NETWORK);
    device.interfaces.JoinVlan(14, VLAN, ARP_PV_FORWARDING);
    board::Run();
    EXPECT_EQ(Sent(), (Texts{"13: 8 asks for 2 from 08", "14: 8 asks for 2 from 08"}));

    const auto show = [&] { return device.Show(ARP_MNT_GetMffInfo, {std::to_string(VLAN), "0"}); };
    const auto before = show();
    ASSERT_EQ(before.size(), 2u);
    EXPECT_TRUE(before[1].starts_with("  dynamic GwayIp   = 0xa000002\r\n")) << before[1];
    device.Partner(ARP_COMP_TYPE_LLA).Leave();
    device.refusesPipes = true;
    device.Partner(ARP_COMP_TYPE_LLA).Return();
    Device::Pass(3s);
    EXPECT_EQ(show(), before);  // nobody could be asked
    device.refusesPipes = false;
    Device::Pass(2s);
    EXPECT_EQ(Sent().size(), 4u);  // both by either port
}

TEST_F(Mff, ManyGatewaysAreAskedForSomeHundredASecond)
{
    for (int i = 0; i < 640; i++) {
        const std::string end = std::to_string(i / 200) + "." + std::to_string(i % 200 + 10);
        AddUser({"10.1." + end, "02:00:00:00:00:09"}, 11, {"10.2." + end});
    }
    Sent();
    Set({.detects = 1});
    EXPECT_EQ(Sent().size(), 500u);
    Device::Pass(2s);
    EXPECT_EQ(Sent().size(), 140u);
}

}  // namespace
