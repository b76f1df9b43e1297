#pragma once

// Random numbers. While the clock is held they are the same in every run; on the machine's clock they are the
// machine's.

#include <random>

#include "board.h"

namespace board {

struct Randomness {
    std::mt19937 generator;  // seed it for another sequence
};

}  // namespace board
