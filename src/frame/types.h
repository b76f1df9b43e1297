#pragma once

// Types that all modules share: results and MAC addresses.

#include <compare>
#include <cstdint>
#include <cstring>

struct ARP_COMP_CB;

constexpr uint32_t ARP_RESULT_OK = 0;
constexpr uint32_t ARP_RESULT_FAIL = 0xFFFFFFFF;

/// A MAC address, first byte on the wire first.
struct ARP_MAC {
    uint8_t byte[6];

    auto operator<=>(const ARP_MAC &) const = default;

    bool operator==(const ARP_MAC &other) const
    {
        return std::memcmp(byte, other.byte, sizeof byte) == 0;  // two comparisons instead of six
    }

    bool IsZero() const
    {
        return *this == ARP_MAC{};
    }

    bool IsGroup() const
    {
        return (byte[0] & 1) != 0;  // broadcast too
    }
};

constexpr ARP_MAC ARP_MAC_BROADCAST = {{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

/// One row of a table that leads from a code to what handles it.
template <class Handler>
struct ARP_MSG_PROC {
    uint32_t code;
    Handler handler;
};

/// The handler of the first row with this code, or null.
template <class Handler, size_t Rows>
constexpr Handler ARP_FindProc(const ARP_MSG_PROC<Handler> (&table)[Rows], uint32_t code)
{
    for (const auto &row : table) {
        if (row.code == code) {
            return row.handler;
        }
    }
    return nullptr;
}
