// Hosts behind the ports of a VLAN.

#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"

namespace {

using namespace lab;

// Tell packs this number into its report and Hear stamps it on frames, so both speak of the VLAN
// that the fixture binds to its interface.
constexpr uint16_t VLAN = 10;
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, ONE{"192.0.2.7", "02:00:00:00:00:07"},
    OTHER{"192.0.2.8", "02:00:00:00:00:08"};

// A device with one VLAN interface and two forwarding ports behind it. Tell plays the interface
// manager, Hear plays a host behind a port, and Place reads back what the device made of both.
struct Ports : testing::Test {
    Device device;
    Port vlanIf = device.AddInterface({.phyType = ARP_IF_VLANIF});
    uint32_t first = 101, second = 102;

    Ports()
    {
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
        Tell(first, ARP_PV_FORWARDING);
        Tell(second, ARP_PV_FORWARDING);
        // Time passes so that whatever the setup sets off is over. What the interface sent
        // meanwhile is then dropped.
        device.Pass(30s);
        vlanIf.TakeSent();
    }

    // The last two bytes carry membership in bit 0, the state from bit 1 and the VLAN from bit 4.
    // VLAN 10 as a member thus gives 161 plus twice the state.
    void Tell(uint32_t port, ARP_PV_STATE state, bool member = true)
    {
        device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN}, ARP_IFM_ATTR_PV_MEMBER,
                                 Wire().U32(port).U16(0).U16(static_cast<uint16_t>(VLAN << 4 | state << 1 | member)));
        device.Pass(0ms);
    }

    void Hear(uint32_t port, const Packet &packet)
    {
        // The frame is only queued here, so VLAN and port can still be written into its buffer.
        // They must be there before Run lets the device handle it.
        board::Packet &buffer = vlanIf.Queue(packet);
        buffer.Common().vlanOrBdId = VLAN;
        buffer.info[MBUF_INFO_LINK].U32(20, port);  // the port in its only record
        board::Run();
    }

    /// Where the host is: "learnt 101", "static nowhere" or "none".
    std::string Place(const Host &host)
    {
        const ARP_TBL_ENTRY *entry = device.Entry(host.ip);
        if (!entry) {
            return "none";
        }
        // The index is printed as signed, so an index of all ones reads "-1". "nowhere" means that
        // the entry has no interface at all.
        return (entry->key.ArpType == ARP_TBL_TYPE_STATIC ? "static " : "learnt ") +
               (entry->ifnet ? std::to_string(static_cast<int32_t>(entry->WorkIfIndex)) : "nowhere");
    }
};

TEST_F(Ports, HostsBehindAPortFollowWhatBecomesOfIt)
{
    // Brings the port back to forwarding and teaches both hosts again, so that each case starts
    // alike whatever the one before removed.
    const auto hear = [&] {
        Tell(first, ARP_PV_FORWARDING);
        Hear(first, Request(ONE, OWN.ip));
        Hear(second, Request(OTHER, OWN.ip));
        EXPECT_EQ(Place(ONE), "learnt 101");
    };
    for (const ARP_PV_STATE state : {ARP_PV_DOWN, ARP_PV_OFF}) {  // who doesn't answer any more goes
        hear();
        Tell(first, state);
        // Nothing answers for the host in this test. It outlives the first 3 s, and is gone 23 s
        // after the port went.
        device.Pass(3s);
        EXPECT_EQ(Place(ONE), "learnt 101") << state;
        device.Pass(20s);
        EXPECT_EQ(Place(ONE), "none") << state;
    }
    hear();
    // With this setting the host goes as soon as the port does, without the delay of the loop
    // above.
    device.Management().Create(ARP_SETTING_IF_VLAN_DELETION, board::Record(9).U32(0, vlanIf.ifIndex).U8(8, 1));
    Tell(first, ARP_PV_OFF);
    EXPECT_EQ(Place(ONE), "none");
    hear();
    // Here the port leaves the VLAN altogether, as the member bit is clear.
    Tell(first, ARP_PV_OFF, false);
    EXPECT_EQ(Place(ONE), "none");
    Hear(first, Request(ONE, OWN.ip));
    EXPECT_EQ(Place(ONE), "none");  // no port of the VLAN
    EXPECT_EQ(Place(OTHER), "learnt 102");
    device.ExpectCleanEnd();
}

TEST_F(Ports, AHostWithSeveralPortsIsBoundToNone)
{
    const ARP_MAC mac = Mac(ONE.mac);
    const board::Record several = board::Record(16).U16(4, VLAN).Raw(6, settings::BytesOf(mac));
    board::Management &management = device.Management();
    // The host is given neither interface nor port, so its place comes from the frame heard next.
    management.Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(ONE.ip), .mac = mac});
    Hear(first, Request(ONE, OWN.ip));
    EXPECT_EQ(Place(ONE), "static 101");
    // The same record is created twice and so has to be deleted twice. The first deletion below
    // changes nothing, even after two hours.
    management.Create(ARP_SETTING_MULTI_PORT_MAC, several);
    management.Create(ARP_SETTING_MULTI_PORT_MAC, several);
    EXPECT_EQ(Place(ONE), "static nowhere");  // until it is heard
    Hear(first, Request(ONE, OWN.ip));
    EXPECT_EQ(Place(ONE), "static -1");
    // The host is bound to no port, so a port that leaves doesn't take its place away.
    Tell(first, ARP_PV_OFF, false);
    management.Delete(ARP_SETTING_MULTI_PORT_MAC, several);
    device.Pass(2h);
    EXPECT_EQ(Place(ONE), "static -1");
    management.Delete(ARP_SETTING_MULTI_PORT_MAC, several);
    EXPECT_EQ(Place(ONE), "static nowhere");
    Hear(second, Request(ONE, OWN.ip));
    EXPECT_EQ(Place(ONE), "static 102");
    device.ExpectCleanEnd();
}

}  // namespace
