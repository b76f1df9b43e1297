#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "device.h"
#include "mbuf_board.h"

struct nlmsghdr;

namespace host {

/// Moves the program into a network namespace of its own, with an empty network. False when the machine refuses.
bool EnterOwnNetwork();

/// The device's interfaces on Linux ones: ARP frames go both ways in batches, and the device hears when a link or its
/// MAC changes.
class Cables {
public:
    /// All that can fail here throws what a person can read.
    explicit Cables(Device &device);
    ~Cables();
    Cables(const Cables &) = delete;
    Cables &operator=(const Cables &) = delete;

    /// Puts an address, "192.0.2.1/24", or one more, on a Linux interface, "eth0", or on a sub-interface of it that
    /// ends a VLAN or a VLAN in a VLAN, "eth0.100" or "eth0.200.30". Gives the device's index of it.
    uint32_t Add(const std::string &name, const std::string &address);

    /// What an interface was added as: only for what Add gave.
    const std::string &Name(uint32_t ifIndex) const;

    /// Constructs the component and puts it to work. The state of the links is known then.
    void Start();

    /// Lets the device run until the condition holds, or the time is over: then it gives false.
    bool RunUntil(const std::function<bool()> &condition, std::chrono::milliseconds time);

    /// Sees every ARP packet that comes in and goes out.
    std::function<void(const uint8_t *arp, bool goesOut)> onPacket;

    /// Hears that a link is "up", "down" or "gone", the first time too. One that is gone is served again when it
    /// returns.
    std::function<void(const std::string &name, const char *state)> onLink;

private:
    class Line;
    struct Port;
    struct Tags {
        uint16_t outer = 0, inner = 0;  // VLANs; 0: none
        auto operator<=>(const Tags &) const = default;
    };

    uint32_t AddPort(Line &line, Tags tags);
    void Write(const board::Packet &packet);
    void Follow();
    void FollowLink(const nlmsghdr *message);

    Device &device;
    board::Packets &packets;
    int changes = -1;  // socket that tells of links
    std::map<std::string, std::unique_ptr<Line>> lines;
    std::map<uint32_t, Port> ports;  // by the device's index
};

}  // namespace host
