// A device restarts again and again, and much changes before it is back. Whenever it comes to rest, the warm-restart
// store holds its hosts and no others. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it longer.

#include <set>

#include "backup/arp_bas_bim.h"
#include "backup/arp_cor_bim.h"
#include "bookkeeping.h"
#include "chance.h"
#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "qmb_board.h"

namespace {

using namespace lab;

// Names the product item that Change sets to 0, 40 or 80.
constexpr uint32_t BLACK_HOLE_TIME = 0x08B28003;
constexpr uint16_t VLANS[] = {10, 20};
// Interfaces 11 and 12 belong to VLANs 10 and 20; 13 and 14 stand on their own.
constexpr uint32_t FIRST_PORT = 1, PORTS = 2, FIRST_IF = 11, IFS = 4;  // the first ones belong to the VLANs
// Numbered 2 to 21, since 1 is the interface's own address.
constexpr int HOSTS = 20;                                              // on each interface

std::string IpOf(uint32_t ifIndex, int host)
{
    return "10." + std::to_string(ifIndex) + ".0." + std::to_string(host);
}

/// Hosts as a line each: type, address, interface, port, VLAN and MAC.
using Hosts = std::set<std::string>;

std::string Line(uint32_t ifIndex, uint32_t ipAddr, uint8_t type, const ARP_MAC &mac, uint32_t port, uint32_t vlanId)
{
    std::string line = std::to_string(type) + " " + ARP_IpText(ipAddr).text;
    for (const uint32_t number : {ifIndex, port, vlanId}) {
        line += " " + std::to_string(number);
    }
    return line + " " + Text(mac);
}

Hosts Known(ARP_COMP_CB *ctx)
{
    Hosts hosts;
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
            // Learnt entries count if the device itself would store them; static ones count in any
            // case.
            if (ARP_BIM_IsNeedWrite(entry) || entry.key.ArpType == ARP_TBL_TYPE_STATIC) {
                hosts.insert(Line(ifnet.IfIndex, entry.key.IpAddr, entry.key.ArpType, entry.MacAddr, entry.WorkIfIndex,
                                  entry.BridgeID));
            }
        }
    }
    return hosts;
}

/// Entries have no timers while they wait for their interfaces.
std::string Check(ARP_COMP_CB *ctx)
{
    const std::string wrong = CheckBookkeeping(ctx);
    // Excuses this one complaint, and only during that wait; any other is passed on.
    return ARP_BIM_IsBlackHole(ctx) && wrong.ends_with("would never age") ? "" : wrong;
}

class Life : Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        for (uint32_t port = FIRST_PORT; port < FIRST_PORT + PORTS; port++) {
            device.AddInterface({.address = "", .ifIndex = port});
            for (const uint16_t vlanId : VLANS) {
                // The ports are in their VLANs before the VLAN interfaces are made on top of them.
                device.interfaces.JoinVlan(port, vlanId, ARP_PV_FORWARDING);
            }
        }
        for (uint32_t ifIndex = FIRST_IF; ifIndex < FIRST_IF + IFS; ifIndex++) {
            AddLayer3(ifIndex);
        }
        Subscribe();
    }

    void Step()
    {
        // The weights add up to 690, so a restart comes about once in 23 steps and a rest once in
        // 69.
        constexpr struct {
            int weight;
            const char *what;
            void (Life::*happens)();
        } EVENTS[] = {
            {400, "hosts are heard", &Life::Hear},    {150, "time passes", &Life::Pass},
            {60, "something changes", &Life::Change}, {20, "the forwarding engine crashes", &Life::Crash},
            {20, "flow control", &Life::ControlFlow}, {30, "the device restarts", &Life::Restart},
            {10, "all rests", &Life::Rest},
        };
        const auto &event = Draw(EVENTS);
        // Set before the event happens, so that a failure within it can be told by its name.
        last = event.what;
        (this->*event.happens)();
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    std::string last;  // what happened

private:
    uint32_t AnyIf()
    {
        return FIRST_IF + Below(IFS);
    }

    void AddLayer3(uint32_t ifIndex)
    {
        // Interface 11 gives 0 and takes VLAN 10, 12 gives 1 and takes VLAN 20; higher numbers
        // have no VLAN.
        const uint32_t number = ifIndex - FIRST_IF;
        const bool isVlanIf = number < std::size(VLANS);
        device.AddInterface({.address = IpOf(ifIndex, 1) + "/24",
                             .phyType = isVlanIf ? uint8_t{ARP_IF_VLANIF} : uint8_t{1},
                             .ifIndex = ifIndex});
        if (isVlanIf) {
            device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = ifIndex, .vlan = VLANS[number]});
        }
    }

    void Subscribe()
    {
        // Has to be repeated after each crash or restart of the engine, as Crash and Restart do.
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
    }

    void Hear()
    {
        const uint32_t ifIndex = AnyIf();
        // One to five packets, all on the same interface.
        for (int i = Below(5); i >= 0; i--) {
            // Only four MACs, 2 to 5, for twenty hosts, so an address heard again often has a new
            // one.
            const auto mac = static_cast<uint8_t>(2 + Below(4));
            const Host host = {IpOf(ifIndex, 2 + Below(HOSTS)), Text({{2, 0, 0, 0, 0, mac}})};
            board::Packet &packet = Port(device, ifIndex).Queue(Request(host, IpOf(ifIndex, 1)));
            if (ifIndex < FIRST_IF + std::size(VLANS)) {
                packet.Common().vlanOrBdId = VLANS[ifIndex - FIRST_IF];
                // The port follows from the MAC: even ones are at port 1, odd ones at port 2. A
                // new MAC can therefore move a host to the other port.
                packet.info[MBUF_INFO_LINK].U32(20, FIRST_PORT + mac % PORTS);
            }
            board::Run();
        }
    }

    void Pass()
    {
        // Mostly a few seconds, now and then up to 25 minutes, in which entries can age.
        device.Pass(std::chrono::seconds(Sometimes(10) ? Below(1500) : Below(8)));
    }

    // Restart also calls this while the device is down, so the change must work without a running
    // device.
    void Change()
    {
        const uint32_t ifIndex = AnyIf(), port = FIRST_PORT + Below(PORTS);
        const uint16_t vlanId = VLANS[Below(std::size(VLANS))];
        const auto mac = static_cast<uint8_t>(2 + Below(4));
        // Drawn from the same addresses that Hear uses, so a static host often meets a learnt one.
        // An ifIndex of 0 names no interface.
        const board::Record entry = settings::StaticHost{.ip = Ip(IpOf(ifIndex, 2 + Below(HOSTS))),
                                                         .mac = {{2, 0, 0, 0, 0, mac}},
                                                         .ifIndex = Sometimes(3) ? ifIndex : 0};
        switch (Below(8)) {
        case 0:
            device.interfaces.LeaveVlan(port, vlanId);
            break;
        case 1:
            device.interfaces.JoinVlan(port, vlanId, ARP_PV_FORWARDING);
            break;
        case 2:
            Port(device, ifIndex).Down();
            break;
        case 3:
            Port(device, ifIndex).Up();
            break;
        case 4:
            // The interface goes and a new one with the same index and address takes its place;
            // hosts of the old one must not return.
            device.Management().Delete(ARP_SETTING_INTERFACE, board::Record().U32(0, ifIndex));
            device.interfaces.Forget(ifIndex);
            AddLayer3(ifIndex);
            break;
        case 5:
            device.Management().Create(ARP_SETTING_STATIC_HOST, entry);
            break;
        case 6:
            device.Management().Delete(ARP_SETTING_STATIC_HOST, entry);
            break;
        default:
            device.Management().Create(ARP_SETTING_PRODUCT_ITEM,
                                       board::Record().U32(0, BLACK_HOLE_TIME).U32(4, uint32_t{40} * Below(3)));
        }
        board::Run();
    }

    void Crash()
    {
        engine.Crash();
        // Hosts are heard and time passes while the engine is away, so it has to catch up after it
        // returns.
        Hear();
        Pass();
        engine.Return();
        Subscribe();
    }

    void ControlFlow()
    {
        // Stays as drawn until this event comes again, so other events also meet a busy engine.
        engine.endpoint->SetFlowControl(Sometimes(2));
        board::Run();
    }

    void Restart()
    {
        // With 0 the hosts must come back exactly; otherwise only the comparison in Rest decides.
        const int changes = Below(4);
        for (uint32_t ifIndex = FIRST_IF; changes == 0 && ifIndex < FIRST_IF + IFS; ifIndex++) {
            // Hosts behind an interface that is down might not survive, which would spoil the
            // exact comparison.
            Port(device, ifIndex).Up();
        }
        // Time for pending changes to reach the store before the device goes.
        device.Pass(1s);
        const Hosts before = device.Run(Known);
        device.Destroy();
        for (int i = changes; i > 0; i--) {
            Change();
        }
        // Five records at a time stretch the return, so that the changes below fall into the
        // middle of it.
        device.Part<board::WarmStore>().recordsAtOnce = 5;
        EXPECT_EQ(device.Begin(), 0u);
        for (int i = changes; i > 0; i--) {  // more, before all hosts are back
            device.Pass(std::chrono::milliseconds(Below(5)));
            Change();
        }
        device.Pass(3s);
        device.OpenReceivePipe();
        if (changes == 0) {
            EXPECT_EQ(device.Run(Known), before);
        }
        Hear();
        engine.Restart();
        Subscribe();
    }

    void Rest()
    {
        const bool isLong = Sometimes(3);  // and hosts are silent
        // Three hours without a packet are enough for learnt hosts to age out; eight seconds only
        // let pending writes finish.
        device.Pass(isLong ? 3h : 8s);
        const Hosts known = device.Run(Known);
        Hosts stored;
        for (const auto &[key, value] : device.Part<board::WarmStore>().tables[ARP_BIM_TABLE].records) {
            // The key holds the interface at 0 and the address at 4; the value holds the MAC at 0,
            // the port at 8, the type at 28 and the VLAN at 52.
            WireReader place(key.data(), key.size()), host(value.data(), value.size());
            stored.insert(Line(place.U32(0), place.U32(4), host.U8(28), host.Mac(0), host.U32(8), host.U32(52)));
        }
        // Equal sets mean both that no host is missing from the store and that none is left in it
        // that the device has dropped.
        EXPECT_EQ(stored, known);
        for (const std::string &host : known) {
            // After the long silence no host of type 2 may be left, in the table or, by the check
            // above, in the store.
            EXPECT_FALSE(isLong && host.starts_with("2 ")) << host;
        }
    }

    // Declared after device because it is built from it.
    Engine engine{device};
};

TEST(WarmLife, NoHostIsLostOrComesBackFromThePast)
{
    LiveThrough<Life>(1'000, Check);
}

}  // namespace
