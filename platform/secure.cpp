/*
 * Copies, joins and formats texts within a given room. The copying functions share Append and
 * differ in where it begins and how much it takes; the strict printing ones share Print. Both
 * empty the destination when the text doesn't fit, while the truncating pair keeps what fits.
 */
#include "secure.h"

#include <cstdint>
#include <cstdio>

namespace {

constexpr int REFUSED = 1;

/// Puts characters behind the first `used` ones of a text, or empties it when they don't fit.
int Append(char *text, size_t room, size_t used, const char *source, size_t count)
{
    if (text == nullptr || room == 0) {
        return REFUSED;
    }
    // Testing `used` first keeps the subtraction from wrapping. One place stays for the zero byte:
    // with a room of 8 and 5 used, 2 more characters fit and 3 don't.
    if (source == nullptr || used >= room || count >= room - used) {
        *text = 0;
        return REFUSED;
    }
    // Unlike memcpy, this allows the source to overlap the destination.
    std::memmove(text + used, source, count);
    text[used + count] = 0;
    return 0;
}

/// The length of a text, looking no further than `most` characters.
size_t LengthOf(const char *text, size_t most)
{
    return text == nullptr ? 0 : strnlen(text, most);
}

int Print(char *text, size_t room, const char *format, va_list arguments)
{
    if (text == nullptr || room == 0) {
        return -1;
    }
    const int length = std::vsnprintf(text, room, format, arguments);
    // vsnprintf gives the length of the whole text even when it cuts it, so 8 characters in a room
    // of 8 are already too many.
    if (length >= 0 && static_cast<size_t>(length) < room) {
        return length;
    }
    *text = 0;
    return -1;
}

}  // namespace

int strcpy_s(char *destination, size_t room, const char *source)
{
    // A source with no end within the room counts as `room` characters, which Append refuses.
    return Append(destination, room, 0, source, LengthOf(source, room));
}

int strncpy_s(char *destination, size_t room, const char *source, size_t count)
{
    // The source is cut to `count` before the check, so a `count` above the room is fine for a
    // short source.
    return Append(destination, room, 0, source, LengthOf(source, count));
}

int strcat_s(char *destination, size_t room, const char *source)
{
    // A destination without a zero byte in its room counts as full and is refused.
    return Append(destination, room, LengthOf(destination, room), source, LengthOf(source, room));
}

int sprintf_s(char *text, size_t room, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = Print(text, room, format, arguments);
    va_end(arguments);
    return length;
}

int snprintf_s(char *text, size_t room, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = Print(text, room, format, arguments);
    va_end(arguments);
    return length;
}

int snprintf_truncated_s(char *text, size_t room, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = vsnprintf_truncated_s(text, room, format, arguments);
    va_end(arguments);
    return length;
}

int vsnprintf_truncated_s(char *text, size_t room, const char *format, va_list arguments)
{
    if (text == nullptr || room == 0) {
        return 0;
    }
    const int length = std::vsnprintf(text, room, format, arguments);
    const size_t written = length < 0 ? 0 : length;
    // A text of 12 characters in a room of 8 gives 7, the characters really there.
    return written < room ? written : room - 1;
}
