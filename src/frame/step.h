#pragma once

// A step that each row of a table must name. It has no default, so a row that lacks it doesn't compile.

template <class... Arguments>
struct ARP_STEP {
    consteval ARP_STEP(void (*proc)(Arguments...)) : proc(proc) {}

    void operator()(Arguments... arguments) const
    {
        proc(arguments...);
    }

    void (*proc)(Arguments...);
};
