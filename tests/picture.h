// How a device looks from outside, as text: a line a fact, sorted, so that two devices can be compared, or one at two
// times.
//
//     const lab::Picture before = lab::LookAt(device);
//     ...                                                        // something that should leave no trace
//     EXPECT_EQ(lab::Compare(before, lab::LookAt(device), {"partner ", "WorkIfIndex"}), "");
//
// What partners and the standby hold, and what the device answers on the wire, is added by name:
//
//     picture.Add("standby", lab::LookAt(standby));
//     picture.Add("engine", lab::LookAt(engine));
//     picture.Add("wire", lab::Ask(port, {"192.0.2.7", "02:00:00:00:00:07"}, {"192.0.2.1", "198.51.100.9"}));
//
// Counters, times, histories, and ids and numbers of chance are no part of it. story.h finds the few steps of a life
// that make two pictures differ.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "engine.h"
#include "host_collector.h"
#include "lab.h"
#include "user_manager.h"

namespace lab {

struct Picture : std::multiset<std::string> {
    /// Takes the facts of another one, each with this name before it.
    void Add(const std::string &name, const Picture &other);
};

/// All displays and table queries. What can be shown is found in the device's settings and its interface manager.
Picture LookAt(Device &device);

/// What partners have been told.
Picture LookAt(const Engine &engine);
Picture LookAt(const UserManager &users);
Picture LookAt(const HostCollector &collector);

/// What a host hears that asks for each of these addresses. The device may learn it by that. `speak` is for hosts
/// behind a port of a VLAN or bridge domain; others speak on the interface itself.
Picture Ask(Port port, const Host &host, const std::vector<std::string> &addresses,
            const std::function<void(const Packet &)> &speak = {});

/// The facts that only one of them has: "- " the first, "+ " the second. Those that contain one of these texts are left
/// out.
std::string Compare(const Picture &first, const Picture &second, const std::vector<std::string> &leftOut = {});

}  // namespace lab
