/*
 * Sends bursts of ARP requests and misses at a device whose rates are configured through its
 * management, and checks how many get through. Bursts take no time, so each falls into one window
 * of about a second, and tests let time pass before they measure again. Answers measures from
 * outside, by the replies to requests, while Passes puts events straight to the suppression for
 * one rule and source. The last test draws random settings and compares what passes before and
 * after a restart, so a rate may not depend on the order in which settings arrived.
 */
#include <algorithm>

#include "lab.h"
#include "management/setting_classes.h"
#include "rates.h"
#include "statistics/logs.h"
#include "story.h"
#include "table/arp_bas_vr.h"

namespace {

using board::Record;
using lab::Device, lab::Host, lab::Port;
using namespace std::chrono_literals;

const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};
constexpr uint32_t PACKETS = 1, MISSES = 2, NO_GROUP = 0xFFFFFFFF;
constexpr uint32_t TARGETS = 1, SOURCES = 2, MACS = 4;  // keys

// Operation 2 is an ARP reply, so the result is the number of requests that weren't held back.
// Taking the packets empties the port for the next burst.
size_t Answers(Port &port, const Host &from, int requests)
{
    for (int i = 0; i < requests; i++) {
        port.Receive(lab::Request(from, "192.0.2.1"));
    }
    const std::vector<lab::Packet> sent = port.TakeSent();
    return std::ranges::count(sent, 2, &lab::Packet::operation);
}

// The rate holds for packets unless the caller overwrites offset 0 with MISSES, as the group at
// offset 36 can be overwritten too.
Record AllSources(uint32_t type, uint32_t limit, uint32_t device = 0)
{
    return Record().U32(0, PACKETS).U32(4, type).U32(8, limit).U32(36, NO_GROUP).U32(44, device);
}

TEST(Rates, HoldWhatTheyWereConfiguredFor)
{
    const struct {
        const char *what;
        uint32_t kind;
        Record record;
        size_t fromHost, fromOther;
    } cases[] = {
        {"one address", ARP_SETTING_ADDRESS_RATE,
         Record().U32(0, PACKETS).U32(4, lab::Ip(HOST.ip)).U32(8, 0xFFFFFFFF).U32(12, 10).U32(16, 0), 10, 15},
        {"one ARP_SETTING_MAC_RATE", ARP_SETTING_MAC_RATE,
         Record().U32(0, PACKETS).Raw(4, {2, 0, 0, 0, 0, 7}).U32(10, 10).U32(14, 0), 10, 15},
        {"a virtual router", ARP_SETTING_VR_RATE, Record().U32(0, PACKETS).U32(4, 0).U32(8, 0).U32(12, 10), 10, 0},
        {"every source", ARP_SETTING_RATE, AllSources(SOURCES, 10), 10, 10},
        {"every ARP_SETTING_MAC_RATE", ARP_SETTING_RATE, AllSources(MACS, 10), 10, 10},
        {"every target", ARP_SETTING_RATE, AllSources(TARGETS, 10), 10, 0},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        Device device;
        Port port = device.AddInterface();
        ASSERT_EQ(device.Management().Create(test.kind, test.record), 0u);
        EXPECT_EQ(Answers(port, HOST, 15), test.fromHost);
        EXPECT_EQ(Answers(port, OTHER, 15), test.fromOther);
        // Just over a second, so that the used-up window ends.
        Device::Pass(1100ms);
        EXPECT_EQ(Answers(port, HOST, 1), 1u);
        ASSERT_EQ(device.Management().Delete(test.kind, test.record), 0u);
        // The deletion works at once, within the window in which the rate held.
        EXPECT_EQ(Answers(port, HOST, 15), 15u);
        device.ExpectCleanEnd();
    }
}

TEST(Rates, WindowsOfASteadySourceKeepStep)
{
    Device device;
    Port port = device.AddInterface();
    device.Management().Create(ARP_SETTING_RATE, AllSources(2, 10));
    EXPECT_EQ(Answers(port, HOST, 1), 1u);
    // The first window began at 0 and the second at 1000 ms, not at this packet. The next burst
    // comes at 2050 ms, only 850 ms later, and gets its 10 because a third window began at 2000
    // ms.
    Device::Pass(1200ms);
    EXPECT_EQ(Answers(port, HOST, 11), 10u);  // a new window, open since 200 ms
    Device::Pass(850ms);
    EXPECT_EQ(Answers(port, HOST, 11), 10u);
    // This burst comes at 3650 ms, too long after the last window for the next to keep its step,
    // so it begins here.
    Device::Pass(1600ms);
    EXPECT_EQ(Answers(port, HOST, 11), 10u);  // the next one opens only now
    Device::Pass(850ms);
    // At 4500 ms the window from 3650 ms is still open and used up. One in step would have ended
    // at 4000 ms and let this packet pass.
    EXPECT_EQ(Answers(port, HOST, 1), 0u);
}

TEST(Rates, LastUntilTheLastDeviceThatSetThemIsGone)
{
    constexpr uint32_t NONE = 0, FIRST = 7, SECOND = 8, STRANGER = 9;
    Device device;
    Port port = device.AddInterface();
    // Takes the rate back in the name of one device and then measures in a new window. 3 of 5
    // means that the rate still holds, and 5 that it is gone.
    const auto answersWithout = [&](uint32_t id) {
        device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});  // a deletion needs none
        device.Management().Delete(ARP_SETTING_RATE, AllSources(SOURCES, 3, id));
        device.Allow();
        Device::Pass(2s);
        return Answers(port, HOST, 5);
    };
    const auto tell = [&](std::initializer_list<uint32_t> ids) {
        for (const uint32_t id : ids) {
            device.Management().Create(ARP_SETTING_RATE, AllSources(SOURCES, 3, id));
        }
    };
    tell({FIRST, SECOND});
    EXPECT_EQ(answersWithout(STRANGER), 3u);
    EXPECT_EQ(answersWithout(FIRST), 3u);
    EXPECT_EQ(answersWithout(SECOND), 5u);
    tell({FIRST, SECOND});
    // A deletion that names no device takes the rate from all that set it.
    EXPECT_EQ(answersWithout(NONE), 5u);
    tell({NONE});
    // A rate set without a device belongs to nobody in particular, so a deletion by any device
    // ends it.
    EXPECT_EQ(answersWithout(STRANGER), 5u);
}

TEST(Rates, HoldOnlyWhereTheirPortsAre)
{
    constexpr uint32_t GROUP = 3, MAIN_BOARD = 0xFFFFFFFF;
    Device device;
    Port port = device.AddInterface();
    board::Management &management = device.Management();
    // The device starts with interface groups of its own. They have to go first, or the rates
    // would find their ports before the test adds them.
    for (const Record &own : management.database.Records(ARP_SETTING_INTERFACE_GROUP)) {
        management.Delete(ARP_SETTING_INTERFACE_GROUP, own);
    }
    const auto answers = [&] {
        Device::Pass(2s);
        return Answers(port, HOST, 5);
    };
    // The first pair is a rate for one group, which needs ports in that group. The second is a
    // rate without a group, which needs ports of the main board.
    for (const auto &[portGroup, group] : {std::pair{GROUP, GROUP}, std::pair{NO_GROUP, MAIN_BOARD}}) {
        const Record ports =
            Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, device.place.pid).U32(16, GROUP).U32(20, group);
        const Record limit = AllSources(SOURCES, 3).U32(36, portGroup);
        EXPECT_EQ(management.Create(ARP_SETTING_RATE, limit), 0u);
        // The rate is accepted before its ports exist but holds nothing back: 5 of 5 pass. With
        // the ports it is 3, and 5 again once they are gone, although the rate itself stays.
        EXPECT_EQ(answers(), 5u);
        management.Create(ARP_SETTING_INTERFACE_GROUP, ports);
        EXPECT_EQ(answers(), 3u);
        management.Delete(ARP_SETTING_INTERFACE_GROUP, ports);
        EXPECT_EQ(answers(), 5u);
        management.Delete(ARP_SETTING_RATE, limit);
    }
}

TEST(Rates, AreLowerWhileTheCpuIsLoaded)
{
    Device device;
    Port port = device.AddInterface();
    device.place.cpuLoad = 60;
    // The load needs some time to be noticed.
    Device::Pass(3s);
    for (const uint32_t limit : {40, 8}) {
        device.Management().Create(ARP_SETTING_RATE, AllSources(SOURCES, limit));
        Device::Pass(2s);
        // At a load of 60 a quarter of the rate is left: 10 of 40, and 2 of 8.
        EXPECT_EQ(Answers(port, HOST, 20), limit / 4);
    }
}

TEST(Rates, AreReportedOnceInAWhileForEachSource)
{
    Device device;
    Port port = device.AddInterface();
    device.Management().Create(ARP_SETTING_RATE, AllSources(SOURCES, 3));
    const auto reports = [&](const Host &host) {
        Device::Pass(2s);
        // Six requests against a rate of 3 exceed it each time, so a missing report is due to the
        // reporting and not to the traffic.
        Answers(port, host, 6);
        return device.Journal().Take(ARP_LOG_RATE).size();
    };
    EXPECT_EQ(reports(HOST), 0u);  // nobody wants them
    // With 4 here a source is reported again only after a while. HOST is reported first, not 2
    // seconds later, but again 6 seconds after the first time; OTHER has its own wait in between.
    device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_GetVrNode(0, ctx); })->LogTrapTime = 4;
    EXPECT_EQ(reports(HOST), 1u);
    EXPECT_EQ(reports(HOST), 0u);
    EXPECT_EQ(reports(OTHER), 1u);
    EXPECT_EQ(reports(HOST), 1u);
}

// Counts by source address, so calls with different addresses don't use up each other's rate.
uint32_t Passes(Device &device, uint32_t suppFor, const std::string &ip, uint32_t events)
{
    return lab::Passes(device, {.suppFor = static_cast<uint8_t>(suppFor), .suppBy = ARP_SUPP_BY_SRC_IP},
                       Record().U32(0, lab::Ip(ip)), events);
}

TEST(Rates, OfMissesHoldForVlansPortsAndVirtualRouters)
{
    constexpr uint32_t VR_ID = 3, SOURCE = 10;
    const struct {
        uint32_t kind;
        uint8_t suppBy;
        Record record;
    } cases[] = {
        {ARP_SETTING_VLAN_RATE, ARP_SUPP_BY_VLAN, Record().U32(0, MISSES).U16(4, SOURCE).U32(6, 5).U32(11, VR_ID)},
        {ARP_SETTING_PORT_RATE, ARP_SUPP_BY_PORT, Record().U32(0, VR_ID).U32(4, SOURCE).U32(8, MISSES).U32(12, 5)},
        {ARP_SETTING_VR_RATE, ARP_SUPP_BY_GLOBAL, Record().U32(0, MISSES).U32(4, VR_ID).U32(12, 5)},
    };
    Device device;
    const DUX_RBT_TREE &routers = device.Context()->suppresser->vrData;
    const size_t before = routers.count;
    for (const auto &test : cases) {
        const ARP_SEC_SUPP_RULE rule{.suppFor = MISSES, .suppBy = test.suppBy, .vrId = VR_ID};
        // A rate for a whole virtual router knows no single source, so its key is 0.
        const Record source = Record().U32(0, test.suppBy == ARP_SUPP_BY_GLOBAL ? 0 : SOURCE);
        EXPECT_EQ(device.Management().Create(test.kind, test.record), 0u);
        EXPECT_EQ(lab::Passes(device, rule, source, 9), 5u) << int{test.suppBy};
        // A rule brings the data of its router into being, although router 3 was never configured.
        EXPECT_EQ(routers.count, before + 1);
        EXPECT_EQ(device.Management().Delete(test.kind, test.record), 0u);
        if (test.kind != ARP_SETTING_VR_RATE) {
            EXPECT_EQ(lab::Passes(device, rule, source, 9), 9u) << int{test.suppBy};
        }
    }
    EXPECT_EQ(routers.count, before);  // the last rule of a router that is gone takes all with it
    device.ExpectCleanEnd();
}

TEST(Rates, MissesFollowTheSmallestConfiguredNetwork)
{
    Device device;
    device.Management().Create(ARP_SETTING_RATE, AllSources(SOURCES, 2).U32(0, MISSES));
    const auto network = [](const char *ip, uint32_t mask, uint32_t limit) {
        return Record().U32(0, MISSES).U32(4, lab::Ip(ip)).U32(8, mask).U32(12, limit).U32(16, 0);
    };
    device.Management().Create(ARP_SETTING_ADDRESS_RATE, network("10.0.0.0", 0xFF000000, 5));
    device.Management().Create(ARP_SETTING_ADDRESS_RATE, network("10.1.0.0", 0xFFFF0000, 50));
    EXPECT_EQ(Passes(device, MISSES, "10.1.2.3", 100), 50u);
    EXPECT_EQ(Passes(device, MISSES, "10.2.0.1", 100), 5u);
    EXPECT_EQ(Passes(device, MISSES, "11.0.0.1", 100), 2u);
    device.Management().Delete(ARP_SETTING_ADDRESS_RATE, network("10.1.0.0", 0xFFFF0000, 50));
    Device::Pass(2s);
    // Once the smaller network is gone, the larger one takes over and not the general rate.
    EXPECT_EQ(Passes(device, MISSES, "10.1.2.3", 100), 5u);
    device.ExpectCleanEnd();
}

TEST(Rates, SomeProductsLetMoreMissesWithoutASourcePass)
{
    constexpr uint32_t PRODUCT = 20;
    Device device({.productType = PRODUCT});
    device.Management().Create(ARP_SETTING_RATE, AllSources(SOURCES, 30).U32(0, MISSES));
    EXPECT_EQ(Passes(device, MISSES, "0.0.0.0", 200), 100u);
    EXPECT_EQ(Passes(device, MISSES, "10.0.0.1", 200), 30u);
}

TEST(Rates, AreKeptForALimitedNumberOfSources)
{
    constexpr uint32_t MOST = 1024;
    Device device;
    const ARP_LIST &seen = device.Context()->suppresser->dynamicObjects;
    device.Management().Create(ARP_SETTING_RATE, AllSources(2, 1));
    for (uint32_t i = 0; i < MOST; i++) {
        Passes(device, PACKETS, "10.0." + std::to_string(i / 256) + "." + std::to_string(i % 256), 1);
    }
    EXPECT_EQ(seen.count, MOST);
    // A source that finds no room isn't held back: all 5 pass despite a rate of 1.
    EXPECT_EQ(Passes(device, PACKETS, "10.9.9.9", 5), 5u);  // too many to keep count

    // A mask of all ones makes this a rule for one address. Such a rule needs no room among the
    // dynamic sources, so it holds at 2 although the list is nearly full.
    const Record configured = Record().U32(0, PACKETS).U32(4, lab::Ip("10.9.9.9")).U32(8, ~0u).U32(12, 2).U32(16, 0);
    device.Management().Create(ARP_SETTING_ADDRESS_RATE, configured);
    EXPECT_EQ(seen.count, MOST - 1);
    EXPECT_EQ(Passes(device, PACKETS, "10.9.9.9", 5), 2u);

    // Sources that stay quiet for 11 seconds are forgotten, but the configured address keeps its
    // rate.
    Device::Pass(11s);
    EXPECT_EQ(seen.count, 0u);
    EXPECT_EQ(Passes(device, PACKETS, "10.9.9.9", 5), 2u);
    device.ExpectCleanEnd();
}

/// Rates are told and taken back, by several devices, and for ports that come and go.
class Life : public lab::Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        device.Management().Create(ARP_SETTING_VR, Record(8));
    }

    void Step()
    {
        constexpr uint32_t GROUP = 3, ONE = ~0U;
        // Packets or misses, limits from 5 to 7 and the sources 7 and 8: the ranges are small so
        // that settings often meet, replace or take back one another.
        const uint32_t what = 1 + Below(2), limit = 5 + Below(3), source = 7 + Below(2);
        // The general rate is 4, below the 5 to 7 of the others, so a count shows which kind of
        // rule decided.
        const struct {
            const char *name;
            uint32_t classId;
            Record record;
        } settings[] = {
            {"all sources", ARP_SETTING_RATE,
             AllSources(1 << Below(3), 4, 1 + Below(2))
                 .U32(0, what)
                 .U32(36, Below(2) ? GROUP : NO_GROUP)
                 .U32(40, Below(2))},
            {"ports", ARP_SETTING_INTERFACE_GROUP,
             Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, device.place.pid).U32(16, GROUP).U32(20, GROUP)},
            {"the VR", ARP_SETTING_VR, Record(8)},
            {"all of the VR", ARP_SETTING_VR_RATE, Record(16).U32(0, what).U32(12, limit)},
            {"a VLAN", ARP_SETTING_VLAN_RATE, Record(15).U32(0, what).U32(4, source).U32(6, limit)},
            {"an address", ARP_SETTING_ADDRESS_RATE, Record(20).U32(0, what).U32(4, source).U32(8, ONE).U32(12, limit)},
            {"a MAC", ARP_SETTING_MAC_RATE, Record(18).U32(0, what).U32(4, source).U32(10, limit)},
            {"a port", ARP_SETTING_PORT_RATE, Record(66).U32(4, source).U32(8, what).U32(12, limit)},
        };
        const auto &[name, classId, record] = settings[Below(std::size(settings))];
        // The VR can be created again but is never deleted. Other settings may be deleted without
        // having been created.
        const bool ends = classId != ARP_SETTING_VR && Sometimes(2);
        last = std::string(ends ? "ends: " : "begins: ") + name;
        for (size_t at = 0; at < record.size(); at += 4) {
            // Signed numbers make a field of all ones read as -1.
            last += " " + std::to_string(static_cast<int32_t>(record.U32(at)));
        }
        ends ? device.Management().Delete(classId, record) : device.Management().Create(classId, record);
    }

    /// What is different after a restart.
    std::string Restart()
    {
        // Both looks send the same traffic, and nothing is configured between them. An empty
        // result means that the restart changed nothing; otherwise both lists of counts are
        // returned.
        const std::string lived = Look();
        device.Destroy();
        device.Start();
        const std::string fresh = Look();
        return lived == fresh ? "" : lived + "\n" + fresh;
    }

    Device device;
    std::string last;

private:
    /// How many packets and misses of each source pass in two VRs.
    std::string Look()
    {
        std::string passed;
        // Long enough for windows and remembered sources of earlier steps to end, so that only
        // settings influence the counts.
        Device::Pass(20s);
        // The number holds three choices: its lowest bit picks packets or misses, the next one the
        // VR, and the rest the kind of source. 7, for example, is misses in VR 1 by kind 1.
        for (uint32_t number = 0; number < 4 * ARP_SUPP_BY_COUNT; number++) {
            const ARP_SEC_SUPP_RULE rule{.suppFor = static_cast<uint8_t>(1 + number % 2),
                                         .suppBy = static_cast<uint8_t>(number / 4),
                                         .vrId = number / 2 % 2};
            // No setting names source 9, so it shows what general rates do alone. A rate for the
            // whole VR has no sources and is measured once.
            for (uint32_t source = 7; source < (rule.suppBy == ARP_SUPP_BY_GLOBAL ? 8 : 10); source++) {
                const Record key = Record().U32(0, rule.suppBy == ARP_SUPP_BY_GLOBAL ? 0 : source);
                // Nine events are more than the highest limit of 7, so a 9 stands for no limit at
                // all.
                passed += " " + std::to_string(lab::Passes(device, rule, key, 9));
            }
        }
        return passed;
    }
};

TEST(Rates, HoldAsAfterAFreshStartWhateverCameFirst)
{
    for (uint32_t life = 0; life < lab::Setting("ARP_TEST_LIVES", 40); life++) {
        // Each life has a seed of its own, which a failure prints so that the same life can be
        // drawn again.
        const uint32_t seed = lab::Seed() + life;
        EXPECT_EQ(lab::ShortestLife<Life>(
                      15, [](Life &lived) { return lived.Restart(); }, seed),
                  "")
            << "seed " << seed;
    }
}

}  // namespace
