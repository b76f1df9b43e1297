#include "frame/arp_bas_timer.h"
#include "lab.h"

#include <random>
#include <span>
#include <vector>

namespace {

using namespace lab;

/// What an owner holds of its timer, on the platform or on a wheel.
struct Timer {
    uintptr_t number;
    ARP_TWL_TIMER onWheel;
};

/// The services of timers behind one face. Intervals in seconds; the wheels work in whole ticks.
struct Service {
    const char *name;
    void (*create)(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint8_t, Timer *, ARP_COMP_CB *);
    void (*reset)(Timer *, uint32_t, ARP_COMP_CB *);
    void (*remove)(Timer *, ARP_COMP_CB *);
    uint32_t early, late;  // milliseconds that a timer may deviate
    const char *refused = nullptr;
};

template <auto Set>
void CreateOnWheel(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once, Timer *timer,
                   ARP_COMP_CB *ctx)
{
    Set(seconds, proc, arg1, arg2, once, &timer->onWheel, ctx);
    EXPECT_TRUE(timer->onWheel.Running());
}

template <auto Set>
void ResetOnWheel(Timer *timer, uint32_t seconds, ARP_COMP_CB *ctx)
{
    const ARP_TWL_TIMER &was = timer->onWheel;
    Set(seconds, was.proc, was.arg1, was.arg2, was.period ? ARP_TIMER_PERIODIC : ARP_TIMER_ONCE, &timer->onWheel, ctx);
}

constexpr auto REMOVE_FROM_WHEEL = [](Timer *timer, ARP_COMP_CB *ctx) {
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&timer->onWheel, ctx);
};
constexpr auto CREATE = [](uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                           Timer *timer, ARP_COMP_CB *ctx) {
    timer->number = 0;
    ARP_TIMER_PUB_SetTimer(seconds, proc, arg1, arg2, once, &timer->number, ctx);
    EXPECT_NE(timer->number, 0u);
};
constexpr auto RESET = [](Timer *timer, uint32_t seconds, ARP_COMP_CB *ctx) {
    ARP_TIMER_PUB_ResetTimer(timer->number, seconds, ctx);
};
constexpr auto REMOVE = [](Timer *timer, ARP_COMP_CB *ctx) {
    EXPECT_EQ(ARP_TIMER_PUB_RemoveTimer(&timer->number, ctx), 0u);
    EXPECT_EQ(timer->number, 0u);
};

constexpr Service SERVICES[] = {
    {"main wheel", CreateOnWheel<ARP_TIMER_PUB_LocalTwl_SetTimer>, ResetOnWheel<ARP_TIMER_PUB_LocalTwl_SetTimer>,
     REMOVE_FROM_WHEEL, 99, 1000},
    {"access wheel", CreateOnWheel<ARP_TIMER_PUB_LocalTwl_SetBrasTimer>,
     ResetOnWheel<ARP_TIMER_PUB_LocalTwl_SetBrasTimer>, REMOVE_FROM_WHEEL, 99, 1000},
    {"seconds", CREATE, RESET, REMOVE, 0, 0},
    {"milliseconds",
     [](uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once, Timer *timer,
        ARP_COMP_CB *ctx) {
         timer->number = 0;
         ARP_TIMER_PUB_SetMsTimer(seconds * 1000, proc, arg1, arg2, once, &timer->number, ctx);
     },
     [](Timer *timer, uint32_t seconds, ARP_COMP_CB *ctx) {
         ARP_TIMER_PUB_ResetMsTimer(timer->number, seconds * 1000, ctx);
     },
     [](Timer *timer, ARP_COMP_CB *ctx) { ARP_TIMER_PUB_RemoveMsTimer(&timer->number, ctx); }, 0, 0},
    {"seconds that the platform refuses", CREATE, RESET, REMOVE, 1000, 6000, "APPTMR_CreateOnceTimer"},
    {"periods that the platform refuses", CREATE, RESET, REMOVE, 1000, 6000, "APPTMR_CreatePeriodTimer"},
    {"seconds that it doesn't set anew", CREATE, RESET, REMOVE, 0, 0, "APPTMR_RefreshTimer"},
};

uint64_t Now()
{
    return board::PeekClock() / 1000;
}

/// Owners of timers that do to them all that owners do, and hold the service to its promises.
class Owners {
public:
    explicit Owners(const Service &service) : service_(service)
    {
        for (Owner &owner : patient_) {
            owner.isPatient = true;
        }
    }

    /// Something happens to any timer; rarely to one of those that take a full turn of a wheel or more.
    void Touch(ARP_COMP_CB *ctx)
    {
        Owner &owner =
            random_() % 50 ? hasty_[random_() % std::size(hasty_)] : patient_[random_() % std::size(patient_)];
        if (!owner.isSet) {
            Create(owner, ctx);
        } else if (Chance(50)) {
            Reset(owner, ctx);
        } else {
            Remove(owner, ctx);
        }
    }

    void ExpectNoneLate() const
    {
        for (const auto owners : {std::span<const Owner>(hasty_), std::span<const Owner>(patient_)}) {
            for (const Owner &owner : owners) {
                EXPECT_TRUE(!owner.isSet || Now() <= owner.due + service_.late) << service_.name;
            }
        }
    }

    uint32_t fired = 0;

private:
    struct Owner {
        Timer timer{};
        bool isSet = false;
        uint32_t seconds = 0;
        uint64_t due = 0;
        bool periodic = false;
        bool isPatient = false;
    };

    bool Chance(uint32_t percent)
    {
        return random_() % 100 < percent;
    }

    uint32_t AnyInterval(const Owner &owner)
    {
        constexpr uint32_t AROUND_A_TURN[] = {1199, 1200, 1201, 1202, 2401, 2402, 2403};
        return owner.isPatient ? AROUND_A_TURN[random_() % std::size(AROUND_A_TURN)] : 1 + random_() % 60;
    }

    void Create(Owner &owner, ARP_COMP_CB *ctx)
    {
        owner.seconds = AnyInterval(owner);
        owner.periodic = Chance(30);
        owner.due = Now() + owner.seconds * 1000;
        const uint8_t once = owner.periodic ? ARP_TIMER_PERIODIC : ARP_TIMER_ONCE;
        service_.create(owner.seconds, Expire, reinterpret_cast<uintptr_t>(&owner), reinterpret_cast<uintptr_t>(this),
                        once, &owner.timer, ctx);
        owner.isSet = true;
    }

    void Reset(Owner &owner, ARP_COMP_CB *ctx)
    {
        owner.seconds = AnyInterval(owner);
        owner.due = Now() + owner.seconds * 1000;
        service_.reset(&owner.timer, owner.seconds, ctx);
    }

    void Remove(Owner &owner, ARP_COMP_CB *ctx)
    {
        service_.remove(&owner.timer, ctx);
        owner.isSet = false;
    }

    static void Expire(uintptr_t owner, uintptr_t owners, ARP_COMP_CB *ctx)
    {
        reinterpret_cast<Owners *>(owners)->Expire(*reinterpret_cast<Owner *>(owner), ctx);
    }

    void Expire(Owner &owner, ARP_COMP_CB *ctx)
    {
        fired++;
        EXPECT_TRUE(owner.isSet) << service_.name << ": fired although it was removed";
        EXPECT_GE(Now() + service_.early, owner.due) << service_.name << ", " << owner.seconds << " s";
        EXPECT_LE(Now(), owner.due + service_.late) << service_.name << ", " << owner.seconds << " s";
        if (!owner.periodic && !Chance(20)) {
            owner.isSet = false;
            if (Chance(50)) {
                Create(owner, ctx);
            }
        } else if (!owner.periodic || Chance(10)) {
            Reset(owner, ctx);
        } else if (Chance(10)) {
            Remove(owner, ctx);
        } else {
            owner.due = Now() + owner.seconds * 1000;
        }
        if (Chance(30)) {
            Touch(ctx);  // mostly another one, of the same second too
        }
    }

    const Service &service_;
    std::mt19937 random_{7};
    Owner hasty_[300], patient_[300];
};

TEST(Timers, KeepTheirPromisesWhateverCallbacksDoToThem)
{
    for (const Service &service : SERVICES) {
        Device device;
        if (service.refused) {
            device.Refuse({.call = service.refused, .times = board::ALWAYS});
        }
        Owners owners(service);
        std::mt19937 random(11);
        for (const uint64_t end = Now() + 5'000'000; Now() < end;) {
            board::Advance(1 + random() % 400);
            device.Run([&](ARP_COMP_CB *ctx) { owners.Touch(ctx); });
            ASSERT_FALSE(HasFailure());
        }
        board::Advance(1000);
        owners.ExpectNoneLate();
        EXPECT_GT(owners.fired, 10000u) << service.name;
        device.ExpectCleanEnd();
    }
}

void Count(uintptr_t counter, uintptr_t, ARP_COMP_CB *)
{
    ++*reinterpret_cast<uint32_t *>(counter);
}

TEST(Timers, OfOneSecondSpreadOverTheFollowingOnes)
{
    Device device;
    uint32_t fired = 0;
    std::vector<ARP_TWL_TIMER> timers(1100);
    device.Run([&](ARP_COMP_CB *ctx) {
        for (ARP_TWL_TIMER &timer : timers) {
            ARP_TIMER_PUB_LocalTwl_SetTimer(1200, Count, reinterpret_cast<uintptr_t>(&fired), 0, ARP_TIMER_ONCE, &timer,
                                            ctx);
        }
    });
    board::Advance(1'199'000);
    for (const uint32_t expected : {0, 500, 1000, 1100}) {
        EXPECT_EQ(fired, expected);
        board::Advance(1000);
    }
}

TEST(Timers, ThatThePlatformRefusesToDeleteExpireUnheard)
{
    Device device;
    uint32_t fired = 0;
    for (const uint8_t once : {ARP_TIMER_ONCE, ARP_TIMER_PERIODIC}) {
        uintptr_t timer = 0;
        device.Refuse({.call = "APPTMR_DeleteTimer"});
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_TIMER_PUB_SetTimer(5, Count, reinterpret_cast<uintptr_t>(&fired), 0, once, &timer, ctx);
            EXPECT_EQ(ARP_TIMER_PUB_RemoveTimer(&timer, ctx), 1u);
        });
        EXPECT_EQ(timer, 0u);
    }
    board::Advance(20000);
    EXPECT_EQ(fired, 0u);
    device.Destroy();
    EXPECT_EQ(device.Left(), std::vector<std::string>{});
}

TEST(Timers, StandStillWhileTheBoardIsNotPrimary)
{
    Device device;
    uint32_t onWheel = 0, onPlatform = 0;
    ARP_TWL_TIMER wheelTimer{};
    uintptr_t platformTimer = 0;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_TIMER_PUB_LocalTwl_SetTimer(10, Count, reinterpret_cast<uintptr_t>(&onWheel), 0, ARP_TIMER_PERIODIC,
                                        &wheelTimer, ctx);
        ARP_TIMER_PUB_SetTimer(10, Count, reinterpret_cast<uintptr_t>(&onPlatform), 0, ARP_TIMER_PERIODIC,
                               &platformTimer, ctx);
    });
    board::Advance(5000);
    device.Board().StopPrimary();
    board::Advance(60000);
    EXPECT_EQ(onWheel, 0u);
    EXPECT_EQ(onPlatform, 6u);
    device.Board().BecomePrimary();
    device.Board().BecomePrimary();  // a second tick would make time run twice as fast
    board::Advance(5000);
    EXPECT_EQ(onWheel, 1u);
    board::Advance(10000);
    EXPECT_EQ(onWheel, 2u);

    device.Board().StopPrimary();
    device.Refuse({.call = "ZEL_ReltmrMsgStart"});
    device.Board().BecomePrimary();
    board::Advance(60000);
    EXPECT_GT(onWheel, 6u) << "the tick is tried again";
}

}  // namespace
