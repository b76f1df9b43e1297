#include "apptmr.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <tuple>

#include "board.h"
#include "dms.h"

namespace {

constexpr uint32_t TIMER_MESSAGE = 3;  // receive id
constexpr uint32_t TIMER_MESSAGE_LENGTH = 28;

struct Timer {
    uintptr_t instance;
    uint64_t due, order, period;  // milliseconds; period 0: once
    void *parameter;
    bool isFiring = false;  // a once timer in its callback
};

struct Library {
    APPTMR_PROC proc;
    std::set<std::tuple<uint64_t, uint64_t, uint32_t>> due;  // time, order of start, timer
    uint32_t wakeUp = 0;                                     // relative timer for the first of them
    uint64_t wakeUpTime = 0;
};

struct Timers {
    explicit Timers(board::Instance &instance);

    std::map<uintptr_t, Library> libraries;
    std::map<uintptr_t, uintptr_t> instances;  // to their library
    std::map<uint32_t, Timer> timers;
    uintptr_t last = 0;
    uint32_t lastTimer = 0;
    uint64_t order = 0;
};

uint64_t Now()
{
    return board::PeekClock() / 1000;
}

Timers &All()
{
    return board::Here().Part<Timers>();
}

Timer *Find(uintptr_t instance, uint32_t number)
{
    const auto timer = All().timers.find(number);
    return timer == All().timers.end() || timer->second.instance != instance ? nullptr : &timer->second;
}

Library &LibraryOf(const Timer &timer)
{
    return All().libraries.at(All().instances.at(timer.instance));
}

uintptr_t AddLibrary(APPTMR_PROC proc)
{
    All().libraries[++All().last].proc = proc;
    return All().last;
}

/// Lets one timer message come when the library's first timer is due.
void ArrangeWakeUp(uintptr_t number, Library &library)
{
    const uint64_t first = library.due.empty() ? 0 : std::get<0>(*library.due.begin());
    if (first == library.wakeUpTime) {
        return;
    }
    board::Here().StopTimer(library.wakeUp);
    library.wakeUp = 0;
    library.wakeUpTime = first;
    if (first != 0) {
        const uint64_t delay = first > Now() ? first - Now() : 1;
        library.wakeUp = board::Here().StartTimerMessage(delay, false, board::TIMER_APPLICATION, number);
    }
}

void Arm(uint32_t number, Timer &timer, uint64_t due)
{
    timer.due = due;
    timer.order = ++All().order;
    LibraryOf(timer).due.insert({timer.due, timer.order, number});
}

void Disarm(uint32_t number, const Timer &timer)
{
    LibraryOf(timer).due.erase({timer.due, timer.order, number});
}

uint32_t Create(const char *call, uintptr_t instance, uint32_t milliseconds, bool periodic, void *parameter)
{
    Timers &all = All();
    const auto owner = all.instances.find(instance);
    if (board::Refused(call) || owner == all.instances.end() || (periodic && milliseconds == 0)) {
        return 0;
    }
    const uint32_t number = ++all.lastTimer;
    Timer &timer = all.timers[number] = {instance, 0, 0, periodic ? milliseconds : 0u, parameter};
    Arm(number, timer, Now() + std::max(milliseconds, 1u));
    ArrangeWakeUp(owner->second, all.libraries.at(owner->second));
    return number;
}

/// Runs one timer that is due. Its callback may do anything to timers, this one and its library included.
void Fire(uint32_t number, APPTMR_PROC proc, ARP_COMP_CB *ctx)
{
    Timers &all = All();
    Timer &timer = all.timers.at(number);
    Disarm(number, timer);
    if (timer.period != 0) {
        const uint64_t next = timer.due + timer.period;
        Arm(number, timer, next > Now() ? next : Now() + timer.period);  // what was slept through is lost
    }
    timer.isFiring = timer.period == 0;
    proc(number, 0, timer.parameter, ctx);
    const auto fired = all.timers.find(number);
    if (fired != all.timers.end() && fired->second.isFiring) {
        all.timers.erase(fired);
    }
}

Timers::Timers(board::Instance &instance)
{
    instance.AtDestruction([this, &instance](std::vector<std::string> &left) {
        for (const auto &[number, library] : libraries) {
            instance.StopTimer(library.wakeUp);
            left.push_back("a library of application timers");
        }
        for (const auto &[number, timer] : timers) {
            left.push_back("application timer " + std::to_string(number));
        }
        libraries.clear();
        instances.clear();
        timers.clear();
    });
}

}  // namespace

uintptr_t APPTMR_CreateLib(uint32_t queue, APPTMR_PROC proc)
{
    return board::Refused("APPTMR_CreateLib") ? 0 : AddLibrary(proc);
}

uintptr_t APPTMR_CreateLib2(uint32_t queue, APPTMR_PROC proc, uint32_t memHandle)
{
    return board::Refused("APPTMR_CreateLib2", memHandle) ? 0 : AddLibrary(proc);
}

uintptr_t APPTMR_CreateInstance(uintptr_t library, const uint32_t parameter[3])
{
    if (board::Refused("APPTMR_CreateInstance") || !All().libraries.contains(library)) {
        return 0;
    }
    All().instances[++All().last] = library;
    return All().last;
}

uint32_t APPTMR_CreateOnceTimer(uintptr_t instance, uint32_t milliseconds, uint32_t zero, void *parameter, uint32_t two)
{
    return Create("APPTMR_CreateOnceTimer", instance, milliseconds, false, parameter);
}

uint32_t APPTMR_CreatePeriodTimer(uintptr_t instance, uint32_t milliseconds, uint32_t zero, void *parameter,
                                  uint32_t two)
{
    return Create("APPTMR_CreatePeriodTimer", instance, milliseconds, true, parameter);
}

uint32_t APPTMR_RefreshTimer(uintptr_t instance, uint32_t number, uint32_t milliseconds)
{
    Timer *timer = Find(instance, number);
    if (board::Refused("APPTMR_RefreshTimer") || timer == nullptr || timer->isFiring ||
        (timer->period != 0 && milliseconds == 0)) {
        return 1;
    }
    Disarm(number, *timer);
    timer->period = timer->period == 0 ? 0 : milliseconds;
    Arm(number, *timer, Now() + std::max(milliseconds, 1u));
    ArrangeWakeUp(All().instances.at(instance), LibraryOf(*timer));
    return 0;
}

uint32_t APPTMR_DeleteTimer(uintptr_t instance, uint32_t number)
{
    const Timer *timer = Find(instance, number);
    if (board::Refused("APPTMR_DeleteTimer") || timer == nullptr) {
        return 1;
    }
    Disarm(number, *timer);
    ArrangeWakeUp(All().instances.at(instance), LibraryOf(*timer));
    All().timers.erase(number);
    return 0;
}

void *APPTMR_GetTimerParam(uintptr_t instance, uint32_t number)
{
    const Timer *timer = Find(instance, number);
    return timer == nullptr ? nullptr : timer->parameter;
}

uint32_t APPTMR_GetRemainTime(uintptr_t instance, uint32_t number)
{
    const Timer *timer = Find(instance, number);
    return timer == nullptr || timer->due <= Now() ? 0 : timer->due - Now();
}

void APPTMR_LibRcvMsg(uintptr_t number, const ZEL_MSG *message, uint32_t zero, ARP_COMP_CB *ctx)
{
    Timers &all = All();
    auto library = all.libraries.find(number);
    if (library == all.libraries.end() || DMS_MsgRecvIidGet(message) != TIMER_MESSAGE ||
        DMS_MsgLenGet(message) < TIMER_MESSAGE_LENGTH) {
        return;
    }
    uint32_t kind, word;
    std::memcpy(&kind, message + 12, sizeof kind);
    std::memcpy(&word, message + 20, sizeof word);
    if (kind != board::TIMER_APPLICATION || word != number) {
        return;
    }
    library->second.wakeUpTime = 0;
    const uint64_t now = Now();
    while (library != all.libraries.end() && !library->second.due.empty() &&
           std::get<0>(*library->second.due.begin()) <= now) {
        Fire(std::get<2>(*library->second.due.begin()), library->second.proc, ctx);
        library = all.libraries.find(number);
    }
    if (library != all.libraries.end()) {
        ArrangeWakeUp(number, library->second);
    }
}

void APPTMR_DeleteInstance(uintptr_t instance)
{
    const auto owner = All().instances.find(instance);
    if (owner == All().instances.end()) {
        return;
    }
    std::erase_if(All().timers, [&](const auto &entry) {
        if (entry.second.instance != instance) {
            return false;
        }
        Disarm(entry.first, entry.second);
        return true;
    });
    ArrangeWakeUp(owner->second, All().libraries.at(owner->second));
    All().instances.erase(owner);
}

void APPTMR_DeleteLib(uintptr_t number)
{
    const auto library = All().libraries.find(number);
    if (library == All().libraries.end()) {
        return;
    }
    std::vector<uintptr_t> instances;
    for (const auto &[instance, owner] : All().instances) {
        if (owner == number) {
            instances.push_back(instance);
        }
    }
    for (const uintptr_t instance : instances) {
        APPTMR_DeleteInstance(instance);
    }
    All().libraries.erase(library);
}
