#pragma once

#include <set>

#include "lab.h"

namespace lab {

/// User management: it lets hosts into the network and pushes what it knows of users. It repeats nothing by itself.
class UserManager {
public:
    explicit UserManager(Device &device, uint32_t pid = Device::Pid(ARP_COMP_TYPE_EUM));

    /// Registers, takes its interfaces into its care, pushes its users and asks for all hosts.
    void Start();
    /// Loses the hosts that it has heard of, and is away until it starts again.
    void Crash();

    /// Takes an interface into its care or leaves it: its hosts must be authorised, or show which gateway they use.
    enum Service : uint16_t { AUTHORISES = 1, DETECTS = 39, BRIDGE_DOMAIN = 94 };
    void Serve(Service service, uint32_t ifIndex, bool on = true);
    /// Asks to hear of all hosts: because it has just started, or to compare.
    void RequestSmoothing();
    void RequestVerification();
    /// Sends a host away.
    void Expel(const std::string &ip);

    /// Pushes all users anew, and tells a single change.
    void Push();
    void Tell(const Wire &item);

    /// Asks again for what was not answered.
    void Repeat();

    std::vector<Wire> users;  // items
    std::function<bool(const std::string &ip)> admits = [](auto &) { return true; };

    /// Who is in the network, as far as it has heard.
    std::set<std::string> hosts;
    std::map<std::string, uint32_t> interfaceOf;  // by host

    /// Notices since the last call, by their kind: 4 and 5 begin and end a smoothing, 7 and 8 a verification.
    std::vector<uint16_t> TakeNotices()
    {
        return std::exchange(notices, {});
    }

    /// How often a message arrives, on either way.
    std::function<int()> arrivals = [] { return 1; };
    bool answers = true;
    uint32_t gaps = 0;  // it was told of

    /// Any message: type, number and items.
    void Send(uint8_t type, uint32_t number = 0, const board::Bytes &items = {}, uint8_t flags = 0);

    board::Endpoint &endpoint;

private:
    void Take(const board::Message &message);
    void TakeReport(const board::Message &message);
    void Ask(uint8_t type, uint32_t number = 0, const board::Bytes &items = {});

    struct Question {
        uint8_t type;
        uint32_t number;
        board::Bytes items;
        bool operator==(const Question &) const = default;
    };
    std::vector<Question> unanswered;
    std::map<std::pair<uint16_t, uint32_t>, bool> services;
    std::vector<uint16_t> notices;
    std::set<std::string> stale;  // not reported since the smoothing began
    uint32_t lastChange = 0;
};

}  // namespace lab
