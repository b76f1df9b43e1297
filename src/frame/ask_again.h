#pragma once

// What happens without memory: what a partner told is kept as far as there was some (ARP_COMP_CB::memRefused has grown
// when there wasn't), and the partner is asked for the rest. Memory can be short for hours: it is asked after some 5
// seconds first, then at doubled intervals up to 20 minutes, until all that it tells is taken. A setting that lacks
// something fails.

#include <cstdint>

/// Zeroed: nothing is missing.
struct ARP_ASK_AGAIN {
    uint32_t second, wait;

    /// Something of what was told found no memory.
    void NoteMissing(uint32_t shortestWait = 5);

    bool HasMissing() const
    {
        return second != 0;
    }

    /// True when it is time to ask, which it is once. Call it every few seconds: when nothing went missing since the
    /// last question, and that has its whole answer, the next shortage begins with the shortest interval.
    bool IsDue(bool isAnswered = true);
};

/// For a partner that tells all it has between a begin and an end: it is asked until one such push was taken whole.
struct ARP_PUSH_AGAIN {
    void NoteMissing();

    /// A push begins or ends.
    void Begin();
    void End();

    /// As above.
    bool IsDue();

private:
    ARP_ASK_AGAIN question;
    bool hasGaps;  // the push that came last, or what was told since
};
