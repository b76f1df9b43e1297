// Makes the story of a failure short. A story is a list of steps, each a small value that can be played again on fresh
// devices; one that doesn't apply any more does nothing.
//
//     EXPECT_EQ(lab::ShortestFailure(steps, [](const std::vector<Step> &story) {
//         World world;
//         for (const Step &step : story) { world.Play(step); }
//         return world.Compare();                            // what is wrong, or nothing
//     }), "");
//
// For a life that chance decides on, a public Chance (chance.h), ShortestLife does all of it:
//
//     EXPECT_EQ(lab::ShortestLife<World>(400, [](World &world) { return world.Rest(); }), "");
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <numeric>
#include <sstream>
#include <string>
#include <vector>

#include "chance.h"

namespace lab {

/// Plays in a process of its own, so that the clock begins anew, and a crash is a failure like any other. Gives what
/// `play` tells, or what was printed when an expectation or the process failed.
template <class Play>
std::string PlayApart(Play play)
{
    std::FILE *told = std::tmpfile();
    const int file = told ? fileno(told) : -1;
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        dup2(file, STDOUT_FILENO);
        dup2(file, STDERR_FILENO);
        const std::string wrong = play();
        std::fflush(nullptr);
        if (!testing::Test::HasFailure() && ftruncate(file, 0) == 0) {
            lseek(file, 0, SEEK_SET);
        }
        std::printf("%s", wrong.c_str());
        std::fflush(nullptr);
        _exit(0);
    }
    int status = 0;
    if (!told || child < 0 || waitpid(child, &status, 0) != child) {
        return "it can't be played apart";
    }
    std::string wrong = status == 0 ? "" : "it crashed\n";
    std::rewind(told);
    char part[4096];
    for (size_t length; (length = std::fread(part, 1, sizeof part, told)) > 0;) {
        wrong.append(part, length);
    }
    std::fclose(told);
    return wrong;
}

/// Nothing if all is well, else what goes wrong after the fewest steps, and these if they can be printed.
template <class Step, class Play>
std::string ShortestFailure(std::vector<Step> story, Play play)
{
    const auto tell = [&](const std::vector<Step> &steps) { return PlayApart([&] { return play(steps); }); };
    std::string wrong = tell(story);
    if (wrong.empty()) {
        return "";
    }
    for (size_t part = story.size(); part > 0;) {
        const size_t before = story.size();
        for (size_t at = 0; at < story.size();) {
            const auto first = story.begin() + static_cast<long>(at);
            std::vector<Step> rest(story.begin(), first);
            rest.insert(rest.end(), first + static_cast<long>(std::min(part, story.size() - at)), story.end());
            if (std::string still = tell(rest); still.empty()) {
                at += part;
            } else {
                story = std::move(rest);
                wrong = std::move(still);
            }
        }
        part = part > 1 ? part / 2 : story.size() < before;  // single steps until none can be spared
    }
    std::ostringstream text;
    text << wrong << "\nafter " << story.size() << " steps:";
    for (const Step &step : story) {
        text << "\n  " << step;
    }
    return text.str();
}

/// A life drawn from a seed: `check` tells what is wrong at its end. Each step draws the same whatever was left out
/// before it.
template <class Life, class Check>
std::string ShortestLife(uint32_t steps, Check check, uint32_t seed = Seed())
{
    std::vector<uint32_t> numbers(Setting("ARP_TEST_STEPS", steps));
    std::iota(numbers.begin(), numbers.end(), 1);
    return ShortestFailure(numbers, [&](const std::vector<uint32_t> &story) {
        Life life(seed);
        std::string told;
        for (const uint32_t number : story) {
            life.Begin(number);
            life.Step();
            told += std::string("\n  ") + life.last;
        }
        const std::string wrong = check(life);
        return wrong.empty() ? "" : wrong + "\nafter" + told;
    });
}

}  // namespace lab
