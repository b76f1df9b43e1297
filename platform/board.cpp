#include "board.h"

#include <chrono>

namespace board {

namespace {

struct Clock {
    bool held = true;
    uint64_t now = START_MILLISECONDS * 1000;  // microseconds, while held
    uint32_t readingTime = 0;
    int32_t zone = 0;
} time;

uint64_t MachineMicroseconds()
{
    const auto sinceBoot = std::chrono::steady_clock::now().time_since_epoch();
    return START_MILLISECONDS * 1000 + std::chrono::duration_cast<std::chrono::microseconds>(sinceBoot).count();
}

}  // namespace

void UseMachineClock()
{
    time.held = false;
}

void SetReadingTime(uint32_t microseconds)
{
    time.readingTime = microseconds;
}

uint64_t PeekClock()
{
    return time.held ? time.now : MachineMicroseconds();
}

uint64_t ReadClock()
{
    time.now += time.readingTime;
    return PeekClock();
}

}  // namespace board
