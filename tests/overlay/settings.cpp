// Which bridge domains there are, what belongs to them, and who learns of it.

#include "bridge_domain.h"
#include "diagnostics/show_domains.h"
#include "engine.h"
#include "interface/arp_bas_vlan.h"
#include "management/setting_classes.h"
#include "overlay/domain_members.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;
using board::Record;

// Drives one bridge domain through configuration, announcements and packets, and checks when it
// exists, what it holds and who is told of it. Most checks run as a sequence on a single `Bridge`,
// so a step starts from what the steps before it left. `Set` gives the domain its settings,
// `Management` sends raw records, and `Find` returns null once nothing keeps the domain. Effects
// that reach hosts or a forwarding engine need `Device::Pass` before they can be seen.
constexpr uint32_t PORT = 101;
constexpr uint16_t VLAN = 20;

// The value at offset 4 is what the tests vary: with 1 an existing domain gets its session without
// settings of its own, with 0 that reason is gone. The other two values stay the same throughout.
Record VrSettings(uint32_t requests)
{
    return Record(20).U32(4, requests).U32(12, 108000).U32(16, 1024);
}

TEST(BridgeDomains, ForwardingEnginesBringUpTheirPacketsWhileAnybodyWantsThem)
{
    Bridge bridge(0, {ARP_COMP_TYPE_FES});
    Engine engine(bridge);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_SESSION);
    // A second has to pass before the count, so that the engine's table has caught up with the
    // last change.
    const auto sessions = [&] {
        Device::Pass(1s);
        return engine.tables[ARP_FES_DATA_SESSION].size();
    };
    const struct {
        const char *what;
        Settings settings;
        size_t sessions;
    } cases[] = {
        {"layer-2 proxy", {.l2Proxy = true}, 1}, {"its gateway's proxy alone", {.gatewayProxy = true}, 0},
        {"suppression", {.suppress = true}, 1},  {"nothing", {}, 0},
        {"inspection", {.inspection = 1}, 1},
    };
    // There is no reset between the rows, so they depend on their order: each row that expects 0
    // follows one that expected 1, and thereby also checks that the session is taken back.
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        bridge.Set(test.settings);
        EXPECT_EQ(sessions(), test.sessions);
    }
    bridge.Reset();
    EXPECT_EQ(sessions(), 0u);

    bridge.SetHosts(600);  // another reason for it to exist
    EXPECT_EQ(sessions(), 0u);
    // The domain kept by its hosts' age had no session; this setting for the whole VR is enough to
    // give it one.
    bridge.Management().Create(ARP_SETTING_VR_DOMAINS, VrSettings(1));
    EXPECT_EQ(sessions(), 1u);
    // The deletion leaves the VR's setting in force, which is why the domain that `BindVni` makes
    // next has a session at once.
    bridge.Management().Delete(ARP_SETTING_DOMAIN_DELETION, Record(8).U32(0, BD));
    EXPECT_EQ(sessions(), 0u);
    bridge.BindVni();  // a new one
    EXPECT_EQ(sessions(), 1u);
    bridge.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD});
    EXPECT_EQ(sessions(), 0u);
    bridge.Set({});  // there, and no more than that
    EXPECT_EQ(sessions(), 1u);
    // With 0 the last thing that kept the bare domain is gone, so the domain itself goes and not
    // just its session.
    bridge.Management().Set(ARP_SETTING_VR_DOMAINS, VrSettings(0));
    EXPECT_EQ(bridge.Find(), nullptr);
    bridge.Set({});
    bridge.Management().Set(ARP_SETTING_VR_DOMAINS, VrSettings(1));
    EXPECT_EQ(sessions(), 1u);
    bridge.Reset();
    EXPECT_EQ(sessions(), 0u);
    bridge.BindVni();
    bridge.Management().Delete(ARP_SETTING_VR_DOMAINS, VrSettings(1));
    EXPECT_EQ(sessions(), 0u);
}

TEST(BridgeDomains, MembersAndVlansAreThereWhileTheyAreUsed)
{
    Bridge bridge;
    // Neither call makes the domain. Both bindings must be remembered and taken in when the first
    // row's settings create it.
    bridge.AddMember(PORT);  // before there is such a bridge domain
    bridge.BindVlan(VLAN);
    const auto isMember = [&] { return ARP_BD_IsBdMember(bridge.Find(), PORT); };
    const auto boundTo = [&] { return bridge.Run([](auto *ctx) { return ARP_BD_GetBdIdByVlanId(0, VLAN, ctx); }); };
    // Members depend on the layer-2 proxy, while VLANs are there for the proxy or suppression. The
    // last row follows one with neither, so both must come back without being configured again.
    const struct {
        const char *what;
        Settings settings;
        bool members, vlans;
    } cases[] = {
        {"all of it", {.l2Proxy = true, .suppress = true}, true, true},
        {"the proxy alone", {.l2Proxy = true}, true, true},
        {"suppression", {.suppress = true}, false, true},
        {"nothing", {.gatewayProxy = true}, false, false},
        {"the proxy again", {.l2Proxy = true}, true, true},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        bridge.Set(test.settings);
        EXPECT_EQ(isMember(), test.members);
        EXPECT_EQ(boundTo(), test.vlans ? BD : 0);
    }
    bridge.RemoveMember(PORT);
    EXPECT_FALSE(isMember());

    const Port gateway = bridge.AddGateway();
    bridge.AddMember(PORT);
    bridge.Set({});
    EXPECT_TRUE(isMember());  // for the gateway
    // The port and the VLAN are still configured here, but neither keeps a domain alive.
    bridge.RemoveGateway(gateway);
    EXPECT_EQ(bridge.Find(), nullptr);
    EXPECT_EQ(boundTo(), 0u);
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomains, GoWithTheLastThatKeepsThem)
{
    Bridge bridge;
    const auto exists = [&] { return bridge.Find() != nullptr; };
    bridge.Set({.rateLimit = 10});
    EXPECT_TRUE(exists());
    bridge.Set({});
    EXPECT_FALSE(exists());

    bridge.BindVni();
    bridge.Set({.suppress = true});
    bridge.Announce({"192.0.2.8", "02:00:00:00:00:08"});
    // Suppression keeps the domain, but a host that was announced for the VNI must not outlive the
    // binding.
    bridge.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI});
    Device::Pass(1s);
    EXPECT_EQ(bridge.Host("192.0.2.8"), nullptr);  // told for the VNI
    EXPECT_TRUE(exists());
    bridge.Reset();
    EXPECT_FALSE(exists());

    bridge.SetHosts(600);
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.Say(PORT, Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.8"));
    bridge.Set({});
    EXPECT_TRUE(exists());  // its hosts' age is still configured
    bridge.Set({.l2Proxy = true});
    // Removing the proxy may drop what was learnt, so the host speaks again. The new entry must
    // get the configured 600 seconds.
    bridge.Say(PORT, Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.8"));
    EXPECT_EQ(bridge.Find()->uiExpireTime, 600u);
    // An explicit deletion wins over everything that still keeps the domain, here the proxy and
    // the hosts' age.
    bridge.Management().Delete(ARP_SETTING_DOMAIN_DELETION, Record(8).U32(0, BD));
    EXPECT_FALSE(exists());
    // Twenty minutes is twice the hosts' 600 seconds, so a timer left behind by the deleted domain
    // would have run out by now.
    Device::Pass(20min);
    EXPECT_EQ(bridge.Run(ARP_NVO3_GetFirstBdSupp), nullptr);
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomains, KeepTheirVniWhenAnotherOneFindsNoMemory)
{
    Bridge bridge;
    bridge.Set({.suppress = true});
    bridge.BindVni();
    // Both allocators refuse up to 100 calls, so trying again within the same request doesn't
    // help.
    for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
        bridge.Refuse({.call = call, .times = 100});
    }
    EXPECT_NE(bridge.Management().Create(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI + 1}),
              0u);
    bridge.Allow();
    // A failed change must leave the old binding whole; the same change goes through once there is
    // memory.
    EXPECT_EQ(bridge.Find()->VniId, VNI);
    bridge.BindVni(VNI + 1);
    EXPECT_EQ(bridge.Find()->VniId, VNI + 1);
    bridge.ExpectCleanEnd();
}

/// A VNI's own tunnel end comes before that of the device, which only the interface that set it takes away.
TEST(BridgeDomains, HaveATunnelEnd)
{
    Bridge bridge;
    bridge.Set({.suppress = true});
    const auto localEnd = [&] {
        return bridge.Run([&](auto *ctx) { return ARP_BD_GetLocalVtepIPv4(bridge.Find(), ctx); });
    };
    const auto nve = [](uint32_t ifIndex, const char *address) {
        return Record(75).U32(0, ifIndex).U32(8, Ip(address));
    };
    EXPECT_EQ(localEnd(), 0u);
    bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, nve(5, "198.51.100.1"));
    bridge.BindVni();
    EXPECT_EQ(localEnd(), Ip("198.51.100.1"));
    bridge.BindVni(VNI, "198.51.100.9");
    EXPECT_EQ(localEnd(), Ip("198.51.100.9"));
    bridge.BindVni(VNI, "0.0.0.0");
    // An interface without an address must not clear the end that interface 5 set.
    bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, nve(6, "0.0.0.0"));
    EXPECT_EQ(localEnd(), Ip("198.51.100.1"));
    bridge.Management().Create(ARP_SETTING_TUNNEL_SOURCE, nve(7, "198.51.100.7"));
    bridge.Management().Set(ARP_SETTING_TUNNEL_SOURCE, nve(5, "198.51.100.1"));
    bridge.Management().Delete(ARP_SETTING_TUNNEL_SOURCE, nve(6, "0.0.0.0"));
    EXPECT_EQ(localEnd(), Ip("198.51.100.1"));
    // Interface 5 gives up its address, and the end falls to interface 7, which had set one while
    // 5 still held its own.
    bridge.Management().Set(ARP_SETTING_TUNNEL_SOURCE, nve(5, "0.0.0.0"));
    EXPECT_EQ(localEnd(), Ip("198.51.100.7"));
    bridge.Management().Delete(ARP_SETTING_TUNNEL_SOURCE, nve(7, "198.51.100.7"));
    EXPECT_EQ(localEnd(), 0u);
}

TEST(BridgeDomains, AreShownWithTheirHostsMembersAndVlans)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.BindVni();
    for (const char *host : {"192.0.2.7", "192.0.2.8"}) {
        bridge.Announce({host, "02:00:00:00:00:07"});
    }
    for (uint32_t port = PORT; port < PORT + 7; port++) {
        bridge.AddMember(port);
    }
    for (uint16_t vlanId = VLAN; vlanId < VLAN + 5; vlanId++) {
        bridge.BindVlan(vlanId);
    }
    const std::vector<std::string> pages = bridge.Show(ARP_MNT_GetBdInfo, {"10", "0"});
    ASSERT_EQ(pages.size(), 5u);
    EXPECT_TRUE(pages[0].starts_with("  BdId                    = 10\r\n")) << pages[0];
    EXPECT_TRUE(pages[0].ends_with("  uiHostIp   = 3221225991\r\n  uiVtepIp   = 3325256706\r\n")) << pages[0];
    EXPECT_TRUE(pages[1].starts_with("  uiHostIp   = 3221225992\r\n"));
    // Five numbers fill a line and the page ends there, so ports 106 and 107 open the next page.
    // Exactly five VLANs fill their line too, which leaves a last page with nothing but the line's
    // end.
    EXPECT_EQ(pages[2], "  uiBDMemNum              = 7\r\n  BD Member IfIndex:\r\n     101 102 103 104 105 \r\n     ");
    EXPECT_EQ(pages[3], "106 107 \r\n  uiBDVlanNum             = 5\r\n  VLAN Member:\r\n     20 21 22 23 24 \r\n     ");
    EXPECT_EQ(pages[4], "  \r\n");

    EXPECT_EQ(bridge.Show(ARP_MNT_GetVniInfo, {"5010", "0"}).at(0).find("  BdId        = 10\r\n"), 0u);
    const std::vector<std::string> hosts = bridge.Show(ARP_MNT_GetBroadcastInfo, {"5010", "0"});
    ASSERT_EQ(hosts.size(), 3u);
    EXPECT_EQ(bridge.Show(ARP_MNT_GetBroadcastInfo, {"5010", "0", "192.0.2.8"}), std::vector{hosts[1]});
}

}  // namespace
