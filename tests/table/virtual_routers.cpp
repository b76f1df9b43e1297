#include "diagnostics/arp_bas_innerdata.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "overlay/move_alarms.h"
#include "table/arp_bas_vr.h"
#include "diagnostics/show_vrs.h"

namespace {

using namespace lab;

TEST(VirtualRouters, AreShownOneAPageInTheOrderOfTheirIds)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        for (const uint32_t vrId : {5, 1, 3, 5}) {
            ARP_VR_SearchOrCreateVrNode(vrId, ctx);
        }
        std::vector<std::string> heads;
        for (ARP_INNER_DATA_QRY query{.uiEnd = 0}; query.uiEnd == 0; query.uiIndex++) {
            char text[2048] = {};
            ARP_TextWriter page(text, sizeof text);
            query.uiEnd = 1;
            EXPECT_EQ(ARP_MNT_GetVrInfo(page, &query, ctx), 0u);
            EXPECT_FALSE(page.Cut());
            heads.push_back(std::string(text).substr(0, std::string(text).find('\r')));
        }
        const std::vector<std::string> expected = {"  VrID            = 1 ", "  VrID            = 3 ",
                                                   "  VrID            = 5 ", ""};
        EXPECT_EQ(heads, expected);
    });
}

TEST(VirtualRouters, AConfiguredMaximumCountsWhatWasLearntOnly)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        constexpr uint32_t VR = 4;
        ARP_VR_IncArpEntryCnt(VR, ARP_TBL_TYPE_DYNAMIC, ctx);  // no such VR
        ARP_VR_SetMaxArpEntrySpec(VR, 4, ctx);
        ARP_VR_IncArpEntryCnt(VR, ARP_TBL_TYPE_DYNAMIC, ctx);  // an incomplete one is counted as both
        for (const uint32_t type : {ARP_TBL_TYPE_STATIC, ARP_TBL_TYPE_FAKE, ARP_TBL_TYPE_IF, ARP_TBL_TYPE_DYNAMIC,
                                    ARP_TBL_TYPE_BACKUP, ARP_TBL_TYPE_CTL}) {
            ARP_VR_IncArpEntryCnt(VR, type, ctx);
            ARP_VR_IncArpEntryCnt(VR, ARP_TBL_TYPE_STATIC, ctx);
        }
        EXPECT_EQ(ARP_VR_CheckSpec(VR, ctx), 0u);
        ARP_VR_IncArpEntryCnt(VR, ARP_TBL_TYPE_RD, ctx);
        EXPECT_NE(ARP_VR_CheckSpec(VR, ctx), 0u);
        ARP_VR_ResetMaxArpEntrySpec(VR, ctx);
        EXPECT_EQ(ARP_VR_CheckSpec(VR, ctx), 0u);
        ARP_VR_DecArpEntryCnt(VR, ARP_TBL_TYPE_RD, ctx);
        ARP_VR_DecArpEntryCnt(VR, ARP_TBL_TYPE_RD, ctx);
        EXPECT_EQ(ARP_VR_GetVrNode(VR, ctx)->RedirectArpNum, 0u);
    });
}

TEST(VirtualRouters, TakeTheirTimersAndRecordsWithThem)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        for (const uint32_t vrId : {7u, 8u}) {
            ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
            vr->GrattsEnable = 1;
            EXPECT_EQ(ARP_VR_UpdateGraSendTimer(vr, ctx), 0u);
            EXPECT_NE(vr->graTimer, 0u);
            const ARP_HOST_ALARM_NODE alarm{.key = {vrId, 1, 1}};
            EXPECT_NE(ARP_NVO3_ProcHostAlarmAdd(vr, &alarm, ctx), nullptr);
            ARP_VR_StartHostAlarmSendTimer(vr, ctx);
        }
        ARP_VR_Delete(7, ctx);
        EXPECT_EQ(ARP_VR_GetVrNode(7, ctx), nullptr);
    });
    device.Pass(10min);
    device.ExpectCleanEnd();
}

/// Their settings are deleted one after the other, in any order.
TEST(VirtualRouters, DoNotComeBackWithTheEndOfASetting)
{
    Device device;
    const std::pair<uint32_t, size_t> settings[] = {
        {ARP_SETTING_VR_ENTRIES, 8},      {ARP_SETTING_VR_CONVERGENCE, 12}, {ARP_SETTING_VR_ANSWERS_ONLY, 5},
        {ARP_SETTING_HARDWARE_COPIES, 9}, {ARP_SETTING_VR_VLINK, 8},
    };
    const auto record = [](size_t size) { return board::Record(size).U32(0, 9); };
    for (const auto &[classId, size] : settings) {
        device.Management().Create(classId, record(size));
    }
    EXPECT_TRUE(device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_GetVrNode(9, ctx); }));
    device.Management().Delete(ARP_SETTING_VR, record(8));
    for (const auto &[classId, size] : settings) {
        device.Management().Delete(classId, record(size));
        EXPECT_FALSE(device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_GetVrNode(9, ctx); })) << std::hex << classId;
    }
    device.ExpectCleanEnd();
}

TEST(VirtualRouters, AnInterfaceThatLeavesTakesItsAddressAlongAndForgetsItsHosts)
{
    const Host own = {"192.0.2.1", "02:00:00:00:00:01"}, host = {"192.0.2.7", "02:00:00:00:00:07"};
    const struct {
        uint32_t vrId, vrfIndex;
    } moves[] = {{3, 0}, {0, 5}, {3, 5}};
    for (const auto &to : moves) {
        Device device;
        Port port = device.AddInterface();
        port.Receive(Request(host, own.ip));
        EXPECT_TRUE(device.Entry(own.ip) && device.Entry(host.ip));
        device.AddInterface({.ifIndex = port.ifIndex, .vrId = to.vrId, .vrfIndex = to.vrfIndex});
        EXPECT_FALSE(device.Entry(own.ip) || device.Entry(host.ip)) << to.vrId << " " << to.vrfIndex;
        port.TakeSent();
        port.Receive(Request(host, own.ip));
        EXPECT_EQ(port.TakeSent(), std::vector{Reply(own, host)});
        device.ExpectCleanEnd();
    }
}

}  // namespace
