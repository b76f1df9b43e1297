/*
 * Checks the health records that the component writes to the maintenance log about exceptions,
 * phases, drops and VLAN lists. Where Watched is used, the records are turned on; a test reports
 * an event through a Build call or changes a state, lets the board's clock run with board::Advance
 * and compares what TakeRecords gets from the journal. Time decides much here: repeated records
 * wait for ten minutes and an overlong backup for an hour, so several steps end just at such a
 * limit or a little past it.
 */
#include "diagnostics/drop_codes.h"
#include "bridge_domain.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/health_vlans.h"
#include "interface/arp_bas_ifm.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_packet.h"
#include "ssp_board.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

/// A component that keeps health records.
struct Watched : Device {
    Watched()
    {
        Management().Set(ARP_SETTING_HEALTH, board::Record(4).U32(0, 1));
        // Takes away what the start and the setting have written, so that a test sees the records
        // of its own events.
        TakeRecords();
    }

    /// What the maintenance log got of a kind, or of all; times as "now" and "-".
    std::vector<std::string> TakeRecords(uint32_t logId = 0)
    {
        std::vector<std::string> texts;
        for (const board::Report &report : Part<board::Journal>().Take(logId)) {
            std::string text = report.arguments.at(0);
            // A time has 14 characters, as in "01-02 00:00:00", and follows "Time=", which also
            // ends words such as TriggerTime. The zero time, for an end that has not come, turns
            // into "-" and another into "now", so expectations need not know the clock.
            for (size_t at = text.find("Time="); at != text.npos; at = text.find("Time=", at + 1)) {
                text.replace(at + 5, 14, text.compare(at + 5, 14, "00-00 00:00:00") == 0 ? "-" : "now");
            }
            texts.push_back(text);
        }
        return texts;
    }

    void Exception(uint32_t type, uint32_t phase, std::initializer_list<uint32_t> numbers)
    {
        Run([&](ARP_COMP_CB *ctx) { ARP_PADS_BuildExcpNode(type, phase, numbers, ctx); });
    }
};

using Texts = std::vector<std::string>;

TEST(HealthRecords, AreCountedAlwaysAndWrittenEveryTenMinutes)
{
    Watched device;
    // At intervals of ten minutes, 1300 seconds hold three records if the first is written early,
    // for example at 0, 600 and 1200. The events between them are counted without a record.
    for (int second = 0; second < 1300; second++) {
        device.Exception(ARP_EXCP_PACKET_SUPRESS, ARP_PADS_START, {7, 0xC0000207, 0xC0000201});
        board::Advance(1000);
    }
    const Texts thrice(3, "(IfIndex=7 SrcIP=192.0.2.7 DstIP=192.0.2.1)");
    EXPECT_EQ(device.TakeRecords(0x8591068), thrice);
    const auto *record = ARP_LIST_First<&ARP_PADS_RECORD::link>(device.Context()->pads->exceptions);
    while (record && record->type != ARP_EXCP_PACKET_SUPRESS) {
        record = ARP_LIST_Next<&ARP_PADS_RECORD::link>(device.Context()->pads->exceptions, record);
    }
    ASSERT_TRUE(record);
    EXPECT_EQ(record->count, 1300u);
    // The count covers the 1300 events in full, but their details must not pile up: two at most
    // may remain.
    EXPECT_LE(record->details.count, 2u);

    device.ExpectCleanEnd();
}

TEST(HealthRecords, KeepPeersApartThatAreInTroubleAtOnce)
{
    Watched device;
    device.Exception(ARP_EXCP_FES_TREE_OS, ARP_PADS_START, {0xA});
    // One second more than ten minutes, so the record for 0xB is due although one of the same type
    // was written for 0xA.
    board::Advance(601'000);
    device.Exception(ARP_EXCP_FES_TREE_OS, ARP_PADS_START, {0xB});
    EXPECT_EQ(device.TakeRecords(0x85910fd),
              (Texts{" (Pid=0xa TriggerTime=now RecoverTime=-)", " (Pid=0xb TriggerTime=now RecoverTime=-)"}));
    // An end counts if trouble with the same number is open. 0xC has none, and the second end for
    // 0xA finds it closed, so three calls give one record. It comes without another wait after the
    // record for 0xB.
    device.Exception(ARP_EXCP_FES_TREE_OS, ARP_PADS_END, {0xC});  // never was in trouble
    device.Exception(ARP_EXCP_FES_TREE_OS, ARP_PADS_END, {0xA});
    device.Exception(ARP_EXCP_FES_TREE_OS, ARP_PADS_END, {0xA});
    EXPECT_EQ(device.TakeRecords(0x85910fd), Texts{" (Pid=0xa TriggerTime=now RecoverTime=now)"});
}

TEST(HealthRecords, FollowABackupThatTakesTooLong)
{
    Watched device;
    device.Context()->CompHaStage = 1;
    // The limit is one hour: after 3600 seconds nothing is written, two seconds later the record
    // is there. Leaving the stage closes it. The next backup begins its hour afresh, so the last
    // 3600 seconds must again give nothing.
    board::Advance(3'600'000);
    EXPECT_EQ(device.TakeRecords(0x8591069), Texts{});
    board::Advance(2'000);
    EXPECT_EQ(device.TakeRecords(0x8591069), Texts{"(Cid=0x8590001 TriggerTime=now RecoverTime=-)"});
    device.Context()->CompHaStage = 0;  // the standby board was pulled
    board::Advance(1'000);
    EXPECT_EQ(device.TakeRecords(0x8591069), Texts{"(Cid=0x8590001 TriggerTime=now RecoverTime=now)"});
    device.Context()->CompHaStage = 1;
    board::Advance(3'600'000);
    EXPECT_EQ(device.TakeRecords(0x8591069), Texts{});
}

TEST(HealthRecords, BlameNoVrThatAsksForNoHostRoutes)
{
    lab::Device device({.partners = {ARP_COMP_TYPE_VSTM}});
    device.Management().Create(ARP_SETTING_VR_DOMAINS, board::Record(20).U32(0, 5));
    // Watched takes no partners, so this device is built directly and the switch is set by hand.
    // The clock then runs for more than an hour, and VR 5 must not be reported in that time.
    device.Context()->pads->globalSwitch = 1;
    board::Advance(3'700'000);
    EXPECT_TRUE(device.Part<board::Journal>().Take(0x859106a).empty());
}

TEST(HealthRecords, CountEveryDropOnceAsAMissOrAPacket)
{
    Watched device;
    device.Run([](ARP_COMP_CB *ctx) {
        for (const uint32_t vrId : {0, 5}) {
            ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
            for (uint32_t kind = 1; kind <= std::size(vr->arpStat); kind++) {
                // A kind has a bit of its own, so a sum tells which kinds went into it. Two VRs
                // double it: misses are 2 * (512 + 1024) = 3072 and packets 2 * (16 + 32 + 128 +
                // 256) = 864. A kind that is counted twice, or in the wrong sum, changes the
                // number.
                vr->arpStat[kind - 1] = 1 << kind;
            }
        }
    });
    board::Advance(601'000);
    const auto texts = device.TakeRecords(0x859105d);
    ASSERT_FALSE(texts.empty());
    EXPECT_NE(
        texts.back().find("ARP-Miss       : " + std::to_string(2 * (1 << 9 | 1 << 10)) +
                          "\n        Packet         : " + std::to_string(2 * (1 << 4 | 1 << 5 | 1 << 7 | 1 << 8))),
        std::string::npos)
        << texts.back();
}

TEST(HealthRecords, TellPhasesAndBadPacketsInTheirOwnWords)
{
    Watched device;
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_PADS_BuildRunStateNode(ARP_RUN_FES_SMOOTH_S, ARP_PADS_START, {0xF1, 7}, ctx);
        ARP_PADS_BuildRunStateNode(ARP_RUN_FES_SMOOTH_E, ARP_PADS_END, {0xF1, 7}, ctx);
        ARP_PADS_BuildSmoothStat(0xF2, 3, "Add=1 Del=2", ctx);
        const ARP_PKT_HDR packet{.aucSrcMac = {{2, 0, 0, 0, 0, 7}}, .uiSrcIp = 0xC0000207};
        ARP_PADS_BuildExcpPacket(ARP_EXCP_ERROR_PACKET, &packet, ARP_DROP_HARD_TYPE, ctx);
    });
    // Without an id the records of different kinds come together, so the list also fixes their
    // order.
    EXPECT_EQ(device.TakeRecords(), (Texts{" (Pid=0xf1 Tbl=7 StartTime=now)", " (Pid=0xf1 Tbl=7 EndTime=now)",
                                           " (Pid=0xf2 Total=3 Add=1 Del=2)",
                                           "(Hardware type error:SrcIp=192.0.2.7 SrcMac=0200-0000-0007)"}));

    device.Context()->pads->healthSwitch = {.on = 0, .configured = 1};  // our own switch wins
    device.Exception(ARP_EXCP_MSG_ERR_SEQ, ARP_PADS_START, {1});
    board::Advance(10'000);
    EXPECT_EQ(device.TakeRecords(), Texts{});
}

TEST(HealthRecords, ListTheVlansOfASubscription)
{
    // Kinds 0x2 and 0x8 read the same first map: one lists the bits that are set, 10-12 and 20,
    // the other the gap between lowest 10 and highest 20, which is 13-19. Kind 0x4 reads the
    // second map.
    const struct {
        uint32_t kind;
        uint32_t logId;
        const char *text;
    } cases[] = {
        {0x2, 0x859112d, " (VR=5 VLAN=10-12,20, StartTime=now)"},
        {0x8, 0x859112f, " (VR=5 VLAN=13-19, StartTime=now)"},  // the other way round
        {0x4, 0x859112c, " (VR=5 VLAN=4094-4095, EndTime=now)"},
    };
    for (const auto &test : cases) {
        Watched device;
        ARP_VR_NODE vr{.vrId = 5, .ifmVlans = {{.lowest = 10, .highest = 20}, {.lowest = 1, .highest = 4095}}};
        for (const uint32_t vlanId : {10, 11, 12, 20}) {
            vr.ifmVlans[0].bit[vlanId / 8] |= 1 << vlanId % 8;
        }
        // VLAN n is bit n % 8 of byte n / 8. The value 0xC0 sets bits 6 and 7 of byte 511, hence
        // 511 * 8 + 6 = 4094 and 4095.
        vr.ifmVlans[1].bit[511] = 0xC0;
        vr.ifmVlanKinds = test.kind;
        vr.ifmVlanTime[0] = vr.ifmVlanTime[1] = vr.ifmVlanTime[2] = {.year = 2026, .month = 1, .day = 2};
        // The second check must add nothing: a list that has been written is not written again.
        for (int second = 0; second < 2; second++) {
            device.Run([&](ARP_COMP_CB *ctx) { ARP_PADS_CheckVlanBitMap(&vr, ctx); });
        }
        EXPECT_EQ(device.TakeRecords(test.logId), Texts{test.text});
    }
}

TEST(HealthRecords, EndWithTheComponentThoughItStillHasToTellTheInterfaceManager)
{
    Bridge bridge;
    bridge.Management().Set(ARP_SETTING_HEALTH, board::Record(4).U32(0, 1));
    bridge.Set({.l2Proxy = true});
    bridge.BindVlan(20);
    bridge.Pass(std::chrono::seconds(5));
    // No Pass follows, so the component is told to end while the registration is still open.
    bridge.Context()->ifm->RegisterIfm = 0;  // it registers anew, as it does after a takeover
    bridge.ExpectCleanEnd();
}

}  // namespace
