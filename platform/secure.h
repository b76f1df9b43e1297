#pragma once

#include <cstdarg>

int memcpy_s(void *destination, size_t room, const void *source, size_t count);  // these five: 0 or refused
int memset_s(void *destination, size_t room, int value, size_t count);
int strcpy_s(char *destination, size_t room, const char *source);
int strncpy_s(char *destination, size_t room, const char *source, size_t count);
int strcat_s(char *destination, size_t room, const char *source);
[[gnu::format(printf, 3, 4)]] int sprintf_s(char *text, size_t room, const char *format, ...);  // characters, -1 when it doesn't fit
[[gnu::format(printf, 3, 4)]] int snprintf_s(char *text, size_t room, const char *format, ...);  // the same
[[gnu::format(printf, 3, 4)]] int snprintf_truncated_s(char *text, size_t room, const char *format, ...);  // characters written, cut at the room
[[gnu::format(printf, 3, 0)]] int vsnprintf_truncated_s(char *text, size_t room, const char *format, va_list arguments);
