// What the gateways of bridge domains tell forwarding engines of hosts behind other devices.

#include <array>

#include "bookkeeping.h"
#include "chance.h"
#include "engine.h"
#include "host_distributor.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "story.h"
#include "tunnel_service.h"

namespace {

using namespace lab;
using Told = HostDistributor::Told;

// The four kinds share one range of numbers but travel in different fields: Behind() wraps 1 and 3
// in an out path, puts 2 into learnt, and sets neither for 0.
constexpr uint8_t PLAIN = 0, CONTROL = 1, REDIRECT = 3, LEARNT_FAR = 2;
constexpr uint32_t GATEWAY = 40;
const std::string FIRST_END = "198.51.100.1", SECOND_END = "198.51.100.9", NONE = "0.0.0.0";
const std::string HOST = "192.0.2.7";

// A domain that equals a default one counts as absent, as there is no flag for that. One that has
// nothing but a VNI is therefore gone as soon as it loses it, and Change() sends the deletion.
struct Domain {
    bool suppresses = false;
    uint32_t vni = 0;
    std::string source = NONE;  // of its tunnels alone
    bool operator==(const Domain &) const = default;
};

/// All that decides what a gateway has of hosts behind other devices.
struct Surroundings {
    std::string source = NONE;
    std::array<Domain, 2> domains{};  // BD and the next
    uint32_t served = 0;              // by the gateway; 0: none
    bool isUp = true, controls = true, redirects = false;
    // Keyed by address: a host told again replaces what was told before, also when it has moved to
    // the other domain.
    std::map<std::string, Told> hosts;
    std::vector<Tunnel> tunnels;
};

// bdId stays 0 here; the random changes fill it in for some hosts, so that both forms are told.
Told Behind(const std::string &vtep, uint8_t kind, uint32_t vni = VNI)
{
    return {.mac = "02:00:00:00:00:07",
            .bdId = 0,
            .vni = vni,
            .vtep = vtep,
            .learnt = kind == LEARNT_FAR ? LEARNT_FAR : uint8_t{0},
            .behind = kind == CONTROL || kind == REDIRECT ? HostDistributor::OutPath(kind) : Wire()};
}

std::ostream &operator<<(std::ostream &out, const Surroundings &now)
{
    out << "\n  ends at " << now.source << ", gateway of " << now.served << (now.isUp ? "" : ", down")
        << (now.controls ? "" : ", no control entries") << (now.redirects ? ", redirects" : "");
    for (const Domain &domain : now.domains) {
        out << "\n  " << (domain.suppresses ? "domain" : "no domain") << ", VNI " << domain.vni << ", ends at "
            << domain.source;
    }
    // The kind is the last byte of the out path if there is one, otherwise learnt. The unary plus
    // makes the whole expression an int; a bare byte would be printed as a character.
    for (const auto &[ip, told] : now.hosts) {
        out << "\n  " << ip << " in " << told.bdId << " or " << told.vni << " behind " << told.vtep << ", kind "
            << (told.behind.empty() ? told.learnt : +told.behind.back());
    }
    for (const Tunnel &tunnel : now.tunnels) {
        out << "\n  tunnel from " << +tunnel.from.bytes[3] << " to " << +tunnel.to.bytes[3] << " for";
        for (const uint32_t vni : tunnel.vnis) {
            out << " " << vni;
        }
    }
    return out;
}

/// A device whose surroundings change one by one.
struct Site : Device {
    // Become() sends only what differs from now, so the device has to start where default
    // surroundings say it is. That is why Switch() is called here once, after the interface that
    // it names was added.
    Site()
        : Device({.partners = {ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_FES}}),
          service(*this),
          tunnels(*this),
          engine(*this)
    {
        AddInterface({.phyType = ARP_IF_VBDIF, .ifIndex = GATEWAY});
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
        service.Start();
        Pass(1s);
        Switch();
    }

    // Both switches travel in one record, so a change of either sends both.
    void Switch()
    {
        Management().Set(
            ARP_SETTING_IF_ARP,
            settings::IfArp{.ifIndex = GATEWAY, .controlEntries = now.controls, .redirectEntries = now.redirects});
    }

    // Sends the differences between two surroundings in a fixed order. A binding that ends goes
    // before the domains change, and a new one comes after them: a domain deleted in the same step
    // has lost its gateway by then, and a new domain is configured before it gets one.
    void Become(const Surroundings &next)
    {
        // now is replaced first because Switch() reads its values from it.
        const Surroundings before = std::exchange(now, next);
        if (before.source != next.source) {
            Management().Set(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip(next.source)});
        }
        if (before.controls != next.controls || before.redirects != next.redirects) {
            Switch();
        }
        if (before.isUp != next.isUp) {
            interfaces.SetState(GATEWAY, next.isUp);
        }
        const auto binding = [](uint32_t domain) { return board::Record(12).U32(0, GATEWAY).U32(4, domain); };
        // Only a gateway that ends up without a domain is unbound. One that moves from BD to BD +
        // 1 gets a single Set further down and no Delete.
        if (before.served != 0 && next.served == 0) {
            Management().Delete(ARP_SETTING_DOMAIN_GATEWAY, binding(before.served));
        }
        for (uint32_t i = 0; i < next.domains.size(); i++) {
            Change(BD + i, before.domains[i], next.domains[i]);
        }
        if (next.served != 0 && before.served != next.served) {
            Management().Set(ARP_SETTING_DOMAIN_GATEWAY, binding(next.served));
        }
        // All tunnels go and come back in each step, even when only a host has changed, so the
        // entries also have to be right after that.
        for (const Tunnel &tunnel : before.tunnels) {
            tunnels.Remove(tunnel);
        }
        for (const Tunnel &tunnel : next.tunnels) {
            tunnels.Add(tunnel);
        }
        // A host that gets another VNI or domain is withdrawn before it is told again. One that
        // only changes its tunnel end or its kind is told over the old news.
        for (const auto &[ip, told] : before.hosts) {
            const auto still = next.hosts.find(ip);
            if (still == next.hosts.end() || still->second.vni != told.vni || still->second.bdId != told.bdId) {
                service.Withdraw(ip);
            }
        }
        for (const auto &[ip, told] : next.hosts) {
            if (const auto known = before.hosts.find(ip); known == before.hosts.end() || known->second != told) {
                service.Tell(ip, told);
            }
        }
    }

    void Change(uint32_t id, const Domain &before, const Domain &next)
    {
        if (before == next) {
            return;
        }
        const board::Record domain = board::Record(31).U32(4, id);
        // Nothing returns here: after the deletion, a domain also gets the deletes for the
        // suppression and the VNI that it had.
        if (next == Domain{}) {
            Management().Delete(ARP_SETTING_DOMAIN_DELETION, board::Record(8).U32(0, id));
        }
        if (next.suppresses) {
            Management().Set(ARP_SETTING_DOMAIN, board::Record(domain).U32(12, 1));
        } else if (before.suppresses) {
            Management().Delete(ARP_SETTING_DOMAIN, domain);
        }
        const board::Record vni = board::Record(22).U32(0, id);
        if (next.vni != 0) {
            Management().Set(ARP_SETTING_DOMAIN_VNI, board::Record(vni).U32(8, next.vni).U32(18, Ip(next.source)));
        } else if (before.vni != 0) {
            Management().Delete(ARP_SETTING_DOMAIN_VNI, board::Record(vni).U32(8, before.vni));
        }
    }

    /// What the engine has: ".7 from .1 to .2 in 5010".
    std::set<std::string> Known()
    {
        // Gives delayed work time to reach the engine before its table is read.
        Pass(1min);
        const auto end = [](uint32_t ip) { return "." + std::to_string(ip & 0xFF); };
        std::set<std::string> known;
        for (const auto &[key, value] : engine.tables[ARP_FES_DATA_ARP]) {
            HostReader entry(value.data(), value.size());
            // Only the host, the tunnel ends and the VNI are compared. Entries that differ in
            // nothing else fall together in the set.
            known.insert(end(entry.U32(0)) + " from " + end(entry.U32(72)) + " to " + end(entry.U32(76)) + " in " +
                         std::to_string(entry.U32(64)));
        }
        return known;
    }

    Surroundings now;
    HostDistributor service;
    TunnelService tunnels;
    Engine engine;
};

/// Surroundings that change at random.
struct Changes : Chance {
    explicit Changes(uint32_t seed) : Chance(seed) {}

    // There are no hosts yet, they come with the changes. Both tunnels carry the VNIs of both
    // domains from the start.
    static Surroundings First()
    {
        return {.source = FIRST_END,
                .domains = {Domain{true, VNI}, Domain{true, VNI + 1}},
                .served = BD,
                .tunnels = {{FIRST_END, "198.51.100.2", {VNI, VNI + 1}}, {FIRST_END, "198.51.100.3", {VNI, VNI + 1}}}};
    }

    void Change(Surroundings &next)
    {
        const int which = Below(2);
        Domain &domain = next.domains[which];
        // There are only three addresses, .7 to .9, so that hosts are often told again or
        // withdrawn while they are known.
        const std::string ip = "192.0.2." + std::to_string(7 + Below(3));
        const struct {
            int weight;
            const char *name;
            std::function<void()> happens;
        } events[] = {
            {1, "our tunnel end changes",
             [&] {
                 next.source = std::array{NONE, FIRST_END, SECOND_END}[Below(3)];
             }},
            {4, "a domain is configured",
             [&] {
                 domain.suppresses = true;
                 // The numbers of the two domains never meet: the first gets VNI or VNI + 2, the
                 // second VNI + 1 or VNI + 3.
                 domain.vni = domain.vni ? domain.vni : VNI + which;
             }},
            {2, "it gets a VNI", [&] { domain.vni = VNI + which + 2 * Sometimes(5); }},
            {1, "it gets a tunnel end of its own",
             [&] {
                 domain.vni = VNI + which;
                 domain.source = Sometimes(2) ? SECOND_END : NONE;
             }},
            {1, "it loses its VNI", [&] { domain.vni = 0, domain.source = NONE; }},
            {1, "it is deleted",
             [&] {
                 domain = {};
                 // Clears the binding along with the domain, so that Become() unbinds the gateway
                 // before it deletes the domain.
                 next.served = next.served == BD + which ? 0 : next.served;
             }},
            {2, "the gateway moves", [&] { next.served = domain.suppresses && !Sometimes(5) ? BD + which : 0; }},
            {2, "the gateway goes up or down", [&] { next.isUp = !Sometimes(4); }},
            {2, "control entries are switched", [&] { next.controls = !Sometimes(4); }},
            {1, "redirect entries are switched", [&] { next.redirects = !next.redirects; }},
            {12, "a host is told",
             [&] {
                 const uint8_t kinds[] = {PLAIN, CONTROL, CONTROL, REDIRECT, LEARNT_FAR};
                 // The VNI is VNI + which even while the domain has another one or none, so hosts
                 // are also told for a VNI that their domain lacks.
                 next.hosts[ip] = Behind("198.51.100." + std::to_string(2 + Below(2)), kinds[Below(5)], VNI + which);
                 next.hosts[ip].bdId = Sometimes(2) ? BD + which : 0;
             }},
            {2, "a host is withdrawn", [&] { next.hosts.erase(ip); }},
            {2, "tunnels change",
             [&] {
                 next.tunnels.clear();
                 for (const std::string &from : {FIRST_END, SECOND_END}) {
                     for (const char *to : {"198.51.100.2", "198.51.100.3"}) {
                         if (!Sometimes(8)) {
                             // Each tunnel carries either VNI + 2 or VNI + 3, so a domain with the
                             // other number may find no tunnel for it.
                             next.tunnels.push_back({from, to, {VNI, VNI + 1, VNI + 2 + Below(2)}});
                         }
                     }
                 }
             }},
        };
        Draw(events).happens();
    }
};

// One device lives through the story, another goes to its last surroundings in one step. Entries
// that only the first one's engine has come back with "-", those that only the second one's has
// with "+"; an empty text means that they agree.
std::string Differences(const std::vector<Surroundings> &story)
{
    Site device, fresh;
    for (const Surroundings &next : story) {
        device.Become(next);
    }
    // Taken from the device and not from the story, so that an empty story works too: both devices
    // then have the default surroundings.
    fresh.Become(device.now);
    std::string text;
    const std::set<std::string> lived = device.Known(), afresh = fresh.Known();
    for (const std::string &entry : lived) {
        text += afresh.contains(entry) ? "" : "- " + entry + "\n";
    }
    for (const std::string &entry : afresh) {
        text += lived.contains(entry) ? "" : "+ " + entry + "\n";
    }
    text += device.Run(CheckBookkeeping);
    device.ExpectCleanEnd();
    return text;
}

/// Whatever came first, and whatever was there before: engines know what a device that starts now would tell them.
TEST(Gateways, LeadToRemoteHostsWhereTheyAreNow)
{
    // With 1000 steps these are 50 lives of 20 changes, each with a seed of its own.
    for (uint32_t life = 0; life < Setting("ARP_TEST_STEPS", 1000) / 20; life++) {
        Changes changes(Seed() + life);
        std::vector<Surroundings> story = {changes.First()};
        for (int step = 0; step < 20; step++) {
            Surroundings next = story.back();
            changes.Change(next);
            story.push_back(next);
        }
        // The seed printed is that of this life: a run that starts with it meets the same life
        // first.
        ASSERT_EQ(ShortestFailure(story, Differences), "") << "seed " << Seed() + life;
    }
}

}  // namespace
