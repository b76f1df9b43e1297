/*
 * Tests how a component on the simulated board runs queued jobs and handles pipes. In the job
 * tests the library asks Send for a wake-up, the message comes back to the process script, and
 * ZEL_JOB_Scheduler there calls Process for what is ready. In the pipe tests the component gets
 * control messages and packet events and answers them. Platform calls are made under
 * board::Inside, and waiting messages are delivered by board::Run or board::Advance, so the order
 * of these steps matters.
 */
#include "component.h"
#include "rtf.h"

namespace {

/// A component whose jobs write down their argument. It wakes itself by message.
struct Jobs : testing::Test {
    uintptr_t library = 0;
    std::vector<uintptr_t> done;
    uint32_t wakeUps = 0;
    bool canSend = true;
    std::function<void(uintptr_t argument)> onJob = [](uintptr_t) {};
    // Declared last and therefore destroyed first, while the members that its scripts and
    // callbacks use still exist.
    Component component;

    Jobs()
    {
        component.script.process = [this](const ZEL_MSG *) { ZEL_JOB_Scheduler(library); };
        component.script.destroy = [this] { ZEL_JOB_Terminate(library); };
        component.Start();
        // Send and Process are static and get no fixture, so they find it through this pointer. It
        // has to be set before the first job is created, because creating one may call Send at
        // once.
        component.Part<Jobs *>() = this;
        board::Inside inside(component);
        ZEL_JOB_Init2(1, 0, 1, Send, component.Context(), 0xFFFFFFFF, Process, &library);
        ZEL_JOB_RegisterType(library, 0, 7);
    }

    uint32_t Create(uintptr_t argument)
    {
        uint32_t job = 0;
        EXPECT_EQ(ZEL_JOB_Create(library, "JOB", 0, argument, &job), 0u);
        return job;
    }

    static uint32_t Send(ARP_COMP_CB *ctx)
    {
        Jobs &test = *board::Here().Part<Jobs *>();
        if (!test.canSend) {
            return 15;
        }
        ++test.wakeUps;
        const uint32_t self = test.component.place.cid;
        // The content is left unset because the process script runs the scheduler for whatever
        // message arrives.
        return ZEL_SEND_MSG(self, ZEL_SEND_USUAL, 845, DMS_MsgAllocWithCategory(1, 8, 1), 8);
    }

    static uint32_t Process(uint32_t type, uintptr_t argument, ARP_COMP_CB *ctx, uint32_t *result)
    {
        Jobs &test = *board::Here().Part<Jobs *>();
        test.done.push_back(argument);
        test.onJob(argument);
        return 0;
    }
};

TEST_F(Jobs, OneWakeUpServesAllThatAreReadyAndTheirSuccessorsGetAnother)
{
    uint32_t deleted = 0;
    std::vector<uint32_t> wakeUpsAt;
    onJob = [&](uintptr_t argument) {
        // Noted before new jobs are created, so job 1 sees 1. Creating 4 asks for the second
        // wake-up, which 5 shares. Job 3 still runs on the first one but already sees 2.
        wakeUpsAt.push_back(wakeUps);
        if (argument == 1) {
            ZEL_JOB_Delete(library, deleted);
            Create(4);
            Create(5);
        }
    };
    {
        board::Inside inside(component);
        Create(1);
        deleted = Create(2);
        Create(3);
        uint32_t job = 0;
        EXPECT_NE(ZEL_JOB_Create(library, "UNKNOWN", 9, 0, &job), 0u);
    }
    board::Run();
    EXPECT_EQ(done, (std::vector<uintptr_t>{1, 3, 4, 5}));
    EXPECT_EQ(wakeUpsAt, (std::vector<uint32_t>{1, 2, 2, 2}));
}

TEST_F(Jobs, TriggerMakesUpForAWakeUpThatFailed)
{
    board::Inside inside(component);
    canSend = false;
    Create(1);
    canSend = true;
    // The job outlived its failed wake-up, so the first trigger sends one for it. The second sends
    // none, as that one is still on its way while nothing has run.
    ZEL_JOB_TriggerSchedule(library);
    ZEL_JOB_TriggerSchedule(library);
    EXPECT_EQ(wakeUps, 1u);
}

TEST(Pipes, AreOpenedAnsweredAndClosedFromBothSides)
{
    constexpr uint32_t ADAPTER = 0x24001, DRIVER = 0x78001;
    Component component;
    std::vector<std::array<uint32_t, 5>> control;  // type, peer, service, pipe, result
    component.script.process = [&](const ZEL_MSG *message) {
        ASSERT_EQ(DMS_MsgRecvIidGet(message), 8);
        // Types 1 and 2, the peer's requests, hold the service at 12 and the pipe at 16. In types
        // 3 and 4, the answers, both lie four bytes further on.
        const size_t service = message[0] == 1 || message[0] == 2 ? 12 : 16;
        const uint32_t pipe = U32(message, service + 4);
        control.push_back({message[0], U32(message, 8), U32(message, service), pipe, U32(message, 24)});
        if (message[0] == 1) {
            ZEL_PipeOpenRsp(pipe, 1);
        } else if (message[0] == 2) {
            ZEL_PipeCloseRsp(pipe);
        }
    };
    component.Peer(ADAPTER);
    component.Peer(DRIVER);
    component.Start();
    uint32_t sending = 0, refused = 0;
    {
        board::Inside inside(component);
        sending = ZEL_PipeOpen(1, ADAPTER, 2);
        component.refusesPipes = true;
        // A refused pipe gets a number all the same, and result 1 follows in a message of type 3.
        // The unknown peer below fails at once and causes no message.
        refused = ZEL_PipeOpen(1, ADAPTER, 2);
        EXPECT_EQ(ZEL_PipeOpen(1, 0x666, 2), 0xFFFFFFFF);
        ZEL_PipeCloseLocal(sending);
        ZEL_PipeCloseLocal(sending);
    }
    const uint32_t receiving = component.OpenPipe(DRIVER, 55);
    board::Run();
    EXPECT_EQ(component.FindPipe(receiving)->state, board::Pipe::OPEN);
    component.ClosePipe(receiving);
    board::Run();
    EXPECT_EQ(component.FindPipe(receiving)->state, board::Pipe::CLOSED);
    const std::vector<std::array<uint32_t, 5>> expected{{3, ADAPTER, 2, sending, 0},
                                                        {3, ADAPTER, 2, refused, 1},
                                                        {4, ADAPTER, 2, sending, 0},
                                                        {1, DRIVER, 55, receiving, 0},
                                                        {2, DRIVER, 55, receiving, 0}};
    EXPECT_EQ(control, expected);
}

TEST(Pipes, PacketsAreAnnouncedAsLongAsSomeWait)
{
    Component component;
    static size_t waiting, calls;  // the callback gets nothing of the test's
    static size_t takes;
    waiting = 250, calls = 0, takes = 100;
    component.buffersWaiting = [](uint32_t) { return waiting; };
    component.script.construct = [](uint32_t) {
        return RTF_PipeMsgProcessFuncRegister(2, [](uint32_t, uint32_t, uint32_t event, ARP_COMP_CB *) {
            EXPECT_EQ(event, 0u);
            ++calls;
            // 250 shrinks to 150, 50 and 0: three calls for two announcements. The minimum keeps
            // the unsigned count from wrapping when fewer than takes are left.
            waiting -= std::min(waiting, takes);
        });
    };
    component.script.process = [](const ZEL_MSG *message) { ZEL_PipeOpenRsp(U32(message, 16), 1); };
    component.Start();
    const uint32_t pipe = component.OpenPipe(0x78001);
    component.AnnouncePackets(pipe);
    component.AnnouncePackets(pipe);
    board::Run();
    EXPECT_EQ(calls, 3u);
    // With nothing taken, Run makes one call and returns instead of repeating it for ever. The
    // next try comes when time advances and is the fifth call.
    waiting = 5, takes = 0;  // the component can't take any for now
    component.AnnouncePackets(pipe);
    board::Run();
    EXPECT_EQ(calls, 4u);
    takes = 100;
    board::Advance(1);
    EXPECT_EQ(waiting, 0u);
    {
        board::Inside inside(component);
        ZEL_PipeCloseLocal(pipe);
    }
    component.AnnouncePackets(pipe);
    board::Run();
    EXPECT_EQ(calls, 5u);
}

}  // namespace
