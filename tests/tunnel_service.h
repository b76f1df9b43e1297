#pragma once

#include <array>

#include "lab.h"

namespace lab {

/// The end of a tunnel: an IPv4 address, or the last byte of 2001:db8::.
struct TunnelEnd {
    TunnelEnd(const char *ip) : TunnelEnd(std::string(ip)) {}
    TunnelEnd(const std::string &ip);
    explicit TunnelEnd(uint8_t last) : isIpv6(true), bytes{0x20, 0x01, 0x0D, 0xB8}
    {
        bytes[15] = last;
    }

    bool isIpv6 = false;
    std::array<uint8_t, 16> bytes{};  // of an IPv4 address the first four
};

struct Tunnel {
    TunnelEnd from, to;
    std::set<uint32_t> vnis = {};
    bool up = true;
    uint32_t id = 77, vrId = 0, vrfIndex = 0;
};

/// The service that makes the tunnels of a VR. It tells them all to who subscribes, and then each change.
class TunnelService {
public:
    explicit TunnelService(Device &device, uint32_t pid = Device::Pid(ARP_COMP_TYPE_NVO3));

    /// Loses a message that it had numbered, restarts with what it has now, says nothing more.
    void LoseChange()
    {
        lastChange++;
    }
    void Restart();
    bool answers = true;

    /// Changes what is there and tells it, unless nobody subscribed yet.
    void Add(const Tunnel &tunnel);
    void Remove(const Tunnel &tunnel);
    void RemoveVni(const Tunnel &tunnel, uint32_t vni);
    std::vector<Tunnel> tunnels;

    /// Any block: type, number and items.
    static Wire Block(uint8_t type, uint32_t number = 0, const board::Bytes &items = {});
    void Send(const board::Bytes &blocks);
    static Wire TunnelItem(const Tunnel &tunnel, uint16_t type = 56);
    static Wire VniItem(const Tunnel &tunnel, uint32_t vni, uint16_t type = 61);

    board::Endpoint &endpoint;

private:
    void Take(const board::Message &message);
    void Tell(const board::Bytes &items);
    void TellAll();

    bool subscribed = false;
    uint32_t lastChange = 0, lastBatch = 100;
};

}  // namespace lab
