#pragma once

// Collects the performance metrics of a component, as the platform's management does it.
//
//     auto &metrics = arp.Part<board::Metrics>();
//     for (const auto &[node, sample] : metrics.Collect()) { sample.U32(0); }
//     metrics.Read(551, "Ethernet1").values[2001];

#include "cmf_board.h"
#include "pm.h"

namespace board {

class Metrics {
public:
    explicit Metrics(Instance &instance);

    /// One sample of each forwarding-engine node. Asks by timer message, so the component must hand those over.
    std::vector<std::pair<uint32_t, Record>> Collect();

    /// The counters of an object of a registered class, by attribute. A static class has one object without a name.
    struct Reading {
        uint32_t result;
        std::map<uint32_t, uint32_t> values;
    };
    Reading Read(uint32_t classId, const std::string &object = {}, uint32_t vrId = 0);
    std::vector<std::string> Objects(uint32_t classId);

    bool supportsCounters = true;  // else the component counts nothing for the classes that Read() knows
    uint32_t role = 0;             // as the component told it

private:
    Instance &instance;
};

}  // namespace board
