// A neighbour that forges whatever it can, for hours, against what guards a network. ARP_TEST_SEED repeats a siege.

#include "access/user_items.h"
#include "bridge_domain.h"
#include "chance.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "security/guards.h"

namespace {

using namespace lab;
using board::Record;

// Floods a device with random forged ARP packets and checks after every step that no real host was
// displaced. The first siege takes each guard in turn on an interface and compares the ARP entries
// of HOSTS with those from before the attack, while the living hosts go on talking and answering.
// The second draws combinations of features around an inspected VLAN or bridge domain, and looks
// for forged MACs both in the packets that leave and in the device's own entries. Both take their
// packets from Forge, and their choices from one seeded source of chance.
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"};
const Host HOSTS[] = {
    {"192.0.2.10", "02:00:00:00:00:10"}, {"192.0.2.11", "02:00:00:00:00:11"}, {"192.0.2.12", "02:00:00:00:00:12"}};
// Own address, the three hosts, an address outside their range, an unused neighbour, and the two
// extremes that no host may have.
const char *const ADDRESSES[] = {"192.0.2.1",   "192.0.2.10", "192.0.2.11", "192.0.2.12",
                                 "203.0.113.5", "192.0.2.99", "0.0.0.0",    "255.255.255.255"};
const char *const FORGED_MACS[] = {"02:00:00:00:00:66", "02:00:00:00:00:67"};
// MACs that no ordinary neighbour sends from: the device's own, none, broadcast, a multicast one
// and a virtual router's.
const char *const ODD_MACS[] = {"02:00:00:00:00:01", NO_MAC, BROADCAST, "01:00:5e:00:00:01", "00:00:5e:00:01:07"};

class Siege : public testing::Test, public Chance {
protected:
    Siege() : Chance(Seed()) {}

    template <class Value, size_t N>
    const Value &Any(const Value (&values)[N])
    {
        return values[Below(N)];
    }

    // Builds a request or a reply, as 1 + Below(2) gives operation 1 or 2. The Ethernet source is
    // a forged MAC even when the ARP sender is an odd one, so the two may disagree.
    Packet Forge(bool withOddMacs)
    {
        const char *mac = withOddMacs && Sometimes(2) ? Any(ODD_MACS) : Any(FORGED_MACS);
        Packet packet{.operation = static_cast<uint16_t>(1 + Below(2)),
                      .sender = {Any(ADDRESSES), mac},
                      .target = {Any(ADDRESSES), Sometimes(2) ? OWN.mac : NO_MAC}};
        // With equal addresses the packet becomes a gratuitous ARP, which announces the sender
        // instead of asking for somebody.
        packet.target.ip = Sometimes(4) ? packet.sender.ip : packet.target.ip;
        packet.from = Any(FORGED_MACS);
        packet.to = Sometimes(2) ? OWN.mac : BROADCAST;
        return packet;
    }

    // Gives one word for each of HOSTS, in their order, so that two states can be compared as
    // strings. An entry still being resolved counts as none, since it has no MAC to rely on.
    static std::string Known(Device &device)
    {
        std::string known;
        for (const Host &host : HOSTS) {
            const ARP_TBL_ENTRY *entry = device.Entry(host.ip);
            known += entry && !ARP_ENTRY_IsIncomplete(entry) ? Text(entry->MacAddr) + " " : "none ";
        }
        return known;
    }
};

TEST_F(Siege, TakesNoAddressOfALivingHostWhereEntriesAreHeld)
{
    std::vector<Guard> guards(std::begin(GUARDS), std::end(GUARDS));
    guards.push_back(KEEPS_MACS);
    for (const Guard &guard : guards) {
        Device device;
        Port port = device.AddInterface();
        // The hosts are learned before the guard is switched on, so the siege tries to change
        // entries that already exist.
        for (const Host &host : HOSTS) {
            port.Receive(Request(host, OWN.ip));
        }
        Device::Pass(2min);
        const std::string known = Known(device);
        device.Management().Set(ARP_SETTING_IF_SECURITY, guard.On(port.ifIndex));
        // Plays the living hosts: each answers requests for its address that are broadcast or sent
        // to its own MAC. Without this, a device that checks an entry would find the host silent
        // and could rightly give it up.
        const auto answer = [&] {
            for (const Packet &packet : port.TakeSent()) {
                for (const Host &host : HOSTS) {
                    if (packet.operation == 1 && packet.target.ip == host.ip &&
                        (packet.to == BROADCAST || packet.to == host.mac)) {
                        port.Receive(Reply(host, OWN));
                    }
                }
            }
        };
        for (int second = 0; second < 2000; second++) {
            // Between none and three forged packets come each second.
            for (int packets = Below(4); packets > 0; packets--) {
                port.Receive(Forge(true));
            }
            // Takes what the forged packets caused out of the queue, so that the count below sees
            // just the answer to the honest request.
            answer();
            const Host &host = Any(HOSTS);
            port.Receive(Request(host, OWN.ip));
            const std::vector<Packet> sent = port.TakeSent();
            // Exactly one reply: the guard may neither starve an honest host nor answer it twice.
            ASSERT_EQ(std::count(sent.begin(), sent.end(), Reply(OWN, host)), 1) << guard.name;
            Device::Pass(1s);
            // Requests that the passing second brought are answered before the entries are
            // compared.
            answer();
            ASSERT_EQ(Known(device), known) << guard.name << " at " << second;
        }
    }
}

/// HOSTS sit behind ports 101 to 103 of an inspected VLAN or bridge domain, the neighbour behind 104.
TEST_F(Siege, GetsNothingThroughAnInspectionWhateverElseIsOn)
{
    constexpr uint16_t VLAN = 10;
    for (int number = 0; number < 60; number++) {
        // The number is handed over before anything is drawn, and a failure prints it, so a bad
        // round can be told from the others.
        Begin(static_cast<uint32_t>(number));
        Bridge device{0, {}};
        const bool isDomain = Sometimes(2);
        uint32_t gateway = 0;
        if (isDomain) {
            // Everything but the inspection is left to chance, as it is what must hold in each
            // combination.
            device.Set({.l2Proxy = Sometimes(2),
                        .suppress = Sometimes(2),
                        .gatewayProxy = Sometimes(2),
                        .discard = Sometimes(2),
                        .inspection = 1});
            device.BindVni();
            gateway = Sometimes(2) ? device.AddGateway().ifIndex : 0;
        } else {
            device.Management().Create(
                ARP_SETTING_INSPECTION,
                settings::Inspection{.vlan = VLAN, .dropsUnknown = true, .asksOnlyTheHost = Below(2) != 0});
            if (Sometimes(2)) {
                device.Management().Set(ARP_SETTING_FAST_REPLY_VLAN, Record(24).U16(4, VLAN).U32(12, Below(2)));
            }
            if (Sometimes(2)) {
                device.Management().Create(ARP_SETTING_EVN_VLANS,
                                           Record(524).U32(4, 7).U8(12 + VLAN / 8, 1 << VLAN % 8));
                device.Management().Create(ARP_SETTING_EVN_HOSTS, Record(16).U32(4, Below(2)).U32(8, 240));
            }
            if (Sometimes(3)) {
                device.Management().Set(ARP_SETTING_MFF_VLAN, Record(32).U16(4, VLAN).U32(28, Ip(OWN.ip)));
            }
        }
        for (uint32_t port = 101; port <= 104; port++) {
            isDomain ? device.AddMember(port) : device.interfaces.JoinVlan(port, VLAN, ARP_PV_FORWARDING);
        }
        // Makes the hosts known as users at ports 101 to 103, so the inspection has bindings to
        // compare with. A domain takes them as a message written field by field, a VLAN as a
        // filled struct.
        for (uint32_t i = 0; i < std::size(HOSTS); i++) {
            const ARP_MAC mac = Mac(HOSTS[i].mac);
            Wire inDomain = Wire().U32(0).Raw({mac.byte, mac.byte + 6}).U16(0).U32(BD).U32(0).U32(Ip(HOSTS[i].ip));
            inDomain.U16(1).U16(0).U16(37).U16(12).U32(0).U32(0).U32(0);
            const ARP_EUM_USER_ITEM inVlan{.mac = mac, .ifIndex = 101 + i, .peVid = VLAN, .ipAddr = Ip(HOSTS[i].ip)};
            device.Run([&](ARP_COMP_CB *ctx) {
                return isDomain ? ARP_USER_ProcAddBdUsrMsg({inDomain.data(), inDomain.size()}, ctx)
                                : ARP_USER_AddOrRenewDynL2Usr(&inVlan, 1, ctx);
            });
        }
        for (int step = 0; step < 60; step++) {
            // Half of the numbers stand for honest hosts: 1 is HOSTS[1] at port 102, while 4 lies
            // past the array and means a forged packet at port 104.
            const int host = Below(2 * std::size(HOSTS));
            const bool isForged = host >= static_cast<int>(std::size(HOSTS));
            Packet packet = Forge(false);
            // An honest host replaces the ARP sender alone; the frame still comes from a forged
            // MAC.
            packet.sender = isForged ? packet.sender : HOSTS[host];
            const uint32_t port = isForged ? 104 : static_cast<uint32_t>(101 + host);
            if (isDomain) {
                device.Say(port, packet, gateway);
            } else {
                // The VLAN has to be written into the queued packet before the board runs and
                // takes it.
                Port(device, port).Queue(packet).Common().vlanOrBdId = VLAN;
                board::Run();
            }
            for (const board::Packet &sent : device.Part<board::Packets>().TakeSent()) {
                // Offset 8 is where an ARP packet for Ethernet holds its sender MAC, so this looks
                // at the claim and not at the frame.
                const std::string mac = Text(WireReader(sent.data.data(), sent.data.size()).Mac(8));
                ASSERT_EQ(std::count(std::begin(FORGED_MACS), std::end(FORGED_MACS), mac), 0) << number << packet;
            }
            // None of HOSTS has a MAC with this ending, so a match means that a forged one got
            // into an entry.
            ASSERT_EQ(Known(device).find(":66"), std::string::npos) << number << packet;
            ASSERT_EQ(Known(device).find(":67"), std::string::npos) << number << packet;
        }
    }
}

}  // namespace
