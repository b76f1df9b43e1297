#include "frame/arp_bas_timer.h"
#include "lab.h"

#include <random>
#include <span>

namespace {

using namespace lab;

/// The services of timers behind one face. Intervals in seconds; the wheels work in whole ticks.
struct Service {
    const char *name;
    void (*create)(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint8_t, uintptr_t *, ARP_COMP_CB *);
    void (*reset)(uintptr_t *, uint32_t, ARP_COMP_CB *);
    uint32_t (*remove)(uintptr_t *, ARP_COMP_CB *);
    uint32_t early, late;  // milliseconds that a timer may deviate
    const char *refused = nullptr;
};

constexpr auto RESET_ON_WHEEL = [](uintptr_t *timer, uint32_t seconds, ARP_COMP_CB *ctx) {
    ARP_TIMER_PUB_LocalTwl_ResetTimer(timer, seconds, ctx);
};
constexpr auto RESET = [](uintptr_t *timer, uint32_t seconds, ARP_COMP_CB *ctx) {
    ARP_TIMER_PUB_ResetTimer(*timer, seconds, ctx);
};

constexpr Service SERVICES[] = {
    {"main wheel", [](auto... a) { ARP_TIMER_PUB_LocalTwl_CreateTimer(a...); }, RESET_ON_WHEEL,
     ARP_TIMER_PUB_LocalTwl_RemoveTimer, 99, 1000},
    {"access wheel", [](auto... a) { ARP_TIMER_PUB_LocalTwl_CreateBrasTimer(a...); }, RESET_ON_WHEEL,
     ARP_TIMER_PUB_LocalTwl_RemoveTimer, 99, 1000},
    {"seconds", ARP_TIMER_PUB_SetTimer, RESET, ARP_TIMER_PUB_RemoveTimer, 0, 0},
    {"milliseconds", [](uint32_t seconds, auto... a) { ARP_TIMER_PUB_SetMsTimer(seconds * 1000, a...); },
     [](uintptr_t *timer, uint32_t seconds, ARP_COMP_CB *ctx) {
         ARP_TIMER_PUB_ResetMsTimer(*timer, seconds * 1000, ctx);
     },
     ARP_TIMER_PUB_RemoveMsTimer, 0, 0},
    {"seconds that the platform refuses", ARP_TIMER_PUB_SetTimer, RESET, ARP_TIMER_PUB_RemoveTimer, 1000, 6000,
     "APPTMR_CreateOnceTimer"},
    {"periods that the platform refuses", ARP_TIMER_PUB_SetTimer, RESET, ARP_TIMER_PUB_RemoveTimer, 1000, 6000,
     "APPTMR_CreatePeriodTimer"},
    {"seconds that it doesn't set anew", ARP_TIMER_PUB_SetTimer, RESET, ARP_TIMER_PUB_RemoveTimer, 0, 0,
     "APPTMR_RefreshTimer"},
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
        if (!owner.timer) {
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
                EXPECT_TRUE(!owner.timer || Now() <= owner.due + service_.late) << service_.name;
            }
        }
    }

    uint32_t fired = 0;

private:
    struct Owner {
        uintptr_t timer = 0;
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
        EXPECT_NE(owner.timer, 0u);
    }

    void Reset(Owner &owner, ARP_COMP_CB *ctx)
    {
        owner.seconds = AnyInterval(owner);
        owner.due = Now() + owner.seconds * 1000;
        service_.reset(&owner.timer, owner.seconds, ctx);
    }

    void Remove(Owner &owner, ARP_COMP_CB *ctx)
    {
        EXPECT_EQ(service_.remove(&owner.timer, ctx), 0u);
        EXPECT_EQ(owner.timer, 0u);
    }

    static void Expire(uintptr_t owner, uintptr_t owners, ARP_COMP_CB *ctx)
    {
        reinterpret_cast<Owners *>(owners)->Expire(*reinterpret_cast<Owner *>(owner), ctx);
    }

    void Expire(Owner &owner, ARP_COMP_CB *ctx)
    {
        fired++;
        EXPECT_NE(owner.timer, 0u) << service_.name << ": fired although it was removed";
        EXPECT_GE(Now() + service_.early, owner.due) << service_.name << ", " << owner.seconds << " s";
        EXPECT_LE(Now(), owner.due + service_.late) << service_.name << ", " << owner.seconds << " s";
        if (!owner.periodic && !Chance(20)) {
            owner.timer = 0;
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
    uintptr_t timer = 0;
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t i = 0; i < 1100; i++) {
            ARP_TIMER_PUB_LocalTwl_CreateTimer(1200, Count, reinterpret_cast<uintptr_t>(&fired), 0, ARP_TIMER_ONCE,
                                               &timer, ctx);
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
    uintptr_t wheelTimer = 0, platformTimer = 0;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_TIMER_PUB_LocalTwl_CreateTimer(10, Count, reinterpret_cast<uintptr_t>(&onWheel), 0, ARP_TIMER_PERIODIC,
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
