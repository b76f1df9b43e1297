#include "cmf_board.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show_partners.h"
#include "engine.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "lab.h"
#include "management/arp_bas_deploy_cfg.h"
#include "management/setting_classes.h"
#include "security/arp_bas_sec_suppresser.h"

namespace {

using namespace lab;

TEST(Cpu, LevelFollowsRunsOfSamplesAndScalesSuppression)
{
    struct Step {
        uint32_t load, seconds;
        uint8_t level;
    };
    constexpr Step STEPS[] = {
        {60, 2, 0}, {60, 1, 2}, {40, 4, 2}, {52, 4, 2}, {52, 1, 1}, {52, 9, 1}, {49, 4, 1},
        {49, 1, 0}, {52, 2, 0}, {49, 1, 0}, {52, 3, 1}, {55, 2, 1}, {55, 1, 2}, {10, 5, 0},
    };
    constexpr uint32_t OF_A_HUNDRED[] = {100, 50, 25}, OF_THREE[] = {3, 1, 1};  // limits in force, by level
    Device device;
    const ARP_COMP_CB &ctx = *device.Context();
    ARP_SEC_SUPP_VR_DATA vr{};
    uint32_t(&limit)[ARP_SUPP_BY_COUNT] = vr.packets.currentLimit;
    limit[ARP_SUPP_BY_SRC_IP] = vr.packets.configuredLimit[ARP_SUPP_BY_SRC_IP] = 100;
    limit[ARP_SUPP_BY_DST_IP] = vr.packets.configuredLimit[ARP_SUPP_BY_DST_IP] = 3;
    ARP_SEC_SUPP_VR_TREE::Add(ctx.suppresser->vrData, vr, 0);
    for (const Step &step : STEPS) {
        device.place.cpuLoad = step.load;
        board::Advance(step.seconds * 1000);
        EXPECT_EQ(ctx.cpu->Leverl, step.level) << step.load << " % for " << step.seconds << " s";
        EXPECT_EQ(limit[ARP_SUPP_BY_SRC_IP], OF_A_HUNDRED[step.level]);
        EXPECT_EQ(limit[ARP_SUPP_BY_DST_IP], OF_THREE[step.level]);
    }
    ARP_SEC_SUPP_VR_TREE::Remove(ctx.suppresser->vrData, vr);
}

TEST(Jobs, RunOnceForAllWhoAskAndSurviveALostWakeUp)
{
    Device device;
    const ARP_COMP_CB &ctx = *device.Context();
    const auto ask = [&] { return device.Run([](ARP_COMP_CB *c) { ARP_COR_JOB_Create(ARP_JOB_TABLE, 0, c); }); };

    ask();
    const uint32_t job = ctx.job->job[ARP_JOB_TABLE];
    EXPECT_NE(job, 0u);
    ask();
    EXPECT_EQ(ctx.job->job[ARP_JOB_TABLE], job);
    board::Run();
    EXPECT_EQ(ctx.job->job[ARP_JOB_TABLE], 0u);

    device.Refuse({.call = "DMS_MsgAllocWithCategory"});
    ask();
    board::Run();
    EXPECT_NE(ctx.job->job[ARP_JOB_TABLE], 0u);
    board::Advance(5000);
    EXPECT_EQ(ctx.job->job[ARP_JOB_TABLE], 0u);

    device.Refuse({.call = "ZEL_JOB_Create"});
    ask();
    EXPECT_TRUE(ctx.job->refused[ARP_JOB_TABLE]);
    board::Advance(5000);
    EXPECT_FALSE(ctx.job->refused[ARP_JOB_TABLE]) << "it is asked for again";
}

/// Who applies a message can tell from the count that something is missing.
TEST(Memory, CountsRefusalsButNotOfWhatOnlyTellsOfThePast)
{
    Device device;
    const ARP_COMP_CB &ctx = *device.Context();
    const uint32_t before = ctx.memRefused;
    device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});
    device.Run([](ARP_COMP_CB *c) { ARP_MNT_BB_AddText(c->CompCid, c, "what happened"); });
    EXPECT_EQ(ctx.memRefused, before);
    EXPECT_EQ(device.Run([](ARP_COMP_CB *c) { return ARP_MEM_Alloc(ARP_MEM_MAIN, 8, c); }), nullptr);
    EXPECT_EQ(ctx.memRefused, before + 1);
}

TEST(Partners, AreFoundByWhatTheyServeWhenTheyAreThere)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_PARTNER_ITEM *partner[3];
        for (uint32_t i = 0; i < 3; i++) {
            const ARP_PARTNER_INFO info = {
                .ComType = ARP_COMP_TYPE_RM, .Pid = 10 + i, .VrId = i / 2, .CompStatus = ARP_PARTNER_GONE};
            uint32_t created = 0;
            partner[i] = ARP_Partner_SearchAndCreateNode(&info, &created, ctx);
            EXPECT_EQ(created, 1u);
            EXPECT_EQ(ARP_Partner_SearchAndCreateNode(&info, &created, ctx), partner[i]);
            EXPECT_EQ(created, 0u);
        }
        const auto pidOfVr = [&](uint32_t vrId) {
            return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RM, 0, vrId, ctx);
        };
        EXPECT_EQ(pidOfVr(0), 0u);
        partner[1]->CompStatus = partner[2]->CompStatus = ARP_PARTNER_AVAILABLE;
        EXPECT_EQ(pidOfVr(0), 11u);
        partner[0]->CompStatus = ARP_PARTNER_AVAILABLE;
        EXPECT_EQ(pidOfVr(0), 10u);
        EXPECT_EQ(pidOfVr(1), 12u);
        EXPECT_EQ(ARP_Partner_GetVrByPid(ARP_COMP_TYPE_RM, 12, ctx), 1u);
        ARP_Partner_SearchAndCreateCidNode(partner[0], 5, ctx);
        ARP_Partner_DeleteNode(partner[0], ctx);
        EXPECT_EQ(ARP_Partner_GetItemByPid(10, ctx), nullptr);
        EXPECT_EQ(pidOfVr(0), 11u);
    });
}

TEST(Partners, EnginesAreAskedForTheNoticesOfEachPortGroup)
{
    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    Engine engine{device};
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_EVENT);
    const auto group = [&](uint32_t ifGroup, uint32_t portGroup) {
        return board::Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, device.place.pid).U32(16, portGroup).U32(20, ifGroup);
    };
    const auto expect = [&](uint32_t isMainBoard, const std::set<uint32_t> &portGroups) {
        board::Run();
        EXPECT_EQ(device.Run(ARP_Partner_IsMainboard), isMainBoard);
        std::set<uint32_t> wanted;
        for (const auto &[key, value] : engine.tables[ARP_FES_DATA_EVENT]) {
            wanted.insert(HostReader(value.data(), value.size()).U32(12));
        }
        wanted.erase(0xFFFFFFFF);  // moved MACs
        EXPECT_EQ(wanted, portGroups);
    };
    device.Management().Create(ARP_SETTING_INTERFACE_GROUP, group(1, 5));
    device.Management().Create(ARP_SETTING_INTERFACE_GROUP, group(2, 7));
    device.Management().Create(ARP_SETTING_INTERFACE_GROUP, group(3, 5));
    expect(1, {1, 5, 7});
    device.Management().Delete(ARP_SETTING_INTERFACE_GROUP, group(0xFFFFFFFF, 1));  // what made it the main board
    expect(0, {5, 7});
}

TEST(Partners, AreShownOneAPageAndCutAtItsEnd)
{
    Device device({.starts = false});
    for (const uint32_t type : {ARP_COMP_TYPE_IFM, ARP_COMP_TYPE_LDM, ARP_COMP_TYPE_LLA}) {
        device.RemovePartner(type);
    }
    ASSERT_EQ(device.Begin(), 0u);
    device.Run([](ARP_COMP_CB *ctx) {
        const auto show = [&](uint32_t index, const char *pid, uint32_t *end) {
            char text[2048], argument[16] = {};
            ARP_TextWriter page(text, sizeof text);
            ARP_INNER_DATA_QRY query = {.uiIndex = index, .uiEnd = 1};
            if (pid) {
                std::strcpy(argument, pid);
                query.uiArgc = 1;
                query.apcArgs[0] = argument;
            }
            EXPECT_EQ(ARP_MNT_GetPartner(page, &query, ctx), 0u);
            *end = query.uiEnd;
            return std::string(text);
        };
        uint32_t end = 0;
        EXPECT_EQ(show(0, nullptr, &end), "Info: No data.\r\n\r\n");
        const ARP_PARTNER_INFO info = {.ComType = ARP_COMP_TYPE_FES, .Pid = 26, .CompStatus = ARP_PARTNER_GONE};
        ARP_PARTNER_ITEM *partner = ARP_Partner_CreateNode(&info, ctx);
        const std::string expected =
            "  ComType        = 0x6a \r\n  Pid            = 0x1a \r\n  LrId           = 0x0 \r\n"
            "  VrId           = 0x0 \r\n  NodeId         = 0x0 \r\n  CompStatus     = 0x1 \r\n"
            "  ServiceState   = 0x1 \r\n  PushState      = 0x0 \r\n  SeqErrAckState = 0x0 \r\n"
            "  BatchSeqNo     = 0x1 \r\n  ItemVer        = 0x0 \r\n  \r\n";
        EXPECT_EQ(show(0, nullptr, &end), expected);
        EXPECT_EQ(end, 0u);
        EXPECT_EQ(show(1, nullptr, &end), "");
        EXPECT_EQ(end, 1u);
        EXPECT_EQ(show(0, "26", &end), expected);
        EXPECT_EQ(end, 1u);
        EXPECT_EQ(show(0, "27", &end), "Info: The partner does not exist.\r\n\r\n");
        EXPECT_EQ(show(0, "x", &end), "Info: Input pid index error.\r\n\r\n");
        for (uint32_t cid = 0; cid < 100; cid++) {
            ARP_Partner_SearchAndCreateCidNode(partner, cid, ctx);
        }
        EXPECT_EQ(show(0, nullptr, &end).size(), 2047u);
    });
}

TEST(Common, ReadsStoredConfigurationByItsKeys)
{
    Device device;
    auto &database = device.Part<board::Management>().database;
    for (uint32_t i = 0; i < 6; i++) {
        database.Put(ARP_SETTING_PARTNER_VERIFICATION, board::Record().U32(0, i).U32(4, i % 2));
    }
    device.Run([](ARP_COMP_CB *ctx) {
        const ARP_DB_KEY odd = {2, 4, {1}};
        const ARP_DB_QUERY query = {ARP_SETTING_PARTNER_VERIFICATION, 8, 1, &odd};
        uint32_t count = 0;
        uint8_t *records = ARP_COMMON_GetRecFromDB(&query, &count, ctx);
        ASSERT_EQ(count, 3u);
        HostReader reader(records, 24);
        EXPECT_EQ(reader.U32(0) + reader.U32(8) + reader.U32(16), 1u + 3 + 5);
        ARP_MEM_Free(records);
        const ARP_DB_KEY none = {2, 4, {9}};
        const ARP_DB_QUERY empty = {ARP_SETTING_PARTNER_VERIFICATION, 8, 1, &none};
        EXPECT_EQ(ARP_COMMON_GetRecFromDB(&empty, &count, ctx), nullptr);
        EXPECT_EQ(count, 0u);
    });
}

TEST(Common, WritesAddressesAndComparesWrappingTimes)
{
    const uint8_t address[16] = {0x20, 0x01, 0x0D, 0xB8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x0A};
    char text[40];
    ARP_COMMON_Ipv6Addr2Str(text, sizeof text, address);
    EXPECT_STREQ(text, "2001:0db8:0000:0000:0000:0000:0000:000a");
    EXPECT_EQ(ARP_COMMON_TimeCmp(0xFFFFFFF0, 0x10, 30), 1u);
    EXPECT_EQ(ARP_COMMON_TimeCmp(0xFFFFFFF0, 0x10, 31), 0u);
    EXPECT_EQ(ARP_COMMON_TimeCmp(5, 10, 5), 0u);
}

}  // namespace
