#include "board.h"

#include <poll.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <deque>
#include <tuple>
#include <unordered_map>

#include "dms.h"
#include "message.h"

namespace board {

namespace {

constexpr uint64_t HELD_CALENDAR_START = 1'717'200'000;  // a held clock starts on 1 June 2024
constexpr size_t MAX_FAULTS = 1000;

struct Clock {
    bool held = true;
    uint64_t now = START_MILLISECONDS * 1000;  // microseconds, while held
    uint32_t readingTime = 0;
    bool worksOn = false;
    uint64_t lastWork = 0;  // processor time at the last look, while it works on
    uint64_t lastLook = 0;  // by the machine's clock
    int32_t zone = 0;
} time;

uint64_t ProcessorMicroseconds()
{
    timespec used{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return used.tv_sec * 1'000'000ULL + used.tv_nsec / 1000;
}

uint64_t MachineMicroseconds()
{
    const auto sinceBoot = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::microseconds>(sinceBoot).count();
}

/// Adds the work since the last look to a held clock. The processor's clock is dear: once a millisecond is enough.
void WorkOn()
{
    const uint64_t machine = MachineMicroseconds();
    if (machine - time.lastLook >= 1000) {
        const uint64_t last = std::exchange(time.lastWork, ProcessorMicroseconds());
        time.now += time.lastWork - last;
        time.lastLook = machine;
    }
}

struct Delivery {
    Instance *instance;
    bool inside;  // for the component, else for the world around it
    std::function<void()> callback;
    Message message;  // without a callback
};

struct Timer {
    Instance *instance;
    uint64_t due, order, period;  // microseconds; period 0: once
    std::function<void()> callback;
    bool isMessage = false;
    uint32_t kind = 0;
};

std::deque<Delivery> pending;
std::unordered_map<uint32_t, Timer> timers;
std::map<std::pair<uint64_t, uint64_t>, uint32_t> dueTimers;  // by time and order of start
uint64_t timerOrder = 0;
uint32_t lastTimer = 0;
std::map<int, std::function<void()>> watched;
std::vector<Instance *> instances;
std::function<void(bool works)> workWatcher;
bool delivering = false;

void Arm(uint32_t handle, Timer &timer, uint64_t due)
{
    timer.due = due;
    timer.order = ++timerOrder;
    dueTimers.emplace(std::pair(timer.due, timer.order), handle);
}

void Expire(uint32_t handle)
{
    Timer &timer = timers.at(handle);
    dueTimers.erase({timer.due, timer.order});
    Instance &instance = *timer.instance;
    std::function<void()> callback;
    if (timer.period == 0) {
        callback = std::move(timer.callback);
        timers.erase(handle);
    } else {
        callback = timer.callback;  // it may stop its timer
        const uint64_t next = timer.due + timer.period;
        Arm(handle, timer, next > PeekClock() ? next : PeekClock() + timer.period);  // what was slept through is lost
    }
    Inside inside(instance);
    callback();
}

void RunTimersUntil(uint64_t end)
{
    Run();
    while (!dueTimers.empty() && dueTimers.begin()->first.first <= end) {
        time.now = std::max(time.now, dueTimers.begin()->first.first);
        Expire(dueTimers.begin()->second);
        Run();
    }
}

/// Drops what waits for the component, or all that has to do with the instance.
void ForgetPending(const Instance &instance, bool componentOnly)
{
    std::erase_if(pending, [&](const Delivery &delivery) {
        return delivery.instance == &instance && (delivery.inside || !componentOnly);
    });
}

}  // namespace

Instance *running = nullptr;

void UseMachineClock()
{
    time.held = false;
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    time.zone = static_cast<int32_t>(local.tm_gmtoff / 60);
}

bool IsClockHeld()
{
    return time.held;
}

void Advance(uint64_t milliseconds)
{
    const uint64_t end = time.now + milliseconds * 1000;
    if (running == nullptr && !delivering) {
        RunTimersUntil(end);
    }
    time.now = std::max(time.now, end);
}

void SetReadingTime(uint32_t microseconds)
{
    time.readingTime = microseconds;
}

void LetWorkTakeTime()
{
    time.worksOn = true;
}

void SetTimeZone(int32_t minutes)
{
    time.zone = minutes;
}

int32_t TimeZone()
{
    return time.zone;
}

uint64_t PeekClock()
{
    if (time.held) {
        return time.now;
    }
    return START_MILLISECONDS * 1000 + MachineMicroseconds();
}

uint64_t ReadClock()
{
    time.now += time.readingTime;
    if (time.worksOn) {
        WorkOn();
    }
    return PeekClock();
}

uint64_t CalendarSeconds(uint32_t *millisecond)
{
    uint64_t now = HELD_CALENDAR_START * 1000 + time.now / 1000 - START_MILLISECONDS;
    if (!time.held) {
        const auto since1970 = std::chrono::system_clock::now().time_since_epoch();
        now = std::chrono::duration_cast<std::chrono::milliseconds>(since1970).count();
    }
    if (millisecond != nullptr) {
        *millisecond = now % 1000;
    }
    return now / 1000;
}

void Run()
{
    if (running != nullptr || delivering) {
        return;
    }
    delivering = true;
    while (!pending.empty()) {
        Delivery delivery = std::move(pending.front());
        pending.pop_front();
        if (!delivery.inside) {
            delivery.callback();
        } else if (delivery.instance->context != nullptr) {
            Inside inside(*delivery.instance);
            delivery.callback ? delivery.callback() : delivery.instance->Process(delivery.message);
        }
    }
    delivering = false;
}

void WaitAndRun(int32_t milliseconds)
{
    RunTimersUntil(PeekClock());
    int64_t wait = milliseconds;
    if (!dueTimers.empty()) {
        const uint64_t now = PeekClock(), due = dueTimers.begin()->first.first;
        const int64_t untilDue = due > now ? (due - now + 999) / 1000 : 0;
        wait = wait < 0 ? untilDue : std::min(wait, untilDue);
    }
    std::vector<pollfd> descriptors;
    for (const auto &[descriptor, readable] : watched) {
        descriptors.push_back({descriptor, POLLIN, 0});
    }
    if (poll(descriptors.data(), descriptors.size(), static_cast<int>(std::min<int64_t>(wait, 1'000'000'000))) > 0) {
        for (const pollfd &ready : descriptors) {
            const auto watch = watched.find(ready.fd);
            if (ready.revents != 0 && watch != watched.end()) {
                const std::function<void()> readable = watch->second;  // it may end its own watch
                readable();
                Run();
            }
        }
    }
    RunTimersUntil(PeekClock());
}

void Watch(int descriptor, std::function<void()> readable)
{
    if (readable) {
        watched[descriptor] = std::move(readable);
    } else {
        watched.erase(descriptor);
    }
}

std::any &Attachment(const ZEL_MSG *message)
{
    return HeadOf(message).attached;
}

uint32_t Message::Interface() const
{
    return receiveId >> 8;
}

uint32_t Message::SubInterface() const
{
    return receiveId & 0xFF;
}

// ---- endpoints

uint32_t Endpoint::Id() const
{
    return id;
}

bool Endpoint::IsThere() const
{
    return there;
}

void Endpoint::Send(uint32_t receiveId, Bytes bytes, std::any attached)
{
    owner.Deliver({.sender = id, .receiveId = receiveId, .bytes = std::move(bytes), .attached = std::move(attached)});
}

std::vector<Message> Endpoint::TakeSent()
{
    const auto mine = std::stable_partition(owner.sent.begin(), owner.sent.end(),
                                            [&](const Message &message) { return message.destination != id; });
    std::vector<Message> taken(std::make_move_iterator(mine), std::make_move_iterator(owner.sent.end()));
    owner.sent.erase(mine, owner.sent.end());
    return taken;
}

void Endpoint::Leave()
{
    there = false;
    for (auto &[number, pipe] : owner.pipes) {
        if (pipe.peer == id) {
            pipe.state = Pipe::CLOSED;
        }
    }
    for (const auto &hook : owner.peerChanged) {
        hook(*this);
    }
}

void Endpoint::Return()
{
    there = true;
    for (const auto &hook : owner.peerChanged) {
        hook(*this);
    }
}

void Endpoint::SetFlowControl(bool on)
{
    flowControl = on;
    if (on || !refusedMessage) {
        return;
    }
    refusedMessage = false;
    Bytes release(12);
    std::memcpy(&release[8], &id, sizeof id);
    owner.Deliver({.receiveId = 7, .bytes = std::move(release)});
}

bool Endpoint::TakesMessages()
{
    refusedMessage |= flowControl;
    return !flowControl;
}

void Endpoint::Connect(Instance &instance, uint32_t seen)
{
    other = &instance;
    seenAs = seen;
}

// ---- instances

Instance::Instance(const Program &program, Place where) : place(std::move(where)), program(program)
{
    instances.push_back(this);
}

Instance::~Instance()
{
    if (context != nullptr) {
        Destroy();
    }
    ForgetPending(*this, false);
    std::erase(instances, this);
    for (Instance *instance : instances) {
        for (const auto &[id, peer] : instance->peers) {
            if (peer->other == this) {
                peer->other = nullptr;
                peer->there = false;
            }
        }
    }
    while (!parts.empty()) {
        parts.pop_back();
    }
    if (instances.empty()) {
        time = {};
    }
}

uint32_t Instance::Construct(uint32_t stage)
{
    if (stage == 0) {
        Peer(place.pid).Connect(*this, place.cid);
        Peer(place.cid).Connect(*this, place.cid);
    }
    uint32_t result = 0;
    {
        Inside inside(*this);
        result = program.construct(stage, place.pid, place.cid, context);
    }
    if (result != 0) {
        Destroy();
    } else if (stage == 2) {
        Inside inside(*this);
        for (const auto &hook : constructed) {
            hook();
        }
    }
    return result;
}

uint32_t Instance::Construct()
{
    uint32_t result = 0;
    for (uint32_t stage = 0; stage <= 2 && result == 0; ++stage) {
        result = Construct(stage);
    }
    return result;
}

uint32_t Instance::Destroy()
{
    left.clear();
    Inside inside(*this);
    const uint32_t result = program.destroy(context);
    for (const auto &hook : destroyed) {
        hook(left);
    }
    for (auto timer = timers.begin(); timer != timers.end();) {
        if (timer->second.instance != this) {
            ++timer;
            continue;
        }
        if (timer->second.isMessage) {
            left.push_back("a timer of kind " + std::to_string(timer->second.kind));
        }
        dueTimers.erase({timer->second.due, timer->second.order});
        timer = timers.erase(timer);
    }
    FreeMemoryLeft();
    ForgetPending(*this, true);
    pipes.clear();
    std::free(context);
    context = nullptr;
    return result;
}

ARP_COMP_CB *Instance::NewContext(size_t size)
{
    if (context == nullptr) {
        context = static_cast<ARP_COMP_CB *>(std::calloc(1, size));
    }
    return context;
}

ARP_COMP_CB *Instance::Context() const
{
    return context;
}

const std::vector<std::string> &Instance::Left() const
{
    return left;
}

std::map<uint32_t, Pipe> &Instance::Pipes()
{
    return pipes;
}

Endpoint &Instance::Peer(uint32_t id)
{
    std::unique_ptr<Endpoint> &peer = peers[id];
    if (peer == nullptr) {
        peer.reset(new Endpoint(*this, id));
        for (const auto &hook : peerChanged) {
            hook(*peer);
        }
    }
    return *peer;
}

Endpoint *Instance::FindPeer(uint32_t id)
{
    const auto peer = peers.find(id);
    return peer == peers.end() ? nullptr : peer->second.get();
}

std::vector<Message> Instance::TakeSent()
{
    return std::exchange(sent, {});
}

void Instance::Refuse(Refusal refusal)
{
    refusals.push_back(std::move(refusal));
}

void Instance::Allow()
{
    refusals.clear();
}

bool Instance::Refuses(const char *call, uint32_t subject)
{
    bool refused = false;
    for (Refusal &refusal : refusals) {
        if (refusal.times == 0 || (!refusal.call.empty() && refusal.call != call) ||
            (refusal.subject != 0 && refusal.subject != subject)) {
            continue;
        }
        if (refusal.skip > 0) {
            --refusal.skip;
            continue;
        }
        refusal.times -= refusal.times == ALWAYS ? 0 : 1;
        refused = true;
    }
    if (refused) {
        lastRefused = call;
    }
    return refused;
}

void *Instance::FindPart(const std::type_info &type) const
{
    for (const auto &[owner, part] : parts) {
        if (owner == type) {
            return part.get();
        }
    }
    return nullptr;
}

void Instance::AddFault(std::string text)
{
    if (faults.size() < MAX_FAULTS) {
        faults.push_back(std::move(text));
    }
}

void Instance::AtConstruction(std::function<void()> hook)
{
    constructed.push_back(std::move(hook));
}

void Instance::AtMessage(std::function<void(const ZEL_MSG *)> hook)
{
    arriving.push_back(std::move(hook));
}

void Instance::AtPeerChange(std::function<void(Endpoint &)> hook)
{
    peerChanged.push_back(std::move(hook));
}

void Instance::AtDestruction(std::function<void(std::vector<std::string> &left)> hook)
{
    destroyed.push_back(std::move(hook));
}

void Instance::Post(std::function<void()> callback)
{
    pending.push_back({this, true, std::move(callback), {}});
}

void Instance::Deliver(Message message)
{
    pending.push_back({this, true, {}, std::move(message)});
}

uint32_t Instance::Send(Message message)
{
    Endpoint *peer = FindPeer(message.destination);
    if (peer == nullptr || !peer->there || (peer->other != nullptr && peer->other->context == nullptr)) {
        return 1;
    }
    message.sender = peer->other == nullptr ? place.cid : peer->seenAs;
    if (recordsSent && peer->other != this) {
        sent.push_back(message);
    }
    if (peer->other != nullptr) {
        peer->other->Deliver(std::move(message));
    } else if (peer->onMessage) {
        const auto answer = [onMessage = peer->onMessage, message = std::move(message)] { onMessage(message); };
        pending.push_back({this, false, answer, {}});
    }
    return 0;
}

void Instance::Process(const Message &message)
{
    ZEL_MSG *received = NewMessage(*this, message.bytes.size(), __FILE__, __LINE__);
    MessageHead &head = HeadOf(received);
    head.sender = message.sender;
    head.receiver = place.cid;
    head.receiveId = message.receiveId;
    head.received = true;
    head.attached = message.attached;
    std::copy(message.bytes.begin(), message.bytes.end(), received);
    for (const auto &hook : arriving) {
        hook(received);
    }
    program.process(received, context);
    FreeMessage(received);
}

uint32_t Instance::StartTimer(uint64_t milliseconds, bool periodic, std::function<void()> callback)
{
    const uint64_t delay = std::max<uint64_t>(milliseconds, 1) * 1000;  // never within the present step of the clock
    do {
        ++lastTimer;
    } while (lastTimer == 0 || timers.contains(lastTimer));
    Timer &timer = timers[lastTimer];
    timer.instance = this;
    timer.period = periodic ? delay : 0;
    timer.callback = std::move(callback);
    Arm(lastTimer, timer, PeekClock() + delay);
    return lastTimer;
}

uint32_t Instance::StartTimerMessage(uint64_t milliseconds, bool periodic, uint32_t kind, uint32_t word)
{
    Message message{.receiveId = 3, .bytes = Bytes(28)};
    const auto put = [&](size_t offset, uint32_t value) { std::memcpy(&message.bytes[offset], &value, sizeof value); };
    put(4, 1);  // one record, at offset 8
    put(12, kind);
    put(20, word);
    const uint32_t handle =
        StartTimer(milliseconds, periodic, [this, message = std::move(message)] { Process(message); });
    timers[handle].isMessage = true;
    timers[handle].kind = kind;
    return handle;
}

void Instance::StopTimer(uint32_t handle)
{
    const auto timer = timers.find(handle);
    if (timer != timers.end() && timer->second.instance == this) {
        dueTimers.erase({timer->second.due, timer->second.order});
        timers.erase(timer);
    }
}

// ---- the running component

void EndOutside()
{
    std::fputs("A service was called outside a component: put a board::Inside around the call.\n", stderr);
    std::abort();
}

Inside::Inside(Instance &instance) : outer(running)
{
    running = &instance;
    if (time.worksOn && outer == nullptr) {
        time.lastWork = ProcessorMicroseconds();
    }
    if (workWatcher && outer == nullptr) {
        workWatcher(true);
    }
}

Inside::~Inside()
{
    if (workWatcher && outer == nullptr) {
        workWatcher(false);
    }
    running = outer;
}

void WatchWork(std::function<void(bool works)> watcher)
{
    workWatcher = std::move(watcher);
}

}  // namespace board
