// Two devices that don't agree on who has an address.

#include "mlag/pair.h"
#include "statistics/arp_bas_log.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

// Conflicts between what the two devices of a Pair hear. In these tests a device learns of the
// conflicting claim through its partner and not from its own ports, so each test lets one device
// hear a host, waits two seconds for the news to cross, and then looks at the log and the entries
// of the other.
struct Conflicts : Pair {
    /// Which conflicts a device reported: "0200-0000-0001, now 0200-0000-000c: Local IP conflict".
    static std::vector<std::string> Reported(MlagDevice &device)
    {
        std::vector<std::string> reported;
        // Take hands out the logs and removes them, so a call whose result is dropped serves to
        // forget earlier reports.
        for (const auto &trap : device.Journal().Take(ARP_LOG_ADDRESS_CONFLICT)) {
            reported.push_back(trap.arguments[1] + ", now " + trap.arguments[5] + ": " + trap.arguments[9]);
        }
        return reported;
    }
};

using Texts = std::vector<std::string>;

TEST_F(Conflicts, BetweenHostsAreReportedWhereTheyAreLookedFor)
{
    const Host claimant{host.ip, "02:00:00:00:00:0b"};
    // The setting decides about the report alone: in both rounds the entry of right follows the
    // new claimant.
    for (const bool isOn : {true, false}) {
        right.Run([&](ARP_COMP_CB *ctx) { ARP_VR_GetVrNode(0, ctx)->remoteIpConflict = isOn; });
        right.Hear(MlagDevice::MLAG_PORT, Request(host, "192.0.2.2"));
        Device::Pass(2s);
        left.Hear(MlagDevice::MLAG_PORT, Request(claimant, "192.0.2.1"));
        Reported(right);
        Device::Pass(2s);
        EXPECT_EQ(Reported(right), isOn ? Texts{"0200-0000-0007, now 0200-0000-000b: Remote IP conflict"} : Texts{});
        EXPECT_EQ(right.Place(claimant), "101");
        // Both rounds use the same two hosts, so a long wait separates them.
        Device::Pass(20min);
    }
}

TEST_F(Conflicts, WithAnOwnAddressAreReportedAndChangeNothing)
{
    const Host thief{"192.0.2.1", "02:00:00:00:00:0c"};
    // The thief claims the address of left but is heard by right, on a port that isn't part of an
    // M-LAG. Left reports it and keeps its own MAC for the address.
    right.Hear(MlagDevice::OWN_PORT, Request(thief, "192.0.2.2"));
    Device::Pass(2s);
    EXPECT_EQ(Reported(left), Texts{"0200-0000-0001, now 0200-0000-000c: Local IP conflict"});
    EXPECT_EQ(left.Entry(thief.ip)->MacAddr, Mac("02:00:00:00:00:01"));
}

TEST_F(Conflicts, WithAStaticEntryRaiseAnAlarmUntilTheDevicesAgree)
{
    // Counts the mismatches that stand at the moment and not those that ever occurred, so it can
    // fall back to 0.
    const auto alarms = [&] { return left.Context()->log->macMismatches.count; };
    left.Management().Create(ARP_SETTING_STATIC_HOST,
                             settings::StaticHost{.ip = Ip(lone.ip), .mac = Mac("02:00:00:00:00:08")});
    // Right learns a MAC for the address that differs from the static entry of left. The static
    // entry stays as it is and the alarm is raised.
    right.Hear(MlagDevice::OWN_PORT, Request({lone.ip, "02:00:00:00:00:0d"}, "192.0.2.2"));
    Device::Pass(2s);
    EXPECT_EQ(alarms(), 1u);
    EXPECT_EQ(left.Entry(lone.ip)->MacAddr, Mac(lone.mac));
    // Now right hears the MAC that left has configured, which ends the mismatch without any change
    // on left.
    right.Hear(MlagDevice::OWN_PORT, Request(lone, "192.0.2.2"));
    Device::Pass(2s);
    EXPECT_EQ(alarms(), 0u);
}

}  // namespace
