// What tests share that let things happen in any order. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it longer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <random>

namespace lab {

/// A number from the environment.
inline uint32_t Setting(const char *name, uint32_t otherwise)
{
    const char *value = std::getenv(name);
    return value ? static_cast<uint32_t>(std::strtoul(value, nullptr, 0)) : otherwise;
}

/// The base of a life that chance decides on.
class Chance {
protected:
    explicit Chance(uint32_t seed) : random(seed) {}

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
};

}  // namespace lab
