/*
 * These tests check how VLANs come into being, share an interface and vanish again. They create
 * and delete settings, play the interface manager's reports on ports, let time pass and then read
 * the device's own nodes. A VLAN stays as long as something needs it, such as an interface, a
 * super VLAN, an address pool or a setting, so many tests remove these one by one and in different
 * orders. Ports and the hosts learnt behind them hang on the VLAN and have to follow it. Most
 * tests start from a device whose VLAN 10 already has an interface.
 */
#include "interface/arp_bas_vlan.h"

#include <sstream>

#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"

namespace {

using namespace lab;

/// A super VLAN with these sub-VLANs.
const ARP_VLAN_NODE *Vlan(Device &device, uint16_t vlanId)
{
    // The 0 is the virtual router, so VLANs of other routers aren't found. The result points into
    // the device and must not be used after the VLAN is gone.
    const ARP_VLAN_KEY key = {vlanId, 0};
    return device.Run([&](ARP_COMP_CB *ctx) { return ARP_VLAN_GetVlan(&key, ctx); });
}

/// What the interface manager tells of a port in VLANs.
void TellMember(Device &device, uint32_t port, uint16_t vlanId, ARP_PV_STATE state, bool member = true,
                uint32_t vrId = 0)
{
    // Membership is bit 0 of the last field, the state starts at bit 1 and the VLAN at bit 4.
    device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = vlanId, .vrId = vrId}, ARP_IFM_ATTR_PV_MEMBER,
                             Wire().U32(port).U16(0).U16(static_cast<uint16_t>(vlanId << 4 | state << 1 | member)));
    Device::Pass(0ms);
}

// Gives 0 for a port that forwards in the VLAN, 0x50006 for a member that doesn't, and 0x50005 for
// a port that isn't a member. The tests below rely on telling the last two apart.
uint32_t Check(Device &device, uint32_t port, uint16_t vlanId)
{
    const ARP_PV_KEY key = {port, vlanId};
    return device.Run([&](ARP_COMP_CB *ctx) { return ARP_PV_CheckPV(&key, ctx); });
}

// A device with forwarding engines as partner and an interface for VLAN 10. The interface has to
// be added first, since the binding names its index.
struct VlanDevice : Device {
    VlanDevice() : Device({.partners = {ARP_COMP_TYPE_FES}})
    {
        vlanIf = AddInterface({.phyType = ARP_IF_VLANIF}).ifIndex;
        Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf, .vlan = 10});
    }

    uint32_t vlanIf;
};

TEST(Vlans, SubVlansAreServedByTheSuperVlansInterfaceAsLongAsTheyBelongToIt)
{
    VlanDevice device;
    std::vector<uint16_t> subs;
    // 401 sub-VLANs, from 100 to 500.
    for (uint16_t vlanId = 100; vlanId < 501; vlanId++) {
        subs.push_back(vlanId);
    }
    const size_t before = device.interfaces.Subscriptions();
    EXPECT_EQ(device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = subs}),
              0u);
    // Each sub-VLAN needs three subscriptions, 1203 in all.
    EXPECT_EQ(device.interfaces.Subscriptions() - before, 3 * subs.size());
    const ARP_VLAN_KEY sub = {500, 0};
    // The sub-VLAN has no interface of its own, so the lookup has to lead to that of VLAN 10.
    const ARP_IFNET *serving = device.Run([&](ARP_COMP_CB *ctx) { return ARP_VLAN_GetVlanIfByVlan(&sub, ctx); });
    ASSERT_TRUE(serving);
    EXPECT_EQ(serving->IfIndex, device.vlanIf);

    // Set replaces the whole list: 100 is in it and stays, 500 isn't and goes.
    device.Management().Set(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {0, 100, 4095}});
    EXPECT_TRUE(Vlan(device, 100));
    EXPECT_FALSE(Vlan(device, 500));
    device.Management().Delete(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10});
    EXPECT_FALSE(Vlan(device, 100));
    // VLAN 10 outlives its role as super VLAN because its interface still needs it, and no other
    // attribute is left.
    EXPECT_EQ(Vlan(device, 10)->VlanAttr, ARP_VLAN_HAS_IF);
    device.Management().Delete(ARP_SETTING_VLANIF, settings::VlanIf{.vlan = 10});  // whose interface needn't be named
    EXPECT_FALSE(Vlan(device, 10));
    device.ExpectCleanEnd();
}

TEST(Vlans, SubVlansAreSubscribedNoMoreWithTheirSuperVlanAlsoWithoutMemory)
{
    VlanDevice device;
    const size_t before = device.interfaces.Subscriptions();
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {100, 101}});
    Device::Pass(1s);
    EXPECT_NE(device.interfaces.Subscriptions(), before);
    // From here on every allocation fails. Ending the subscriptions must get by without memory, or
    // they would stay for VLANs that no longer exist.
    device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});
    device.Management().Delete(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10});
    EXPECT_EQ(device.interfaces.Subscriptions(), before);
}

TEST(Vlans, APortThatFoundNoMemoryJoinsSoon)
{
    // Each round lets one more allocation succeed before one fails, on a fresh device. The loop
    // ends with the first round in which nothing was refused, so each allocation on the way has
    // failed once.
    bool wasRefused = true;
    for (uint32_t allocation = 0; wasRefused; allocation++) {
        VlanDevice device;
        // Forgets refusals from the setup, as the loop's condition must rest on the join alone.
        device.lastRefused.clear();
        device.Refuse({.call = "ZEL_Malloc_F", .skip = allocation});
        device.interfaces.JoinVlan(101, 10, ARP_PV_FORWARDING);
        board::Run();
        wasRefused = !device.lastRefused.empty();
        device.Allow();
        // Memory is back, and the port has to be a member within 10 s without being told of again.
        Device::Pass(10s);
        EXPECT_EQ(Check(device, 101, 10), 0u) << allocation;
    }
}

TEST(Vlans, AVlanKeepsItsOwnInterfaceBesideThatOfItsSuperVlan)
{
    VlanDevice device;
    const board::Record own =
        settings::VlanIf{.ifIndex = device.AddInterface({.phyType = ARP_IF_VLANIF}).ifIndex, .vlan = 20};
    // An address pool for VLAN 20, with first and last address at offsets 4 and 8. It is a second
    // reason for the VLAN to exist.
    const board::Record pool = board::Record().U16(0, 20).U32(4, Ip("192.0.2.10")).U32(8, Ip("192.0.2.20"));
    device.Management().Create(ARP_SETTING_VLANIF, own);
    device.Management().Create(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {20}});
    // Empties the list of sub-VLANs. VLAN 20 has to survive this with its own interface, whose
    // index is at offset 0 of its record.
    device.Management().Set(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10});
    ASSERT_TRUE(Vlan(device, 20));
    const ARP_VLAN_KEY key = {20, 0};
    EXPECT_EQ(device.Run([&](ARP_COMP_CB *ctx) { return ARP_VLAN_GetVlanIfByVlan(&key, ctx); })->IfIndex, own.U32(0));
    device.Management().Delete(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {20}});
    device.Management().Delete(ARP_SETTING_VLANIF, own);
    // Its own interface is gone, yet the flag stays, since the super VLAN's interface serves it
    // now.
    EXPECT_EQ(Vlan(device, 20)->VlanAttr, ARP_VLAN_SUB | ARP_VLAN_HAS_IF);
    device.ExpectCleanEnd();
}

TEST(Vlans, ForwardingEnginesHearOfHostsWithTheirPrincipalVlan)
{
    VlanDevice device;
    Engine engine(device);
    // The engine has to be set up and subscribed before the host is created, so that its table
    // receives the host.
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.7"), .ifIndex = device.vlanIf});
    // Waits for the engine to be told and then reads one VLAN per host. It is stored low byte
    // first at 44 and 45: 0x0A, 0x00 gives 10.
    const auto vlans = [&] {
        Device::Pass(1s);
        std::vector<int> told;
        for (const auto &[key, value] : engine.tables[ARP_FES_DATA_ARP]) {
            told.push_back(value[44] | value[45] << 8);
        }
        return told;
    };
    // VLAN 20 is put under principal VLAN 10.
    const board::Record mux = board::Record().U32(0, 0).U16(4, 20).U16(6, 10);
    // 0 stands for a host whose interface is in no principal VLAN.
    EXPECT_EQ(vlans(), std::vector{0});
    device.Management().Create(ARP_SETTING_MUX_VLAN, mux);
    EXPECT_EQ(vlans(), std::vector{10});
    // The interface moves to VLAN 30, which is no principal, and back to 10. The host itself
    // doesn't change, but the engine has to be told anew both times.
    for (const uint16_t vlan : {30, 10}) {
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = device.vlanIf, .vlan = vlan});
        EXPECT_EQ(vlans(), std::vector{vlan == 10 ? 10 : 0});
    }
    device.Management().Delete(ARP_SETTING_MUX_VLAN, mux);
    EXPECT_EQ(vlans(), std::vector{0});
    device.Management().Create(ARP_SETTING_MUX_VLAN, mux);
    // Taking the interface from the VLAN must have the same effect as ending the principal VLAN
    // above.
    device.Management().Delete(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = device.vlanIf, .vlan = 10});
    EXPECT_EQ(vlans(), std::vector{0});
}

TEST(Vlans, MuxVlansAndPoolsLeaveNothingBehind)
{
    VlanDevice device;
    const board::Record mux = board::Record().U32(0, 0).U16(4, 20).U16(6, 10);
    device.Management().Create(ARP_SETTING_MUX_VLAN, mux);
    EXPECT_EQ(Vlan(device, 20)->SuperVlanId, 10);
    EXPECT_EQ(Vlan(device, 10)->VlanAttr, ARP_VLAN_HAS_IF | ARP_VLAN_MUX_PRINCIPAL);
    device.Management().Delete(ARP_SETTING_MUX_VLAN, mux);
    // VLAN 20 existed for this setting alone, while 10 still has its interface.
    EXPECT_FALSE(Vlan(device, 20));

    const board::Record pool = board::Record().U16(0, 30).U32(4, Ip("192.0.2.10")).U32(8, Ip("192.0.2.20"));
    device.Management().Create(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {30}});
    device.Management().Delete(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10});
    // The pool keeps the VLAN, with its addresses unchanged, when the super VLAN goes.
    EXPECT_EQ(Vlan(device, 30)->IpPoolAddrEnd, Ip("192.0.2.20"));
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {30}});
    // Now the other way round: the pool goes first and the super VLAN keeps the VLAN until it goes
    // too.
    device.Management().Delete(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    EXPECT_EQ(Vlan(device, 30)->VlanAttr, ARP_VLAN_SUB | ARP_VLAN_HAS_IF);
    device.Management().Delete(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10});
    EXPECT_FALSE(Vlan(device, 30));
    // The pool alone creates the VLAN and takes it away again.
    device.Management().Create(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    device.Management().Delete(ARP_SETTING_SUB_VLAN_ADDRESSES, pool);
    EXPECT_FALSE(Vlan(device, 30));

    const auto settings = [](uint32_t proxy, uint32_t l2Proxy) {
        return board::Record().U32(0, 0).U16(4, 40).U32(6, proxy).U32(14, l2Proxy);
    };
    device.Management().Create(ARP_SETTING_VLAN, settings(1, 1));
    EXPECT_TRUE(Vlan(device, 40));
    // With both values at 0 nothing is left to remember, so Set removes the VLAN just as a
    // deletion would.
    device.Management().Set(ARP_SETTING_VLAN, settings(0, 0));
    EXPECT_FALSE(Vlan(device, 40));
    device.ExpectCleanEnd();
}

TEST(Vlans, PortsForwardWhereTheInterfaceManagerSaysSo)
{
    VlanDevice device;
    // The ports are told of in the order 77, 55, 66, but the VLAN must list them by ascending
    // index.
    TellMember(device, 77, 10, ARP_PV_FORWARDING);
    TellMember(device, 55, 10, ARP_PV_FORWARDING);
    TellMember(device, 66, 10, ARP_PV_DOWN);
    EXPECT_EQ(Check(device, 55, 10), 0u);
    EXPECT_EQ(Check(device, 66, 10), 0x50006u);
    EXPECT_EQ(Check(device, 88, 10), 0x50005u);
    std::vector<uint32_t> ports;
    for (const ARP_PV &pv : ARP_LIST_Each<&ARP_PV::vlanLink>(Vlan(device, 10)->pvs)) {
        ports.push_back(pv.key.ifIndex);
    }
    EXPECT_EQ(ports, (std::vector<uint32_t>{55, 66, 77}));

    TellMember(device, 55, 10, ARP_PV_OFF, false);
    EXPECT_EQ(Check(device, 55, 10), 0x50005u);
    // Nothing else needs VLAN 10, so it goes with its interface and takes its ports along.
    device.Management().Delete(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = device.vlanIf, .vlan = 10});
    EXPECT_EQ(Check(device, 77, 10), 0x50005u);
    device.ExpectCleanEnd();
}

/// A VLAN that loses its interface may stay for its settings. Nobody tells of its ports meanwhile.
TEST(Vlans, AreToldTheirPortsAnewWhenTheyAreBoundAgain)
{
    const board::Record binding = settings::VlanIf{.ifIndex = 50, .vlan = 10};
    // Each story ends with the VLAN bound and the manager back, and port 77 leaves on the way. The
    // stories differ in whether the service was away when the binding or the port went.
    for (const std::string story :
         {"unbind, port leaves, bind", "service leaves, unbind, port leaves, bind, service returns",
          "service leaves, unbind, service returns, port leaves, bind",
          "unbind, service leaves, port leaves, service returns, bind"}) {
        Device device;
        device.AddInterface({.phyType = ARP_IF_VLANIF, .ifIndex = 50});
        device.Management().Create(ARP_SETTING_VLANIF, binding);
        // This setting keeps VLAN 10 alive while it has no interface. Without it the node would be
        // made anew and could hold no outdated ports.
        device.Management().Create(ARP_SETTING_VLAN, board::Record(18).U16(4, 10).U32(6, 1));
        device.interfaces.JoinVlan(55, 10, ARP_PV_FORWARDING);
        device.interfaces.JoinVlan(77, 10, ARP_PV_FORWARDING);
        Device::Pass(5s);
        const std::map<std::string, std::function<void()>> happens = {
            {"unbind", [&] { device.Management().Delete(ARP_SETTING_VLANIF, binding); }},
            {"bind", [&] { device.Management().Create(ARP_SETTING_VLANIF, binding); }},
            {"port leaves", [&] { device.interfaces.LeaveVlan(77, 10); }},
            {"service leaves", [&] { device.interfaces.Leave(); }},
            {"service returns", [&] { device.interfaces.Restart(); }}};
        std::istringstream steps(story);
        // Splits the story at its commas. Skipping the blank after a comma matters, since " bind"
        // isn't a key and at() would throw.
        for (std::string step; std::getline(steps >> std::ws, step, ',');) {
            happens.at(step)();
            Device::Pass(5s);
        }
        EXPECT_EQ(Check(device, 55, 10), 0u) << story;
        // Port 77 left unnoticed in some stories, so a list kept from before the unbinding would
        // still show it.
        EXPECT_EQ(Check(device, 77, 10), 0x50005u) << story;
    }
}

/// Settings of a port that end leave it the VLANs that others need.
TEST(Vlans, APortStaysAsLongAsAStaticHostSitsBehindIt)
{
    constexpr uint32_t PORT = 5;
    VlanDevice device;
    const board::Record host =
        settings::StaticHost{.ip = Ip("192.0.2.7"), .ifIndex = device.vlanIf, .port = PORT, .vlan = 10};
    const auto hosts = [&] {
        const ARP_PV_KEY key = {PORT, 10};
        const ARP_PV *pv = device.Run([&](ARP_COMP_CB *ctx) { return ARP_PV_GetPV(&key, ctx); });
        // Tells a port without hosts, 0, from a port that isn't in the VLAN, -1.
        return pv ? static_cast<int>(pv->entries.count) : -1;
    };
    device.Management().Create(ARP_SETTING_STATIC_HOST, host);
    device.Management().Create(ARP_SETTING_TRUSTED_PORT, board::Record(12).U32(0, PORT));
    EXPECT_EQ(hosts(), 1);
    // The trusted port setting remains, but it doesn't hold the port in the VLAN. The host was
    // what kept it there.
    device.Management().Delete(ARP_SETTING_STATIC_HOST, host);
    EXPECT_EQ(hosts(), -1);
    EXPECT_FALSE(device.Run([](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(PORT, ctx); }));
    device.ExpectCleanEnd();
}

/// A static host that was found behind a port has no place and no timer once the port has left.
TEST(Vlans, StaticHostsAreNotAskedForBehindAPortThatLeft)
{
    constexpr uint32_t PORT = 5;
    VlanDevice device;
    device.interfaces.JoinVlan(PORT, 10, ARP_PV_FORWARDING);
    // Created without interface or port, so the request below is what places it.
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.7"), .mac = Mac("02:00:00:00:00:07")});
    board::Packet &packet = Port(device, device.vlanIf).Queue(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
    // VLAN and port are written into the queued frame, before Run hands it to the device.
    packet.Common().vlanOrBdId = 10;
    packet.info[MBUF_INFO_LINK].U32(20, PORT);
    board::Run();
    ASSERT_EQ(device.Entry("192.0.2.7")->WorkIfIndex, PORT);
    device.interfaces.LeaveVlan(PORT, 10);
    Device::Pass(1s);
    // The entry itself stays, as it is configured, but it no longer points to the port.
    EXPECT_EQ(device.Entry("192.0.2.7")->WorkIfIndex, 0u);
    EXPECT_FALSE(device.Entry("192.0.2.7")->timer.Running());
    device.ExpectCleanEnd();
}

TEST(Vlans, ASubVlanThatGetsAnotherSuperVlanLeavesNoHostsBehind)
{
    constexpr uint32_t PORT = 101;
    constexpr uint16_t SUB = 100;
    // A sub-VLAN can get its super VLAN by either setting, and both must clean up alike.
    for (const uint32_t kind : {ARP_SETTING_SUPER_VLAN, ARP_SETTING_MUX_VLAN}) {
        VlanDevice device;
        // Builds both records and uses the one that fits the kind. The sub-VLAN is 100 each time,
        // so a second call moves it without a deletion before.
        const auto putBehind = [&](uint16_t vlan) {
            const board::Record mux = board::Record().U32(0, 0).U16(4, SUB).U16(6, vlan);
            const board::Record super = settings::SuperVlan{.vlan = vlan, .subVlans = {SUB}};
            device.Management().Create(kind, kind == ARP_SETTING_MUX_VLAN ? mux : super);
        };
        putBehind(10);
        device.interfaces.JoinVlan(PORT, SUB, ARP_PV_FORWARDING);
        board::Run();
        board::Packet &packet =
            Port(device, device.vlanIf).Queue(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        packet.Common().vlanOrBdId = SUB;
        packet.info[MBUF_INFO_LINK].U32(20, PORT);
        board::Run();
        ASSERT_TRUE(device.Entry("192.0.2.7"));
        // The host was learnt through the interface of VLAN 10. VLAN 100 no longer belongs there,
        // so the entry must go.
        putBehind(20);
        Device::Pass(1s);
        EXPECT_FALSE(device.Entry("192.0.2.7")) << std::hex << kind;
    }
}

TEST(Vlans, APortBelongsToTheVlansOfItsVirtualRouter)
{
    VlanDevice device;
    // A second VLAN 10, in virtual router 1, with an interface of its own.
    const uint32_t other = device.AddInterface({.phyType = ARP_IF_VLANIF, .vrId = 1}).ifIndex;
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = other, .vrId = 1, .vlan = 10});
    TellMember(device, 77, 10, ARP_PV_FORWARDING);
    EXPECT_EQ(Vlan(device, 10)->pvs.count, 1u);
    // The same port and VLAN number, now reported for router 1. The port must move, not be counted
    // in both.
    TellMember(device, 77, 10, ARP_PV_FORWARDING, true, 1);
    EXPECT_EQ(Vlan(device, 10)->pvs.count, 0u);
    device.Management().Delete(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = device.vlanIf, .vlan = 10});
    // Check names no virtual router, and the port still forwards in VLAN 10 of router 1. Deleting
    // the VLAN of router 0 mustn't touch it.
    EXPECT_EQ(Check(device, 77, 10), 0u);
    device.ExpectCleanEnd();
}

TEST(Vlans, StandbyRebuildsMembershipsFromBitmaps)
{
    VlanDevice device;
    device.Management().Create(ARP_SETTING_SUPER_VLAN, settings::SuperVlan{.vlan = 10, .subVlans = {11, 12, 13}});
    const uint32_t portIndex = device.AddInterface({.address = ""}).ifIndex;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(portIndex, ctx);
        // Each bitmap has one bit per VLAN: 512 bytes make 4096 bits. VLAN 12 is in byte 1 at bit
        // 4, or 0x10, and VLAN 13 at bit 5, or 0x20.
        uint8_t all[512], off[512] = {}, down[512] = {}, forwarding[512] = {};
        std::fill(std::begin(all), std::end(all), uint8_t{0xFF});
        down[1] = 1 << (12 - 8);
        forwarding[1] = 1 << (13 - 8);
        ARP_PV_SetPVByBitmap(port, all, off, down, forwarding, ctx);
        // The bitmap names every VLAN, but the port joins just those the device knows, 10 to 13.
        EXPECT_EQ(port->pvs.count, 4u);
        // One bitmap per state, indexed by the state itself, hence the size of the last one used
        // plus one.
        ARP_PV_BITMAP told[ARP_PV_FORWARDING + 1] = {};
        ARP_PV_GetPVBitmap(port, told);
        EXPECT_TRUE(std::equal(std::begin(down), std::end(down), told[ARP_PV_DOWN]));
        EXPECT_TRUE(std::equal(std::begin(forwarding), std::end(forwarding), told[ARP_PV_FORWARDING]));
        // Keeps what the given bitmap names, here VLAN 12 alone. Its state has to survive too, as
        // the check after the run shows.
        ARP_PV_DelPVNotInBitmap(port, down, ctx);
        EXPECT_EQ(port->pvs.count, 1u);
        return 0;
    });
    EXPECT_EQ(Check(device, portIndex, 12), 0x50006u);
    device.ExpectCleanEnd();
}

}  // namespace
