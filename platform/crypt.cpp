#include "crypt.h"

#include <sys/random.h>

#include <algorithm>

#include "crypt_board.h"

uint32_t CRYPT_random(void *buffer, uint32_t length)
{
    if (board::Refused("CRYPT_random")) {
        return 1;
    }
    if (!board::IsClockHeld()) {
        return getrandom(buffer, length, 0) == length ? 0 : 1;
    }
    std::mt19937 &generator = board::Here().Part<board::Randomness>().generator;
    std::generate_n(static_cast<uint8_t *>(buffer), length, [&] { return static_cast<uint8_t>(generator()); });
    return 0;
}
