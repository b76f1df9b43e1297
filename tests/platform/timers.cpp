#include <unistd.h>

#include "apptmr.h"
#include "component.h"

namespace {

uint32_t StartTick(uint32_t milliseconds, uint32_t word, bool periodic)
{
    uint32_t handle = 0;
    EXPECT_EQ(ZEL_ReltmrMsgStart(&handle, 1, milliseconds, 1, &handle, word, periodic), 0u);
    return handle;
}

TEST(RelativeTimers, ComeInOrderAndNeverAfterTheirStop)
{
    Component component;
    std::vector<std::pair<uint32_t, uint64_t>> fired;  // word and milliseconds since the start
    uint32_t victim = 0, periodic = 0;
    component.script.process = [&](const ZEL_MSG *message) {
        ASSERT_EQ(DMS_MsgRecvIidGet(message), 3);
        ASSERT_EQ(DMS_MsgLenGet(message), 28u);
        EXPECT_EQ(message[0], 0);
        EXPECT_EQ(U32(message, 4), 1u);
        EXPECT_EQ(U32(message, 12), 1u);
        const uint32_t word = U32(message, 20);
        fired.emplace_back(word, board::PeekClock() / 1000 - board::START_MILLISECONDS);
        if (word == 1) {
            ZEL_ReltmrStop(victim);  // it is due in the same moment
            StartTick(500, 4, false);
        }
        if (fired.size() == 6) {
            ZEL_ReltmrStop(periodic);
        }
    };
    component.Start();
    {
        board::Inside inside(component);
        StartTick(1000, 1, false);
        victim = StartTick(1000, 2, false);
        periodic = StartTick(400, 3, true);
    }
    board::Advance(5000);
    const std::vector<std::pair<uint32_t, uint64_t>> expected{{3, 400},  {3, 800},  {1, 1000},
                                                              {3, 1200}, {4, 1500}, {3, 1600}};
    EXPECT_EQ(fired, expected);
}

TEST(MachineClock, OneWaitEndsWithWhateverComesFirst)
{
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    Component component;
    std::string story;
    component.script.process = [&](const ZEL_MSG *) {
        story += 't';
        EXPECT_EQ(write(ends[1], "x", 1), 1);
    };
    board::UseMachineClock();
    board::Watch(ends[0], [&] {
        char byte;
        EXPECT_EQ(read(ends[0], &byte, 1), 1);
        story += byte;
    });
    component.Start();
    {
        board::Inside inside(component);
        StartTick(20, 0, false);
        StartTick(3'600'000, 0, false);
    }
    const uint64_t start = board::PeekClock();
    board::WaitAndRun();
    EXPECT_GE(board::PeekClock(), start + 19'000);
    EXPECT_EQ(story, "t");
    board::WaitAndRun();
    EXPECT_EQ(story, "tx");
    board::WaitAndRun(1);
    EXPECT_EQ(story, "tx");
    board::Watch(ends[0], {});
    close(ends[0]);
    close(ends[1]);
}

/// A component with a library of application timers, whose callback is the test's.
struct AppTimers : testing::Test {
    uintptr_t library = 0, instance = 0;
    std::vector<std::pair<std::string, uint64_t>> fired;
    std::function<void(uint32_t timer)> onTimer = [](uint32_t) {};
    Component component;

    AppTimers()
    {
        component.script.process = [this](const ZEL_MSG *message) {
            APPTMR_LibRcvMsg(library, message, 0, component.Context());
        };
        component.script.destroy = [this] { APPTMR_DeleteLib(library); };
        component.Start();
        component.Part<AppTimers *>() = this;
        board::Inside inside(component);
        const uint32_t parameter[3] = {1, 120, 100};
        library = APPTMR_CreateLib(1, [](uint32_t timer, uint32_t, void *name, ARP_COMP_CB *) {
            AppTimers &test = *board::Here().Part<AppTimers *>();
            test.fired.emplace_back(static_cast<const char *>(name),
                                    board::PeekClock() / 1000 - board::START_MILLISECONDS);
            test.onTimer(timer);
        });
        instance = APPTMR_CreateInstance(library, parameter);
    }

    uint32_t Once(const char *name, uint32_t milliseconds)
    {
        return APPTMR_CreateOnceTimer(instance, milliseconds, 0, const_cast<char *>(name), 2);
    }

    uint32_t Periodic(const char *name, uint32_t milliseconds)
    {
        return APPTMR_CreatePeriodTimer(instance, milliseconds, 0, const_cast<char *>(name), 2);
    }
};

TEST_F(AppTimers, CallbacksMayDoAnythingToTimers)
{
    uint32_t once = 0, refreshed = 0, ends = 0, other = 0;
    onTimer = [&](uint32_t timer) {
        if (timer == once) {
            EXPECT_STREQ(static_cast<char *>(APPTMR_GetTimerParam(instance, timer)), "once");
            EXPECT_EQ(APPTMR_DeleteTimer(instance, other), 0u);
            Once("follower", 0);
        } else if (timer == refreshed) {
            EXPECT_EQ(APPTMR_RefreshTimer(instance, timer, 700), 0u);
        } else if (timer == ends) {
            EXPECT_EQ(APPTMR_DeleteTimer(instance, timer), 0u);
        }
    };
    {
        board::Inside inside(component);
        ends = Periodic("ends itself", 300);
        once = Once("once", 1000);
        other = Once("deleted by once", 1000);
        refreshed = Periodic("refreshes itself", 500);
        EXPECT_EQ(Periodic("never", 0), 0u);
        EXPECT_EQ(APPTMR_GetRemainTime(instance, once), 1000u);
    }
    board::Advance(2000);
    const std::vector<std::pair<std::string, uint64_t>> expected{
        {"ends itself", 300}, {"refreshes itself", 500},  {"once", 1000},
        {"follower", 1001},   {"refreshes itself", 1200}, {"refreshes itself", 1900}};
    EXPECT_EQ(fired, expected);
    board::Inside inside(component);
    EXPECT_EQ(APPTMR_GetTimerParam(instance, once), nullptr);
    EXPECT_EQ(APPTMR_RefreshTimer(instance, refreshed, 50), 0u);
    EXPECT_EQ(APPTMR_GetRemainTime(instance, refreshed), 50u);
}

TEST_F(AppTimers, LibraryMayEndInACallbackAndTakesItsTimersAlong)
{
    onTimer = [&](uint32_t) { APPTMR_DeleteLib(library); };
    {
        board::Inside inside(component);
        Periodic("ends all", 100);
        Once("too late", 100);
    }
    board::Advance(1000);
    EXPECT_EQ(fired.size(), 1u);
    component.Destroy();
    EXPECT_EQ(component.Left(), std::vector<std::string>{});
}

}  // namespace
