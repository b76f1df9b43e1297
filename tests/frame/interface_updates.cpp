/*
 * Plays the interface manager and checks how the component follows it. Updates go out through
 * device.interfaces, board::Run or device.Pass lets the component process them, and the result is
 * read from the interface data, the ARP entries, the packets sent or the hosts an engine knows.
 * The order matters: a result read before the component has run would still show the old state.
 * Packets from the preparation are taken away before the update under test, so that what remains
 * is its effect.
 */
#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// Gives a pointer into the component's data. Callers look the interface up again after an update
// instead of keeping the pointer, and use it unchecked, so the index must be one that AddInterface
// returned.
const ARP_IFNET *Find(Device &device, uint32_t ifIndex)
{
    return device.Run([=](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); });
}

TEST(InterfaceUpdates, EachStateHasItsBitAndNonsenseChangesNone)
{
    constexpr uint8_t UP = ARP_IF_PROTOCOL_UP, LINK = ARP_IF_LINK_UP, INFO = ARP_IF_INFO_UP, PORT = ARP_IF_PORT_UP,
                      OFF = ARP_IF_SWITCHED_OFF;
    // The rows build on each other and can't be reordered: a status contains what earlier rows
    // left. Values of the wrong size change nothing, such as the U16 for the state.
    // ARP_IFM_ATTR_ON_OFF works the other way round from the others: 0 sets the OFF bit, and 7,
    // like any value but 0 tried here, clears it.
    const struct {
        uint16_t attribute;
        Wire value;
        int status;
    } steps[] = {
        {ARP_IFM_ATTR_STATE, Wire().U32(2), UP | LINK},
        {ARP_IFM_ATTR_STATE, Wire().U16(0), UP | LINK},
        {ARP_IFM_ATTR_STATE, Wire().U32(0), LINK},
        {ARP_IFM_ATTR_STATE, Wire().U32(1), UP | LINK},
        {ARP_IFM_ATTR_PORT_STATE, Wire().U32(0), UP},
        {ARP_IFM_ATTR_PORT_STATE, Wire().U32(7), UP},
        {ARP_IFM_ATTR_INFO_STATE, Wire().U32(1), UP | INFO},
        {ARP_IFM_ATTR_ON_OFF, Wire().U32(0), UP | INFO | OFF},
        {ARP_IFM_ATTR_ON_OFF, Wire().U8(1), UP | INFO | OFF},
        {ARP_IFM_ATTR_ON_OFF, Wire().U32(7), UP | INFO},
        {ARP_IFM_ATTR_PORT_LINK, Wire().U32(1), UP | INFO | PORT},
        {ARP_IFM_ATTR_PORT_LINK, Wire().U32(0), UP | INFO},
        {ARP_IFM_ATTR_INFO_STATE, Wire().U32(0), UP},
    };
    Device device;
    const uint32_t ifIndex = device.AddInterface().ifIndex;
    for (const auto &step : steps) {
        // All steps go to one interface, without a reset between them, which is what carries the
        // bits from row to row.
        device.interfaces.Set({.ifIndex = ifIndex}, step.attribute, step.value);
        board::Run();
        EXPECT_EQ(Find(device, ifIndex)->IfStatus, step.status) << &step - steps;
    }
}

TEST(InterfaceUpdates, AnotherAddressBecomesThePrimaryOne)
{
    Device device;
    const uint32_t ifIndex = device.AddInterface().ifIndex;
    // Both addresses are there in every round and just swap places, so nothing but the primary
    // marks may change. The third round checks that a mark can also return to an address that lost
    // it.
    for (const std::string primary : {"192.0.2.1", "192.0.2.2", "192.0.2.1"}) {
        const std::string other = primary == "192.0.2.1" ? "192.0.2.2" : "192.0.2.1";
        device.interfaces.SetAddresses(ifIndex, {primary + "/24", other + "/24"});
        board::Run();
        // The list also holds policies for networks, which carry no address to compare and are
        // passed over.
        for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(Find(device, ifIndex)->policies)) {
            if (policy.matchType == ARP_POLICY_MATCH_ADDRESS) {
                EXPECT_EQ(policy.primary, policy.ipAddr == Ip(primary));
            }
        }
    }
}

TEST(InterfaceUpdates, AnAddressListThatIsTooLongChangesNothing)
{
    Device device;
    const uint32_t ifIndex = device.AddInterface({.address = "192.0.2.1/24"}).ifIndex;
    std::vector<std::string> addresses;
    for (uint32_t i = 0; i <= ARP_IF_MAX_IP; i++) {
        addresses.push_back("10." + std::to_string(i / 250) + "." + std::to_string(i % 250) + ".1/24");
    }
    device.interfaces.SetAddresses(ifIndex, addresses);
    board::Run();
    EXPECT_EQ(Find(device, ifIndex)->policies.count, 2u);  // the address and its network
    // Now exactly ARP_IF_MAX_IP addresses, which must be accepted. They replace the old address,
    // hence twice the limit below without the two policies from before.
    addresses.pop_back();
    device.interfaces.SetAddresses(ifIndex, addresses);
    board::Run();
    EXPECT_EQ(Find(device, ifIndex)->policies.count, 2 * ARP_IF_MAX_IP);
}

/// The virtual address was the interface's own: whoever learnt the virtual MAC must learn the other one.
TEST(InterfaceUpdates, AnOwnAddressAnnouncesItselfWhenVrrpLeavesIt)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24", .mac = "02:00:00:00:00:01"});
    // Two virtual addresses, the first being the interface's own and the second belonging to
    // nobody else here.
    const Wire own = Wire().U32(Ip("192.0.2.1")).U8(7).U8(0).U16(0),
               other = Wire().U32(Ip("192.0.2.9")).U8(8).U8(0).U16(0);
    device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_VRRP_IP, Wire().Raw(own).Raw(other));
    board::Run();
    // Lets the packets that the virtual addresses cause go out, and the next line throws them
    // away.
    device.Pass(5s);
    port.TakeSent();
    device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_VRRP_IP, {});
    board::Run();
    const std::vector<Packet> sent = port.TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].sender, (Host{"192.0.2.1", "02:00:00:00:00:01"}));
    // Sender and target address are the same, which makes this a gratuitous ARP packet that
    // neighbours update their caches from.
    EXPECT_EQ(sent[0].target.ip, "192.0.2.1");
    device.ExpectCleanEnd();
}

TEST(InterfaceUpdates, ANewOwnAddressTakesThePlaceOfTheNeighbourThatHadIt)
{
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    // Both neighbours are learnt from their own requests. The second one is the control: it must
    // outlive the first change of addresses.
    for (const char *neighbour : {"192.0.2.7", "192.0.2.8"}) {
        port.Receive(Request({neighbour, "02:00:00:00:00:07"}, "192.0.2.1"));
        ASSERT_EQ(device.Entry(neighbour)->key.ArpType, ARP_TBL_TYPE_DYNAMIC);
    }
    device.interfaces.SetAddresses(port.ifIndex, {"192.0.2.1/24", "192.0.2.7/24"});
    board::Run();
    EXPECT_EQ(device.Entry("192.0.2.7")->key.ArpType, ARP_TBL_TYPE_IF);
    EXPECT_EQ(device.Entry("192.0.2.8")->key.ArpType, ARP_TBL_TYPE_DYNAMIC);
    device.interfaces.SetAddresses(port.ifIndex, {"198.51.100.1/24"});
    board::Run();
    device.Pass(5s);
    for (const char *gone : {"192.0.2.1", "192.0.2.7", "192.0.2.8"}) {
        EXPECT_EQ(device.Entry(gone), nullptr) << gone;
    }
    device.ExpectCleanEnd();
}

/// On an interface that borrows its address networks don't matter. Whatever it had before, engines know the same hosts.
TEST(InterfaceUpdates, StaticHostsHoldByTheAddressesThatAreThereNow)
{
    // Builds one record of the address attribute. Records are simply put one after the other for
    // several addresses, and an attribute without content means that the interface has none.
    const auto tell = [](const char *address, uint8_t prefix, uint16_t kind) {
        return Wire().U32(Ip(address)).U8(prefix).U8(0).U16(kind).U32(0);
    };
    constexpr uint16_t OWN = 1, BORROWED = 16;
    const std::vector<std::string> all = {"192.0.2.9", "203.0.113.9"}, near = {"192.0.2.9"};
    // No address admits no host, an own address admits those of its network, and a borrowed one
    // admits both, even with a prefix of 32. The second own address in the last row brings a
    // network without a configured host.
    const struct {
        Wire addresses;
        std::vector<std::string> hosts;
    } cases[] = {{{}, {}},
                 {tell("192.0.2.1", 24, OWN), near},
                 {tell("192.0.2.1", 24, BORROWED), all},
                 {tell("192.0.2.1", 32, BORROWED), all},
                 {tell("192.0.2.2", 32, BORROWED), all},
                 {Wire().Raw(tell("192.0.2.1", 24, OWN)).Raw(tell("198.51.100.1", 24, OWN)), near}};
    Device device({.partners = {ARP_COMP_TYPE_FES}});
    Engine engine(device);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    const uint32_t ifIndex = device.AddInterface({.address = ""}).ifIndex;
    // The hosts are configured while the interface has no address. They stay configured
    // throughout; what varies is whether the engine is told about them.
    for (const std::string &host : all) {
        device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(host), .ifIndex = ifIndex});
    }
    // Six states give 36 transitions, including each state to itself. All run on one device, so
    // the start of a pair is set anew before its end, whatever the pair before left.
    for (const auto &before : cases) {
        for (const auto &now : cases) {
            for (const auto *step : {&before, &now}) {
                // Time passes after both steps, so the first has taken effect before the second
                // arrives and the two can't merge into one change.
                device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_IP, step->addresses);
                Device::Pass(1s);
            }
            std::vector<std::string> known;
            for (const auto &[ip, mac] : engine.Hosts()) {
                known.push_back(ip);
            }
            EXPECT_EQ(known, now.hosts) << &before - cases << " to " << &now - cases;
        }
    }
}

TEST(InterfaceUpdates, SubInterfacesGoDownWithTheirMainInterface)
{
    constexpr uint32_t COUNT = 200;
    Device device;
    Wire down;
    down.U32(0).U32(0);  // the state, and an index that is none
    // The list names 200 interfaces in one notification, and none of them may be left out.
    for (uint32_t i = 0; i < COUNT; i++) {
        down.U32(device.AddInterface({.address = ""}).ifIndex);
    }
    // Created last and missing from the list, so it must stay up. This shows that the component
    // goes by the list and doesn't take down everything.
    const Port other = device.AddInterface();
    device.interfaces.Notify({.type = ARP_IFM_KEY_SPREAD, .vrId = 0xFFFFFFFF}, ARP_IFM_ATTR_SPREAD, down);
    board::Run();
    uint32_t stillUp = 0;
    // Relies on the device numbering its interfaces from 1 in the order of their creation.
    for (uint32_t ifIndex = 1; ifIndex <= COUNT; ifIndex++) {
        stillUp += Find(device, ifIndex)->IfStatus != 0;
    }
    EXPECT_EQ(stillUp, 0u);
    EXPECT_TRUE(Find(device, other.ifIndex)->IfStatus & ARP_IF_PROTOCOL_UP);
}

/// The hosts behind a port may have moved to another one: they are asked again, or forgotten at once where the
/// spanning tree wants it.
TEST(InterfaceUpdates, AFlushProbesTheHostsBehindItsPorts)
{
    constexpr uint32_t ALL_PORTS = 0xFFFFFFFF;
    constexpr uint16_t VLAN = 10;
    constexpr uint8_t BY_DELETION = 1, BY_ASKING = 2;
    enum Fate { STAYS, IS_ASKED, GOES };
    // 98 and 99 are ports behind which the host isn't. The first case puts 99 before the right
    // port, and the third puts it after ALL_PORTS, so the place in the list must not matter.
    const struct {
        const char *what;
        uint8_t convergence;
        bool ignored;
        std::vector<uint32_t> ports;  // 0: that of the host
        Fate fate;
    } cases[] = {
        {"its port", BY_ASKING, false, {99, 0}, IS_ASKED},
        {"other ports", BY_ASKING, false, {99, 98}, STAYS},
        {"all ports", BY_ASKING, false, {ALL_PORTS, 99}, IS_ASKED},
        {"its port, to be forgotten", BY_DELETION, false, {0}, GOES},
        {"all ports, to be forgotten", BY_DELETION, false, {ALL_PORTS}, GOES},
        {"its port, while topology changes are ignored", BY_ASKING, true, {0}, STAYS},
    };
    for (const auto &test : cases) {
        // A new device for each case, because the mode of convergence and a forgotten host would
        // otherwise carry over.
        Device device;
        Port vlanIf = device.AddInterface({.address = "192.0.2.1/24", .phyType = ARP_IF_VLANIF});
        const uint32_t port = device.AddInterface({.address = ""}).ifIndex;
        const InterfaceManager::Key vlan = {.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN};
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
        // The last field packs the VLAN from bit 4 upwards, the forwarding state from bit 1 and a
        // flag in bit 0; VLAN 10 alone contributes 160.
        device.interfaces.Notify(vlan, ARP_IFM_ATTR_PV_MEMBER,
                                 Wire().U32(port).U16(0).U16(VLAN << 4 | ARP_PV_FORWARDING << 1 | 1));
        // The request teaches the component the host. VLAN and port are written into the packet
        // before it is processed, since a flush that names a port can find the host only if the
        // entry knows where it came in.
        board::Packet &request = vlanIf.Queue(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        request.Common().vlanOrBdId = VLAN;
        request.info[MBUF_INFO_LINK].U32(20, port);
        // Gets everything that learning the host sets off out of the way, and shows that the entry
        // lasts. Packets up to here are dropped before the flush.
        device.Pass(60s);
        ASSERT_TRUE(device.Entry("192.0.2.7")) << test.what;
        device.Run([&](ARP_COMP_CB *ctx) {
            // Set after the host is learnt, so the two settings act on nothing but the flush.
            ARP_VR_SetConvergeMode(0, test.convergence, ctx);
            ARP_VR_GetVrNode(0, ctx)->topoChgDisable = test.ignored;
        });
        vlanIf.TakeSent();

        Wire flushed;
        for (const uint32_t told : test.ports) {
            flushed.U32(told ? told : port);
        }
        device.interfaces.Notify(vlan, ARP_IFM_ATTR_VLAN_FLUSH, flushed);
        device.Pass(1s);
        // The missing entry is looked at first: a host that is gone counts as GOES even if packets
        // were sent. With the entry still there, any packet since the flush means that the host
        // was asked.
        const Fate fate = !device.Entry("192.0.2.7") ? GOES : vlanIf.TakeSent().empty() ? STAYS : IS_ASKED;
        EXPECT_EQ(fate, test.fate) << test.what;
        device.ExpectCleanEnd();
    }
}

}  // namespace
