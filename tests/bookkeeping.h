#pragma once

#include <string>

#include "frame/types.h"

/// Counts all entries anew and compares the trees, lists, counters, limits and timers with what it finds. Tells the
/// first thing that is wrong, or nothing.
std::string CheckBookkeeping(ARP_COMP_CB *ctx);
