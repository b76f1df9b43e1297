/*
 * Keeps what one component sets up with the middleware and calls the component back from it. An
 * Init call marks its block as open by making the `own` pointer non-null, and registering fails
 * without that. Timers and configuration arrive as messages: the component hands them to
 * QMB_Frame_MsgProc, which finds a timer by its number or a handler by class and operation.
 * QMB_SMP_BuildRun replays stored configuration into the same handlers. The functions in namespace
 * board are the test's side and read or drive the same Middleware state.
 */
#include "qmb.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "cmf_board.h"
#include "dms.h"
#include "qmb_board.h"

namespace {

constexpr uint32_t FAILED = 1;
constexpr uint32_t TIMER_MESSAGE = 3;  // receive id
constexpr uint32_t TIMER_MESSAGE_LENGTH = 28;
constexpr uint32_t TIMER_QUEUE = 1;

// Stored under the number that the component gets, while `handle` is what the instance needs to
// stop the timer.
struct FrameTimer {
    uint32_t handle;
    bool periodic;
    QMB_TIMER_PROC proc;
    uintptr_t argument;
};

// One of `change` and `query` is set and the other null; HandleConfiguration tells the two kinds
// apart by `query`.
struct Handler {
    uint32_t classId;
    uint16_t operation, recordLength;
    QMB_SMP_HANDLER change;  // or
    QMB_SMP_QUERY_HANDLER query;
};

struct BackupItem {
    uint32_t (*compare)(const void *element, const void *value);
    uint32_t (*restore)(QMB_HA_USER *user, const uint8_t *tlv);
};

/// What the middleware knows of one component.
struct Middleware {
    explicit Middleware(board::Instance &instance)
    {
        // Blocks still open are reported before they are forgotten. The pointers ssp and ha lead
        // into structures of the caller, so they are dropped too.
        instance.AtDestruction([this](std::vector<std::string> &left) {
            left.insert(left.end(), open.begin(), open.end());
            open.clear();
            timers.clear();
            handlers.clear();
            ssp = nullptr;
            ha = nullptr;
            items.clear();
        });
    }

    // A set, so a repeated Init adds no second entry and one DeInit closes the block.
    std::set<std::string> open;  // blocks between their Init and DeInit
    std::map<uint32_t, FrameTimer> timers;
    // Incremented before use, so the first timer is number 1 and 0 is left to mean failure.
    uint32_t lastTimer = 0;
    std::vector<Handler> handlers;  // in the order of registration
    uint16_t sockWait = 0;
    QMB_SSP *ssp = nullptr;
    QMB_HA *ha = nullptr;
    uint32_t (*batchBackup)(ARP_COMP_CB *ctx) = nullptr;
    std::map<uint32_t, BackupItem> items;
};

Middleware &Here()
{
    return board::Here().Part<Middleware>();
}

// The pointer put into *own serves as a mark: later calls test it for null and reach the state
// through Here().
uint32_t Open(const char *call, const char *name, void **own)
{
    if (board::Refused(call)) {
        return FAILED;
    }
    Here().open.insert(name);
    *own = &Here();
    return 0;
}

void Close(const char *name, void **own)
{
    Here().open.erase(name);
    *own = nullptr;
}

// ---- frame

uint32_t StartTimer(const char *call, const QMB_FRAME *frame, uint32_t milliseconds, bool periodic, QMB_TIMER_PROC proc,
                    uintptr_t argument)
{
    // A periodic timer of 0 milliseconds is turned down, while a one-shot of 0 is accepted.
    if (board::Refused(call) || frame->own == nullptr || (periodic && milliseconds == 0)) {
        return 0;
    }
    const uint32_t number = ++Here().lastTimer;
    // The number travels with the timer message, and RunTimer uses it to find the entry again.
    const uint32_t handle = board::Here().StartTimerMessage(milliseconds, periodic, board::TIMER_FRAME, number);
    Here().timers[number] = {handle, periodic, proc, argument};
    return number;
}

void RunTimer(const ZEL_MSG *message)
{
    uint32_t kind, number;
    std::memcpy(&kind, message + 12, sizeof kind);
    std::memcpy(&number, message + 20, sizeof number);
    const auto found = Here().timers.find(number);
    // A message whose timer was stopped meanwhile finds no entry and is dropped. Timer messages of
    // other kinds, such as the metric library's, come with the same receive id and are passed over
    // too.
    if (kind != board::TIMER_FRAME || found == Here().timers.end()) {
        return;
    }
    // Copied, and for a one-shot erased, before the call: the procedure may itself stop this
    // timer, which would remove the entry while it is in use.
    const FrameTimer timer = found->second;
    if (!timer.periodic) {
        Here().timers.erase(found);
    }
    timer.proc(timer.argument, board::Here().Context());
}

// ---- management handlers

uint32_t Register(const char *call, const QMB_SMP *smp, const Handler &handler)
{
    if (board::Refused(call, handler.classId) || smp->own == nullptr) {
        return FAILED;
    }
    Here().handlers.push_back(handler);
    return 0;
}

/// Hands over a record in exactly the length that was registered.
uint32_t Change(const Handler &handler, const board::Record &record, const ZEL_MSG *message)
{
    // A longer record is not cut to fit: with 40 bytes registered, one of 44 adds a fault and
    // gives NOT_HANDLED without calling the handler.
    if (record.size() > handler.recordLength) {
        board::Here().AddFault("a record of class " + std::to_string(handler.classId) + " is longer than registered");
        return board::NOT_HANDLED;
    }
    // The handler gets a pointer into this local copy, which is gone once Change() returns. In a
    // replay `message` is null.
    const board::Bytes bytes = record.Raw(0, handler.recordLength);
    return handler.change(board::Here().Context(), bytes.data(), message);
}

void HandleConfiguration(const ZEL_MSG *message)
{
    board::Configuration *configuration = board::ConfigurationOf(message);
    if (configuration == nullptr) {
        return;
    }
    // The counter lives in the configuration, so while a handler runs it tells which atom is being
    // handled.
    for (configuration->current = 0; configuration->current < configuration->atoms.size(); ++configuration->current) {
        CMF_ATOM &atom = configuration->atoms[configuration->current];
        const auto handler = std::ranges::find_if(Here().handlers, [&](const Handler &row) {
            return row.classId == atom.classId && row.operation == atom.operation;
        });
        // An atom without a handler keeps the answer it came with.
        if (handler == Here().handlers.end()) {
            continue;
        }
        if (handler->query != nullptr) {
            // The handler can reach the atom's answer through the query; its return value is then
            // stored there as the result.
            CMF_QUERY query{message, &atom.answer, &atom};
            atom.answer.result = handler->query(board::Here().Context(), &query);
        } else {
            // Records after the first are not looked at. An atom without records still reaches its
            // handler, starting from an empty record.
            const board::Record record = atom.records.empty() ? board::Record() : atom.records[0];
            atom.answer.result = Change(*handler, record, message);
        }
    }
}

}  // namespace

// ---- frame

uint32_t QMB_Frame_Init(QMB_FRAME *frame, uint32_t pid, uint32_t cid, uint32_t module, ARP_COMP_CB *ctx)
{
    if (Open("QMB_Frame_Init", "the frame", &frame->own) != 0) {
        return FAILED;
    }
    frame->timerQueue = TIMER_QUEUE;
    return 0;
}

uint32_t QMB_Frame_SetTmrInst(QMB_FRAME *frame, const uint32_t parameter[3])
{
    return board::Refused("QMB_Frame_SetTmrInst") || frame->own == nullptr ? FAILED : 0;
}

void QMB_Frame_MsgProc(QMB_FRAME *frame, const ZEL_MSG *message)
{
    if (frame->own == nullptr) {
        return;
    }
    const uint32_t receiveId = DMS_MsgRecvIidGet(message);
    // The length check keeps the reads of RunTimer inside the message: the last one covers bytes
    // 20 to 23, and at least 28 are there.
    if (receiveId == TIMER_MESSAGE && DMS_MsgLenGet(message) >= TIMER_MESSAGE_LENGTH) {
        RunTimer(message);
    } else if (receiveId == board::CONFIGURATION_MESSAGE) {
        HandleConfiguration(message);
    }
}

void QMB_Frame_DeInit(QMB_FRAME *frame)
{
    // The map holds the handles, so the timers must be stopped before it is cleared.
    for (const auto &[number, timer] : Here().timers) {
        board::Here().StopTimer(timer.handle);
    }
    Here().timers.clear();
    Close("the frame", &frame->own);
}

uint32_t QMB_Frame_StartOnceTmr(QMB_FRAME *frame, uint32_t milliseconds, QMB_TIMER_PROC proc, uintptr_t argument)
{
    return StartTimer("QMB_Frame_StartOnceTmr", frame, milliseconds, false, proc, argument);
}

uint32_t QMB_Frame_StartLoopTmr(QMB_FRAME *frame, uint32_t milliseconds, QMB_TIMER_PROC proc, uintptr_t argument)
{
    return StartTimer("QMB_Frame_StartLoopTmr", frame, milliseconds, true, proc, argument);
}

void QMB_Frame_StopTmr(QMB_FRAME *frame, uint32_t number)
{
    // An unknown number is ignored, so stopping a one-shot that has already run has no effect.
    const auto timer = Here().timers.find(number);
    if (timer != Here().timers.end()) {
        board::Here().StopTimer(timer->second.handle);
        Here().timers.erase(timer);
    }
}

// ---- management handlers

uint32_t QMB_SMP_Init(QMB_SMP *smp, ARP_COMP_CB *ctx)
{
    return Open("QMB_SMP_Init", "the registration of management handlers", &smp->own);
}

uint32_t QMB_SMP_RegCfgCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_HANDLER handler, ARP_COMP_CB *ctx)
{
    return Register("QMB_SMP_RegCfgCallBack", smp, {classId, operation, recordLength, handler, nullptr});
}

uint32_t QMB_SMP_RegQryCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_QUERY_HANDLER handler, ARP_COMP_CB *ctx)
{
    return Register("QMB_SMP_RegQryCallBack", smp, {classId, operation, recordLength, nullptr, handler});
}

uint32_t QMB_SMP_RegActCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_HANDLER handler, ARP_COMP_CB *ctx)
{
    // Actions share one table with changes and are told apart by their operation.
    return Register("QMB_SMP_RegActCallBack", smp, {classId, operation, recordLength, handler, nullptr});
}

// Feeds stored records to the handlers for creation, in order of registration, and notes each
// result with its class. One such handler with three stored records gives three calls and three
// entries in `replayed`.
void QMB_SMP_BuildRun(QMB_SMP *smp, uint32_t pid, uint32_t cid, uint32_t one)
{
    auto &management = board::Here().Part<board::Management>();
    // Cleared before the check, so a call without Init leaves an empty list instead of the last
    // run's results.
    management.replayed.clear();
    if (smp->own == nullptr) {
        return;
    }
    // Walks over a copy, because a handler may register others and so move the elements of the
    // vector. Those added during the run are not replayed.
    for (const Handler &handler : std::vector<Handler>(Here().handlers)) {
        if (handler.operation != board::CREATE || handler.change == nullptr) {
            continue;
        }
        for (const board::Record &record : management.database.Records(handler.classId)) {
            management.replayed.emplace_back(handler.classId, Change(handler, record, nullptr));
        }
    }
}

void QMB_SMP_DeInit(QMB_SMP *smp)
{
    Here().handlers.clear();
    Close("the registration of management handlers", &smp->own);
}

// ---- system-service adapter

uint32_t QMB_SSP_Init(QMB_SSP *ssp, const uint32_t zeros[9], ARP_COMP_CB *ctx)
{
    if (Open("QMB_SSP_Init", "the system-service adapter", &ssp->own) != 0) {
        return FAILED;
    }
    Here().ssp = ssp;
    ssp->sockWait = Here().sockWait;
    return 0;
}

void QMB_SSP_DeInit(QMB_SSP *ssp)
{
    Here().ssp = nullptr;
    Close("the system-service adapter", &ssp->own);
}

std::vector<board::HandledRecord> board::HandledRecords(Instance &instance)
{
    std::vector<HandledRecord> records;
    for (const Handler &handler : instance.Part<Middleware>().handlers) {
        records.push_back({handler.classId, handler.operation, handler.recordLength});
    }
    return records;
}

// Works before and after QMB_SSP_Init: the value is stored for a later Init, and also written at
// once to an adapter that is open.
void board::SetSocketWait(Instance &instance, uint16_t wait)
{
    Middleware &middleware = instance.Part<Middleware>();
    middleware.sockWait = wait;
    if (middleware.ssp != nullptr) {
        middleware.ssp->sockWait = wait;
    }
}

// ---- standby backup

uint32_t QMB_HA_Init(QMB_HA *ha, uint32_t number, uint32_t (*batchBackup)(ARP_COMP_CB *ctx), ARP_COMP_CB *ctx)
{
    if (Open("QMB_HA_Init", "the standby backup", &ha->own) != 0) {
        return FAILED;
    }
    Here().ha = ha;
    Here().batchBackup = batchBackup;
    return 0;
}

uint32_t QMB_HA_RegisterTlv2(QMB_HA *ha, uint32_t type, uint32_t (*compare)(const void *element, const void *value),
                             uint32_t (*restore)(QMB_HA_USER *user, const uint8_t *tlv), uint32_t zero)
{
    if (board::Refused("QMB_HA_RegisterTlv2") || ha->own == nullptr) {
        return FAILED;
    }
    // Registering a type again replaces both of its callbacks.
    Here().items[type] = {compare, restore};
    return 0;
}

void QMB_HA_DeInit(QMB_HA *ha)
{
    // From here on RunBatch() fails at its check of `ha`; batchBackup keeps its old value but is
    // not reached.
    Here().ha = nullptr;
    Here().items.clear();
    Close("the standby backup", &ha->own);
}

uint32_t board::StandbyBackup::RunBatch()
{
    const Middleware &middleware = instance.Part<Middleware>();
    if (middleware.ha == nullptr) {
        return FAILED;
    }
    Inside inside(instance);
    const uint32_t result = middleware.batchBackup(instance.Context());
    // batchEnd is optional and runs even when the batch failed. The results are combined bit by
    // bit, so 0 comes out only if both gave 0.
    return middleware.ha->batchEnd == nullptr ? result : result | middleware.ha->batchEnd(instance.Context());
}

uint32_t board::StandbyBackup::Compare(uint32_t type, const void *element, const Bytes &value)
{
    Inside inside(instance);
    // For a type that was not registered, at() throws std::out_of_range.
    return instance.Part<Middleware>().items.at(type).compare(element, value.data());
}

uint32_t board::StandbyBackup::Restore(uint32_t type, const Bytes &value)
{
    Record item;
    // Builds the head in front of the value. Type 5 with a value of six bytes gives 5 at byte 0, 6
    // at byte 2 and the value from byte 4 on, ten bytes in all; the length does not count the
    // head.
    item.U16(0, type).U16(2, value.size()).Raw(4, value);
    QMB_HA_USER user{instance.Context()};
    Inside inside(instance);
    return instance.Part<Middleware>().items.at(type).restore(&user, item.data());
}
