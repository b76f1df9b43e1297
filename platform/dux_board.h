#pragma once

// Libraries that a component opens at run time, played by functions of a test or a host program. Without them it finds
// what lies at the path.
//
//     arp.Part<board::Libraries>().played["/lib/policy.so"] = {{"RTP_Initialize", board::Entry(Initialize)}, ...};

#include "board.h"

namespace board {

template <class Function>
void *Entry(Function *function)
{
    return reinterpret_cast<void *>(function);
}

struct Libraries {
    using Entries = std::map<std::string, void *, std::less<>>;  // by name
    std::map<std::string, Entries, std::less<>> played;          // by path
};

}  // namespace board
