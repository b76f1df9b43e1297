/*
 * Fills the table of a lab device with learned, directly added and static entries and checks what
 * the display query returns for them. Conditions select the entries, and records come back with
 * their fields at fixed byte offsets. Long displays are read page by page through ReadSlowly,
 * which hands the resume data of one answer to the next question and lets the test change the
 * table in between. The remaining tests cover ages, modes, the board's role and resume data that
 * doesn't fit.
 */
#include <set>

#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "management/query_classes.h"

namespace {

using board::Record;
using lab::Device;
using lab::Ip;
using namespace std::chrono_literals;

constexpr uint32_t ANY = 0xFFFFFFFF;
// Numbers of the fields a condition can name; they are part of the query and must keep their
// values.
enum FIELD : uint8_t { INTERFACE = 4, VRF = 5, TYPE = 7, OUTER_VLAN = 8, MODE = 11, VR = 12, ADDRESS = 13, MASK = 14 };
// Values for a condition on MODE.
constexpr uint32_t ON_ANY_BOARD = 1, TO_BE_FIXED = 2, EXACT_KEY = 3;

std::string Text(uint32_t ip)
{
    char text[16];
    return DUX_IpAddrToStr(ip, text, sizeof text);
}

std::vector<std::string> Addresses(const std::vector<Record> &records)
{
    std::vector<std::string> addresses;
    for (const Record &record : records) {
        addresses.push_back(Text(record.U32(0)));
    }
    return addresses;
}

/// The device learns a host that asks for its address.
void Learn(lab::Port &port, const std::string &own, const std::string &host)
{
    port.Receive(lab::Request({host, "02:00:00:00:00:07"}, own));
}

TEST(TableQuery, ShowsWhatTheConditionsSay)
{
    Device device;
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24"}),
              vpn = device.AddInterface({.address = "198.51.100.1/24", .vrfIndex = 3}),
              other = device.AddInterface({.address = "203.0.113.1/24", .vrId = 5});
    // Learned before .7 but expected after it: the display goes by address, not by the order of
    // learning.
    Learn(port, "192.0.2.1", "192.0.2.130");
    Learn(port, "192.0.2.1", "192.0.2.7");
    Learn(vpn, "198.51.100.1", "198.51.100.7");
    Learn(other, "203.0.113.1", "203.0.113.7");
    const struct {
        std::vector<board::Condition> conditions;
        std::vector<std::string> expected;
    } rows[] = {
        {{}, {"192.0.2.1", "192.0.2.7", "192.0.2.130", "198.51.100.1", "198.51.100.7", "203.0.113.1", "203.0.113.7"}},
        {{{VR, 5u}}, {"203.0.113.1", "203.0.113.7"}},
        {{{VRF, 3u}}, {"198.51.100.1", "198.51.100.7"}},
        {{{TYPE, 2u}}, {"192.0.2.7", "192.0.2.130", "203.0.113.7"}},
        {{{TYPE, 4u}, {VRF, ANY}}, {"192.0.2.1", "198.51.100.1", "203.0.113.1"}},
        {{{INTERFACE, vpn.ifIndex}}, {"198.51.100.1", "198.51.100.7"}},
        {{{INTERFACE, port.ifIndex}, {ADDRESS, Ip("192.0.2.0")}, {MASK, Ip("255.255.255.128")}},
         {"192.0.2.1", "192.0.2.7"}},
        {{{INTERFACE, port.ifIndex}, {VR, 5u}}, {}},
        {{{ADDRESS, Ip("198.51.100.7")}}, {"198.51.100.7"}},
        {{{MODE, EXACT_KEY}, {ADDRESS, Ip("198.51.100.7")}, {VRF, 3u}}, {"198.51.100.7"}},
        {{{MODE, EXACT_KEY}, {ADDRESS, Ip("198.51.100.7")}}, {}},
    };
    // Leaving out a field isn't the same in each query. A TYPE alone leaves out the host in VRF 3,
    // and VRF with ANY brings that VRF in; an address alone finds the host, but with EXACT_KEY the
    // VRF has to be named. The mask ending in .128 keeps .7 and drops .130.
    for (const auto &row : rows) {
        EXPECT_EQ(Addresses(device.Management().Read(ARP_QUERY_TABLE, row.conditions)), row.expected);
    }
    // An unknown interface is an error, not an empty display.
    EXPECT_NE(device.Management().Ask({.classId = ARP_QUERY_TABLE, .conditions = {{INTERFACE, 99u}}}).result, 0u);
}

TEST(TableQuery, TellsAgesInWholeMinutesAndSeconds)
{
    Device device({.expireTime = 1200});
    lab::Port port = device.AddInterface();
    Learn(port, "192.0.2.1", "192.0.2.7");
    const auto host = [&] { return device.Management().Read(ARP_QUERY_TABLE, {{TYPE, 2u}}).at(0); };
    Device::Pass(1139s);
    // The minutes left are rounded up: 1200 - 1139 leaves 61 seconds, shown as 2, and one second
    // later 60 seconds are shown as 1. Offset 116 has the age itself in seconds.
    EXPECT_EQ(host().U32(20), 2u);
    EXPECT_EQ(host().U32(116), 1139u);
    Device::Pass(1s);
    EXPECT_EQ(host().U32(20), 1u);
    EXPECT_EQ(host().U32(12), port.ifIndex);
    EXPECT_EQ(host().Raw(4, 6), (board::Bytes{2, 0, 0, 0, 0, 7}));
}

/// Reads a display page by page, with room for a hundred records, and lets things happen between the pages.
std::multiset<uint32_t> ReadSlowly(Device &device, const std::vector<board::Condition> &conditions,
                                   const std::function<void(const std::vector<Record> &page)> &between)
{
    // Keeps duplicates, so that an address shown twice is noticed.
    std::multiset<uint32_t> shown;
    CMF_ANSWER page;
    do {
        // The option of the last answer tells where to go on; it is empty for the first page. A
        // record takes 120 bytes, so the 50 left over can't hold another one.
        page = device.Management().Ask({.classId = ARP_QUERY_TABLE,
                                        .conditions = conditions,
                                        .option = page.option,
                                        .answer = {.room = 100 * 120 + 50}});
        EXPECT_EQ(page.result, 0u);
        for (const Record &record : page.records) {
            shown.insert(record.U32(0));
        }
        // An empty page has no first or last record for the callback to use.
        if (!page.records.empty()) {
            between(page.records);
        }
    } while (page.returnCode == board::MORE_FOLLOWS);
    return shown;
}

void Forget(Device &device, uint32_t ip)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = ip};
        ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
        // The display also lists the interfaces' own addresses; these aren't dynamic and stay in
        // the table.
        if (entry && entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
            ARP_TABLE_DelArpTable(entry, ctx);
        }
    });
}

TEST(TableQuery, ShowsEveryHostOnceWhileTheTableChanges)
{
    constexpr uint32_t HOSTS = 300;
    Device device;
    std::vector<lab::Port> ports;
    for (const std::string own : {"10.0.0.1", "10.1.0.1", "10.2.0.1"}) {
        ports.push_back(device.AddInterface({.address = own + "/16"}));
        for (uint32_t host = 1; host <= HOSTS; host++) {
            Learn(ports.back(), own, Text(Ip(own) + host));
        }
    }
    // Removes the first and last host just shown, so the display has to go on from an entry that
    // is gone. Once a page ends on the second interface, that interface is deleted as well, which
    // is why only the other two are checked below.
    const auto shown = ReadSlowly(device, {}, [&](const std::vector<Record> &page) {
        Forget(device, page.front().U32(0));
        Forget(device, page.back().U32(0));
        if (page.back().U32(12) == ports[1].ifIndex) {
            device.Management().Delete(ARP_SETTING_INTERFACE, Record().U32(0, ports[1].ifIndex));
        }
    });
    for (const uint32_t own : {Ip("10.0.0.1"), Ip("10.2.0.1")}) {
        for (uint32_t host = 0; host <= HOSTS; host++) {
            ASSERT_EQ(shown.count(own + host), 1u) << Text(own + host);
        }
    }
}

TEST(TableQuery, ShowsEveryHostBehindAPortOnceWhileItsListChanges)
{
    constexpr uint32_t PORT = 77, HOSTS = 1000;
    constexpr uint16_t VLAN = 10;
    Device device;
    const uint32_t vlanIf = device.AddInterface({.address = "10.0.0.1/16", .phyType = ARP_IF_VLANIF}).ifIndex;
    device.Management().Create(ARP_SETTING_VLANIF, lab::settings::VlanIf{.ifIndex = vlanIf, .vlan = VLAN});
    device.AddInterface({.address = "", .ifIndex = PORT});
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_PV_KEY member = {PORT, VLAN};
        // Makes the port a forwarding member of the VLAN before hosts are added behind it.
        ARP_PV_SetState(ARP_PV_SearchOrCreatePV(&member, ctx), ARP_PV_FORWARDING, ctx);
        for (uint32_t host = HOSTS + 1; host > 1; host--) {
            const ARP_TBL_KEY key = {.IpAddr = Ip("10.0.0.0") + host, .ArpType = ARP_TBL_TYPE_DYNAMIC};
            const ARP_TBL_DATA data = {.IfIndex = vlanIf,
                                       .WorkIfIndex = PORT,
                                       .BridgeID = VLAN,
                                       .PeVid = VLAN,
                                       .MacAddr = {{2, 0, 0, 0, 0, 7}},
                                       .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED};
            ARP_TABLE_AddBDTable(&key, ARP_IFNET_GetIfByIfIndex(vlanIf, ctx), &data, ctx);
        }
    });
    const std::vector<board::Condition> byPort = {{INTERFACE, PORT}}, byVlan = {{INTERFACE, PORT}, {OUTER_VLAN, VLAN}};
    for (const auto &conditions : {byPort, byVlan}) {
        const size_t hosts = device.Management().Read(ARP_QUERY_TABLE, conditions).size();
        // The second round finds the table that the first one thinned: about ten pages lost two
        // hosts each, which the margin of 50 covers.
        EXPECT_GT(hosts, HOSTS - 50);
        const auto shown = ReadSlowly(device, conditions, [&](const std::vector<Record> &page) {
            Forget(device, page.front().U32(0));
            Forget(device, page.back().U32(0));
        });
        EXPECT_EQ(shown.size(), hosts);
        // Together with the size above, this shows that no host came twice.
        EXPECT_EQ(std::set(shown.begin(), shown.end()).size(), hosts);
    }
}

TEST(TableQuery, OffersOnlyResolvedHostsToBeFixed)
{
    Device device;
    lab::Port port = device.AddInterface();
    Learn(port, "192.0.2.1", "192.0.2.7");
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = Ip("192.0.2.8"), .ArpType = ARP_TBL_TYPE_DYNAMIC};
        return ARP_TABLE_AddFakeTable(&key, ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx);
    });
    const struct {
        board::Condition condition;
        std::vector<std::string> expected;
    } rows[] = {{{INTERFACE, port.ifIndex}, {"192.0.2.7"}},
                {{ADDRESS, Ip("192.0.2.7")}, {"192.0.2.7"}},
                {{ADDRESS, Ip("192.0.2.8")}, {}}};
    for (const auto &row : rows) {
        EXPECT_EQ(Addresses(device.Management().Read(ARP_QUERY_TABLE, {{MODE, TO_BE_FIXED}, row.condition})),
                  row.expected);
    }
    // Without the mode the entry is there, so its absence above comes from the mode and not from a
    // failed add.
    EXPECT_EQ(device.Management().Read(ARP_QUERY_TABLE, {{ADDRESS, Ip("192.0.2.8")}}).at(0).U32(52),
              1u);  // shown as incomplete
}

TEST(TableQuery, ShowsStaticEntriesOnceAndOnOneBoard)
{
    constexpr uint32_t BOUND = 500, FREE = 100;
    Device device;
    board::Management &management = device.Management();
    const uint32_t ifIndex = device.AddInterface({.address = "10.0.0.1/16"}).ifIndex;
    const auto entry = [&](uint32_t host, uint32_t boundTo) {
        // The 7 is the last byte of the MAC address, which starts at offset 12. A boundTo of 0
        // names no interface.
        return Record().U32(0, Ip("10.0.0.1") + host).U8(17, 7).U32(18, boundTo).U32(32, ANY);
    };
    for (uint32_t host = 1; host <= BOUND + FREE; host++) {
        ASSERT_EQ(management.Create(ARP_SETTING_STATIC_HOST, entry(host, host <= BOUND ? ifIndex : 0)), 0u);
    }
    const auto shown = ReadSlowly(device, {{TYPE, 1u}}, [&](const std::vector<Record> &page) {
        // Subtracting the interface's address gives back the host number that entry() expects.
        management.Delete(ARP_SETTING_STATIC_HOST, entry(page.back().U32(0) - Ip("10.0.0.1"), ifIndex));
    });
    EXPECT_EQ(shown.size(), BOUND + FREE);
    EXPECT_EQ(std::set(shown.begin(), shown.end()).size(), BOUND + FREE);

    const size_t all = management.Read(ARP_QUERY_TABLE, {{TYPE, 1u}}).size();
    const size_t onNoInterface = management.Read(ARP_QUERY_TABLE, {{TYPE, 1u}, {INTERFACE, ANY}}).size();
    // A few entries were deleted while reading, at most one for each page, so fewer than the
    // original hundred may be left.
    EXPECT_GT(onNoInterface, FREE - 10);
    management.Delete(ARP_SETTING_INTERFACE_GROUP,
                      management.database.Records(ARP_SETTING_INTERFACE_GROUP)[0]);  // no main board any more
    // Entries without an interface are shown by the main board only; ON_ANY_BOARD lifts that
    // restriction below.
    EXPECT_EQ(management.Read(ARP_QUERY_TABLE, {{TYPE, 1u}}).size(), all - onNoInterface);
    EXPECT_EQ(management.Read(ARP_QUERY_TABLE, {{TYPE, 1u}, {MODE, ON_ANY_BOARD}}).size(), all);
}

TEST(TableQuery, TakesAnyResumeRecord)
{
    Device device;
    lab::Port port = device.AddInterface();
    Learn(port, "192.0.2.1", "192.0.2.7");
    for (const size_t length : {1, 28, 35, 36, 300}) {
        const CMF_ANSWER page =
            device.Management().Ask({.classId = ARP_QUERY_TABLE, .option = board::Bytes(length, 0xFF)});
        // Only 36 bytes are taken as a place to go on from, and filled with 0xFF that place lies
        // behind the last entry. With another length the display starts from the beginning and
        // shows the interface's own address and the host.
        EXPECT_EQ(page.records.size(), length == 36 ? 0u : 2u) << length;
    }
    EXPECT_NE(device.Management().Ask({.classId = ARP_QUERY_TABLE, .answer = {.room = 50}}).result,
              0u);  // no endless display
}

}  // namespace
