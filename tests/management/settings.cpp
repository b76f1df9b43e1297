/*
 * Sends management records to a lab device and checks what they leave in the specification, table
 * and timer blocks, in VR nodes, in the display and in the answers to requests. A record is filled
 * by byte offset and handed to Create, Set or Delete; the effect is then read straight from the
 * device's own structures. Tests that hold a reference to such a field see the new value after the
 * next setting without fetching it again. Some tables run their rows on one device, so a row there
 * starts from what the rows before it left.
 */
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "management/setting_classes.h"
#include "picture.h"
#include "table/arp_bas_vr.h"

namespace {

using board::Record;
using lab::Device;

// The record holds the item at offset 0 and its value at offset 4. A value beyond the limit is
// still accepted with result 0, but what gets stored is bounded: 2,000,000 becomes 1,048,576 and
// 101 becomes 100.
TEST(Settings, SpecificationItemsStayWithinTheirBounds)
{
    Device device;
    const ARP_SPEC_BLOCK &spec = *device.Context()->spec;
    const ARP_TABLE_BLOCK &table = *device.Context()->table;
    const uint32_t &wheelRoom = device.Context()->timer->mainWheel.slotCapacity;
    const struct {
        uint32_t item, value;
        // Refers to the live field, so that a row reads what its own Set left; a copy would keep
        // the value from before the first Set.
        const uint32_t &place;
        uint32_t expected;
    } rows[] = {
        {0x08590001, 2'000'000, table.maxDynamic, 1'048'576},
        {0x08590003, 101, table.expirePercent, 100},
        {0x08590005, 64, spec.CarriedVlanMaxNum, 64},
        {0x08590005, 0, spec.CarriedVlanMaxNum, 128},
        {0x08590005, 128, spec.CarriedVlanMaxNum, 128},
        {0x08590005, 200, spec.CarriedVlanMaxNum, 128},
        {0x08590009, 1001, spec.dupMacBackupLimit, 1000},
        {0x0859000e, 499, spec.agingRateLmt, 499},
        {0x0859000e, 500, spec.agingRateLmt, 499},
        {0x0859000e, 0, wheelRoom, 499},
        {0x08b28003, 90, spec.blackHoleTime, 90},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(device.Management().Set(ARP_SETTING_PRODUCT_ITEM, Record().U32(0, row.item).U32(4, row.value)), 0u);
        // std::hex stays in force for the rest of the message, so a failing value of 200 is
        // printed as c8.
        EXPECT_EQ(row.place, row.expected) << std::hex << row.item << " " << row.value;
    }
}

// A main board is named 0 or 0/0 whatever its hardware place is. Another board shows the place:
// 0xFFFFFFFF, printed unsigned as 4294967295, and 17. The SWITCH rows carry one number without a
// prefix.
TEST(Settings, AlarmsNameThePlaceOfTheBoard)
{
    constexpr uint32_t ROUTER = 1, SWITCH = 5, CHASSIS = 4;
    const struct {
        uint32_t product;
        bool main;
        uint32_t board, card;
        const char *name;
    } rows[] = {
        {ROUTER, true, CHASSIS, 2, "clc0/0"}, {ROUTER, true, CHASSIS, 1, "ccc0/0"},
        {SWITCH, true, CHASSIS, 2, "0"},      {ROUTER, false, CHASSIS, 2, "clc4294967295/17"},
        {SWITCH, false, CHASSIS, 2, "17"},
    };
    for (const auto &row : rows) {
        board::Place place;
        place.hardware = {0xFFFFFFFF, 17};
        Device device({.place = place, .productType = row.product});
        if (!row.main) {
            // Without its interface group record the board isn't the main one any more. The record
            // goes before the names are created, so that Create finds the board in its new role.
            device.Management().Delete(ARP_SETTING_INTERFACE_GROUP,
                                       device.Management().database.Records(ARP_SETTING_INTERFACE_GROUP)[0]);
        }
        device.Management().Create(ARP_SETTING_BOARD_NAMES, Record().U32(4, row.board).U32(12, row.card));
        EXPECT_STREQ(device.Context()->spec->slotName, row.name);
        EXPECT_EQ(device.Context()->spec->slot, row.main ? 0u : 17u);
    }
}

TEST(Settings, HostRoutesAreVerifiedWhileBothSwitchesAreOn)
{
    Device device;
    const ARP_SPEC_BLOCK &spec = *device.Context()->spec;
    // Returns the running state right after the Set, so a change has to take effect without time
    // passing.
    const auto own = [&](uint8_t state) {
        device.Management().Set(ARP_SETTING_PARTNER_VERIFICATION,
                                Record().U32(0, ARP_COMP_TYPE_VSTM).U32(4, ARP_COMP_TYPE_ARP).U8(8, state));
        return spec.vstmVerifyRunning;
    };
    const auto global = [&](uint32_t state) {
        device.Management().Set(ARP_SETTING_VERIFICATION, Record().U32(4, state).U32(8, 600));
        return spec.vstmVerifyRunning;
    };
    EXPECT_EQ(own(1), 0);
    EXPECT_EQ(global(1), 1);
    EXPECT_EQ(spec.verifyInterval, 600u);
    EXPECT_EQ(own(0), 0);
    EXPECT_EQ(own(1), 1);
    EXPECT_EQ(global(0), 0);
    // The record that switched it off still carried 600 at offset 8; the interval is 0 all the
    // same.
    EXPECT_EQ(spec.verifyInterval, 0u);
}

/// Whether it is deleted or set to off, and whatever the deleted record says, the display shows what it did before.
TEST(Settings, LeaveNothingWhenTheyEnd)
{
    constexpr uint32_t IF = 1, NO_POLICY = ~0U;
    const Record vlink = Record(8).U32(4, 1), ifVlink = Record(20).U32(4, IF).U32(8, NO_POLICY).U32(12, 1),
                 edges = Record(22).U32(0, IF).U32(4, 7).Raw(8, {2, 0, 0, 0, 0, 7}).U32(14, 8).U32(18, 9),
                 fastDeletion = Record(9).U32(0, IF).U8(8, 1);
    // With isDeleted, end is the record given to Delete, otherwise the one given to Set.
    // Record(ifVlink) makes a copy, so the shared record keeps its 1 at offset 12.
    const struct {
        uint32_t classId;
        Record on, end;
        bool isDeleted;
    } cases[] = {
        {ARP_SETTING_VR_VLINK, vlink, Record(8), false},
        {ARP_SETTING_VR_VLINK, vlink, vlink, true},
        {ARP_SETTING_IF_VLINK, ifVlink, Record(ifVlink).U32(12, 0), false},
        {ARP_SETTING_IF_VLINK, ifVlink, ifVlink, true},
        {ARP_SETTING_L2VPN_EDGES, edges, edges, true},
        {ARP_SETTING_IF_VLAN_DELETION, fastDeletion, Record(9).U32(0, IF), false},
        {ARP_SETTING_IF_VLAN_DELETION, fastDeletion, fastDeletion, true},
        {ARP_SETTING_IF_VLAN_DELETION, fastDeletion, Record(9).U32(0, IF), true},
    };
    for (const auto &row : cases) {
        Device device;
        device.AddInterface({.ifIndex = IF});
        // Created before the first picture, so that whatever it adds is in both pictures and only
        // the row's own setting can make a difference.
        device.Management().Create(ARP_SETTING_VR_SECURITY, Record(40));
        const lab::Picture before = lab::LookAt(device);
        device.Management().Create(row.classId, row.on);
        // The setting has to be visible first; otherwise the equality after its end would prove
        // nothing.
        EXPECT_NE(lab::Compare(before, lab::LookAt(device)), "") << std::hex << row.classId;
        row.isDeleted ? device.Management().Delete(row.classId, row.end)
                      : device.Management().Set(row.classId, row.end);
        EXPECT_EQ(lab::Compare(before, lab::LookAt(device)), "") << std::hex << row.classId;
        // Interface 99 doesn't exist here. Deleting a setting of an unknown interface must not
        // bring that interface into being.
        device.Management().Delete(ARP_SETTING_IF_VLAN_DELETION, Record(9).U32(0, 99).U8(8, 1));
        EXPECT_FALSE(device.Run([](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(99, ctx); }));
    }
}

/// An interface between the ends of a layer-2 VPN that aren't known any more answers for nobody.
TEST(Settings, EdgesOfALayer2VpnAreForgotten)
{
    Device device;
    lab::Port port = device.AddInterface();
    // Offset 4 holds the address that will ask and offset 14 the one it asks for, matching the
    // request below.
    const Record edges =
        Record(22).U32(0, port.ifIndex).U32(4, lab::Ip("192.0.2.7")).U32(14, lab::Ip("198.51.100.9")).U32(18, 1);
    device.Management().Create(ARP_SETTING_L2VPN_INTERWORKING, Record(6).U32(0, port.ifIndex).U8(4, 3).U8(5, 4));
    device.Pass(std::chrono::seconds(5));
    const auto answers = [&] {
        // Drops what was sent earlier, so that the count covers only the answer to this one
        // request.
        port.TakeSent();
        port.Receive(lab::Request({"192.0.2.7", "02:00:00:00:00:07"}, "198.51.100.9"));
        return port.TakeSent().size();
    };
    device.Management().Create(ARP_SETTING_L2VPN_EDGES, edges);
    EXPECT_EQ(answers(), 1u);
    device.Management().Delete(ARP_SETTING_L2VPN_EDGES, edges);
    EXPECT_EQ(answers(), 0u);
}

struct VrSettings : testing::Test {
    Device device;

    // The VR must exist already, because the result of the lookup is dereferenced unchecked. The
    // reference leads to the node itself, so it shows later settings too.
    const ARP_VR_NODE &Vr(uint32_t vrId)
    {
        return *device.Run([&](ARP_COMP_CB *ctx) { return ARP_VR_GetVrNode(vrId, ctx); });
    }
};

TEST_F(VrSettings, AreReadFromPackedRecords)
{
    Record record;
    record.U32(0, 4).U32(4, 900).U32(8, 4).U32(12, 7).U32(16, 2).U32(20, 1).U32(24, 1).U32(28, 800).U32(36, 1);
    record.U32(40, 60).U32(44, 1).U8(48, 0).U16(49, 300).U16(52, 120).U16(54, 9).U16(56, 50).U32(66, 28);
    EXPECT_EQ(device.Management().Create(ARP_SETTING_VR_ARP, record), 0u);
    const ARP_VR_NODE &vr = Vr(4);
    EXPECT_EQ(vr.detect.ArpExpireTime, 900u);
    EXPECT_EQ(vr.detect.ArpFakeTime, 2u);
    EXPECT_EQ(vr.detect.ArpProbeInterval, 7u);
    EXPECT_EQ(vr.ExpireOfVlanif, 800u);
    EXPECT_EQ(vr.constSendRate, 255u);  // what a tick can hold
    EXPECT_EQ(vr.hostMoveCount, 9u);
    EXPECT_EQ(vr.PktPayloadVal, 28u);
    EXPECT_NE(vr.graTimer, 0u);
    // U32 changes the record in place, so the fields not named here are sent again as before.
    // Lowering offset 8 from 4 to 3 takes ArpFakeTime from 2 to 1.
    EXPECT_EQ(device.Management().Set(ARP_SETTING_VR_ARP, record.U32(8, 3).U32(40, 0)), 0u);
    EXPECT_EQ(vr.detect.ArpFakeTime, 1u);
    EXPECT_EQ(vr.graTimer, 0u);  // no interval, no timer
    device.ExpectCleanEnd();
}

TEST_F(VrSettings, LoopingAnnouncementsNeedAnInterval)
{
    const Record looping = Record().U32(0, 4).U32(8, 30).U32(20, 1);
    EXPECT_EQ(device.Management().Create(ARP_SETTING_VR_GLOBAL, looping), 0u);
    EXPECT_NE(Vr(4).graTimer, 0u);
    // The 1 at offset 20 stays set; the zero interval alone is enough to end the timer.
    EXPECT_EQ(device.Management().Set(ARP_SETTING_VR_GLOBAL, Record(looping).U32(8, 0)), 0u);
    EXPECT_EQ(Vr(4).graTimer, 0u);
}

TEST_F(VrSettings, TheFirstVrLimitsTheWholeTable)
{
    const uint32_t &maximum = device.Context()->table->maxDynamic;
    device.Management().Set(ARP_SETTING_PRODUCT_ITEM, Record().U32(0, 0x08590001).U32(4, 9000));
    // The rows build on each other: 100 for VR 4 leaves the product's 9000, 5000 for VR 0 replaces
    // it, and 0 for VR 0 takes that limit away again, which brings back 9000.
    const struct {
        uint32_t vrId, own, expected;
    } rows[] = {{4, 100, 9000}, {0, 5000, 5000}, {4, 0, 5000}, {0, 0, 9000}};
    for (const auto &row : rows) {
        device.Management().Set(ARP_SETTING_VR_GLOBAL, Record().U32(0, row.vrId).U32(28, row.own));
        EXPECT_EQ(maximum, row.expected) << row.vrId << " " << row.own;
    }
}

TEST_F(VrSettings, LimitsOfOtherResourcesAreNotTheEntries)
{
    // Introduces resource 55, so that the limit of 100 given for 55 reaches the entries while the
    // 200 given for 56 doesn't.
    device.Management().Create(ARP_SETTING_RESOURCE, Record().U32(0, 55).U32(4, 13));
    device.Management().Create(ARP_SETTING_VR_RESOURCE, Record().U32(0, 4).U32(4, 55).U32(8, 100));
    device.Management().Create(ARP_SETTING_VR_RESOURCE, Record().U32(0, 4).U32(4, 56).U32(8, 200));
    EXPECT_EQ(Vr(4).MaxArpEntry, 100u);
    EXPECT_EQ(Vr(4).IsVrSpecConfig, 1);
    device.Management().Delete(ARP_SETTING_VR_RESOURCE, Record().U32(0, 4).U32(4, 55));
    EXPECT_EQ(Vr(4).IsVrSpecConfig, 0);
}

}  // namespace
