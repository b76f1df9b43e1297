#pragma once

// The board that components run on: what a test lab and a host program drive the platform with, and what the service
// families share inside. One thread; the clock and the queue of pending deliveries are common to all instances.
//
//     board::Instance arp({Arp_Construct, Arp_MsgProcessor, Arp_Destroy}, {.pid = 0x859001, .cid = 0x859002});
//     arp.Peer(0x24001).onMessage = [&](const board::Message &question) { arp.Peer(0x24001).Send(0x0326, answer); };
//     arp.Construct();
//     arp.Peer(0x24001).Send(0x0300, bytes);
//     board::Run();                                          // delivers until nobody has anything more to say
//     board::Advance(1000);                                  // a second passes
//     for (const board::Message &message : arp.TakeSent()) { ... }
//     arp.Refuse({.call = "ZEL_Malloc_F", .skip = 3});       // the fourth allocation from now fails

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <utility>
#include <vector>

#include "zel.h"

namespace board {

class Instance;
using Bytes = std::vector<uint8_t>;

// ---- time: held until moved, unless the machine's clock is used. With the last instance goes what was set here

constexpr uint64_t START_MILLISECONDS = 1'000'000'123;  // uptime of a held clock; stored times of 0 mean "never"

void UseMachineClock();
bool IsClockHeld();
/// Moves a held clock. All that falls due runs at its time, ties in order of start, with what follows from it.
void Advance(uint64_t milliseconds);
/// Lets every reading of a held clock take that long, so that time budgets run out.
void SetReadingTime(uint32_t microseconds);
/// Lets a held clock go on while a component works, by the processor time that it takes.
void LetWorkTakeTime();
/// Minutes that local time is ahead of GMT.
void SetTimeZone(int32_t minutes);
int32_t TimeZone();
/// Uptime in microseconds: a reading by the component, which may take time, or a look that takes none.
uint64_t ReadClock();
uint64_t PeekClock();
/// Seconds since 1970 in GMT, and the milliseconds in that second.
uint64_t CalendarSeconds(uint32_t *millisecond = nullptr);

// ---- deliveries

/// Delivers all that is pending, oldest first, until nothing is left. Inside a running call it does nothing.
void Run();
/// For a program on the real clock: waits for the next timer or watched descriptor (at most that long, -1 without end),
/// then runs what came.
void WaitAndRun(int32_t milliseconds = -1);
/// Calls `readable` from WaitAndRun when the descriptor can be read. An empty function ends the watch.
void Watch(int descriptor, std::function<void()> readable);

/// A message on its way or as it was recorded.
struct Message {
    uint32_t sender = 0;  // the id under which the receiver sees the sender
    uint32_t destination = 0;
    uint32_t kind = 0;       // ZEL_SEND_USUAL ...
    uint32_t receiveId = 0;  // interface << 8 | sub-interface
    Bytes bytes;
    std::any attached;  // what a family tells beside the bytes

    uint32_t Interface() const;
    uint32_t SubInterface() const;
};

/// What a family hung on a message, empty at first. It travels with the message.
std::any &Attachment(const ZEL_MSG *message);

// ---- who an instance can talk to

/// One id that an instance can send to: played by a test or the host program, or another instance.
class Endpoint {
public:
    /// Answers what arrives; runs between the calls of components. What was sent is recorded with and without it.
    std::function<void(const Message &)> onMessage;

    uint32_t Id() const;
    /// Sends to the instance, which sees this endpoint's id. Any receive id, any bytes.
    void Send(uint32_t receiveId, Bytes bytes, std::any attached = {});
    /// Takes out what this endpoint was sent, oldest first.
    std::vector<Message> TakeSent();
    /// An endpoint is there from its first mention. While it is away, messages to it are refused.
    void Leave();
    void Return();
    bool IsThere() const;
    /// While on, flow-controlled allocations for this destination fail; the end is announced to who was refused.
    void SetFlowControl(bool on);
    /// Whether a flow-controlled message may be made now. Who is refused here is told when it may.
    bool TakesMessages();
    /// Puts another instance behind this id, which sees the sender as `seenAs`.
    void Connect(Instance &other, uint32_t seenAs);

private:
    friend class Instance;
    Endpoint(Instance &owner, uint32_t id) : owner(owner), id(id) {}
    Instance &owner;
    const uint32_t id;
    Instance *other = nullptr;
    uint32_t seenAs = 0;
    bool there = true, flowControl = false, refusedMessage = false;
};

/// One pipe of an instance. Packet data on it is the business of the packet buffers.
struct Pipe {
    uint32_t id = 0, peer = 0, service = 0;  // service: the id of the side that opened it
    bool byComponent = false;                // the component opened it, to send
    enum State { REQUESTED, OPEN, REFUSED, CLOSED } state = REQUESTED;
    uint32_t tokens = 0;     // packets it still takes; a sent packet gives its token back
    bool announced = false;  // the pipe callback is about to run
};

// ---- a component

/// The entry points of the component.
struct Program {
    uint32_t (*construct)(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx);
    uint32_t (*process)(const ZEL_MSG *message, ARP_COMP_CB *ctx);
    uint32_t (*destroy)(ARP_COMP_CB *ctx);
};

/// Where a component runs; may be changed at any time, the ids before construction only.
struct Place {
    uint32_t pid = 0x08590001, cid = 0x08590002;
    /// A value that isn't there can't be read.
    std::map<uint32_t, uint32_t> environment = {
        {ZEL_ENV_LOCATION, 1}, {ZEL_ENV_DATABASE, 1}, {ZEL_ENV_PORT_GROUP, 1}, {ZEL_ENV_LR, 0}};
    ZEL_HARD_INFO hardware{1, 1};
    uint32_t cpuLoad = 10;  // percent
};

constexpr uint32_t ALWAYS = 0xFFFFFFFF;

/// Which calls fail. Refusing any call after the n-th one shows a construction that fails at each point in turn.
struct Refusal {
    std::string call;      // "ZEL_Malloc_F"; empty: any call that can fail
    uint32_t subject = 0;  // only for this memory handle, pipe or destination; 0: for all
    uint32_t skip = 0;     // so many are let through first
    uint32_t times = 1;    // ALWAYS: until Allow()
};

/// One component with everything the platform keeps for it. The component can be destroyed and constructed again.
class Instance {
public:
    explicit Instance(const Program &program, Place place = {});
    ~Instance();  // destroys the component first
    Instance(const Instance &) = delete;
    Instance &operator=(const Instance &) = delete;

    Place place;

    /// Runs one stage, or all three. After a failure the component is destroyed, as the platform does it.
    uint32_t Construct(uint32_t stage);
    uint32_t Construct();
    /// Destroys the component and frees its context. What it left behind is told by Left().
    uint32_t Destroy();
    ARP_COMP_CB *Context() const;

    /// The endpoint with this id, made when it is new. The component's own ids lead back to itself.
    Endpoint &Peer(uint32_t id);
    Endpoint *FindPeer(uint32_t id);
    /// Takes out what left to anybody, oldest first.
    std::vector<Message> TakeSent();
    bool recordsSent = true;  // a program that runs for long turns it off

    /// A peer asks to open a pipe towards the component; the answer shows in the pipe's state.
    uint32_t OpenPipe(uint32_t peer, uint32_t service = 1);
    /// The peer asks to close it.
    void ClosePipe(uint32_t pipe);
    Pipe *FindPipe(uint32_t pipe);
    std::map<uint32_t, Pipe> &Pipes();
    bool refusesPipes = false;  // peers turn down what the component opens
    /// Runs the component's pipe callback, with event 0 again as long as buffers wait.
    void AnnouncePackets(uint32_t pipe, uint32_t event = 0);
    std::function<size_t(uint32_t pipe)> buffersWaiting;  // how many; set by the packet buffers

    void Refuse(Refusal refusal);
    void Allow();             // everything again
    uint64_t asked = 0;       // calls so far that could have been refused
    std::string lastRefused;  // the name of the last one that was

    /// What the layer noticed: false assertions, memory and messages freed twice or never given.
    std::vector<std::string> faults;
    /// Memory, messages, buffers, timers ... that were left at the last destruction, with the place that made them.
    const std::vector<std::string> &Left() const;
    /// The memory handle that was created under this id (0x08590001 ...), or 0.
    uint32_t MemoryHandle(uint32_t id);

    // ---- for the service families

    /// A family's own state in this instance, made when first asked for as T(Instance &) or T(). It outlives the
    /// component.
    template <class T>
    T &Part();

    /// Runs a callback inside the component, after the running call and all that is pending. Dropped at destruction.
    void Post(std::function<void()> callback);
    /// Queues a message to the component.
    void Deliver(Message message);
    /// Sends a message from the component to its destination; 0, or refused because nobody is there.
    uint32_t Send(Message message);
    /// Runs a callback inside the component when the time has come. The handle is never 0.
    uint32_t StartTimer(uint64_t milliseconds, bool periodic, std::function<void()> callback);
    /// The same with a timer message as ZEL_ReltmrMsgStart makes them. `kind`: one of TIMER_... below.
    uint32_t StartTimerMessage(uint64_t milliseconds, bool periodic, uint32_t kind, uint32_t word);
    void StopTimer(uint32_t handle);
    ARP_COMP_CB *NewContext(size_t size);
    void AddFault(std::string text);

    void AtConstruction(std::function<void()> hook);            // after the last stage
    void AtMessage(std::function<void(const ZEL_MSG *)> hook);  // before the component gets one
    void AtPeerChange(std::function<void(Endpoint &)> hook);    // one came or went
    /// After the component's destruction: add what it left behind to the list, and forget it.
    void AtDestruction(std::function<void(std::vector<std::string> &left)> hook);

private:
    friend class Endpoint;
    friend void Run();
    friend bool Refused(const char *call, uint32_t subject);
    /// For a call that some refusal may be meant for.
    bool Refuses(const char *call, uint32_t subject);
    void *FindPart(const std::type_info &type) const;
    void Process(const Message &message);
    void FreeMemoryLeft();

    const Program program;
    ARP_COMP_CB *context = nullptr;
    std::map<uint32_t, std::unique_ptr<Endpoint>> peers;
    std::vector<Message> sent;
    std::map<uint32_t, Pipe> pipes;
    std::vector<Refusal> refusals;
    std::vector<std::string> left;
    std::vector<std::function<void()>> constructed;
    std::vector<std::function<void(const ZEL_MSG *)>> arriving;
    std::vector<std::function<void(Endpoint &)>> peerChanged;
    std::vector<std::function<void(std::vector<std::string> &)>> destroyed;
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> parts;
};

/// The instance whose entry point or callback runs, or null. Only Inside sets it.
extern Instance *running;
[[noreturn]] void EndOutside();

/// The same for calls that make no sense outside a component: ends the program with a hint when there is none.
inline Instance &Here()
{
    if (running == nullptr) {
        EndOutside();
    }
    return *running;
}

/// Code in its scope runs as if inside an entry point of the instance.
class Inside {
public:
    explicit Inside(Instance &instance);
    ~Inside();
    Inside(const Inside &) = delete;
    Inside &operator=(const Inside &) = delete;

private:
    Instance *const outer;
};

/// Is told whenever a component gets to work (true) and when it is done, by who measures how long that takes.
void WatchWork(std::function<void(bool works)> watcher);

/// Every call that can fail asks this first, under its own name. `subject`: its memory handle, pipe or destination.
/// Inline in each of them: a packet comes through eight.
[[gnu::always_inline]] inline bool Refused(const char *call, uint32_t subject = 0)
{
    if (running == nullptr) {
        return false;
    }
    ++running->asked;
    return !running->refusals.empty() && running->Refuses(call, subject);
}

/// A memory handle for what the layer itself keeps for a component: no refusal touches it.
uint32_t NewMemoryHandle(Instance &instance, std::string name, uint32_t id = 0);
/// Memory under a handle for what a family keeps there; found when it is left behind. ZEL_Free_F frees it.
void *Allocate(uint32_t handle, size_t size, const char *file, uint32_t line);
/// Whether a block of such memory, or of ZEL_Malloc_F, is in use.
bool IsAllocated(const void *memory);
/// Bytes in use under a memory handle.
size_t BytesInUse(uint32_t handle);

// Kinds of the layer's own timer messages: a family that starts relative timers takes one, so that the component never
// mistakes them for its own.
constexpr uint32_t TIMER_APPLICATION = 0xFFFFFF01, TIMER_FRAME = 0xFFFFFF02, TIMER_DATA_COLLECTION = 0xFFFFFF03;

template <class T>
T &Instance::Part()
{
    if (void *part = FindPart(typeid(T))) {
        return *static_cast<T *>(part);
    }
    std::shared_ptr<T> part;
    if constexpr (std::is_constructible_v<T, Instance &>) {
        part = std::make_shared<T>(*this);
    } else {
        part = std::make_shared<T>();
    }
    parts.emplace_back(typeid(T), part);
    return *part;
}

}  // namespace board
