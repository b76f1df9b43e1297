// What the largest device does, and the longest call of each kind. Nobody is answered during a call, so none may take
// more than 100 ms: who adds a loop over hosts, interfaces, VLANs or domains sees it here.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <memory>
#include <string>
#include <vector>

#include "context.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_core.h"
#include "frame/wire.h"
#include "host/device.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "management/command_classes.h"
#include "management/query_classes.h"
#include "management/setting_classes.h"
#include "mlag/arp_bas_dfs_common.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table_add.h"

namespace {

// Builds simulated devices at full size and measures the processor time that the component's calls
// take. Watch installs a hook that adds up the calls and remembers the longest; Measure clears
// both numbers, runs a step, lets time pass on the board and prints them. Each part makes its own
// devices, so parts can run alone, but within a part the steps build on what the ones before left
// behind. Results are meant to be read: a call above the limit is marked in the output.
constexpr uint32_t HOSTS = 100'000, INTERFACES = 10'000, VLANS = 4'094, DOMAINS = 16'000, ROUTERS = 1'000, ENGINES = 16;
constexpr double LONGEST = 100;  // milliseconds
// The index ranges lie 100,000 apart, so that even 16,000 members and 16,000 gateways never share
// an interface index with each other or with the ports.
constexpr uint32_t NET = 0x0A000000, FIRST_PORT = 100'001, FIRST_MEMBER = 200'001, FIRST_GATEWAY = 300'001;

using board::Record;

/// Milliseconds of processor time: other programs on the machine don't count.
double Now()
{
    timespec time{};
    // This clock counts the calling thread alone, so work done on another thread would not show up
    // in the figures.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * static_cast<double>(time.tv_sec) + 1e-6 * static_cast<double>(time.tv_nsec);
}

// Written by the hook in Watch and cleared by Measure; both are in milliseconds.
double longest = 0, total = 0;

void Watch()
{
    // The hook is told true when work begins and false when it ends. It keeps a single start time,
    // in the lambda itself, so the two have to alternate. What the benchmark does between calls,
    // such as building records, stays out of the figures.
    board::WatchWork([since = 0.0](bool works) mutable {
        if (works) {
            since = Now();
            return;
        }
        longest = std::max(longest, Now() - since);
        total += Now() - since;
    });
}

/// Lets the device do something until nothing is left to do, and prints what its calls took.
template <class Step>
void Measure(const std::string &what, Step step, uint32_t seconds = 0)
{
    // Clearing here keeps the preparation between two measurements out of the next line, even
    // where it made the component work.
    longest = total = 0;
    step();
    // Advance takes milliseconds: 10 seconds become 10,000. What the component does in that time,
    // after the step itself has returned, counts as well.
    board::Advance(uint64_t{seconds} * 1000);
    // The arrow marks a call over LONGEST. It has no effect on the exit status.
    std::printf("%-72s %8.0f ms in all, longest call %7.1f ms%s\n", what.c_str(), total, longest,
                longest > LONGEST ? "  <--" : "");
    // Shows the line before the next step starts, even when the output goes to a file or a pipe.
    std::fflush(stdout);
}

struct Device : host::Device {
    explicit Device(std::vector<uint32_t> partners = {}, board::Place place = {}, board::Role role = board::PRIMARY)
        : host::Device({Arp_Construct, Arp_MsgProcessor, Arp_Destroy},
                       {.place = place, .role = role, .partners = std::move(partners)})
    {
        board::LetWorkTakeTime();  // jobs look how long they have worked
        recordsSent = false;
        // Changes one byte of the product record that is already in the database and puts the
        // record back, so a first record of that class has to be there.
        Store(ARP_SETTING_PRODUCT, Management().database.Records(ARP_SETTING_PRODUCT)[0].U8(60, 1));  // all on one port
    }

    // Writes straight to the database. Records stored before Begin are there when the component is
    // constructed, which the construction part relies on.
    void Store(uint32_t classId, Record record)
    {
        Management().database.Put(classId, std::move(record));
    }

    /// Hosts learnt on an interface, a port or a VLAN.
    void Learn(uint32_t count, const ARP_TBL_DATA &data, uint32_t net = NET)
    {
        const board::Inside inside(*this);
        // The interface is used without a check, so it must have been made before hosts are learnt
        // on it. The entries take their virtual router and VRF from it.
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(data.IfIndex, Context());
        for (uint32_t i = 0; i < count; i++) {
            const ARP_TBL_KEY key = {.IpAddr = net + 2 + i,
                                     .VrIndex = ifnet->VrIndex,
                                     .VrfIndex = ifnet->VrfIndex,
                                     .ArpType = ARP_TBL_TYPE_DYNAMIC};
            ARP_TABLE_AddBDTable(&key, ifnet, &data, Context());
        }
    }
};

// A resolved host that sits directly on the interface. Callers with ports or bridge domains change
// WorkIfIndex and the bridge fields afterwards. The MAC is the same for all hosts.
constexpr ARP_TBL_DATA HostOn(uint32_t ifIndex)
{
    return {.IfIndex = ifIndex,
            .WorkIfIndex = ifIndex,
            .MacAddr = {{2, 0, 0, 0, 0, 7}},
            .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
            .FlowId = ARP_NO_FLOW};
}

// ---- what it is built from

void MeasureConstruction()
{
    {
        Device device;
        for (uint32_t i = 0; i < ROUTERS; i++) {
            device.Store(ARP_SETTING_VR, Record(8).U32(0, i));
        }
        for (uint32_t i = 1; i <= INTERFACES; i++) {
            // The remainder spreads the interfaces evenly: ten for each of the virtual routers 0
            // to 999 that were stored above.
            device.Store(ARP_SETTING_INTERFACE, Record(32).U32(0, i).U32(4, 1).U32(8, i % ROUTERS));
            device.Store(ARP_SETTING_IF_ARP, Record(88).U32(0, i).U32(4, 1200));
            // Puts the state with the interface manager and not in the database, so it isn't part
            // of what Begin reads as settings.
            device.interfaces.facts[{.ifIndex = i}][ARP_IFM_ATTR_STATE] = host::Wire().U32(1);
        }
        Measure("construction with " + std::to_string(INTERFACES) + " interfaces in " + std::to_string(ROUTERS) +
                    " virtual routers",
                [&] { device.Begin(); });
        // The step is empty on purpose: the five seconds measure what Begin has left to be done.
        Measure(
            "they are told of their state", [] {}, 5);
    }
    {
        // The block before has ended, so the first device is gone and does no work during these
        // measurements.
        Device device({ARP_COMP_TYPE_VSTM});
        for (uint32_t i = 0; i < DOMAINS; i++) {
            device.Store(ARP_SETTING_INTERFACE, Record(32).U32(0, FIRST_GATEWAY + i).U32(4, ARP_IF_VBDIF));
            device.Store(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, FIRST_GATEWAY + i).U32(4, i + 1));
            device.Store(ARP_SETTING_DOMAIN, Record(31).U32(4, i + 1).U32(8, 1));
            device.Store(ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, FIRST_MEMBER + i).U32(8, i + 1));
            // There are fewer VLANs than domains, so the domains 1 to 4,094 get the VLAN of their
            // own number and the rest get none.
            if (i < VLANS) {
                device.Store(ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, i + 1).U16(8, i + 1));
            }
        }
        Measure("construction with " + std::to_string(DOMAINS) + " bridge domains", [&] { device.Begin(); });
    }
}

// ---- the interfaces

void MeasureInterfaces()
{
    Device device;
    device.Begin();
    device.OpenReceivePipe();
    board::Advance(3000);
    const std::string all = std::to_string(INTERFACES) + " interfaces ";
    Measure(
        all + "come up with an address each",
        [&] {
            for (uint32_t i = 1; i <= INTERFACES; i++) {
                // Each interface has its own /24: number 1000 is 20.4.0.1. The steps below call
                // the interfaces 1 to INTERFACES, so they must be the first ones this device gets.
                device.AddInterface(
                    {.address = "20." + std::to_string(i / 250) + "." + std::to_string(i % 250) + ".1/24"});
            }
        },
        10);
    Measure(all + "get settings of their own", [&] {
        for (uint32_t i = 1; i <= INTERFACES; i++) {
            device.Management().Create(ARP_SETTING_IF_ARP, Record(88).U32(0, i).U32(4, 600).U32(20, 1));
            device.Management().Create(ARP_SETTING_IF_ANNOUNCEMENTS, Record(16).U32(4, i).U32(8, 1).U32(12, 60));
        }
    });
    Measure(
        all + "go down and come back",
        [&] {
            // All go down before the first comes back. Run after each change lets the component
            // deal with it before the next one arrives, as if the changes came one by one.
            for (const bool up : {false, true}) {
                for (uint32_t i = 1; i <= INTERFACES; i++) {
                    device.interfaces.SetState(i, up);
                    board::Run();
                }
            }
        },
        10);
    for (uint32_t i = 1; i <= INTERFACES; i++) {
        device.Learn(HOSTS / INTERFACES, HostOn(i), (20u << 24) + (i / 250 << 16) + (i % 250 << 8));
    }
    Measure(
        "the interface manager restarts, with 100000 hosts on them", [&] { device.interfaces.Restart(); }, 60);
}

/// One interface with all hosts.
void MeasureAddresses()
{
    Device device;
    device.Begin();
    board::Advance(3000);
    const uint32_t ifIndex = device.AddInterface({.address = "10.0.0.1/8"});
    device.Learn(HOSTS, HostOn(ifIndex));
    host::Wire groups;
    for (uint32_t i = 0; i < 250; i++) {
        groups.U32(NET | 0xFF0000 | i).U8(static_cast<uint8_t>(i + 1)).U8(0).U16(0);
    }
    Measure("250 virtual addresses come to an interface with all hosts", [&] {
        device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP, groups);
        board::Run();
    });
    Measure("and go", [&] {
        device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP, host::Wire().U32(NET | 0xFFFFF0).U32(0));
        board::Run();
    });
    std::vector<std::string> addresses = {"10.0.0.1/8"};
    for (uint32_t i = 1; i < 250; i++) {
        addresses.push_back("30." + std::to_string(i) + ".0.1/16");
    }
    Measure("250 networks come to it", [&] {
        device.interfaces.SetAddresses(ifIndex, addresses);
        board::Run();
    });
    Measure("and go", [&] {
        device.interfaces.SetAddresses(ifIndex, {"10.0.0.1/8"});
        board::Run();
    });
    Measure("it gets a limit for each VLAN", [&] {
        // One record names the whole range from 1 to 4,094, so a single setting reaches every
        // VLAN.
        device.Management().Create(ARP_SETTING_IF_LIMIT,
                                   Record(24).U32(0, ifIndex).U32(4, HOSTS).U16(8, 1).U16(10, VLANS));
    });
}

void MeasureRestart()
{
    Device device;
    device.Begin();
    board::Advance(3000);
    device.Learn(HOSTS, HostOn(device.AddInterface({.address = "10.0.0.1/8"})));
    board::Advance(3000);
    Measure(
        "restart with " + std::to_string(HOSTS) + " hosts",
        [&] {
            // Both halves belong to the step: taking down a component with all its hosts, and
            // constructing it again from what the database holds.
            device.Destroy();
            device.Begin();
        },
        10);
    Measure(
        "the board steps down and is primary again",
        [&] {
            device.Board().StopPrimary();
            // Lets the board finish stepping down before it is made primary again.
            board::Run();
            device.Board().BecomePrimary();
        },
        10);
}

/// Things go that many others hang from, and all hosts are looked at.
void MeasureEndings()
{
    constexpr uint32_t PORTS = 1'000, VR = 5;
    const std::string hosts = std::to_string(HOSTS) + " hosts";
    {
        Device device;
        device.Begin();
        board::Advance(3000);
        device.Management().Create(ARP_SETTING_VR, Record(8).U32(0, VR));
        for (uint32_t i = 0; i < INTERFACES; i++) {
            const std::string net = "10." + std::to_string(i / 250) + "." + std::to_string(i % 250);
            const uint32_t ifIndex = device.AddInterface({.address = net + ".1/24", .vrId = VR});
            device.Learn(HOSTS / INTERFACES, HostOn(ifIndex), NET + (i / 250 << 16) + (i % 250 << 8));
        }
        // Lets the work that follows the learning run out, so that it doesn't count for the next
        // step.
        board::Advance(10'000);
        Measure("the lives of " + hosts + " of a virtual router change",
                [&] { device.Management().Set(ARP_SETTING_VR_ARP, Record(70).U32(0, VR).U32(4, 3600).U32(28, 3600)); });
        Measure("entries of the virtual router are counted", [&] {
            device.Management().Read(ARP_QUERY_ENTRY_COUNTS, {{10, VR}});
        });
        Measure("the last one is shown", [&] {
            device.Management().Read(ARP_QUERY_TABLE,
                                     {{12, VR}, {13, NET + (39u << 16) + (249u << 8) + 11}, {14, 0xFFFFFFFF}});
        });
        Measure("limits are shown", [&] { device.Management().Read(ARP_QUERY_LIMITS, {{7, VR}}); });
        Measure(
            "the virtual router goes down",
            [&] { device.Management().Set(ARP_SETTING_VR_STATE, Record(40).U32(0, VR).U32(36, 2)); }, 10);
        Measure(
            "the virtual router with " + std::to_string(INTERFACES) + " interfaces is deleted",
            [&] { device.Management().Delete(ARP_SETTING_VR, Record(8).U32(0, VR)); }, 10);
    }
    {
        Device device;
        device.Begin();
        board::Advance(3000);
        for (uint32_t i = 1; i <= INTERFACES; i++) {
            // The 77 stored here is the number that the group record below names too. That is what
            // ties all these interfaces to the one group.
            device.Store(ARP_SETTING_INTERFACE, Record(32).U32(0, i).U32(4, 1).U32(16, 77));
            device.Store(ARP_SETTING_IF_ARP, Record(88).U32(0, i).U32(4, 1200));
        }
        Measure(
            "a group of " + std::to_string(INTERFACES) + " interfaces is deployed",
            [&] {
                device.Management().Create(
                    ARP_SETTING_INTERFACE_GROUP,
                    Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, device.place.pid).U32(16, 3).U32(20, 77));
            },
            10);
    }
    // This device lives to the end of the function and serves all steps that follow.
    Device device;
    device.Begin();
    board::Advance(3000);
    const uint32_t ifIndex = device.AddInterface({.address = "10.0.0.1/8", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, Record(10).U32(0, ifIndex).U16(8, 7));
    // Fills the VLAN with ports and hosts again. It is called before the steps that need a full
    // table, since steps such as leaving the VLAN or going down take hosts or ports away.
    const auto learn = [&] {
        for (uint32_t port = 0; port < PORTS; port++) {
            device.interfaces.JoinVlan(FIRST_PORT + port, 7, ARP_PV_FORWARDING);
        }
        board::Advance(1000);
        ARP_TBL_DATA host = HostOn(ifIndex);
        host.BridgeID = 7;
        for (uint32_t port = 0; port < PORTS; port++) {
            host.WorkIfIndex = FIRST_PORT + port;
            device.Learn(HOSTS / PORTS, host, NET + port * (HOSTS / PORTS));
        }
        board::Advance(10'000);
    };
    learn();
    Measure(
        "the MAC of an interface with " + hosts + " changes",
        [&] {
            device.interfaces.SetMac(ifIndex, {{2, 0, 0, 0, 0, 9}});
            board::Run();
        },
        5);
    Measure("it gets settings of its own",
            [&] { device.Management().Create(ARP_SETTING_IF_ARP, Record(88).U32(0, ifIndex).U32(4, 600)); });
    Measure(
        "its " + std::to_string(PORTS) + " ports leave the VLAN",
        [&] {
            for (uint32_t port = 0; port < PORTS; port++) {
                device.interfaces.LeaveVlan(FIRST_PORT + port, 7);
            }
            board::Run();
        },
        10);
    learn();
    Measure(
        hosts + " are forgotten by command",
        [&] { device.Management().Act(ARP_COMMAND_RESET, Record(124).U32(28, 2)); }, 10);
    learn();
    Record subVlans(518);
    std::fill(subVlans.begin() + 7, subVlans.end(), 0xFF);
    Measure("all other VLANs come behind its own, and go behind another one", [&] {
        // The same record is changed in place and handed on twice, first with 7 and then with 8.
        // After the loop it names 8, and that is the one Delete removes.
        for (const uint16_t super : {7, 8}) {
            device.Management().Create(ARP_SETTING_SUPER_VLAN, subVlans.U16(4, super));
        }
        device.Management().Delete(ARP_SETTING_SUPER_VLAN, subVlans);
    });
    Measure(
        "the interface goes down",
        [&] {
            device.interfaces.SetState(ifIndex, false);
            board::Run();
        },
        10);
    // The step before left the interface down; it has to be up again before hosts are learnt anew.
    device.interfaces.SetState(ifIndex, true);
    board::Advance(1000);
    learn();
    Measure(
        "the VLAN has no interface any more",
        [&] { device.Management().Delete(ARP_SETTING_VLANIF, Record(10).U32(0, ifIndex).U16(8, 7)); }, 10);
    // Learn goes by the interface and not by its VLAN, so it can still put hosts there although
    // the VLAN setting was just deleted.
    learn();
    Measure(
        "the interface is deleted",
        [&] { device.Management().Delete(ARP_SETTING_INTERFACE, Record(32).U32(0, ifIndex).U32(4, ARP_IF_VLANIF)); },
        10);
}

/// What is set for all VLANs or bridge domains, or ends them.
void MeasureVlansAndDomains()
{
    // The division drops the rest: 100,000 hosts over 16,000 domains are 6 for each, 96,000
    // together.
    constexpr uint32_t PORTS = 1'000, HOSTS_OF_EACH = HOSTS / DOMAINS;
    const auto set = [](Device &device, const std::string &what, uint32_t classId, const Record &record) {
        Measure(
            what, [&] { device.Management().Create(classId, record); }, 10);
    };
    {
        Device device({ARP_COMP_TYPE_VSTM});
        // Domain, VNI, gateway and member all follow from i, so each domain has exactly one of
        // each. They are stored before Begin and are not measured here.
        for (uint32_t i = 0; i < DOMAINS; i++) {
            device.Store(ARP_SETTING_INTERFACE, Record(32).U32(0, FIRST_GATEWAY + i).U32(4, ARP_IF_VBDIF));
            device.Store(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, FIRST_GATEWAY + i).U32(4, i + 1));
            device.Store(ARP_SETTING_DOMAIN, Record(31).U32(4, i + 1).U32(8, 1));
            device.Store(ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, FIRST_MEMBER + i).U32(8, i + 1));
            device.Store(ARP_SETTING_DOMAIN_VNI, Record(22).U32(0, i + 1).U32(8, i + 1));
        }
        device.Begin();
        board::Advance(3000);
        for (uint32_t i = 0; i < DOMAINS; i++) {
            ARP_TBL_DATA host = HostOn(FIRST_GATEWAY + i);
            host.WorkIfIndex = FIRST_MEMBER + i;
            // Number and kind together place the host in a bridge domain; the kind is needed
            // because VLANs are numbered in the same field.
            host.BridgeID = i + 1;
            host.BridgeType = ARP_LINK_KIND_BD;
            device.Learn(HOSTS_OF_EACH, host, NET + 16 * i);
        }
        board::Advance(5000);
        set(device, "what holds for all bridge domains is set", ARP_SETTING_VR_DOMAINS,
            Record(20).U32(4, 1).U32(8, 1).U32(12, 600));
        set(device, "tunnels begin elsewhere", ARP_SETTING_TUNNEL_SOURCE, Record(75).U32(0, 7).U32(8, NET + 1));
        set(device, "changes of the topology are noticed", ARP_SETTING_VR_SECURITY, Record(40).U32(4, 1).U32(8, 1));
        set(device, "entries follow at once", ARP_SETTING_VR_CONVERGENCE, Record(12).U32(8, 1));
        Measure("hosts of bridge domains are counted", [&] {
            device.Management().Read(ARP_QUERY_DOMAIN_HOSTS, {{1, 3u}, {2, 0u}, {15, 0xFFFFFFFF}});
        });
        Measure(
            "all bridge domains are deleted",
            [&] {
                for (uint32_t i = 0; i < DOMAINS; i++) {
                    device.Management().Delete(ARP_SETTING_DOMAIN_DELETION, Record(8).U32(0, i + 1));
                }
            },
            10);
    }
    Device device;
    device.Begin();
    {
        const board::Inside inside(device);
        // Memberships are written directly into the component, 1,000 ports times 4,094 VLANs, a
        // little over four million. The VLAN nodes are made in the round of the first port and
        // found again in the others.
        for (uint32_t i = 0; i < PORTS; i++) {
            ARP_IFNET_NeedPort(FIRST_PORT + i, 0, ARP_PORT_FOR_VLANS, device.Context());
            for (uint16_t vlan = 1; vlan <= VLANS; vlan++) {
                const ARP_VLAN_KEY vlanKey = {vlan, 0};
                ARP_VLAN_SearchOrCreateVlan(&vlanKey, device.Context());
                const ARP_PV_KEY key = {FIRST_PORT + i, vlan};
                ARP_PV *pv = ARP_PV_SearchOrCreatePV(&key, device.Context());
                pv->state = ARP_PV_FORWARDING;
                pv->isMember = true;
            }
        }
    }
    set(device, "a port gets a limit for each VLAN", ARP_SETTING_IF_LIMIT,
        Record(24).U32(0, FIRST_PORT).U32(4, 9).U16(8, 1).U16(10, VLANS).U32(16, 1));
    Record all(518);
    all.U16(4, 1);
    std::fill(all.begin() + 7, all.end(), 0xFF);
    set(device, "a super-VLAN takes all VLANs", ARP_SETTING_SUPER_VLAN, all);
    Record network(524);
    std::fill(network.begin() + 12, network.end(), 0xFF);
    set(device, "an EVN takes all VLANs", ARP_SETTING_EVN_VLANS, network);
    Measure(
        "a port goes down",
        [&] {
            // The second port, which is in all VLANs like the others but didn't get the limits set
            // above.
            device.interfaces.SetState(FIRST_PORT + 1, false);
            board::Run();
        },
        5);
    Measure(
        "the virtual router with all memberships goes down",
        [&] { device.Management().Create(ARP_SETTING_VR_STATE, Record(48).U32(36, 2)); }, 10);
}

/// The one tunnel to another device carries all VNIs, and each has hosts behind it.
void MeasureTunnels()
{
    constexpr uint32_t VNIS = 1'000, HOSTS_OF_EACH = 50, SOURCE = 0xC6336401, FAR_END = SOURCE + 1;
    Device device({ARP_COMP_TYPE_VSTM});
    device.Store(ARP_SETTING_TUNNEL_SOURCE, Record(75).U32(0, 7).U32(8, SOURCE));
    device.Begin();
    board::Advance(3000);
    for (uint32_t i = 1; i <= VNIS; i++) {
        const std::string address = "10." + std::to_string(i / 250) + "." + std::to_string(i % 250) + ".1/24";
        const uint32_t ifIndex = device.AddInterface({.address = address, .phyType = ARP_IF_VBDIF});
        device.Management().Create(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, ifIndex).U32(4, i));
        device.Management().Create(ARP_SETTING_DOMAIN_VNI, Record(22).U32(0, i).U32(8, i));
        // Comes after the management calls and ends with each turn, so just the direct calls into
        // the component run under it.
        const board::Inside inside(device);
        ARP_IFNET_GetIfByIfIndex(ifIndex, device.Context())->CtlTblEn = 1;
        // Fifty hosts, 2 to 51 in the network of their interface. All have the same far end, so
        // all 50,000 depend on the one tunnel.
        for (uint32_t host = 2; host < 2 + HOSTS_OF_EACH; host++) {
            ARP_BSUPP_NODE image{};
            image.uiHostIp = NET + (i / 250 << 16) + (i % 250 << 8) + host;
            image.ArpType = ARP_HOST_CONTROL;
            image.ucEvpnMode = ARP_HOST_BY_VNI;
            image.ucHostType = ARP_HOST_REMOTE;
            image.uiVtepIpLen = ARP_VTEP_IPV4;
            image.uiVtepIp = FAR_END;
            ARP_NVO3_BSUPP_Add(ARP_BD_GetBD(0, i, device.Context()), &image, device.Context());
        }
    }
    board::Advance(10'000);
    enum { APPLY = 1, SUBSCRIBE = 3, CHANGE = 11 };
    board::Endpoint &service = device.Peer(Device::Pid(ARP_COMP_TYPE_NVO3));
    // The head has 20 bytes and its length field has 16 bits, which limits what one message can
    // carry.
    const auto tell = [&](uint8_t type, uint32_t number = 0, const host::Wire &items = {}) {
        const auto length = static_cast<uint16_t>(20 + items.size());
        service.Send(ARP_MSG_IID(ARP_SUBINTF_L2VPN),
                     host::Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
    };
    // Set before AddPartner, so that the service can already answer when the component turns to
    // it. Both kinds of request get an empty message of their own type back.
    service.onMessage = [&](const board::Message &message) {
        const uint8_t type = message.bytes[ARP_MSG_AT_TYPE];
        if (type == APPLY || type == SUBSCRIBE) {
            tell(type);
        }
    };
    device.AddPartner(ARP_COMP_TYPE_NVO3);
    board::Run();
    // Describes the tunnel first and then each VNI in it, all in one message. The callers choose
    // the codes: 56 and 61 when it comes, 57 and 62 when it goes.
    const auto change = [&](uint32_t number, uint16_t ofTunnel, uint16_t ofVni) {
        const auto item = [](uint16_t type, const host::Wire &what) {
            const host::Wire tunnel = host::Wire().U32(0).U32(0).U32(0).U32(77).U8(ARP_TUNNEL_VXLAN).Raw({0, 0, 0});
            const host::Wire ends = host::Wire().U16(59).U16(9).U32(SOURCE).U32(FAR_END).U8(1);
            // The length leaves out the item's own four bytes: 37 for a VNI, so 41 in the message.
            // A thousand of them, the tunnel's item and the head make 41,057 bytes. The 16-bit
            // length has room for 1,597 VNIs, so VNIS can't grow past that without a second
            // message.
            const auto length = static_cast<uint16_t>(tunnel.size() + what.size() + ends.size());
            return host::Wire().U16(type).U16(length).Raw(tunnel).Raw(what).Raw(ends);
        };
        host::Wire items = item(ofTunnel, {});
        for (uint32_t vni = 1; vni <= VNIS; vni++) {
            items.Raw(item(ofVni, host::Wire().U32(vni)));
        }
        tell(CHANGE, number, items);
        board::Run();
    };
    // Prints how many entries hang on the tunnel, to show that the measured step really did its
    // work.
    const auto report = [&] {
        const board::Inside inside(device);
        std::printf("    it has %u entries behind it\n", device.Context()->table->controlCount);
    };
    Measure(
        "a tunnel comes with " + std::to_string(VNIS) + " VNIs and " + std::to_string(VNIS * HOSTS_OF_EACH) + " hosts",
        [&] { change(1, 56, 61); }, 10);
    report();
    Measure(
        "it goes", [&] { change(2, 57, 62); }, 60);
    report();
}

/// A standby takes over with all hosts.
void MeasureTakeOver()
{
    // The standby has a place of its own, so that each board can be addressed by the other.
    Device primary, standby({}, {.pid = 0x08590101, .cid = 0x08590102}, board::STANDBY);
    primary.Begin();
    standby.Begin(board::STANDBY);
    // Connected in both directions, so that what one board sends reaches the other and answers
    // find their way back.
    primary.Peer(standby.place.cid).Connect(standby, primary.place.cid);
    standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
    board::Advance(3000);
    // Both boards get the same interface with a fixed index, 5, so that an entry means the same
    // interface on either. The standby has it before any host is sent over.
    const host::Interface interface {
        .address = "10.0.0.1/8", .ifIndex = 5
    };
    standby.AddInterface(interface);
    primary.Learn(HOSTS, HostOn(primary.AddInterface(interface)));
    Measure(
        std::to_string(HOSTS) + " hosts go to the standby", [&] { primary.Board().NewStandby(standby.place.cid); },
        120);
    Measure(
        "the boards change their roles",
        [&] {
            // The primary steps down and finishes that before the other takes over, so the two are
            // never primary together.
            primary.Board().StopPrimary();
            board::Run();
            standby.Board().BecomePrimary();
        },
        100);
    const board::Inside inside(standby);
    // Stands beside the number of hosts sent, HOSTS, and shows whether the standby really has
    // them.
    std::printf("    it has %u hosts\n", standby.Context()->table->dynamicCount);
}

/// What is set for many things at once, or told of them.
void MeasureSettings()
{
    constexpr uint32_t MANY = 10'000;
    Device device({ARP_COMP_TYPE_VSM});
    device.Begin();
    board::Advance(3000);
    const uint32_t ifIndex = device.AddInterface({.address = "10.0.0.1/8"});
    const std::string many = std::to_string(MANY) + " ";
    // Makes MANY settings of a class in one measurement; record builds the one for turn i. The
    // records have to differ from each other, or later turns would meet a setting that exists
    // already.
    const auto create = [&](const std::string &what, uint32_t classId, auto record) {
        Measure(many + what, [&] {
            for (uint32_t i = 0; i < MANY; i++) {
                device.Management().Create(classId, record(i));
            }
        });
    };
    create("virtual addresses on an interface", ARP_SETTING_VRRP_ADDRESS,
           [&](uint32_t i) { return Record(16).U32(0, ifIndex).U8(4, 1).U32(8, NET + 0x10000 + i); });
    create("VLANs of an interface for the backup peer", ARP_SETTING_IF_VLAN_RANGE, [&](uint32_t i) {
        // Start and end together are unique: turn 0 gives 1 to 1, and turn 4094 starts at 1 again
        // but ends at 2.
        return Record(16).U32(0, ifIndex).U16(4, 1 + i % VLANS).U16(6, 1 + i % VLANS + i / VLANS);
    });
    create("alarms for dropped packets", ARP_SETTING_IF_VLAN_DROP_ALARM,
           [&](uint32_t i) { return Record(26).U16(4, 1 + i % VLANS).U32(6, 1 + i / VLANS).U32(14, 1).U32(18, 9); });
    create("virtual routers", ARP_SETTING_VR_DOMAINS, [](uint32_t i) { return Record(20).U32(0, i); });

    const auto tell = [&](uint8_t type, uint32_t number, const host::Wire &items = {}) {
        const auto length = static_cast<uint16_t>(20 + items.size());
        device.Peer(Device::Pid(ARP_COMP_TYPE_VSM))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  host::Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
        // Each message is dealt with before the next is sent, so the step measures MANY small
        // calls.
        board::Run();
    };
    Measure(many + "ranges of NAT, each in a message", [&] {
        constexpr uint8_t CHANGE = 14;
        constexpr uint16_t ADD = 21;
        for (uint32_t i = 0; i < MANY; i++) {
            const uint32_t first = NET + 0x100000 + 16 * i;
            tell(CHANGE, 0, host::Wire().U16(ADD).U16(16).U32(0).U32(0).U32(first).U32(first + 9));
        }
    });
}

/// A switch with M-LAGs, whose hosts all sit behind the peer link or behind the ports of the M-LAGs. The M-LAG peer
/// takes all that it is told.
struct Switch {
    static constexpr uint32_t MLAGS = 500, SERVED = 40, PEER_LINK = 90'000, GROUP = 7;

    // Ports and hosts come first, and the component between the devices registers last, so its
    // first messages meet a full table. With the flag all hosts of a VLAN sit on the peer link;
    // without it they are spread over the M-LAG ports.
    explicit Switch(bool overPeerLink)
    {
        device.Begin();
        board::Advance(3000);
        for (uint32_t vlan = 1; vlan <= SERVED; vlan++) {
            const uint32_t ifIndex =
                device.AddInterface({.address = "10." + std::to_string(vlan) + ".0.1/16", .phyType = ARP_IF_VLANIF});
            device.Management().Create(ARP_SETTING_VLANIF, Record(10).U32(0, ifIndex).U16(8, vlan));
            for (uint32_t port = 0; port <= MLAGS; port++) {
                // Port 0 stands for the peer link; the others are FIRST_PORT + 1 to FIRST_PORT +
                // 500, the same ports that SetMlags names.
                device.interfaces.JoinVlan(port == 0 ? PEER_LINK : FIRST_PORT + port, vlan, ARP_PV_FORWARDING);
            }
            board::Advance(100);
            ARP_TBL_DATA host = HostOn(ifIndex);
            host.BridgeID = vlan;
            // 2,500 hosts for a VLAN on the peer link, or 5 for each VLAN on each M-LAG port;
            // either way it comes to 100,000.
            const uint32_t places = overPeerLink ? 1 : MLAGS, count = HOSTS / SERVED / places;
            for (uint32_t i = 0; i < places; i++) {
                host.WorkIfIndex = overPeerLink ? PEER_LINK : FIRST_PORT + 1 + i;
                device.Learn(count, host, NET + (vlan << 16) + i * count);
            }
        }
        for (const uint32_t item : {0x08590006, 0x08590007}) {  // hosts a second for the M-LAG peer
            device.Management().Set(ARP_SETTING_PRODUCT_ITEM, Record(8).U32(0, item).U32(4, 1000));
        }
        // Has to be set before the registration below, since the component's requests are answered
        // from here. It captures this, so a Switch must not be moved.
        dfs.onMessage = [this](const board::Message &message) { Answer(message.bytes); };
        Tell(ARP_DFS_MSG_REGISTER, {});
        board::Advance(10'000);
    }

    void Tell(uint8_t type, const host::Wire &records, uint32_t number = 1)
    {
        // ARP_DFS_HEAD has to equal the 20 bytes of head that are written below.
        const auto length = static_cast<uint16_t>(ARP_DFS_HEAD + records.size());
        dfs.Send(ARP_MSG_IID(ARP_SUBINTF_DFS),
                 host::Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(records));
    }

    /// The component between the devices agrees to all, and tells what is asked for.
    void Answer(board::Bytes message)
    {
        WireReader told(message.data(), message.size());
        const uint8_t type = told.U8(ARP_MSG_AT_TYPE);
        // Acknowledgements are not answered, so two sides can't go on acknowledging each other.
        if (told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) {
            return;
        }
        // Data for the peer goes straight back with the peer's consent set in it; message is a
        // copy, so it can be changed freely.
        if (type == ARP_DFS_MSG_DATA) {
            constexpr size_t AT_PEER_ACK = 26;
            message[AT_PEER_ACK] = 1;
            dfs.Send(ARP_MSG_IID(ARP_SUBINTF_DFS), message);
            return;
        }
        // Only a subscription says what it wants. For other types 0xFFFF fits none of the cases
        // below, so they are just acknowledged. The acknowledgement goes out first, then what was
        // asked for.
        const uint16_t wanted = type == ARP_DFS_MSG_SUBSCRIBE ? told.U16(ARP_DFS_HEAD) : 0xFFFF;
        message[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
        dfs.Send(ARP_MSG_IID(ARP_SUBINTF_DFS), message);
        if (wanted == 0) {
            // The devices start out as no pair, so that becoming one is a real change when it is
            // measured.
            SetPair(false);
        } else if (wanted == 1) {
            // A batch without content: it is opened, sent and closed, so the component isn't left
            // waiting for one.
            Tell(ARP_DFS_MSG_BATCH_BEGIN, host::Wire().U16(2).U16(0));
            Tell(ARP_DFS_MSG_BATCH, host::Wire().U16(2).U16(0));
            Tell(ARP_DFS_MSG_BATCH_END, host::Wire().U16(2).U16(0), 2);
        } else if (wanted == 2) {
            SetPeerLink(true);
        }
    }

    void SetPair(bool on)
    {
        Tell(ARP_DFS_MSG_REAL,
             host::Wire().U16(0).U16(28).U32(0).U32(GROUP).U32(0).U16(0).U16(on).Raw(board::Bytes(12)));
        board::Run();
    }

    void SetPeerLink(bool up)
    {
        Tell(ARP_DFS_MSG_REAL,
             host::Wire().U16(4).U16(56).U32(0).U32(PEER_LINK).U32(9).U16(0).U8(up).U8(0).Raw(board::Bytes(40)));
        board::Run();
    }

    void SetMlags(bool up)
    {
        host::Wire mlags;
        // All M-LAGs travel in one message, 24 bytes each and 12,000 in all, so the component gets
        // them in one call.
        for (uint32_t i = 1; i <= MLAGS; i++) {
            mlags.U16(2).U16(20).U32(0).U32(FIRST_PORT + i).U32(i).U32(0).U8(0).U8(up).U8(1).U8(0);
        }
        Tell(ARP_DFS_MSG_REAL, mlags);
        board::Run();
    }

    /// Steps of a batch of the M-LAG peer, for all M-LAGs; or its wish for the whole table.
    void TellFromPeer(uint16_t record, uint32_t count)
    {
        host::Wire records;
        for (uint32_t i = 1; i <= count; i++) {
            // Unlike in SetPair, the length here includes the record's own four bytes: 4 of head,
            // 4 of group and 4 of number make 12.
            records.U16(record).U16(12).U32(GROUP).U32(i);
        }
        // Counts what follows the first four bytes of this inner head, that is its other eight
        // bytes and the records: 6,008 for 500 records.
        const auto length = static_cast<uint16_t>(8 + records.size());
        Tell(ARP_DFS_MSG_DATA, host::Wire().U16(0).U16(length).U16(length).U16(0).U32(1).Raw(records));
        board::Run();
    }

    // Must be declared before dfs, which is taken from it during construction.
    Device device{{ARP_COMP_TYPE_DFS}};
    board::Endpoint &dfs = device.Peer(Device::Pid(ARP_COMP_TYPE_DFS));
};

void MeasureMlags()
{
    const std::string mlags = std::to_string(Switch::MLAGS) + " M-LAGs ";
    {
        Switch device(true);
        std::puts("all hosts behind the peer link:");
        Measure(mlags + "come up together", [&] { device.SetMlags(true); });
        // Down again before the pair is formed, so the next step is measured without working
        // M-LAGs.
        Measure(mlags + "go down together", [&] { device.SetMlags(false); });
        Measure(
            "the devices become a pair", [&] { device.SetPair(true); }, 10);
        Measure("the peer link goes down", [&] { device.SetPeerLink(false); });
    }
    Switch device(false);
    std::puts("all hosts behind the M-LAGs:");
    Measure(mlags + "come up together", [&] { device.SetMlags(true); });
    // The constructor set 1,000 hosts a second for the peer, so 100,000 hosts need at least 100
    // seconds; 300 leave room for the rest.
    Measure(
        "the devices become a pair, and the peer learns all hosts", [&] { device.SetPair(true); }, 300);
    Measure(
        "it wants the whole table", [&] { device.TellFromPeer(ARP_DFS_DATA_REQUEST, 1); }, 300);
    Measure("it begins batches", [&] { device.TellFromPeer(ARP_DFS_DATA_BATCH_BEGIN, Switch::MLAGS); });
    Measure("it ends them", [&] { device.TellFromPeer(ARP_DFS_DATA_BATCH_END, Switch::MLAGS); });
    Measure(
        mlags + "go down together", [&] { device.SetMlags(false); }, 10);
    Measure(
        mlags + "come up together, and batches follow", [&] { device.SetMlags(true); }, 300);
}

/// An application asks for as many packets as a message can name.
void MeasureRequests()
{
    // A request takes 92 bytes with its head, so 700 make a message of 64,420 bytes. The 16-bit
    // length has room for 712.
    constexpr uint32_t REQUESTS = 700;
    constexpr uint16_t ASK = 8, REQUEST = 1, MOST = 65535, LENGTH = 88;
    constexpr uint8_t PACKET_SERVICE = 6;
    Device device({ARP_COMP_TYPE_L2VPN});
    device.Begin();
    board::Advance(3000);
    const uint32_t ifIndex = device.AddInterface({.address = "10.0.0.1/8"});
    device.OpenReceivePipe();
    board::Advance(3000);
    host::Wire requests;
    for (uint32_t i = 0; i < REQUESTS; i++) {
        // The 88 bytes of LENGTH begin after the first two fields. They end with the line below,
        // where the number of packets stands at its largest 16-bit value.
        requests.U16(ASK).U16(LENGTH).U32(0).U32(0).U8(REQUEST).U8(0).U16(0).U32(0).U32(0).U32(ifIndex).U32(0).U32(0);
        requests.U32(NET + 2 + i).Raw(board::Bytes(20)).U16(MOST).Raw(board::Bytes(30));
    }
    Measure(
        std::to_string(REQUESTS) + " requests in a message for " + std::to_string(MOST) + " packets each",
        [&] {
            const auto length = static_cast<uint16_t>(20 + requests.size());
            device.Peer(Device::Pid(ARP_COMP_TYPE_L2VPN))
                .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                      host::Wire().U16(length).U8(0).U8(PACKET_SERVICE).U32(0).U32(0).U32(1).U32(1).Raw(requests));
            board::Run();
        },
        10);
}

/// Ports that are in all VLANs.
void MeasureMemberships()
{
    constexpr uint32_t PORTS = 1000;
    Device primary, standby({}, {.pid = 0x08590101, .cid = 0x08590102}, board::STANDBY);
    primary.Begin();
    standby.Begin(board::STANDBY);
    primary.Peer(standby.place.cid).Connect(standby, primary.place.cid);
    standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
    // Both boards know the VLANs beforehand, but ports and memberships are made on the primary
    // alone. What the standby has in the end must have come by the transfer.
    for (Device *device : {&primary, &standby}) {
        const board::Inside inside(*device);
        for (uint16_t vlan = 1; vlan <= VLANS; vlan++) {
            const ARP_VLAN_KEY key = {vlan, 0};
            ARP_VLAN_SearchOrCreateVlan(&key, device->Context());
        }
    }
    {
        const board::Inside inside(primary);
        for (uint32_t i = 0; i < PORTS; i++) {
            ARP_IFNET_NeedPort(FIRST_PORT + i, 0, ARP_PORT_FOR_VLANS, primary.Context());
            for (uint16_t vlan = 1; vlan <= VLANS; vlan++) {
                const ARP_PV_KEY key = {FIRST_PORT + i, vlan};
                ARP_PV *pv = ARP_PV_SearchOrCreatePV(&key, primary.Context());
                pv->state = ARP_PV_FORWARDING;
                pv->isMember = true;
            }
        }
    }
    board::Advance(3000);
    Measure(
        std::to_string(PORTS) + " ports in " + std::to_string(VLANS) + " VLANs go to the standby",
        [&] { primary.Board().NewStandby(standby.place.cid); }, 120);
    const board::Inside inside(standby);
    // Adds up the memberships of all interfaces of the standby; a complete transfer gives
    // 4,094,000.
    uint32_t known = 0;
    for (const ARP_IFNET &port : ARP_RBT_Each<&ARP_IFNET::node>(standby.Context()->ifnet->interfaces)) {
        known += port.pvs.count;
    }
    std::printf("    it has %u of %u memberships\n", known, PORTS * VLANS);
}

// ---- who is told of hosts

/// Takes all that it is sent, and acknowledges each table.
struct Engine {
    Engine(Device &device, uint32_t number) : endpoint(device.Peer(Device::Pid(ARP_COMP_TYPE_FES, number)))
    {
        // Captures this, so an engine must keep its address. It is set before AddPartner, so no
        // early message is missed.
        endpoint.onMessage = [this](const board::Message &message) {
            HostReader data(message.bytes.data(), message.bytes.size());
            const uint8_t type = data.U8(3);
            if (type == ARP_FES_BATCH_BEGIN || type == ARP_FES_BATCH_END) {
                // Begin and end of a table go back with the same type and the flag 0x80 as
                // acknowledgement.
                Send(type, 0x80);
            }
            // Items start behind the 20 bytes of head. Each has four bytes in front and its length
            // at offset 2 without these four: an item at 20 with length 30 is followed by one at
            // 54. Even an item of length 0 moves the loop on.
            for (size_t at = 20; type == ARP_FES_ENTRY_DATA && at < data.Length(); at += 4 + size_t{data.U16(at + 2)}) {
                entries++;
            }
        };
        device.AddPartner(ARP_COMP_TYPE_FES, number);
        constexpr uint8_t SERVICE = 35;
        Send(SERVICE, 0, 37, 4, 0);
    }

    /// About the table of entries, unless it says otherwise.
    void Send(uint8_t type, uint8_t flags = 0, uint16_t code = 8, uint16_t length = 2,
              uint16_t value = ARP_FES_DATA_ARP)
    {
        // Sixteen bytes of head, four for the item and its content. The value takes two bytes, so
        // length must be at least 2; what is left of a longer item stays zero.
        board::Bytes bytes(16 + 4 + length);
        WireWriter(bytes.data(), bytes.size()).U16(static_cast<uint16_t>(bytes.size())).U8(flags).U8(type);
        HostWriter(bytes.data(), bytes.size()).At(16).U16(code).U16(length).U16(value);
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_FES), bytes);
    }

    board::Endpoint &endpoint;
    uint32_t entries = 0;
};

void MeasureEngines()
{
    Device device;
    device.Begin();
    board::Advance(3000);
    device.Learn(HOSTS, HostOn(device.AddInterface({.address = "10.0.0.1/8"})));
    // Held by pointer, because the handlers keep the address of their engine while the vector
    // grows.
    std::vector<std::unique_ptr<Engine>> engines;
    for (uint32_t i = 1; i <= ENGINES; i++) {
        engines.push_back(std::make_unique<Engine>(device, i));
    }
    board::Run();
    Measure(
        std::to_string(ENGINES) + " engines turn to it for the table",
        [&] {
            constexpr uint8_t SUBSCRIBE = 2;
            for (const auto &engine : engines) {
                engine->Send(SUBSCRIBE);
                board::Advance(20);  // one after the other
            }
            board::Run();
        },
        60);
    uint64_t entries = 0;
    for (const auto &engine : engines) {
        entries += engine->entries;
    }
    // 1.0 means that each engine got every entry once, and 3,200,000 entries would print 2.0. The
    // leading 1.0 makes the divisions floating-point.
    std::printf("    %.1f times the table for each\n", 1.0 * entries / ENGINES / HOSTS);
}

}  // namespace

/// Some of them when they are named: bench_large engines
int main(int argc, char **argv)
{
    // The parts run in the order of this table, whatever the order of the arguments.
    constexpr struct {
        const char *name;
        void (*measure)();
    } PARTS[] = {{"construction", MeasureConstruction},
                 {"interfaces", MeasureInterfaces},
                 {"addresses", MeasureAddresses},
                 {"settings", MeasureSettings},
                 {"mlags", MeasureMlags},
                 {"requests", MeasureRequests},
                 {"memberships", MeasureMemberships},
                 {"engines", MeasureEngines},
                 {"restart", MeasureRestart},
                 {"endings", MeasureEndings},
                 {"takeover", MeasureTakeOver},
                 {"vlans", MeasureVlansAndDomains},
                 {"tunnels", MeasureTunnels}};
    // Installed once, before any device exists, and used by all parts.
    Watch();
    for (const auto &part : PARTS) {
        const auto isNamed = [&](const char *name) { return std::strcmp(name, part.name) == 0; };
        // Without arguments everything runs. A name that fits no part is passed over.
        if (argc == 1 || std::any_of(argv + 1, argv + argc, isNamed)) {
            part.measure();
        }
    }
}
