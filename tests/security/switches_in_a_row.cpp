// Switches in a row share a VLAN and its services. Whichever those are: every question is answered, packets don't
// multiply on their way, and none leaves towards the one whose MAC it comes from: switches there would send his packets
// here.

#include <deque>

#include "chance.h"
#include "switch.h"

namespace {

using namespace lab;

// Each service is one bit and ALL is their sum, so counting from 0 to ALL runs through every
// combination.
enum Service { FAST_REPLY = 1, FORCED_FORWARDING = 2, EVN = 4, STEERING = 8, INSPECTION = 16, ALL = 31 };

constexpr int SWITCHES = 3, REPLY = 2;
constexpr uint32_t DOWN = 13, UP = 14;  // ports towards the first switch and the last one

Host Numbered(int number)
{
    return {"192.0.2." + std::to_string(number), Text({{2, 0, 0, 0, 0, static_cast<uint8_t>(number)}})};
}

struct Station {
    Host host;
    int at;  // a switch
    uint32_t port;

    // On its own switch a station is behind its own port alone. Seen from another switch it is
    // behind UP or DOWN, by the side it sits on: a station at switch 0 is behind DOWN of switch 2.
    bool IsBehind(int otherSwitch, uint32_t otherPort) const
    {
        return at == otherSwitch ? port == otherPort : otherPort == (at > otherSwitch ? UP : DOWN);
    }
};

class Row : Chance {
public:
    Row(uint32_t seed, int services) : Chance(seed)
    {
        Begin(services);
        for (int at = 0; at < SWITCHES; at++) {
            Configure(switches.emplace_back(), services);
            stations.push_back({Numbered(11 + at), at, 11});
            stations.push_back({Numbered(21 + at), at, 12});
        }
        stations.push_back({gateway, SWITCHES - 1, UP});
        stations.push_back({Numbered(5), SWITCHES - 1, UP});
        // Each station speaks once, so that the switches have heard of it before the first step.
        // The gateway asks for its own address, which Leave does not let it answer.
        for (const Station &station : stations) {
            Say(station, Request(station.host, gateway.ip));
        }
        Pass(6s);
    }

    void Step()
    {
        Station &one = stations[Below(stations.size())], &other = stations[Below(stations.size())];
        if (Sometimes(4)) {
            Pass(std::chrono::seconds(Below(60)));
        } else if (one.port == other.port && one.at == other.at) {
            return;  // they hear each other
        } else if (one.port != UP && other.port != UP && Sometimes(4)) {
            // Only the hosts change places; switch and port belong to the place. Both then
            // announce themselves, since the switches have heard them at their old ports. Stations
            // on UP are left out, so the gateway never moves.
            std::swap(one.host, other.host);
            Say(one, Gratuitous(one.host));
            Say(other, Gratuitous(other.host));
        } else {
            answers = 0;
            Say(one, Request(one.host, other.host.ip));
            // Say returns when its packets have run their course, so the count is complete. The
            // bound of 4 has room for one answer from each of the three switches and one from the
            // host.
            EXPECT_TRUE(answers > 0 && answers <= SWITCHES + 1)
                << answers << " answers when " << one.host.ip << " asks for " << other.host.ip;
        }
    }

private:
    void Configure(Switch &device, int services)
    {
        constexpr uint16_t VLAN = Switch::VLAN;
        board::Management &management = device.Management();
        management.Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = VLAN,
                                                                       .dropsUnknown = (services & INSPECTION) != 0,
                                                                       .asksOnlyTheHost = (services & STEERING) != 0});
        if (services & FAST_REPLY) {
            management.Create(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN).U32(16, 900));
        }
        if (services & FORCED_FORWARDING) {
            management.Create(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN).U32(12, 1).U32(28, Ip(gateway.ip)));
        }
        if (services & EVN) {
            management.Create(ARP_SETTING_EVN_HOSTS, board::Record(16).U32(8, 240));
            // The VLANs are a bit map from byte 12 on: 4096 bits fill the other 512 bytes. VLAN
            // 10, for example, would be bit 2 of byte 13.
            management.Create(ARP_SETTING_EVN_VLANS, board::Record(524).U32(4, 1).U8(12 + VLAN / 8, 1 << VLAN % 8));
        }
        device.JoinPorts();
        for (uint32_t port = Switch::FIRST_PORT; port <= Switch::LAST_PORT; port++) {
            management.Create(ARP_SETTING_TRUSTED_PORT, board::Record(12).U32(0, port).U32(8, 1));
            management.Create(ARP_SETTING_MFF_PORT, board::Record(12).U32(0, port).U32(8, port >= DOWN));
        }
    }

    // Timers may send with nothing coming in, so each switch is emptied afterwards. Port 0 is
    // where PassOn finds floods and not a link, so no link is spared. These packets draw on what
    // the last Say left of packetsLeft.
    void Pass(std::chrono::seconds time)
    {
        Device::Pass(time);
        for (int at = 0; at < SWITCHES; at++) {
            PassOn(at, 0);
        }
    }

    void Say(const Station &station, const Packet &packet)
    {
        packetsLeft = 500;
        Receive(station.at, station.port, packet);
    }

    // Receive, PassOn and Leave call each other until nothing more is sent. The 500th packet after
    // a Say fails the test and goes no further; later ones make the count negative, which drops
    // them without another failure.
    void Receive(int at, uint32_t port, const Packet &packet)
    {
        EXPECT_NE(--packetsLeft, 0) << "they multiply";
        if (packetsLeft > 0) {
            Port(switches[at], port).Queue(packet).Common().vlanOrBdId = Switch::VLAN;
            board::Run();
            PassOn(at, port);
        }
    }

    /// Brings what a switch has sent to where it goes; floods spare the port that they came by.
    void PassOn(int at, uint32_t inPort)
    {
        // Taken out before anything is delivered: a station's reply can come back into this switch
        // from within the loop, and the floods it causes must spare another port.
        const std::vector<Packet> floods = Port(switches[at], 0).TakeSent();
        for (uint32_t port = Switch::FIRST_PORT; port <= Switch::LAST_PORT; port++) {
            for (const Packet &packet : Port(switches[at], port).TakeSent()) {
                Leave(at, port, packet);
            }
            for (const Packet &packet : floods) {
                port == inPort ? void() : Leave(at, port, packet);
            }
        }
    }

    void Leave(int at, uint32_t port, const Packet &packet)
    {
        for (const Station &station : stations) {
            EXPECT_FALSE(packet.from == station.host.mac && station.IsBehind(at, port)) << at << ":" << port << packet;
            // A packet that has a station's address as both sender and target, like a gratuitous
            // one, is no question to that station.
            const bool isForIt = packet.target.ip == station.host.ip && packet.sender.ip != station.host.ip;
            if (!isForIt || station.at != at || station.port != port) {
                continue;
            }
            if (packet.operation == REPLY) {
                answers++;
            } else {
                Receive(at, port, Reply(station.host, packet.sender));
            }
        }
        // SWITCHES stands for no neighbour. Ports of stations get it, and the ends of the row give
        // -1 or 3, so one range check drops them all.
        const int next = port == UP ? at + 1 : port == DOWN ? at - 1 : SWITCHES;
        if (next >= 0 && next < SWITCHES) {
            Receive(next, port == UP ? DOWN : UP, packet);
        }
    }

    const Host gateway = Numbered(1);
    std::deque<Switch> switches;
    std::vector<Station> stations;
    int answers = 0, packetsLeft = 0;
};

TEST(SwitchesInARow, AnswerEverybodyAndMisleadNobody)
{
    // Of 32 combinations 23 are run: EVN alone is left out, and so are the 8 that have both
    // FAST_REPLY and FORCED_FORWARDING.
    for (int services = 0; services <= ALL && !HasFailure(); services++) {
        constexpr int ODD = FAST_REPLY | FORCED_FORWARDING;  // the one holds on to where users of the other sat first
        if (services == EVN || (services & ODD) == ODD) {    // alone, an EVN leaves replies to the hardware
            continue;
        }
        SCOPED_TRACE("services " + std::to_string(services));
        Row row(Seed(), services);
        for (uint32_t step = Setting("ARP_TEST_STEPS", 40); step > 0 && !HasFailure(); step--) {
            row.Step();
        }
    }
}

}  // namespace
