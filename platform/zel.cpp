/*
 * Provides the component with memory, timers, clocks and facts about its surroundings. Memory
 * comes from malloc with a Block header in front, which links it into the list of its handle, so
 * that leftovers can be freed and reported by the place that took them. The handles of all
 * instances share one table, while each instance's Memory part lists the numbers it owns. Timers,
 * environment and faults are passed on to the current instance.
 */
#include "zel.h"

#include <chrono>
#include <cstdlib>
#include <deque>

#include "board.h"

const uint8_t g_aucZelMemPt[4] = {0, 1, 2, 3};

namespace {

/// Stands before every block, so that nothing is searched when memory is taken or given back. It
/// is packed, as most blocks are small.
struct alignas(16) Block {
    Block *next, *previous;
    // A line number keeps its low 16 bits only: 65537 is told as 1.
    uint64_t file : 48, line : 16;  // the address of a text has no more bits
    uint32_t size;
    uint32_t mark;  // its handle, hidden by its address. Last: what stands right before the memory names it as ours
};
// A multiple of 16, so the memory behind the header is aligned as malloc aligned the block.
static_assert(sizeof(Block) == 32);

// `blocks` is no real block but the head of a circular list, pointing to itself when the list is
// empty. The handle must therefore never move once blocks hang on it.
struct Handle {
    uint32_t id;
    std::string name;
    bool open = true;
    size_t bytes = 0;
    Block blocks;
};

// A deque, because appending to it leaves the existing handles, and so their list heads, where
// they are. Entries are not removed, so a number is never given twice.
std::deque<Handle> handles(1);  // by number; 0 is none

Block *BlockOf(const void *memory)
{
    return static_cast<Block *>(const_cast<void *>(memory)) - 1;
}

uint32_t MarkOf(const Block *block, uint32_t handle)
{
    // XOR undoes itself, so the same function hides and reveals. If constant and address combine
    // to 0x1000, handle 5 is stored as 0x1005, and 0x1000 ^ 0x1005 gives 5 again. The shift drops
    // four address bits that are 0 by alignment.
    return 0x5A454C4D ^ static_cast<uint32_t>(reinterpret_cast<uintptr_t>(block) >> 4) ^ handle;
}

/// The number of a block's handle, or 0. Memory that was freed or never given may be looked at here, and nowhere else.
[[gnu::no_sanitize("address", "undefined")]] uint32_t HandleOf(const Block *block)
{
    // Foreign bytes usually decode to a number beyond the table, which counts as none.
    const uint32_t number = MarkOf(block, block->mark);
    return number < handles.size() ? number : 0;
}

void Release(Block *block)
{
    block->previous->next = block->next;
    block->next->previous = block->previous;
    // Needs the mark intact, so it comes before the mark is overwritten. The new mark decodes to
    // 0, by which a second free can be noticed.
    handles[HandleOf(block)].bytes -= block->size;
    static_cast<volatile Block *>(block)->mark = MarkOf(block, 0);  // is written although the block goes
    std::free(block);
}

std::string At(const char *file, uint32_t line)
{
    return " at " + std::string(file == nullptr ? "?" : file) + ":" + std::to_string(line);
}

/// The memory handles of one component.
struct Memory {
    std::vector<uint32_t> handles;
};

/// Frees what is left under a handle and tells it, by the places that took it.
void FreeAll(Handle &handle, std::vector<std::string> &left)
{
    // Keyed by the text of the file name, not its address, and sorted by file and line. Three
    // blocks of 16 bytes from one place become "48 bytes in 3 blocks".
    std::map<std::pair<std::string, uint32_t>, std::pair<size_t, size_t>> places;  // to blocks and bytes
    // Release unlinks the first block, so the loop ends when the head points to itself again.
    // File, line and size have to be read before that call, as it frees the header.
    while (handle.blocks.next != &handle.blocks) {
        Block *block = handle.blocks.next;
        const char *file = reinterpret_cast<const char *>(block->file);
        const uint32_t line = block->line;
        auto &[blocks, bytes] = places[{file == nullptr ? "?" : file, line}];
        ++blocks;
        bytes += block->size;
        Release(block);
    }
    for (const auto &[place, sum] : places) {
        left.push_back(std::to_string(sum.second) + " bytes in " + std::to_string(sum.first) + " blocks of " +
                       handle.name + At(place.first.c_str(), place.second));
    }
}

// On refusal the handle stays 0, for which Allocate returns null. The name takes the low half of
// the id: 0x08590005 becomes "memory handle 5".
uint32_t Create(const char *call, uint32_t id, uint32_t *handle)
{
    *handle = 0;
    if (board::Refused(call, id)) {
        return 1;
    }
    *handle = board::NewMemoryHandle(board::Here(), "memory handle " + std::to_string(id & 0xFFFF), id);
    return 0;
}

void Fill(ZEL_SYSTIME *time, int64_t seconds, uint32_t millisecond)
{
    const std::chrono::sys_seconds when{std::chrono::seconds(seconds)};
    // Rounds down, not towards zero, so times before 1970 work too: -1 is 23:59:59 on 31 December
    // 1969. 90061 seconds give 2 January 1970, 01:01:01.
    const auto day = std::chrono::floor<std::chrono::days>(when);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss clock(when - day);
    *time = {.year = static_cast<uint16_t>(static_cast<int>(date.year())),
             .month = static_cast<uint8_t>(static_cast<unsigned>(date.month())),
             .day = static_cast<uint8_t>(static_cast<unsigned>(date.day())),
             .hour = static_cast<uint8_t>(clock.hours().count()),
             .minute = static_cast<uint8_t>(clock.minutes().count()),
             .second = static_cast<uint8_t>(clock.seconds().count()),
             .millisecond = millisecond};
}

}  // namespace

namespace board {

uint32_t NewMemoryHandle(Instance &instance, std::string name, uint32_t id)
{
    const uint32_t number = handles.size();
    Handle &handle = handles.emplace_back(Handle{id, std::move(name)});
    // The head can point to itself only now that the handle is at its final place in the deque.
    handle.blocks.next = handle.blocks.previous = &handle.blocks;
    instance.Part<Memory>().handles.push_back(number);
    return number;
}

void *Allocate(uint32_t number, size_t size, const char *file, uint32_t line)
{
    // The size must fit the 32 bits of the header. A size of 0 is allowed and gives a pointer of
    // its own.
    if (number == 0 || number >= handles.size() || !handles[number].open || size > UINT32_MAX) {
        return nullptr;
    }
    Block *block = static_cast<Block *>(std::malloc(sizeof(Block) + size));
    if (block == nullptr) {
        return nullptr;
    }
    Handle &handle = handles[number];
    *block = {.next = &handle.blocks,
              .previous = handle.blocks.previous,
              .file = reinterpret_cast<uintptr_t>(file),
              .line = line,
              .size = static_cast<uint32_t>(size),
              .mark = MarkOf(block, number)};
    // The block goes to the end of the list. In an empty list `previous` is the head itself, so
    // the same two lines serve both cases.
    block->previous->next = block;
    handle.blocks.previous = block;
    handle.bytes += size;
    return block + 1;
}

bool IsAllocated(const void *memory)
{
    // Reads the header in front of the pointer, so only the exact address that Allocate returned
    // is recognised. Blocks of a closed handle still count as allocated.
    return memory != nullptr && HandleOf(BlockOf(memory)) != 0;
}

size_t BytesInUse(uint32_t handle)
{
    // Counts the sizes asked for, without headers, and also for a closed handle.
    return handle < handles.size() ? handles[handle].bytes : 0;
}

uint32_t Instance::MemoryHandle(uint32_t id)
{
    // Searches this instance's handles only, so several instances can use the same id. Closed ones
    // are passed over, so an id can be opened anew.
    for (const uint32_t number : Part<Memory>().handles) {
        if (handles[number].id == id && handles[number].open) {
            return number;
        }
    }
    return 0;
}

void Instance::FreeMemoryLeft()
{
    std::vector<uint32_t> &mine = Part<Memory>().handles;
    for (const uint32_t number : mine) {
        Handle &handle = handles[number];
        FreeAll(handle, left);
        // A handle closed by the component is not reported itself, only the blocks left in it. Id
        // 0 marks the layer's own handles, which are emptied but stay open.
        if (handle.open && handle.id != 0) {
            left.push_back(handle.name + " itself");
            handle.open = false;
        }
    }
    std::erase_if(mine, [](uint32_t number) { return handles[number].id != 0; });  // the layer keeps its own
}

}  // namespace board

// ---- memory

void *ZEL_CompLocalCreate(uint32_t cid, size_t size)
{
    return board::Refused("ZEL_CompLocalCreate") ? nullptr : board::Here().NewContext(size);
}

uint32_t ZEL_HandleInitialize(uint32_t cid, uint32_t id, uint32_t *handle)
{
    return Create("ZEL_HandleInitialize", id, handle);
}

uint32_t ZEL_HandleInitialize_Ex(uint32_t cid, uint32_t id, uint32_t zero, uint32_t two, uint32_t *handle)
{
    return Create("ZEL_HandleInitialize_Ex", id, handle);
}

void ZEL_HandleFinalize(uint32_t handle)
{
    // Only stops new allocations. Blocks still out can be freed as before, and FreeMemoryLeft
    // reports the rest.
    if (handle < handles.size()) {
        handles[handle].open = false;
    }
}

void *ZEL_Malloc_F(uint32_t handle, uint8_t partition, size_t size, const char *file, uint32_t line)
{
    // The partition makes no difference here.
    return board::Refused("ZEL_Malloc_F", handle) ? nullptr : board::Allocate(handle, size, file, line);
}

void *ZEL_SimpleAlloc_F(uint32_t handle, size_t size, const char *file, uint32_t line)
{
    return board::Refused("ZEL_SimpleAlloc_F", handle) ? nullptr : board::Allocate(handle, size, file, line);
}

void ZEL_Free_F(void *memory, const char *file, uint32_t line)
{
    if (memory == nullptr) {
        return;
    }
    // Memory that is not in use is recorded as a fault and left alone, so execution goes on after
    // a double free.
    if (board::IsAllocated(memory)) {
        Release(BlockOf(memory));
    } else {
        board::Here().AddFault("memory freed that is not in use" + At(file, line));
    }
}

// ---- relative timers

uint32_t ZEL_ReltmrMsgStart(uint32_t *handle, uint32_t queue, uint32_t milliseconds, uint32_t kind,
                            uint32_t *sameHandle, uint32_t word, uint32_t periodic)
{
    *handle = 0;
    // A periodic timer of 0 milliseconds would be due again at once, without end; a one-shot of 0
    // is allowed.
    if (board::Refused("ZEL_ReltmrMsgStart", kind) || (milliseconds == 0 && periodic != 0)) {
        return 1;
    }
    *handle = board::Here().StartTimerMessage(milliseconds, periodic != 0, kind, word);
    return 0;
}

void ZEL_ReltmrStop(uint32_t handle)
{
    board::Here().StopTimer(handle);
}

// ---- surroundings

uint32_t ZEL_GetEnvValue(uint32_t number, uint32_t *value)
{
    const auto &environment = board::Here().place.environment;
    const auto found = environment.find(number);
    // `value` is left as it was when the number is unknown.
    if (board::Refused("ZEL_GetEnvValue", number) || found == environment.end()) {
        return 1;
    }
    *value = found->second;
    return 0;
}

void ZEL_GetHard_Info(ZEL_HARD_INFO *info)
{
    *info = board::Here().place.hardware;
}

uint32_t ZEL_CpupUseRateGet()
{
    return board::Here().place.cpuLoad;
}

void ZEL_GMT_SystimeGet(ZEL_SYSTIME *time)
{
    uint32_t millisecond = 0;
    const uint64_t seconds = board::CalendarSeconds(&millisecond);
    Fill(time, seconds, millisecond);
}

void ZEL_SystimeGet(ZEL_SYSTIME *time)
{
    uint32_t millisecond = 0;
    const int64_t seconds = board::CalendarSeconds(&millisecond);
    // The zone counts in minutes: 120 adds 7200 seconds, which may also change the date.
    Fill(time, seconds + board::TimeZone() * 60, millisecond);
}

uint32_t ZEL_GetSystemTime()
{
    // The clock counts microseconds, and fractions are dropped: 1,999,999 gives 1 here and 1999 in
    // ZEL_GetUptimeMillSec.
    return board::ReadClock() / 1'000'000;
}

uint64_t ZEL_GetUptimeMillSec()
{
    return board::ReadClock() / 1000;
}

void ZEL_Assert(const char *file, uint32_t line, bool condition)
{
    // Returns even when the condition is false, so callers must cope with what follows.
    if (!condition) {
        board::Here().AddFault("assertion" + At(file, line));
    }
}
