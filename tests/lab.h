#pragma once

// A device on a table: the component on the local platform, with a clock that moves when told, partners that remember
// what they were sent, an interface manager and wires.
//
//     lab::Device device;
//     lab::Port port = device.AddInterface({.address = "192.0.2.1/24", .mac = "02:00:00:00:00:01"});
//     port.Receive(lab::Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
//     EXPECT_EQ(port.TakeSent(), ...);
//     device.Pass(20min);
//
// Several devices live side by side and share the clock.

#include <gtest/gtest.h>

#include <chrono>
#include <ostream>
#include <string>

#include "cmf_board.h"
#include "context.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "frame/arp_bas_partner.h"
#include "haf_board.h"
#include "host/device.h"
#include "host/settings.h"
#include "mbuf_board.h"
#include "ssp_board.h"
#include "table/arp_bas_table.h"

namespace lab {

using namespace std::chrono_literals;
using host::ETHERNET_LINK, host::DOUBLE_TAG_LINK, host::TAG_LINK;
using host::InterfaceManager, host::Plan, host::Wire;
namespace settings = host::settings;

/// Addresses as people write them: "192.0.2.1" and "02:00:00:00:00:01".
uint32_t Ip(const std::string &text);
ARP_MAC Mac(const std::string &text);
std::string Text(const ARP_MAC &mac);

struct Host {
    std::string ip, mac;
    bool operator==(const Host &) const = default;
};

constexpr const char *BROADCAST = "ff:ff:ff:ff:ff:ff";
constexpr const char *NO_MAC = "00:00:00:00:00:00";

/// An ARP packet as it travels, with the Ethernet addresses and tags around it.
struct Packet {
    uint16_t operation = 1;  // 1 request, 2 reply
    Host sender{"0.0.0.0", NO_MAC}, target{"0.0.0.0", NO_MAC};
    std::string from, to = BROADCAST;  // Ethernet addresses; `from` empty: the sender's
    uint16_t outerVlan = 0, innerVlan = 0;

    board::Bytes Bytes() const;

    const std::string &Source() const
    {
        return from.empty() ? sender.mac : from;
    }

    bool operator==(const Packet &other) const
    {
        return Bytes() == other.Bytes() && Source() == other.Source() && to == other.to &&
               outerVlan == other.outerVlan && innerVlan == other.innerVlan;
    }
};

Packet Request(const Host &from, const std::string &asks);
Packet Reply(const Host &from, const Host &to);
Packet Gratuitous(const Host &from);
std::ostream &operator<<(std::ostream &out, const Packet &packet);

class Device;

/// One layer-3 interface and the wire in it.
class Port {
public:
    Port(Device &device, uint32_t ifIndex) : ifIndex(ifIndex), device(&device) {}

    void Receive(const Packet &packet);
    /// Puts a packet into the next batch; until then its buffer may be changed.
    board::Packet &Queue(const Packet &packet);
    /// Takes out what left by this interface, oldest first.
    std::vector<Packet> TakeSent();

    void Up();
    void Down();

    uint32_t ifIndex;

private:
    Device *device;
};

struct Interface {
    std::string address = "192.0.2.1/24";  // empty: none
    std::string mac = "02:00:00:00:00:01";
    uint8_t phyType = 1;   // ARP_IF_PHY_TYPE
    uint32_t ifIndex = 0;  // 0: the next free one
    uint32_t vrId = 0, vrfIndex = 0;
    bool up = true;
};

class Device : public host::Device {
public:
    explicit Device(Plan plan = {});

    /// Deploys, constructs and starts the component; what was configured before is replayed.
    void Start(board::Role role = board::PRIMARY);

    Port AddInterface(const Interface &interface = {});

    board::Journal &Journal()
    {
        return Part<board::Journal>();
    }

    /// Lets time pass for every device.
    static void Pass(std::chrono::milliseconds time)
    {
        board::Advance(static_cast<uint64_t>(time.count()));
    }

    /// Runs a step as if the platform had called the component.
    template <class Step>
    auto Run(Step step)
    {
        const board::Inside inside(*this);
        return step(Context());
    }

    /// What the table holds for an address, or null.
    const ARP_TBL_ENTRY *Entry(const std::string &ip);

    /// The pages of a display command, until it has no more to show.
    std::vector<std::string> Show(ARP_INNER_DATA_PROC command, std::vector<std::string> arguments = {});

    /// Destroys the component and expects that nothing was left or went wrong.
    void ExpectCleanEnd();

private:
    friend class Port;

    std::vector<board::Packet> sent;  // not taken yet
};

}  // namespace lab
