#pragma once

#include <map>
#include <memory>

#include "bridge_domain.h"
#include "frame/wire.h"
#include "host_collector.h"

/// The host-route service as far as it tells a device of hosts elsewhere: it takes the device as a consumer, tells a VR
/// that subscribes all hosts in a batch, and then what changes. It repeats only what it is told to.
class HostDistributor {
public:
    explicit HostDistributor(lab::Device &device, uint32_t pid = lab::Device::Pid(ARP_COMP_TYPE_VSTM));

    /// A host behind another device's tunnel end, as its item has it.
    struct Told {
        std::string mac;
        uint32_t bdId = BD, vni = VNI;
        std::string vtep = "198.51.100.2";  // or 16 bytes in hexadecimal digits
        uint8_t kind = ARP_HOST_REMOTE, learnt = 0;
        board::Bytes inner = {}, behind = {};  // paths in the item, and in one of its own behind it
        bool operator==(const Told &) const = default;
    };
    /// A path for `behind`: ARP_HOST_CONTROL or ARP_HOST_REDIRECT.
    static lab::Wire OutPath(uint8_t kind);
    static lab::Wire Item(uint16_t type, const std::string &ip, const Told &told);

    /// Changes what it knows, and tells it.
    void Tell(const std::string &ip, const Told &told);
    void Withdraw(const std::string &ip);

    /// Goes and comes back; the second forgets who has subscribed.
    void Crash();
    void Start();

    /// Sends again what the device should have answered.
    void Repeat();

    /// One block, with the VR 0 in the extended head when it is a data message.
    void Send(uint8_t type, uint32_t number, const board::Bytes &items = {});
    void Answer(const board::Message &request);

    std::map<std::string, Told> hosts;
    int hostsAnUpdate = 2;

    /// The messages it got since the last call, by type: an answer has 100 more.
    std::vector<int> TakeTypes()
    {
        return std::exchange(types, {});
    }

    /// What it does not answer.
    std::set<int> silent;

    /// How often a message arrives, on either way.
    std::function<int()> arrivals = [] { return 1; };

    board::Endpoint &endpoint;
    enum { IDLE, BEGINS, ENDS } batch = IDLE;
    uint32_t real = 0, update = 0;  // the last numbers
    bool isSubscribed = false;

private:
    void Take(const board::Message &message);
    void BeginBatch();
    void SendAll();
    void SendChange(uint16_t itemType, const std::string &ip, const Told &told);

    std::vector<int> types;
};

/// Lets the service that collects a device's hosts also tell it of others, as one process.
std::unique_ptr<HostDistributor> DistributeToo(HostCollector &collector, lab::Device &device);
