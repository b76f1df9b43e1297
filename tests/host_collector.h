#pragma once

#include <map>

#include "bridge_domain.h"
#include "frame/wire.h"

/// The host-route service as far as it collects hosts: it asks a device to register as producer, then for all its
/// hosts, and keeps what it is told, as a careful one would. A gap in the numbers makes it ask for all hosts anew.
class HostCollector {
public:
    explicit HostCollector(lab::Device &device, uint32_t pid = lab::Device::Pid(ARP_COMP_TYPE_VSTM));

    /// Runs its part of the exchange from the start until it has all hosts.
    void Start();
    /// Loses all that it has, and is away until it starts again.
    void Crash();

    void RequestSmoothing();
    void RequestVerification();

    /// Asks again when nobody told it all hosts yet.
    void Repeat();

    /// One block of a type: a request of its own, or with the flag an answer.
    void Send(uint8_t type, uint8_t flags = 0, uint16_t result = 0);

    /// How it calls a host: "192.0.2.7", and "192.0.2.7 in 5" in a VPN.
    static std::string Name(uint32_t ip, uint32_t vrfIndex);

    /// Its copy: the value of the last item told of a host.
    std::map<std::string, board::Bytes> hosts;

    /// The ends of the addresses it knows: ".1 .7".
    std::string Known() const;

    /// Messages since the last call, without the device's acknowledgements.
    struct Note {
        uint8_t type;
        uint32_t number = 0;
        int hosts = 0;
        bool operator==(const Note &) const = default;
    };
    std::vector<Note> TakeNotes()
    {
        return std::exchange(notes, {});
    }

    bool answers = true;
    uint32_t gaps = 0;  // noticed

    /// How often a message arrives, on either way.
    std::function<int()> arrivals = [] { return 1; };

    board::Endpoint &endpoint;

private:
    void Take(const board::Message &message);
    void TakeHosts(WireReader block);
    bool IsNext(uint32_t &expected, uint32_t number);

    bool isAnswered = false;
    uint32_t nextReal = 1, nextBatch = 1;
    std::map<std::string, board::Bytes> stale;  // not told since the batch began
    std::vector<Note> notes;
};

std::ostream &operator<<(std::ostream &out, const HostCollector::Note &note);
