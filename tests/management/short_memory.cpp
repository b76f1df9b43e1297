// What management sets while memory is short.

#include "bridge_domain.h"
#include "chance.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "management/setting_classes.h"
#include "mlag/pair.h"
#include "picture.h"

namespace {

using namespace lab;
using board::Record;

constexpr uint32_t PLAIN = 11, MAIN = 12, SUB = 13, VLANIF = 50, GATEWAY = 60, SPARE_VLANIF = 51, SPARE_GATEWAY = 61;
// The first three exist before a test starts, so that rows can refer to them, while rows that
// create such an object use other numbers, such as profile 7 beside PROFILE.
constexpr uint32_t PROXY_DOMAIN = 30, MFF_VLAN = 21, PROFILE = 9, NONE = 0xFFFFFFFF;

/// What is another number each time it is made.
const std::vector<std::string> NUMBERS = {"vxlan-tnl-info", "TunnelId", "GwayDetectTimer", "uiDetectTimerId",
                                          "Timer ID"};

/// A device that can take any setting.
struct Switch : DomainDevice {
    // Prepares what the rows of SETTINGS refer to: interfaces, a sub-interface on its main
    // interface, a domain, a VLAN and a backup profile. A row that depends on another object needs
    // that object created here, because Apply gives each row a device of its own.
    Switch()
        : DomainDevice(SUB_INTERFACE, "1", BD,
                       {.partners = {ARP_COMP_TYPE_FES, ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM,
                                     ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_RM}})
    {
        for (const uint32_t ifIndex : {PLAIN, MAIN}) {
            AddInterface({.address = "10." + std::to_string(ifIndex) + ".0.1/24", .ifIndex = ifIndex});
        }
        AddInterface({.address = "10.13.0.1/24", .phyType = ARP_IF_SUB, .ifIndex = SUB});
        // The two spare interfaces aren't bound to a VLAN or domain here; the ARP_SETTING_VLANIF
        // and ARP_SETTING_DOMAIN_GATEWAY rows do that.
        AddInterface({.address = "10.51.0.1/24", .phyType = ARP_IF_VLANIF, .ifIndex = SPARE_VLANIF});
        AddInterface({.address = "10.61.0.1/24", .phyType = ARP_IF_VBDIF, .ifIndex = SPARE_GATEWAY});
        // The sub-interface row in SETTINGS repeats exactly this record, so it covers setting
        // something again that already holds.
        Management().Create(ARP_SETTING_SUB_INTERFACE, Record(8).U32(0, SUB).U32(4, MAIN));
        Management().Create(ARP_SETTING_DOMAIN, Record(31).U32(4, PROXY_DOMAIN).U32(8, 1));
        Management().Create(ARP_SETTING_MFF_VLAN, Record(32).U16(4, MFF_VLAN));
        Management().Create(ARP_SETTING_BACKUP_PROFILE, Record(12).U32(4, PROFILE).U32(8, 5));
        // Lets work that the preparation put on timers run now, so that less of it falls into the
        // time when allocations are refused.
        Pass(5s);
    }
};

// Used in two ways: Apply sets one row on a fresh device, and Restart puts the whole table into
// the database and lets a start read it. A new row must therefore be accepted with result 0 on a
// plain Switch, and must also get along with the other rows. Some rows name interfaces that Switch
// doesn't add, such as 71 to 76, so that a setting for an interface without a record of its own is
// covered too.
const struct {
    uint32_t classId;
    // The number given to Record is the length in bytes; the calls after it fill fields by offset.
    // Raw(12, ...) with six bytes, for instance, ends just before the field at offset 18.
    Record record;
} SETTINGS[] = {
    {ARP_SETTING_STATIC_HOST,
     Record(40).U32(0, Ip("10.11.0.7")).Raw(12, {2, 0, 0, 0, 0, 7}).U32(18, PLAIN).U32(32, NONE)},
    {ARP_SETTING_STATIC_HOST, Record(40).U32(0, Ip("10.11.0.7")).Raw(12, {2, 0, 0, 0, 0, 7}).U32(32, NONE)},
    {ARP_SETTING_STATIC_HOST, Record(40).U32(0, Ip("192.0.2.8")).Raw(12, {2, 0, 0, 0, 0, 8}).U32(32, NONE)},
    {ARP_SETTING_STATIC_HOST, Record(40)
                                  .U32(0, Ip("192.0.2.7"))
                                  .Raw(12, {2, 0, 0, 0, 0, 7})
                                  .U32(18, VLANIF)
                                  .U32(22, 105)
                                  .U16(26, 10)
                                  .U32(32, NONE)},
    {ARP_SETTING_STATIC_DOMAIN_HOST, Record(50)
                                         .U32(0, Ip("198.51.100.7"))
                                         .Raw(12, {2, 0, 0, 0, 0, 7})
                                         .U32(18, GATEWAY)
                                         .U32(22, 1)
                                         .U32(26, VNI)
                                         .U32(42, 5)
                                         .U32(46, 6)},
    {ARP_SETTING_STATIC_DOMAIN_HOST, Record(50)
                                         .U32(0, Ip("198.51.100.7"))
                                         .Raw(12, {2, 0, 0, 0, 0, 7})
                                         .U32(18, GATEWAY)
                                         .U32(22, 2)
                                         .U32(26, 301)
                                         .U32(30, 301)
                                         .U32(34, 7)},
    {ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, Record(58)
                                              .U32(0, Ip("198.51.100.7"))
                                              .Raw(12, {2, 0, 0, 0, 0, 7})
                                              .U32(18, VNI)
                                              .U8(22, 1)
                                              .U8(38, 2)
                                              .U32(54, GATEWAY)},
    {ARP_SETTING_SEMI_STATIC_HOST, Record(16).U32(4, Ip("10.11.0.7"))},
    {ARP_SETTING_PEER, Record(12).U32(4, 3).U32(8, Ip("10.11.0.7"))},
    {ARP_SETTING_INTERFACE, Record(32).U32(0, 70).U32(4, 1)},
    {ARP_SETTING_INTERFACE, Record(32).U32(0, PLAIN).U32(4, 1).U32(8, 3).U32(12, 4)},
    {ARP_SETTING_SUB_INTERFACE, Record(8).U32(0, SUB).U32(4, MAIN)},
    {ARP_SETTING_IF_ARP, Record(88)
                             .U32(0, PLAIN)
                             .U32(4, 1200)
                             .U32(8, 5)
                             .U32(12, 5)
                             .U32(16, 3)
                             .U32(20, 1)
                             .U32(24, 1)
                             .U32(28, 1)
                             .U32(36, 1)
                             .U32(57, 1)
                             .U32(77, 2)
                             .U8(83, 1)
                             .U32(84, 18)},
    {ARP_SETTING_IF_ARP, Record(88).U32(0, 71).U32(4, 20).U32(8, 5).U8(56, 1).U32(61, 1).U32(84, 18)},
    {ARP_SETTING_IF_ARP, Record(88).U32(0, GATEWAY).U32(4, 20).U32(8, 5).U32(48, 1).U8(56, 1).U32(61, 1).U32(84, 18)},
    {ARP_SETTING_IF_SECURITY, Record(33).U32(0, 72).U32(24, 1)},
    {ARP_SETTING_IF_LIMIT, Record(24).U32(0, 73).U32(4, 5).U16(8, 2).U16(10, 7).U32(16, 1)},
    {ARP_SETTING_IF_LIMIT, Record(24).U32(0, PLAIN).U32(4, 5).U32(20, 80)},
    {ARP_SETTING_IF_ETHERNET_TAG, Record(14).U32(0, PLAIN).U16(12, 5)},
    {ARP_SETTING_IF_ANNOUNCEMENTS, Record(16).U32(4, PLAIN).U32(8, 1).U32(12, 60)},
    {ARP_SETTING_IF_DISTRIBUTED_GATEWAY, Record(10).U32(0, 74).U8(4, 1)},
    {ARP_SETTING_IF_BUNDLE_DELETION, Record(8).U32(0, 75)},
    {ARP_SETTING_IF_VLAN_DELETION, Record(9).U32(0, 76).U8(8, 1)},
    {ARP_SETTING_IF_VLINK, Record(20).U32(4, PLAIN).U32(8, 9).U32(12, 1)},
    {ARP_SETTING_VRRP_ADDRESS, Record(16).U32(0, PLAIN).U8(4, 7).U32(8, Ip("10.11.0.200"))},
    {ARP_SETTING_LOAD_GROUP, Record(5).U32(0, PLAIN).U8(4, 7)},
    {ARP_SETTING_L2VPN_INTERWORKING, Record(6).U32(0, PLAIN).U8(4, 3).U8(5, 4)},
    {ARP_SETTING_L2VPN_EDGES, Record(22).U32(0, PLAIN).U32(4, 5).Raw(8, {2, 0, 0, 0, 0, 7}).U32(14, 6)},
    {ARP_SETTING_DUAL_HOMING, Record(13).U32(4, PLAIN).U8(8, 1).U32(9, 60)},
    {ARP_SETTING_NEXT_HOP, Record(24).U32(8, PLAIN).U32(12, Ip("10.11.0.7"))},
    {ARP_SETTING_LINK_DETECTION, Record(18).U32(0, PLAIN).U8(4, 1).U8(5, 3).U32(6, 1000).U32(10, Ip("10.11.0.7"))},
    {ARP_SETTING_SUB_QINQ, Record(29).U32(4, SUB).U32(8, 1).U16(12, 5).U16(14, 6).U16(16, 7).U16(18, 8).U32(24, MAIN)},
    {ARP_SETTING_SUB_DOT1Q, Record(25).U32(4, SUB).U32(8, 1).U16(12, 5).U16(14, 6).U32(20, MAIN)},
    {ARP_SETTING_SUB_DOT1Q_POLICY, Record(40).U32(4, SUB).U32(8, 1).U16(16, 5).U16(18, 6).U32(36, MAIN)},
    {ARP_SETTING_MEMBER_QINQ, Record(28).U32(4, SUB).U32(8, 1).U16(12, 5).U16(16, 7).U16(18, 8).U32(24, MAIN)},
    {ARP_SETTING_MEMBER_DOT1Q, Record(24).U32(4, SUB).U32(8, 1).U16(12, 5).U16(14, 6).U32(20, MAIN)},
    {ARP_SETTING_MEMBER_UNTAGGED, Record(16).U32(4, SUB).U32(12, MAIN)},
    {ARP_SETTING_IF_VLAN_RANGE, Record(16).U32(0, PLAIN).U16(4, 5).U16(6, 6)},
    {ARP_SETTING_VLANIF, Record(10).U32(0, SPARE_VLANIF).U16(8, 11)},
    {ARP_SETTING_VLAN, Record(18).U16(4, 12).U32(6, 1).U32(14, 1)},
    {ARP_SETTING_SUPER_VLAN, Record(518).U16(4, 13).Raw(6, {0, 0, 0xF0})},
    {ARP_SETTING_SUB_VLAN_ADDRESSES, Record(20).U16(0, 14).U32(4, 5).U32(8, 6)},
    {ARP_SETTING_MUX_VLAN, Record(12).U16(4, 15).U16(6, 16)},
    {ARP_SETTING_MULTI_PORT_MAC, Record(16).U16(4, MlagDevice::VLAN).Raw(6, {2, 0, 0, 0, 0, 8})},
    {ARP_SETTING_INSPECTION, Record(16).U16(4, 18).U16(6, 7).U32(8, 1).U32(12, 1)},
    {ARP_SETTING_TRUSTED_PORT_IN_VLAN, Record(10).U32(4, 105).U16(8, 10)},
    {ARP_SETTING_TRUSTED_PORT_IN_VLAN, Record(10).U32(4, 105).U16(8, 19)},
    {ARP_SETTING_TRUSTED_PORT, Record(12).U32(0, 106).U32(8, 1)},
    {ARP_SETTING_MFF_VLAN, Record(32).U16(4, 20).U32(12, 1).U32(16, 1).U32(24, 9).U32(28, Ip("10.11.0.7"))},
    {ARP_SETTING_MFF_PORT, Record(12).U32(0, 107).U32(8, 1)},
    {ARP_SETTING_MFF_SERVER, Record(12).U16(4, MFF_VLAN).U32(8, Ip("10.11.0.7"))},
    {ARP_SETTING_FAST_REPLY_VLAN, Record(24).U16(4, 22).U32(16, 600).U32(20, 5)},
    {ARP_SETTING_FAST_REPLY_PORT, Record(8).U32(4, 108)},
    {ARP_SETTING_EVN_VLANS, Record(524).U32(4, 1).Raw(12, {0, 0, 0, 2})},
    {ARP_SETTING_DOMAIN,
     Record(31).U32(4, BD).U32(8, 1).U32(12, 1).U32(16, 1).U8(20, 1).U32(21, 1).U16(25, 3).U32(27, 100)},
    {ARP_SETTING_DOMAIN,
     Record(31).U32(4, 31).U32(8, 1).U32(12, 1).U32(16, 1).U8(20, 1).U32(21, 1).U16(25, 3).U32(27, 100)},
    {ARP_SETTING_DOMAIN_HOSTS, Record(13).U32(4, 32).U32(8, 600).U8(12, 1)},
    {ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, SPARE_GATEWAY).U32(4, 33)},
    {ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, SUB).U32(8, PROXY_DOMAIN)},
    {ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, SUB).U32(8, 34)},
    {ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, BD).U16(8, 23)},
    {ARP_SETTING_DOMAIN_VNI, Record(22).U32(0, BD).U32(8, VNI)},
    {ARP_SETTING_DOMAIN_VNI, Record(22).U32(0, 35).U32(8, VNI + 1)},
    {ARP_SETTING_PORT_SECURITY, Record(13).U32(0, PLAIN).U8(8, 1).U32(9, 5)},
    {ARP_SETTING_VR_ARP, Record(70)
                             .U32(0, 4)
                             .U32(4, 900)
                             .U32(8, 4)
                             .U32(12, 7)
                             .U32(16, 2)
                             .U32(20, 1)
                             .U32(24, 1)
                             .U32(28, 800)
                             .U32(36, 1)
                             .U32(40, 60)
                             .U32(44, 1)
                             .U8(48, 1)
                             .U16(49, 300)
                             .U16(52, 120)
                             .U16(54, 9)
                             .U16(56, 50)
                             .U16(58, 10)
                             .U16(60, 5)
                             .U32(66, 28)},
    {ARP_SETTING_VR_GLOBAL, Record(32).U32(0, 6).U32(4, 1).U32(8, 60).U32(16, 900).U32(20, 1)},
    {ARP_SETTING_VR_SECURITY, Record(40).U32(0, 7).U32(4, 1).U32(8, 1)},
    {ARP_SETTING_VR_ANSWERS_ONLY, Record(5).U32(0, 8)},
    {ARP_SETTING_VR_ENTRIES, Record(8).U32(0, 9).U32(4, 100)},
    {ARP_SETTING_VR_RESOURCE, Record(12).U32(0, 10).U32(4, 0).U32(8, 100)},
    {ARP_SETTING_VR_CONVERGENCE, Record(12).U32(0, 11).U32(8, 1)},
    {ARP_SETTING_VR_VLINK, Record(8).U32(0, 12).U32(4, 1)},
    {ARP_SETTING_VR_DOMAINS, Record(20).U32(0, 13).U8(4, 1).U8(8, 1).U32(12, 600).U32(16, 9)},
    {ARP_SETTING_RATE, Record(48).U32(0, 1).U32(4, 2).U32(8, 100).U32(36, NONE)},
    {ARP_SETTING_RATE, Record(48).U32(0, 1).U32(4, 2).U32(8, 100).U32(36, 1)},
    {ARP_SETTING_RATE, Record(48).U32(0, 2).U32(4, 2).U32(8, 100).U32(36, 1).U32(40, 14)},
    {ARP_SETTING_VR_RATE, Record(16).U32(0, 1).U32(4, 15).U32(12, 100)},
    {ARP_SETTING_VLAN_RATE, Record(15).U32(0, 1).U16(4, 5).U32(6, 100)},
    {ARP_SETTING_ADDRESS_RATE, Record(20).U32(0, 1).U32(4, 5).U32(8, NONE).U32(12, 100)},
    {ARP_SETTING_MAC_RATE, Record(18).U32(0, 1).Raw(4, {2, 0, 0, 0, 0, 7}).U32(10, 100)},
    {ARP_SETTING_PORT_RATE, Record(66).U32(4, 109).U32(8, 1).U32(12, 100)},
    {ARP_SETTING_DROP_ALARM, Record(8).U32(4, 100)},
    {ARP_SETTING_IF_DROP_ALARM, Record(24).U32(0, PLAIN).U32(8, 1).U32(12, 1).U32(16, 100).U32(20, 1)},
    {ARP_SETTING_VLAN_DROP_ALARM, Record(22).U16(4, 24).U32(6, 1).U32(10, 1).U32(14, 100).U32(18, 1)},
    {ARP_SETTING_IF_VLAN_DROP_ALARM, Record(26).U16(4, 24).U32(6, PLAIN).U32(10, 1).U32(14, 1).U32(18, 100).U32(22, 1)},
    {ARP_SETTING_DOMAIN_DROP_ALARM, Record(24).U32(4, BD).U32(8, 1).U32(12, 1).U32(16, 100).U32(20, 1)},
    {ARP_SETTING_BACKUP_PROFILE, Record(12).U32(4, 7).U32(8, 5)},
    {ARP_SETTING_BACKUP_INTERFACE, Record(16).U32(4, PROFILE).U32(8, PLAIN).U32(12, 1)},
    {ARP_SETTING_BACKUP_INTERFACE, Record(16).U32(4, PROFILE).U32(8, MAIN).U32(12, 1)},
    {ARP_SETTING_PRODUCT_ITEM, Record(8).U32(0, 0x0859000c).U32(4, 1)},
    {ARP_SETTING_NODE_PARTNER, Record(36).U32(0, ARP_COMP_TYPE_FES).U32(4, 0x6A0009)},
    {ARP_SETTING_LR_PARTNER, Record(36).U32(0, ARP_COMP_TYPE_EUM).U32(4, 0xA60009)},
    {ARP_SETTING_PARTNER_COMPONENT, Record(84).U32(0, 0x780099).U32(4, ARP_COMP_TYPE_LDM).U32(40, 0x780009)},
};

/// A device after a setting of which one allocation was refused. Who is told that it failed sets it again.
Picture Apply(uint32_t classId, const Record &record, uint32_t allocation, bool *wasRefused)
{
    Switch device;
    device.Run([](ARP_COMP_CB *ctx) { ARP_MNT_BB_SetMode(ARP_BB_DISABLE, ctx); });  // its lines allocate, too
    // Forgets refusals from the preparation, so that what is found here later comes from the
    // setting alone.
    device.lastRefused.clear();
    // Both allocation functions get a rule with the same count. With allocation 2, two calls pass
    // and the next one is refused; board::ALWAYS lets them pass for good, which gives the
    // undisturbed picture.
    for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
        device.Refuse({.call = call, .skip = allocation});
    }
    // A result of 0 in spite of a refusal is allowed. The setting then has to come out right by
    // itself, because it isn't sent a second time.
    const uint32_t result = device.Management().Create(classId, record);
    *wasRefused = !device.lastRefused.empty();
    // Memory is back before the second attempt, so that attempt has no excuse to fail.
    device.Allow();
    // Only a setting that reported failure is repeated, and the repetition must succeed. Whatever
    // the failed attempt left half done must not stand in its way.
    EXPECT_EQ(result == 0 ? 0 : device.Management().Create(classId, record), 0u);
    // Gives timed work, including anything put off for lack of memory, seven seconds before the
    // picture is taken. The undisturbed run waits just as long, so ages and timers in the two
    // pictures can be compared.
    Device::Pass(7s);
    return LookAt(device);
}

/// ARP_TEST_EVERY=1 refuses each allocation in turn, not just some.
TEST(ShortMemory, ASettingHoldsOrIsRefusedAndCanBeSetAgain)
{
    // Nine is the value used when ARP_TEST_EVERY isn't given.
    const uint32_t every = Setting("ARP_TEST_EVERY", 9);
    // Counts on across the rows instead of starting again with each one, so that the places tried
    // shift from setting to setting.
    uint32_t places = 0;
    for (const auto &[classId, record] : SETTINGS) {
        bool wasRefused = false;
        // The picture without a refusal is the measure for the runs below. It is made once for
        // each row, with the same steps and waiting times.
        const Picture wanted = Apply(classId, record, board::ALWAYS, &wasRefused);
        // The undisturbed run has just stored false here, which would keep the loop from starting.
        wasRefused = true;
        // Ends with the first run in which nothing was refused, as the count then lies beyond the
        // last allocation. Places that are passed over leave wasRefused true, so the loop goes on
        // to the next one.
        for (uint32_t allocation = 0; wasRefused; allocation++) {
            // With every at 9, the first row runs allocation 0 and then 9. If nothing is refused
            // at 9, the loop ends with places at 10, and the next row first runs at allocation 8,
            // where places is 18. Beyond 40 each place is run, so that a large step can't keep the
            // loop passing over places long after the last allocation.
            if (places++ % every == 0 || allocation > 40) {
                EXPECT_EQ(Compare(wanted, Apply(classId, record, allocation, &wasRefused), NUMBERS), "")
                    << std::hex << classId << ", allocation " << allocation;
            }
        }
    }
}

/// A device with all settings after a start of which one allocation was refused while it read them.
Picture Restart(uint32_t allocation, bool *wasRefused)
{
    Switch device;
    // The settings go into the database and not through Create, so that the device gets them by
    // reading them at its next start.
    for (const auto &[classId, record] : SETTINGS) {
        device.Management().database.Put(classId, record);
    }
    device.Destroy();
    EXPECT_EQ(device.Construct(0) | device.Construct(1), 0u);
    // Cleared only after the first two phases, and the refusals are set up after that too, so the
    // count begins with phase 2, which is the one under test.
    device.lastRefused.clear();
    for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
        device.Refuse({.call = call, .skip = allocation});
    }
    // The phase must succeed although an allocation was refused. Unlike in Apply, nobody repeats a
    // setting here, so the device has to make up for the loss itself.
    EXPECT_EQ(device.Construct(2), 0u);
    *wasRefused = !device.lastRefused.empty();
    // Memory is short during phase 2 only; from here on the device can catch up.
    device.Allow();
    device.Board().StartWork(board::PRIMARY);
    // Time to catch up with what phase 2 couldn't store. A setting still absent after these ten
    // seconds shows up as a difference.
    Device::Pass(10s);
    device.Hear(MlagDevice::OWN_PORT, Request({"192.0.2.8", "02:00:00:00:00:08"}, device.address.ip));
    return LookAt(device);
}

TEST(ShortMemory, AStartLosesNoSettings)
{
    // The step is larger than in the test above, because here each run reads the whole table of
    // settings.
    const uint32_t every = Setting("ARP_TEST_EVERY", 50);
    bool wasRefused = false;
    const Picture wanted = Restart(board::ALWAYS, &wasRefused);
    wasRefused = true;
    // Goes forward in steps: 0, 50, 100 and so on. If a start made 120 allocations, the run at 150
    // would be the first without a refusal; it is still compared and then ends the loop.
    for (uint32_t allocation = 0; wasRefused; allocation += every) {
        EXPECT_EQ(Compare(wanted, Restart(allocation, &wasRefused), NUMBERS), "") << "allocation " << allocation;
    }
}

/// A device after a setting that makes it read others from the database, which refused one call.
Picture ReadOthers(uint32_t classId, const Record &record, const char *call, uint32_t skip, bool *wasRefused)
{
    Switch device;
    // These records lie in the database without having been set, so the device learns of them only
    // when a setting makes it look. Their keys match the rows of the test below: interface 80,
    // profile 7 and VLAN 10. The 8 at offset 16 is the group that the interface group record names
    // at offset 20.
    device.Management().database.Put(ARP_SETTING_INTERFACE, Record(32).U32(0, 80).U32(4, 1).U32(16, 8));
    device.Management().database.Put(ARP_SETTING_IF_ARP, Record(88).U32(0, 80).U32(4, 700).U32(84, 18));
    device.Management().database.Put(ARP_SETTING_BACKUP_ID, Record(24).U32(4, 7).U32(8, 9));
    device.Management().database.Put(ARP_SETTING_MFF_SERVER, Record(12).U16(4, 10).U32(8, Ip("10.11.0.7")));
    device.lastRefused.clear();
    // Refuses a database call and not an allocation; skip again says how many calls pass first.
    device.Refuse({.call = call, .skip = skip});
    const uint32_t result = device.Management().Create(classId, record);
    *wasRefused = !device.lastRefused.empty();
    // Stricter than Apply: a refused database call must always be reported as a failure, and
    // without a refusal the setting must succeed. If the failure were swallowed, nobody would set
    // it again and the records that weren't read would stay unknown.
    EXPECT_EQ(result != 0, *wasRefused);
    device.Allow();
    EXPECT_EQ(result == 0 ? 0 : device.Management().Create(classId, record), 0u);
    Device::Pass(7s);
    return LookAt(device);
}

TEST(ShortMemory, WhatTheDatabaseRefusedOnceIsReadWhenItIsSetAgain)
{
    // Carries the pid of a default board::Place, the place of a device that is built without one
    // of its own.
    const Record group = Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, board::Place().pid).U32(16, 3).U32(20, 8);
    const Record domain = Record(31).U32(4, BD).U32(8, 1);
    const Record interface = Record(32).U32(0, 80).U32(4, 1).U32(16, 8);
    const Record profile = Record(12).U32(4, 7).U32(8, 5), forced = Record(32).U16(4, 10);
    const struct {
        uint32_t classId;
        // Only refers to the records above, which therefore have to outlive the table.
        const Record &record;
        const char *call;
    } rows[] = {
        {ARP_SETTING_INTERFACE_GROUP, group, "CMF_DBBeginSelect"},
        {ARP_SETTING_INTERFACE_GROUP, group, "CMF_DBFetchSelectRec"},
        {ARP_SETTING_DOMAIN, domain, "CMF_DBGetRecNum"},
        {ARP_SETTING_DOMAIN, domain, "CMF_DBSelectAllRec"},
        {ARP_SETTING_INTERFACE, interface, "CMF_DBFetchSelectRec"},
        {ARP_SETTING_BACKUP_PROFILE, profile, "CMF_DBFetchSelectRec"},
        {ARP_SETTING_MFF_VLAN, forced, "CMF_DBFetchSelectRec"},
    };
    // A class can appear with two calls, because its reading has several steps, each of which can
    // fail: beginning a selection is one, fetching from it another.
    for (const auto &[classId, record, call] : rows) {
        bool wasRefused = false;
        const Picture wanted = ReadOthers(classId, record, call, board::ALWAYS, &wasRefused);
        wasRefused = true;
        // Each call is refused in turn, without a step. If a setting fetched twice, skip 0 and 1
        // would be refused, and the run with skip 2 would pass and end the loop.
        for (uint32_t skip = 0; wasRefused; skip++) {
            EXPECT_EQ(Compare(wanted, ReadOthers(classId, record, call, skip, &wasRefused), NUMBERS), "")
                << call << " " << skip;
        }
    }
}

}  // namespace
