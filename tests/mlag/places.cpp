// Hosts that answer, wherever they sit: after any change of links both devices must have them where they really are.

#include <map>

#include "chance.h"
#include "mlag/pair.h"

namespace {

using namespace lab;

struct Site : Chance {
    explicit Site(uint32_t seed) : Chance(seed)
    {
        devices[0].other = &devices[1];
        devices[1].other = &devices[0];
        using settings::ProductItem;
        for (DomainDevice &device : devices) {
            device.Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = ProductItem::PEER_RATE, .value = 10});
            device.Open();
        }
        for (int i = 10; i < 34; i++) {
            const std::string number = std::to_string(i);
            hosts.push_back({{"192.0.2." + number, "02:00:00:00:01:" + number}, i % 3});
            hosts.push_back({{"198.51.100." + number, "02:00:00:00:02:" + number}, BOTH, true});
        }
        Live(10s);
    }

    static constexpr int BOTH = 2;

    struct Guest {
        Host host;
        int where;  // at one of the devices alone, or behind the M-LAG of both
        bool isInDomain = false;
    };

    /// The port through which a device reaches a host now; 0: none.
    uint32_t PortOf(const Guest &guest, int device) const
    {
        const DomainDevice &here = devices[device];
        const bool isLinkedHere = guest.where == BOTH ? here.localUp : guest.where == device;
        const bool isLinkedThere = guest.where == BOTH ? here.peerUp : guest.where != device;
        if (isLinkedHere) {
            return guest.where != BOTH ? MlagDevice::OWN_PORT : guest.isInDomain ? here.member : MlagDevice::MLAG_PORT;
        }
        return isLinkedThere && here.peerLinkUp ? MlagDevice::PEER_LINK : 0;
    }

    /// A host's frame passes a device, whose engine tells when the MAC has moved.
    void SeeMac(const Guest &guest, int device)
    {
        constexpr uint16_t MAC_MOVED = 28;
        const uint32_t port = PortOf(guest, device);
        if (!guest.isInDomain && port != 0 && std::exchange(macs[device][guest.host.mac], port) != port) {
            const ARP_MAC mac = Mac(guest.host.mac);
            const Wire moved = Wire().U32(Ip(guest.host.ip)).Raw({mac.byte, mac.byte + 6}).U16(MlagDevice::VLAN);
            devices[device].Notice(MAC_MOVED, Wire(moved).U32(0).U32(port));
            board::Run();
        }
    }

    /// A packet of a host arrives at a device, if it can.
    void Arrive(const Guest &guest, int device, const Packet &packet)
    {
        const uint32_t port = PortOf(guest, device);
        SeeMac(guest, device);
        if (port == MlagDevice::PEER_LINK) {
            SeeMac(guest, 1 - device);
        }
        if (port != 0 && guest.isInDomain) {
            devices[device].HearInDomain(packet, port);
        } else if (port != 0) {
            devices[device].Hear(port, packet);
        }
    }

    /// Time passes, and hosts answer those who ask for them.
    void Live(std::chrono::seconds time)
    {
        for (; time > 0s; time -= 1s) {
            Device::Pass(1s);
            for (int device : {0, 1}) {
                for (Port *port : {&devices[device].vlanIf, &devices[device].gateway}) {
                    for (const Packet &sent : port->TakeSent()) {
                        for (const Guest &guest : hosts) {
                            if (sent.operation == ARP_OP_REQUEST && sent.target.ip == guest.host.ip) {
                                Arrive(guest, device, Reply(guest.host, sent.sender));
                            }
                        }
                    }
                }
            }
        }
    }

    // ---- what may happen

    void Speak()
    {
        Live(1s);  // changes right after each other are held back
        Speak(hosts[Below(static_cast<int>(hosts.size()))], Below(2));
    }

    /// A host asks for the gateway: at this device if it can choose.
    void Speak(const Guest &guest, int device)
    {
        if (guest.where != BOTH) {
            device = guest.where;
        } else if (!devices[device].localUp) {
            device = 1 - device;
        }
        const DomainDevice &gateway = devices[device];
        if (PortOf(guest, device) != MlagDevice::PEER_LINK) {
            Arrive(guest, device, Request(guest.host, guest.isInDomain ? gateway.ip : gateway.address.ip));
        }
    }

    /// A host is plugged in elsewhere and says so, often while the devices tell each other all they know.
    void Move()
    {
        if (Sometimes(2)) {
            SetPair(false);
            SetPair(true);
        }
        Guest &guest = hosts[2 * static_cast<size_t>(Below(24))];  // in the VLAN
        const int before = std::exchange(guest.where, Below(3));
        if (PortOf(guest, 0) == 0 && PortOf(guest, 1) == 0) {
            guest.where = before;
        }
        Device::Pass(std::chrono::milliseconds(1000 + Below(2000)));  // changes right after each other are held back
        Speak(guest, Below(2));
    }

    /// The interface managers and the component between the devices tell of the links in any order.
    void SetLinks(bool first, bool second, bool areManagersFirst)
    {
        const bool up[] = {first, second};
        const auto tellManagers = [&](bool isTheirTurn) {
            for (int device = 0; device < 2 && isTheirTurn; device++) {
                devices[device].interfaces.JoinVlan(MlagDevice::MLAG_PORT, MlagDevice::VLAN,
                                                    up[device] ? ARP_PV_FORWARDING : ARP_PV_DOWN);
                devices[device].SetMember(up[device]);
            }
        };
        tellManagers(areManagersFirst);
        devices[0].SetLinks(first, second);
        devices[1].SetLinks(second, first);
        tellManagers(!areManagersFirst);
    }

    /// Both links fail for so short that the devices hear of it when it is over.
    void Flicker()
    {
        devices[0].Flicker();
        devices[1].Flicker();
    }

    /// The M-LAG gets another number while some hosts have just spoken: on one device after the other, but at once while
    /// a link is down, as no batch follows then.
    void Renumber()
    {
        for (int i = Below(5); i > 0; i--) {
            Speak(hosts[Below(static_cast<int>(hosts.size()))], Below(2));
        }
        const uint32_t number = 1 + Below(3);
        const int first = Below(2);
        devices[first].SetMlag(number);
        if (devices[0].localUp && devices[1].localUp) {
            Live(std::chrono::seconds(Below(3)));
        }
        devices[1 - first].SetMlag(number);
        Live(10s);
    }

    void SetPeerLink(bool up)
    {
        for (DomainDevice &device : devices) {
            for (const uint16_t vlanId : {MlagDevice::VLAN, DomainDevice::TAG}) {
                device.interfaces.JoinVlan(MlagDevice::PEER_LINK, vlanId, up ? ARP_PV_FORWARDING : ARP_PV_DOWN);
            }
            device.SetPeerLink(up);
        }
    }

    void SetPair(bool on)
    {
        for (DomainDevice &device : devices) {
            device.loses = 0;
            device.SetPair(on);
        }
    }

    void Restart()
    {
        MlagDevice &device = devices[Below(2)];
        device.Dfs().Leave();
        board::Run();
        Live(std::chrono::seconds(Below(10)));
        device.Dfs().Return();
        device.Open();
    }

    void Step()
    {
        static constexpr struct {
            int weight;
            void (*step)(Site &site);
        } EVENTS[] = {
            {40, [](Site &site) { site.Speak(); }},
            {20,
             [](Site &site) {
                 site.Live(std::chrono::seconds(site.Sometimes(20) ? site.Below(1500) : site.Below(10)));
             }},
            {15, [](Site &site) { site.Move(); }},
            {4, [](Site &site) { site.SetLinks(site.Sometimes(2), site.Sometimes(2), site.Sometimes(2)); }},
            {2, [](Site &site) { site.Flicker(); }},
            {2, [](Site &site) { site.Renumber(); }},
            {2, [](Site &site) { site.SetPeerLink(site.Sometimes(2)); }},
            {2, [](Site &site) { site.SetPair(site.Sometimes(2)); }},
            {2, [](Site &site) { site.devices[site.Below(2)].loses = site.Below(5); }},
            {1, [](Site &site) { site.Restart(); }},
        };
        Draw(EVENTS).step(*this);
    }

    /// Hosts that a device looks for in a wrong place though it could reach them, or that only one of both knows.
    std::string Misplaced(bool bothKnow)
    {
        std::string text;
        for (const Guest &guest : hosts) {
            std::string places[2];
            for (const int device : {0, 1}) {
                places[device] = devices[device].Place(guest.host);
                const uint32_t port = PortOf(guest, device);
                const std::string right = port == MlagDevice::PEER_LINK ? "peer link" : std::to_string(port);
                if (port != 0 && places[device] != "none" && places[device] != right) {
                    text += guest.host.ip + " at " + places[device] + ", not " + right + "; ";
                }
            }
            if (bothKnow && (places[0] == "none") != (places[1] == "none")) {
                text += guest.host.ip + " at " + places[0] + " and " + places[1] + "; ";
            }
        }
        return text;
    }

    const DomainKind kind = static_cast<DomainKind>(Below(3));
    DomainDevice devices[2] = {{kind, "1", 10}, {kind, "2", 30, {.place = {.pid = 0x08590011, .cid = 0x08590012}}}};
    std::vector<Guest> hosts;
    std::map<std::string, uint32_t> macs[2];  // the port of each MAC
};

TEST(Hosts, AreFoundWhenTheLinksOfTheirMlagSwap)
{
    for (const bool areManagersFirst : {true, false}) {
        Site site(1);
        for (const Site::Guest &guest : site.hosts) {
            site.Speak(guest, 0);
        }
        site.SetLinks(false, true, areManagersFirst);
        site.Live(10s);
        site.SetLinks(true, false, areManagersFirst);
        site.Live(10s);
        EXPECT_EQ(site.Misplaced(true), "") << areManagersFirst;
    }
}

TEST(Hosts, AreFoundWhereTheyWentWhileThePeerLinkWasDown)
{
    for (const int from : {0, 1}) {
        Site site(1);
        Site::Guest &guest = site.hosts[0];
        for (const int where : {from, 1 - from}) {
            guest.where = where;
            site.Speak(guest, where);
            site.Live(10s);
            site.SetPeerLink(where != from);
        }
        site.Live(20s);
        EXPECT_EQ(site.Misplaced(true), "") << from;
    }
}

TEST(Hosts, AreFoundWhereTheyWentWhileTheTablesWerePushed)
{
    for (const int from : {0, 1}) {
        Site site(1);
        for (const Site::Guest &guest : site.hosts) {
            site.Speak(guest, 0);
        }
        site.SetPair(false);
        site.SetPair(true);
        site.Live(2s);
        Site::Guest &guest = site.hosts[0];
        for (const int where : {from, 1 - from}) {  // the first place waits behind the table when the second is told
            guest.where = where;
            Device::Pass(1100ms);
            site.Speak(guest, where);
        }
        site.Live(20s);
        EXPECT_EQ(site.Misplaced(true), "") << from;
    }
}

TEST(Hosts, AreWhereTheyAreWhateverHappensToTheLinks)
{
    Site site(Seed());
    for (uint32_t step = 1; step <= Setting("ARP_TEST_STEPS", 200); step++) {
        site.Step();
        if (step % 10 == 0) {
            site.SetPair(true);
            site.Live(60s);  // until nobody is asked any more who can't answer
            ASSERT_EQ(site.Misplaced(false), "") << step;
        }
        if (step % 50 == 0) {
            site.SetLinks(true, true, step % 100 == 0);
            site.SetPeerLink(true);
            site.Live(10s);
            ASSERT_EQ(site.Misplaced(true), "") << step;
        }
    }
    for (DomainDevice &device : site.devices) {
        device.ExpectCleanEnd();
    }
}

}  // namespace
