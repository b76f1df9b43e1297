// What the measurements share.
#pragma once

#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "board.h"
#include "frame/arp_core.h"
#include "haf_board.h"

/// A component at work on the primary board.
struct Component : board::Instance {
    Component() : Instance({Arp_Construct, Arp_MsgProcessor, Arp_Destroy})
    {
        if (Construct() != 0) {
            std::puts("the component doesn't start");
            std::exit(1);
        }
        Part<board::Availability>().StartWork(board::PRIMARY);
        recordsSent = false;
    }
};

/// Prints the nanoseconds that a step takes; it is told how often it ran before.
template <class Step>
void MeasureStep(const char *what, Step step)
{
    constexpr uint32_t TIMES = 1'000'000;
    for (uint32_t i = 0; i < TIMES / 10; i++) {
        step(i);  // warms up
    }
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < TIMES; i++) {
        step(i);
        asm volatile("" ::: "memory");  // no test is taken out of the loop
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    std::printf("%-58s %8.1f ns\n", what, taken.count() / TIMES);
}
