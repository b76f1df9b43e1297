/*
 * Tests the helpers that components build on: frame timers, the smoothing queue, the warm-restart
 * store, partner availability and metrics. Each test sets up a component, registers callbacks with
 * one of them and then drives it through board::Run, board::Advance or the board part that plays
 * the other side. Callbacks that take no captures reach their test through statics or through a
 * part of the component found with board::Here().
 */
#include <filesystem>

#include "component.h"
#include "haf_board.h"
#include "pm_board.h"
#include "qmb_board.h"

namespace {

TEST(FrameTimers, MayStopThemselves)
{
    // The callback can't capture, so it uses statics. They outlive the test and are cleared below
    // in case it is repeated.
    static QMB_FRAME frame;
    static std::vector<std::pair<uintptr_t, uint64_t>> fired;
    static uint32_t loop;
    frame = {};
    fired.clear();
    Component component;
    component.script.process = [](const ZEL_MSG *message) { QMB_Frame_MsgProc(&frame, message); };
    component.Start();
    {
        board::Inside inside(component);
        QMB_Frame_Init(&frame, 1, 2, 2137, component.Context());
        const auto note = [](uintptr_t argument, ARP_COMP_CB *) {
            // The clock counts microseconds; the result is the milliseconds since the board's
            // start.
            fired.emplace_back(argument, board::PeekClock() / 1000 - board::START_MILLISECONDS);
            // The fourth firing is the loop timer's own at 3000, after 1000, 1500 and 2000, so the
            // timer is stopped from within its callback. The remaining seven seconds show that it
            // stays quiet.
            if (fired.size() == 4) {
                QMB_Frame_StopTmr(&frame, loop);
            }
        };
        loop = QMB_Frame_StartLoopTmr(&frame, 1000, note, 1);
        QMB_Frame_StartOnceTmr(&frame, 1500, note, 2);
        // Stopped before it is due, so 3 never appears among the fired.
        QMB_Frame_StopTmr(&frame, QMB_Frame_StartOnceTmr(&frame, 500, note, 3));
    }
    board::Advance(10'000);
    const std::vector<std::pair<uintptr_t, uint64_t>> expected{{1, 1000}, {2, 1500}, {1, 2000}, {1, 3000}};
    EXPECT_EQ(fired, expected);
}

/// A smoothing queue for numbers. The first one released adds another.
struct Smoothing {
    uint32_t queue = 0;
    std::vector<uint32_t> released;

    uint32_t Add(uint32_t number)
    {
        // Points at the parameter, which is gone once Add returns, while Release reads the number
        // much later. The queue therefore has to keep the bytes themselves.
        const QMB_SMOOTH_REQUEST request{.message = &number, .length = sizeof number, .send = Release};
        return Qmb_SmoothSpeed_AddRequest(queue, &request);
    }

    static void Release(const void *message, ARP_COMP_CB *ctx)
    {
        auto &smoothing = board::Here().Part<Smoothing>();
        smoothing.released.push_back(U32(static_cast<const uint8_t *>(message), 0));
        // The queue holds its limit of five when the first round begins. Adding 6 can succeed only
        // because the released request has left the queue before this call.
        if (smoothing.released.size() == 1) {
            EXPECT_EQ(smoothing.Add(6), 0u);
        }
    }
};

TEST(Smoothing, ReleasesTheOldestFirstAndNoMoreThanSet)
{
    Component component;
    component.Start();
    board::Inside inside(component);
    // Bound by reference, so both names follow what Add and Release change in the component's
    // part.
    auto &[queue, released] = component.Part<Smoothing>();
    const QMB_SMOOTH_PARA parameter{.itemsPerSchedule = 2, .queueLength = 5};
    queue = Qmb_SmoothSpeed_Create(1, &parameter);
    for (const uint32_t number : {1, 2, 3, 4, 5}) {
        EXPECT_EQ(component.Part<Smoothing>().Add(number), 0u);
    }
    // The sixth request exceeds queueLength and is turned away without pushing out an older one.
    EXPECT_NE(component.Part<Smoothing>().Add(7), 0u);
    Qmb_SmoothSpeed_TimeDivisionProc(queue);
    EXPECT_EQ(released, (std::vector<uint32_t>{1, 2}));
    // Now three per round: 3, 4 and 5 follow, and the 6 added during the first release is the one
    // that remains.
    Qmb_SmoothSpeed_SetProcItemPerSch(queue, 3, 65500);
    Qmb_SmoothSpeed_TimeDivisionProc(queue);
    EXPECT_EQ(released, (std::vector<uint32_t>{1, 2, 3, 4, 5}));
    EXPECT_EQ(Qmb_SmoothSpeed_GetCurReqNum(queue), 1u);
}

/// A component that keeps numbers in the warm-restart store and notes what it is told.
struct Keeper {
    explicit Keeper(uint32_t version = 2)
    {
        component.Part<Keeper *>() = this;
        component.script.construct = [this, version](uint32_t stage) { return stage == 1 ? Register(version) : 0; };
        component.script.destroy = [this] { QMB_BIM_DeInit(&bim); };
    }

    uint32_t Register(uint32_t version)
    {
        const QMB_BIM_TABLE table{"NUMBERS", 8, 56, 131072, 0};
        // Joined by a bitwise or, so both calls are made and a failure of either gives a nonzero
        // result, which fails the construction.
        return QMB_BIM_Init(&bim, Support, Writeable, component.Context()) |
               QMB_BIM_RegTable(&bim, &table, version, Record, Finish, Compatible);
    }

    static void Tell(const std::string &text)
    {
        board::Here().Part<Keeper *>()->story += text + ";";
    }
    static void Support(uint32_t flag, ARP_COMP_CB *ctx)
    {
        Tell("support " + std::to_string(flag));
    }
    static void Writeable(ARP_COMP_CB *ctx)
    {
        Tell("writeable");
    }
    static void Record(const uint8_t *record, const char *table, ARP_COMP_CB *ctx)
    {
        EXPECT_EQ(U32(record, 0), 8u | 56u << 16);  // lengths; key at 12, value at 20
        // Shows the first byte of the key and the last of the value, at 20 + 55. Update writes
        // just these two, so a value that was cut short would be noticed.
        Tell(std::to_string(record[12]) + "=" + std::to_string(record[20 + 55]));
    }
    static void Finish(const char *table, ARP_COMP_CB *ctx)
    {
        Tell(std::string("finish ") + table);
    }
    static void Compatible(const char *table, uint32_t compatible, ARP_COMP_CB *ctx)
    {
        Tell("compatible " + std::to_string(compatible));
    }

    uint32_t Update(uint8_t key, uint8_t value)
    {
        board::Inside inside(component);
        QMB_BIM_RECORD record{8, 56, {key}, {}};
        record.value[55] = value;
        return QMB_BIM_Update(&bim, "NUMBERS", &record);
    }

    std::string Restore()
    {
        // Drops what was told at the start, such as "support 1;", so the story holds the restoring
        // alone.
        story.clear();
        {
            board::Inside inside(component);
            QMB_BIM_ProcStartWork(&bim);
            // The records aren't handed over within the call; they arrive when the board runs.
            EXPECT_EQ(story, "");
        }
        board::Run();
        return story;
    }

    // bim and story come before component and so outlive it, as its destroy script and callbacks
    // use them. store is a part of component and must follow it.
    QMB_BIM bim{};
    std::string story;
    Component component;
    board::WarmStore &store = component.Part<board::WarmStore>();
};

TEST(WarmStore, OutlivesTheProgramAndAnInterruptedWrite)
{
    const std::string path = testing::TempDir() + "warm.store";
    // A file left by an earlier run would make the first restoring find records.
    std::filesystem::remove(path);
    {
        Keeper keeper;
        ASSERT_TRUE(keeper.store.Open(path));
        keeper.component.Start();
        EXPECT_EQ(keeper.story, "support 1;");
        // Nothing is stored yet, so the table counts as not compatible, but the end is told
        // nevertheless.
        EXPECT_EQ(keeper.Restore(), "compatible 0;finish NUMBERS;");
        for (const uint8_t key : {1, 2, 3}) {
            EXPECT_EQ(keeper.Update(key, key * 10), 0u);
        }
        keeper.Update(1, 11);
        {
            board::Inside inside(keeper.component);
            const QMB_BIM_KEY key{8, {2}};
            EXPECT_EQ(QMB_BIM_Delete(&keeper.bim, "NUMBERS", &key), 0u);
        }
        // The last write, which the cut below damages. It is made after the others so that only
        // this one is lost.
        keeper.Update(4, 40);
    }
    // One byte short, as if the program had ended while writing. The first keeper is gone by now,
    // so nothing else has the file in use.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
    {
        Keeper keeper;
        ASSERT_TRUE(keeper.store.Open(path));
        keeper.component.Start();
        // 1 has its later value, 2 is deleted, and the incomplete 4 is left out without harm to
        // the records before it.
        EXPECT_EQ(keeper.Restore(), "compatible 1;1=11;3=30;finish NUMBERS;");
        // A restart within the same program must restore the same as a new program does.
        keeper.component.Destroy();
        keeper.component.Start();
        EXPECT_EQ(keeper.Restore(), "compatible 1;1=11;3=30;finish NUMBERS;");
        EXPECT_EQ(keeper.component.Left(), std::vector<std::string>{});
    }
    // Registers the table as version 3 while the file holds version 2. The table is told to be
    // incompatible and none of the old records are handed over.
    Keeper newer(3);
    ASSERT_TRUE(newer.store.Open(path));
    newer.component.Start();
    EXPECT_EQ(newer.Restore(), "compatible 0;finish NUMBERS;");
    std::filesystem::remove(path);  // another user's tests couldn't
}

TEST(WarmStore, TellsWhenItTakesWritesAgain)
{
    Keeper keeper;
    keeper.component.Start();
    keeper.store.RefuseWrites();
    EXPECT_NE(keeper.Update(1, 1), 0u);
    // Removes what the start told, so that only the news about writing remains.
    keeper.story.clear();
    keeper.store.TakeWrites();
    board::Run();
    EXPECT_EQ(keeper.story, "writeable;");
    EXPECT_EQ(keeper.Update(1, 1), 0u);
}

TEST(Availability, StatusOfEachPartnerFollowsEverySubscriptionAndChange)
{
    Component component;
    std::vector<std::pair<uint32_t, uint32_t>> told;  // partner and status
    uint16_t role = 0;
    component.script.process = [&](const ZEL_MSG *message) {
        HAF_PARTNER partner;
        // Byte 3 tells the messages apart: 16 brings a partner's status, 8 the component's own
        // role. Asking a role message for a partner has to fail.
        if (message[3] == 16) {
            EXPECT_EQ(HAF_GetPartnerInfo(message, &partner), 0u);
            told.emplace_back(partner.pid, partner.status);
        } else {
            EXPECT_EQ(message[3], 8);
            EXPECT_EQ(HAF_GetHaRole(message, &role), 0u);
            EXPECT_NE(HAF_GetPartnerInfo(message, &partner), 0u);
        }
    };
    component.Peer(1);
    component.Start();
    component.Part<board::Availability>().StartWork(board::STANDBY);
    EXPECT_EQ(role, 1);
    const auto subscribe = [&](auto call) {
        const HAF_LIST_HEAD head{2, 0};
        const uint32_t pids[] = {1, 2};
        {
            board::Inside inside(component);
            EXPECT_EQ(call(component.place.cid, &head, 2, pids), 0u);
        }
        board::Run();
        // Hands over what was told and leaves the list empty for the next step.
        return std::exchange(told, {});
    };
    using Told = std::vector<std::pair<uint32_t, uint32_t>>;
    // Status 0 means that the partner is there, 1 that it isn't: peer 1 exists by now and 2
    // doesn't.
    EXPECT_EQ(subscribe(HAF_Subscribe), (Told{{1, 0}, {2, 1}}));
    component.Peer(2);
    component.Peer(3);
    component.Peer(1).Leave();
    // The first two entries are the changes, 2 arriving and 1 leaving; the other two are the
    // answer to the repeated subscription. Peer 3 was never subscribed to and isn't mentioned.
    EXPECT_EQ(subscribe(HAF_Subscribe), (Told{{2, 0}, {1, 1}, {1, 1}, {2, 0}}));
    subscribe(HAF_UnSubscribe);
    component.Peer(1).Return();
    board::Run();
    EXPECT_EQ(told, Told{});
}

/// Two forwarding-engine nodes with ids 7 and 8.
uint32_t CollectNode(void *collection, uint32_t node, PM_KEY *key, void **result)
{
    const uint32_t sample[8] = {node * 100}, types = 0x02020202;
    *key = {15, node};
    *result = PM_CreateSampleDataAndIdKeyTlv(collection, 0, sample, sizeof sample, &types, 4, key, sizeof *key);
    // Nonzero ends the collection. For node 9 a key and a sample are still written, but they don't
    // count, so two samples result.
    return node > 8;
}

TEST(Metrics, AreCollectedByTimerMessageAndReadByObject)
{
    Component component;
    uintptr_t library = 0;
    component.script.process = [&](const ZEL_MSG *message) {
        // Captured by reference, because library is set only after the component has started. The
        // part of the message that the library knows begins at byte 8.
        if (PM_IsPmLibTimerMsg(message + 8, library) != 0) {
            PM_RecvTimerMsg(message + 8, library);
        }
    };
    component.Start();
    {
        board::Inside inside(component);
        PM_PARA parameter{.timerKind = 0xFFFFFFFE, .ctx = component.Context()};
        parameter.startCollect = parameter.stopCollect = parameter.collect = [](void *, ARP_COMP_CB *) { return 0u; };
        parameter.collectFirst = [](void *collection, PM_KEY *key, void **result, ARP_COMP_CB *) {
            return CollectNode(collection, 7, key, result);
        };
        // Goes on from the key of the node before: 7 leads to 8, and 8 to 9, where CollectNode
        // reports the end.
        parameter.collectNext = [](void *collection, const PM_KEY *current, PM_KEY *key, void **result, ARP_COMP_CB *) {
            return CollectNode(collection, current->feNodeId + 1, key, result);
        };
        library = PM_InitLib(&parameter);
        PM_METRY_CLASS dynamic{.classId = 551};
        dynamic.dynamicData = [](uint32_t, uint32_t, const PM_METRY_NAME *object, uint32_t first,
                                 PM_METRY_VALUE *values, uint32_t count, ARP_COMP_CB *) {
            EXPECT_STREQ(object->name, "Ethernet1");
            EXPECT_EQ(first, 2001u);
            EXPECT_EQ(count, 2u);
            // The values stand in the order of the attributes, starting with first, so index 1 is
            // 2002. The value for 2001 isn't touched and is read as 0.
            values[1].value = 5;
            return 0u;
        };
        const PM_METRY_NAME name{2, 9, "Ethernet1"};
        // Everything is registered twice, as by a component that starts work again. The repetition
        // must succeed and add nothing, or count above would exceed 2.
        for (int startOfWork = 0; startOfWork < 2; ++startOfWork) {
            EXPECT_EQ(PM_METRY_RegisterClassFunc(&dynamic, library), 0u);
            EXPECT_EQ(PM_METRY_AddObjectFuncEx(0, 551, &name, library), 0u);
            for (const uint32_t id : {2001, 2002}) {
                const PM_METRY_ATTRIBUTE attribute{0x40001, id, {}};
                EXPECT_EQ(PM_METRY_AddAttributeFuncEx(0, 551, &name, &attribute, library), 0u);
            }
        }
    }
    auto &metrics = component.Part<board::Metrics>();
    const auto samples = metrics.Collect();
    ASSERT_EQ(samples.size(), 2u);
    EXPECT_EQ(samples[1].first, 8u);
    // The first word of the sample is the node's id times 100, so 800 confirms that key and sample
    // belong together.
    EXPECT_EQ(samples[1].second.U32(0), 800u);
    EXPECT_EQ(metrics.Read(551, "Ethernet1").values, (std::map<uint32_t, uint32_t>{{2001, 0}, {2002, 5}}));
    EXPECT_EQ(metrics.Read(551, "Ethernet2").result, board::NOT_HANDLED);
}

}  // namespace
