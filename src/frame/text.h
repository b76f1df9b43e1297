#pragma once

// Texts of a limited length: built piece by piece, and formatted addresses and times.

#include <cstddef>

#include "frame/types.h"

struct ZEL_SYSTIME;

/// Writes texts one behind the other into a given room and cuts them where it ends. The text is always terminated.
class ARP_TextWriter {
public:
    ARP_TextWriter(char *text, size_t room);

    [[gnu::format(printf, 2, 3)]] ARP_TextWriter &Add(const char *format, ...);

    size_t Length() const
    {
        return length_;
    }

    /// Characters that still fit.
    size_t Room() const
    {
        return room_ - length_;
    }

    /// True once anything was left out.
    bool Cut() const
    {
        return cut_;
    }

private:
    char *text_;
    size_t room_;  // without the terminating zero
    size_t length_ = 0;
    bool cut_ = false;
};

/// A formatted text for one call: ARP_Text<64>("%u entries", count).text
template <size_t Size>
struct ARP_Text {
    char text[Size];

    [[gnu::format(printf, 2, 3)]] explicit ARP_Text(const char *format, ...);
};

/// An IPv4 address as dotted text: ARP_IpText(address).text
struct ARP_IpText {
    char text[16];

    explicit ARP_IpText(uint32_t ipAddr);
};

/// A time as "2026-01-31 09:05:00", or "--" when there is none: its year is 0.
struct ARP_TimeText {
    char text[32];

    explicit ARP_TimeText(const ZEL_SYSTIME &time);
};

/// A MAC in the form of all our texts: printf(... ARP_MAC_FORMAT, ARP_MAC_BYTES(mac))
#define ARP_MAC_FORMAT "%02x%02x-%02x%02x-%02x%02x"
#define ARP_MAC_BYTES(mac) (mac).byte[0], (mac).byte[1], (mac).byte[2], (mac).byte[3], (mac).byte[4], (mac).byte[5]

/// Formats into `size` bytes and cuts there; gives the length the whole text would have.
size_t ARP_FormatText(char *text, size_t size, const char *format, __builtin_va_list arguments);

template <size_t Size>
ARP_Text<Size>::ARP_Text(const char *format, ...)
{
    __builtin_va_list arguments;
    __builtin_va_start(arguments, format);
    ARP_FormatText(text, Size, format, arguments);
    __builtin_va_end(arguments);
}
