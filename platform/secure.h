#pragma once

// Copies and texts that know the room they have. A refused copy changes nothing, and a refused text leaves an empty
// one. Texts always end in a zero byte; a room of 0 writes nothing.

#include <cstdarg>
#include <cstddef>
#include <cstring>

// These five give 0 or refuse. The first two stand here because they run several times for every packet.
inline int memcpy_s(void *destination, size_t room, const void *source, size_t count)
{
    if (count > room || (count > 0 && (destination == nullptr || source == nullptr))) {
        return 1;
    }
    if (count > 0) {
        std::memmove(destination, source, count);
    }
    return 0;
}
inline int memset_s(void *destination, size_t room, int value, size_t count)
{
    if (count > room || (count > 0 && destination == nullptr)) {
        return 1;
    }
    if (count > 0) {
        std::memset(destination, value, count);
    }
    return 0;
}
int strcpy_s(char *destination, size_t room, const char *source);
int strncpy_s(char *destination, size_t room, const char *source, size_t count);  // at most so many characters
int strcat_s(char *destination, size_t room, const char *source);

// These give the number of characters written, the first two -1 when the text doesn't fit, the others cut it.
[[gnu::format(printf, 3, 4)]] int sprintf_s(char *text, size_t room, const char *format, ...);
[[gnu::format(printf, 3, 4)]] int snprintf_s(char *text, size_t room, const char *format, ...);
[[gnu::format(printf, 3, 4)]] int snprintf_truncated_s(char *text, size_t room, const char *format, ...);
[[gnu::format(printf, 3, 0)]] int vsnprintf_truncated_s(char *text, size_t room, const char *format, va_list arguments);
