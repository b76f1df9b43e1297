#include "diagnostics/show_forwarding.h"
#include "forwarding/arp_bas_fei.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_fei_cfg.h"
#include "frame/message.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "management/query_classes.h"
#include "management/command_classes.h"
#include "statistics/logs.h"

namespace {

using namespace lab;

class SnoopingDrops : public testing::Test {
protected:
    SnoopingDrops()
    {
        Configure(device);
    }

    static void Configure(Device &device)
    {
        device.Management().Create(ARP_SETTING_IF_DROP_ALARM,
                                   board::Record(24).U32(0, 7).U32(8, 1).U32(12, 1).U32(16, 100).U32(20, 1));
        for (const uint16_t vlanId : {10, 20}) {
            device.Management().Create(ARP_SETTING_VLAN_DROP_ALARM, board::Record(22).U16(4, vlanId));
        }
        device.Management().Create(ARP_SETTING_IF_VLAN_DROP_ALARM, board::Record(26).U16(4, 10).U32(6, 7));
        device.Management().Create(ARP_SETTING_DOMAIN_DROP_ALARM, board::Record(24).U32(4, 70000));
    }

    void Report(uint32_t count, uint32_t ifIndex, uint16_t vlanId = 0, uint16_t superVlanId = 0, uint32_t bdId = 0,
                uint16_t placeLength = 12)
    {
        device.Partner(ARP_COMP_TYPE_FES)
            .Send(ARP_MSG_IID(ARP_SUBINTF_FEI), Wire()
                                                    .U16(56)
                                                    .U8(0)
                                                    .U8(9)
                                                    .Raw(board::Bytes(16))
                                                    .U16(0x38)
                                                    .U16(32)
                                                    .U16(0x39)
                                                    .U16(placeLength)
                                                    .U32(0)
                                                    .U32(ifIndex)
                                                    .U16(vlanId)
                                                    .U16(superVlanId)
                                                    .U16(0x68)
                                                    .U16(4)
                                                    .U32(bdId)
                                                    .U16(0x3B)
                                                    .U16(4)
                                                    .U32(count));
        board::Run();
    }

    /// Of interface 7, VLANs 10 and 20, VLAN 10 on interface 7, and the bridge domain.
    static std::vector<uint32_t> Counts(Device &device)
    {
        std::vector<uint32_t> counts;
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_FEI_VR_NODE *vr = ARP_FEI_GetVrNode(0, ctx);
            for (const ARP_FEI_DROP_NODE &drop : ARP_LIST_Each<&ARP_FEI_DROP_NODE::link>(vr->drops)) {
                counts.push_back(drop.DropCount);
            }
        });
        return counts;
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
};

TEST_F(SnoopingDrops, CountWhereTheyHappened)
{
    using Numbers = std::vector<uint32_t>;
    Report(1, 7);
    Report(2, 7, 10, 20);
    Report(4, 7, 0, 0, 70000);
    Report(8, 7, 0, 0, 0, 14);  // malformed
    Report(8, 9);
    EXPECT_EQ(Counts(device), (Numbers{5, 2, 2, 2, 4}));
    const auto answer = device.Management().Read(ARP_QUERY_ENGINE_DROPS, {{1, 0u}, {2, 7u}, {6, 2u}});
    ASSERT_EQ(answer.size(), 1u);
    EXPECT_EQ(answer[0].U32(10), 5u);
    EXPECT_EQ(device.Show(ARP_MNT_GetDhcpAlarm, {"0", "vlan"}),
              (std::vector<std::string>{
                  "VlanId = 10  AlarmEn = 0  ArpChkFlag = 0\r\nAlarmThr = 0  DropCount = 2  AlarmCount = 0\r\n\r\n",
                  "VlanId = 20  AlarmEn = 0  ArpChkFlag = 0\r\nAlarmThr = 0  DropCount = 2  AlarmCount = 0\r\n\r\n"}));
    device.Management().Act(ARP_COMMAND_RESET_ENGINE_DROPS, board::Record(18).U32(4, 7).U32(14, 2));
    EXPECT_EQ(Counts(device), (Numbers{0, 2, 2, 2, 4}));
    device.ExpectCleanEnd();
}

TEST_F(SnoopingDrops, AlarmFromTheThresholdOnAndOnceAMinute)
{
    const auto alarms = [&] { return device.Journal().Take(ARP_LOG_SNOOPING_DROPS).size(); };
    Report(60, 7);
    EXPECT_EQ(alarms(), 0u);
    Report(50, 7);
    EXPECT_EQ(alarms(), 1u);
    Device::Pass(30s);
    Report(200, 7);
    EXPECT_EQ(alarms(), 0u);
    Device::Pass(31s);
    Report(1, 7);
    EXPECT_EQ(alarms(), 1u);
}

TEST_F(SnoopingDrops, AlarmFromTheThresholdOfTheDeviceWithoutOneOfTheirOwn)
{
    constexpr uint32_t BD = 70000;
    const auto alarms = [&] { return device.Journal().Take(ARP_LOG_DOMAIN_DROPS).size(); };
    device.Management().Create(ARP_SETTING_DOMAIN_DROP_ALARM, board::Record(24).U32(4, BD).U32(12, 1));
    Report(100, 0, 0, 0, BD);
    EXPECT_EQ(alarms(), 0u);
    device.Management().Create(ARP_SETTING_DROP_ALARM, board::Record(8).U32(4, 50));
    Report(1, 0, 0, 0, BD);
    EXPECT_EQ(alarms(), 1u);
    device.Management().Delete(ARP_SETTING_DROP_ALARM, board::Record(8));
    Device::Pass(61s);
    Report(100, 0, 0, 0, BD);
    EXPECT_EQ(alarms(), 0u);
}

TEST_F(SnoopingDrops, EndWithWhatIsConfigured)
{
    Report(1, 7, 10);
    Report(2, 7);
    device.Management().Create(ARP_SETTING_IF_DROP_ALARM,
                               board::Record(24).U32(0, 7).U32(8, 1).U32(12, 1).U32(16, 100));
    EXPECT_EQ(Counts(device), (std::vector<uint32_t>{0, 1, 0, 1, 0}));
    device.Management().Delete(ARP_SETTING_IF_DROP_ALARM, board::Record(24).U32(0, 7));
    device.Management().Delete(ARP_SETTING_VLAN_DROP_ALARM, board::Record(22).U16(4, 10));
    Report(4, 7, 10, 20);
    EXPECT_EQ(Counts(device), (std::vector<uint32_t>{4, 5, 0}));
    device.Management().Delete(ARP_SETTING_VLAN_DROP_ALARM, board::Record(22).U16(4, 20));
    device.Management().Delete(ARP_SETTING_IF_VLAN_DROP_ALARM, board::Record(26).U16(4, 10).U32(6, 7));
    device.Management().Delete(ARP_SETTING_DOMAIN_DROP_ALARM, board::Record(24).U32(4, 70000));
    EXPECT_EQ(device.Context()->fes->snoopingDrops.list.count, 0u);
}

TEST_F(SnoopingDrops, AreKnownToTheStandby)
{
    Device standby({.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY});
    Configure(standby);
    const auto connect = [](Device &from, Device &to) {
        from.Peer(to.place.cid).onMessage = [&](const board::Message &message) {
            to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
        };
    };
    connect(device, standby);
    connect(standby, device);
    Report(1, 7);
    Report(2, 7, 10, 20);
    device.Board().NewStandby(standby.place.cid);
    Device::Pass(10s);
    EXPECT_EQ(Counts(standby), (std::vector<uint32_t>{1, 2, 2, 2, 0}));
    Report(4, 7, 0, 0, 70000);
    Report(8, 7, 10);
    EXPECT_EQ(Counts(standby), (std::vector<uint32_t>{5, 10, 2, 10, 4}));
    for (const auto &[vlanId, bdId, kind] :
         {std::tuple{0, 0, ARP_FEI_IF}, {10, 0, ARP_FEI_IF_VLAN}, {0, 70000, ARP_FEI_BD}}) {
        device.Management().Act(ARP_COMMAND_RESET_ENGINE_DROPS,
                                board::Record(18).U32(4, 7).U16(8, vlanId).U32(10, bdId).U32(14, kind));
    }
    board::Run();
    EXPECT_EQ(Counts(standby), (std::vector<uint32_t>{0, 10, 2, 0, 0}));
}

/// The engines report an interface in the VR that it is in.
TEST_F(SnoopingDrops, FollowAnInterfaceIntoAnotherVr)
{
    const auto count = [&](uint32_t vrId) {
        const auto found =
            device.Management().Read(ARP_QUERY_ENGINE_DROPS, {{1, vrId}, {2, 7u}, {6, uint32_t{ARP_FEI_IF}}});
        return found.empty() ? -1 : static_cast<int>(found[0].U32(10));
    };
    device.Management().Create(ARP_SETTING_INTERFACE, board::Record(32).U32(0, 7).U32(4, 1));
    Report(5, 7);
    EXPECT_EQ(count(0), 5);
    device.Management().Set(ARP_SETTING_INTERFACE, board::Record(32).U32(0, 7).U32(4, 1).U32(8, 3));
    EXPECT_EQ(count(0), -1);
    EXPECT_EQ(count(3), 5);
    device.Management().Delete(ARP_SETTING_IF_DROP_ALARM, board::Record(24).U32(0, 7));
    EXPECT_EQ(count(3), -1);
    device.ExpectCleanEnd();
}

}  // namespace
