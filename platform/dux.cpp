#include "dux.h"

#include <arpa/inet.h>
#include <dlfcn.h>

#include <algorithm>
#include <bit>
#include <charconv>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <list>

#include "dux_board.h"
#include "secure.h"

namespace {

constexpr uint32_t FAILED = 1;

/// Splits a 64-bit clock into the two words that callers keep.
uint32_t Split(uint64_t value, uint32_t *high, uint32_t *low)
{
    *high = value >> 32;
    *low = static_cast<uint32_t>(value);
    return 0;
}

std::chrono::sys_seconds SecondsOf(const ZEL_SYSTIME &time)
{
    const std::chrono::year_month_day date(std::chrono::year(time.year), std::chrono::month(time.month),
                                           std::chrono::day(time.day));
    return std::chrono::sys_days(date) + std::chrono::hours(time.hour) + std::chrono::minutes(time.minute) +
           std::chrono::seconds(time.second);
}

/// An opened library: the machine's, or one that is played.
struct Library {
    void *loaded = nullptr;
    const board::Libraries::Entries *played = nullptr;
};

/// What a component opened. It may leave its libraries open; then they are closed with the instance.
struct OpenLibraries {
    std::list<Library> libraries;

    ~OpenLibraries()
    {
        for (Library &library : libraries) {
            Close(library);
        }
    }

    static void Close(Library &library)
    {
        if (library.loaded != nullptr) {
            dlclose(library.loaded);
        }
        library = {};
    }
};

}  // namespace

// ---- texts

uint32_t DUX_StrLen(const char *text)
{
    return std::strlen(text);
}

int32_t DUX_StrCmp(const char *text1, const char *text2)
{
    return std::strcmp(text1, text2);
}

int32_t DUX_MemCmp(const void *memory1, const void *memory2, size_t count)
{
    return std::memcmp(memory1, memory2, count);
}

void DUX_StrToLower(char *text)
{
    for (; *text != 0; ++text) {
        *text += *text >= 'A' && *text <= 'Z' ? 'a' - 'A' : 0;
    }
}

uint32_t DUX_StrToUint32(const char *text, uint32_t *value)
{
    const char *end = text + std::strlen(text);
    uint32_t number = 0;
    const auto [stop, error] = std::from_chars(text, end, number);
    if (error != std::errc() || stop != end) {
        return FAILED;
    }
    *value = number;
    return 0;
}

uint32_t DUX_StrToIpAddr(const char *text, uint32_t *address)
{
    in_addr parsed;
    if (inet_pton(AF_INET, text, &parsed) != 1) {
        return FAILED;
    }
    *address = ntohl(parsed.s_addr);
    return 0;
}

uint32_t DUX_strtoul(const char *text, char **end, uint32_t base)
{
    return std::min<unsigned long>(std::strtoul(text, end, base), UINT32_MAX);
}

char *DUX_IpAddrToStr(uint32_t address, char *text, size_t room)
{
    sprintf_s(text, room, "%u.%u.%u.%u", address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF);
    return text;
}

char *DUX_Inet_ntoa_b_ipv6(const uint8_t *address, char *text, size_t room)
{
    if (inet_ntop(AF_INET6, address, text, room) == nullptr && room > 0) {
        *text = 0;
    }
    return text;
}

void DUX_Printf(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
}

// ---- clocks

void DUX_SecondNow(uint32_t *second, uint32_t *millisecond)
{
    const uint64_t now = board::ReadClock() / 1000;
    if (second != nullptr) {
        *second = now / 1000;
    }
    if (millisecond != nullptr) {
        *millisecond = now % 1000;
    }
}

uint32_t DUX_MillSecNow(uint32_t *high, uint32_t *low)
{
    return board::Refused("DUX_MillSecNow") ? FAILED : Split(board::ReadClock() / 1000, high, low);
}

uint32_t DUX_TickGet(uint32_t *high, uint32_t *low)
{
    return board::Refused("DUX_TickGet") ? FAILED : Split(board::ReadClock() / 1000, high, low);
}

uint32_t DUX_TickSec2Tick(uint32_t seconds)
{
    return seconds * 1000;
}

void DUX_GetCpuTick(uint32_t *low, uint32_t *high)
{
    Split(board::ReadClock(), high, low);  // microseconds
}

void DUX_CpuTick2Us(uint32_t tickLow, uint32_t tickHigh, uint32_t *usHigh, uint32_t *usLow)
{
    *usHigh = tickHigh;
    *usLow = tickLow;
}

void DUX_SystimeGet(ZEL_SYSTIME *time)
{
    ZEL_SystimeGet(time);
}

uint32_t DUX_SystimeRelSecCal(const ZEL_SYSTIME *from, const ZEL_SYSTIME *to)
{
    return std::abs((SecondsOf(*to) - SecondsOf(*from)).count());
}

void DUX_SetSeed(uint32_t seed) {}

// ---- libraries and the rest

uintptr_t DUX_DlOpen(const char *path, uint32_t mode)
{
    if (board::Refused("DUX_DlOpen")) {
        return 0;
    }
    Library library;
    const auto &played = board::Here().Part<board::Libraries>().played;
    if (const auto found = played.find(path); found != played.end()) {
        library.played = &found->second;
    } else {
        library.loaded = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    }
    if (library.played == nullptr && library.loaded == nullptr) {
        return 0;
    }
    return reinterpret_cast<uintptr_t>(&board::Here().Part<OpenLibraries>().libraries.emplace_back(library));
}

void *DUX_DlSym(uintptr_t handle, const char *name)
{
    const auto *library = reinterpret_cast<const Library *>(handle);
    if (library == nullptr) {
        return nullptr;
    }
    if (library->played != nullptr) {
        const auto entry = library->played->find(name);
        return entry == library->played->end() ? nullptr : entry->second;
    }
    return library->loaded == nullptr ? nullptr : dlsym(library->loaded, name);
}

void DUX_DlClose(uintptr_t handle)
{
    if (handle != 0) {
        OpenLibraries::Close(*reinterpret_cast<Library *>(handle));
    }
}

uint32_t DUX_PipePTInit(uint32_t memHandle, uint32_t a, uint32_t b, uint32_t c, uint32_t d)
{
    return board::Refused("DUX_PipePTInit", memHandle) ? FAILED : 0;
}

uint32_t lwBigEndianCheck()
{
    return std::endian::native == std::endian::big;
}
