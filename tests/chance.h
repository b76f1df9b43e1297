// What tests share that let things happen in any order: random lives. Every normal run draws the same ones.
// scripts/hunt draws fresh ones, ARP_TEST_SEED repeats one of them, and ARP_TEST_STEPS makes it longer.
#pragma once

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <random>
#include <string>

#include "lab.h"

namespace lab {

/// A number from the environment.
inline uint32_t Setting(const char *name, uint32_t otherwise)
{
    const char *value = std::getenv(name);
    return value ? static_cast<uint32_t>(std::strtoul(value, nullptr, 0)) : otherwise;
}

/// What a life is drawn from. A test that asks for it is one: it notes its name where scripts/hunt looks for lives.
inline uint32_t Seed()
{
    if (const char *drawn = std::getenv("ARP_TEST_DRAWN")) {
        const testing::TestInfo *test = testing::UnitTest::GetInstance()->current_test_info();
        std::ofstream(drawn, std::ios::app)
            << program_invocation_short_name << " " << test->test_suite_name() << "." << test->name() << "\n";
    }
    return Setting("ARP_TEST_SEED", 1);
}

/// The base of a life that chance decides on.
class Chance {
public:
    /// What is drawn from now on depends on the life's seed and this number alone.
    void Begin(uint32_t number)
    {
        random.seed(seed + number * 0x9E3779B9);
    }

protected:
    explicit Chance(uint32_t seed) : random(seed), seed(seed) {}

    int Below(int limit)
    {
        return std::uniform_int_distribution(0, limit - 1)(random);
    }

    bool Sometimes(int oneIn)
    {
        return Below(oneIn) == 0;
    }

    /// One of these, each as often as its `weight` tells.
    template <class Event, size_t N>
    const Event &Draw(const Event (&events)[N])
    {
        int sum = 0;
        for (const Event &event : events) {
            sum += event.weight;
        }
        int drawn = Below(sum);
        const Event *event = events;
        while (drawn >= event->weight) {
            drawn -= event++->weight;
        }
        return *event;
    }

    std::mt19937 random;

private:
    uint32_t seed;
};

/// A whole life on one device. `check` tells after every step what is wrong there, or nothing.
template <class Life, class Check>
void LiveThrough(uint32_t steps, Check check)
{
    Life life(Seed());
    std::string story;
    for (uint32_t step = Setting("ARP_TEST_STEPS", steps); step > 0; step--) {
        life.Step();
        story = story.substr(story.size() > 400 ? story.find('\n', 100) : 0) + "\n  " + life.last;
        ASSERT_EQ(life.device.Run(check), "") << step << " steps before the end, after" << story;
    }
    life.device.Allow();
    life.device.ExpectCleanEnd();
}

}  // namespace lab
