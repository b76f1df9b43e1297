// Sub-interfaces on which VLANs end.

#include "interface/arp_bas_qinq_ifnet.h"
#include "lab.h"
#include "management/setting_classes.h"

namespace {

using namespace lab;

// The main interface that all sub-interfaces here belong to.
constexpr uint32_t MAIN = 900;

// Both ends belong to the range, so {100, 199} holds 100 VLANs.
struct Range {
    uint16_t first, last;
};

// The record of a sub-interface that goes by outer and inner VLAN. Offsets are fixed by the
// setting.
board::Record Qinq(uint32_t ifIndex, Range outer, Range inner)
{
    return board::Record()
        .U32(4, ifIndex)
        .U16(12, outer.first)
        .U16(14, outer.last)
        .U16(16, inner.first)
        .U16(18, inner.last)
        .U32(24, MAIN)
        .U8(28, 0);
}

// Without an inner range the main interface moves up to offset 20 and the last byte to 24.
board::Record Dot1q(uint32_t ifIndex, Range outer)
{
    return board::Record().U32(4, ifIndex).U16(12, outer.first).U16(14, outer.last).U32(20, MAIN).U8(24, 0);
}

uint32_t Pairs(Device &device, uint32_t ifIndex)
{
    return device.Run([&](ARP_COMP_CB *ctx) { return ARP_QINQ_CalcQinQMatchCount(&ifIndex, ctx); });
}

// Gives 0 if no sub-interface of the main interface takes the pair.
uint32_t SubIf(Device &device, uint16_t outer, uint16_t inner)
{
    return device.Run([&](ARP_COMP_CB *ctx) { return ARP_QINQ_IFNET_GetSubIf(MAIN, outer, inner, ctx); });
}

TEST(VlanTermination, FindsTheSubInterfaceOfAPair)
{
    Device device;
    board::Management &management = device.Management();
    management.Create(ARP_SETTING_SUB_QINQ, Qinq(5, {100, 199}, {1, 10}));
    // Makes interface 5 take untagged frames as well, which are looked up as 0/0.
    management.Create(ARP_SETTING_MEMBER_UNTAGGED, board::Record().U32(4, 5).U32(12, MAIN));
    management.Create(ARP_SETTING_SUB_DOT1Q, Dot1q(7, {150, 300}));
    // 100 outer times 10 inner VLANs make 1000 pairs, and the untagged frames count as one more.
    EXPECT_EQ(Pairs(device, 5), 1001u);
    // Interface 5 wins where both match, as at 199/10. At 199/11 the inner VLAN is outside 1 to
    // 10, so 7 takes it by the outer one alone. 149/11 is below the range of 7 and finds nothing.
    const struct {
        uint16_t outer, inner;
        uint32_t subIf;
    } cases[] = {{100, 1, 5}, {199, 10, 5}, {199, 11, 7}, {149, 11, 0}, {0, 0, 5}, {300, 4000, 7}, {301, 0, 0}};
    for (const auto &c : cases) {
        EXPECT_EQ(SubIf(device, c.outer, c.inner), c.subIf) << c.outer << "/" << c.inner;
    }

    management.Delete(ARP_SETTING_SUB_QINQ, Qinq(5, {100, 199}, {1, 10}));
    // 150/1 was in both ranges and now falls to the one that is left.
    EXPECT_EQ(SubIf(device, 150, 1), 7u);
    management.Delete(ARP_SETTING_SUB_DOT1Q, Dot1q(7, {150, 300}));
    management.Delete(ARP_SETTING_MEMBER_UNTAGGED, board::Record().U32(4, 5).U32(12, MAIN));
    // The main interface has to go too once nothing refers to it.
    EXPECT_EQ(device.Context()->qinq->interfaces.count + device.Context()->qinq->mainInterfaces.count, 0u);
    device.ExpectCleanEnd();
}

TEST(VlanTermination, RefusesRangesThatCannotBe)
{
    Device device;
    const struct {
        uint32_t classId;
        board::Record record;
        uint32_t pairs;
    } cases[] = {
        {ARP_SETTING_SUB_QINQ, Qinq(1, {1, 4095}, {1, 4095}), 4095u * 4095u},
        {ARP_SETTING_SUB_QINQ, Qinq(2, {0, 5}, {1, 5}), 0},
        {ARP_SETTING_SUB_QINQ, Qinq(3, {1, 5}, {0, 0}), 0},
        {ARP_SETTING_SUB_QINQ, Qinq(4, {6, 5}, {1, 5}), 0},
        {ARP_SETTING_SUB_DOT1Q, Dot1q(5, {1, 4094}), 4094},
        {ARP_SETTING_SUB_DOT1Q, Dot1q(6, {1, 4095}), 0},
    };
    for (const auto &c : cases) {
        // Creation reports success even for a range that is refused, so the refusal shows only in
        // the count of pairs, which stays 0.
        EXPECT_EQ(device.Management().Create(c.classId, c.record), 0u);
        EXPECT_EQ(Pairs(device, c.record.U32(4)), c.pairs) << c.record.U32(4);
    }
    device.ExpectCleanEnd();
}

}  // namespace
