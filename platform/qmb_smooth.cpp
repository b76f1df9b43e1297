/*
 * Keeps bounded queues of requests, numbered for each instance, and runs them oldest first when
 * the component asks. Adding a request copies its message into the queue; a release takes requests
 * from the front and calls their own callbacks, so none is sent until the component asks for a
 * release. The calls that take a queue's number look it up anew, and an unknown number is refused,
 * ignored or counted as empty. Queues still open at destruction are reported and dropped.
 */
#include <deque>

#include "board.h"
#include "qmb.h"

namespace {

struct Request {
    board::Bytes message;
    QMB_SMOOTH_PROC send;
};

struct Queue {
    ARP_COMP_CB *ctx;
    // Only `items` decides how many requests a release sends; `speed` is merely kept and given
    // back.
    uint32_t limit, items, speed;
    std::deque<Request> waiting;
};

struct Queues {
    explicit Queues(board::Instance &instance)
    {
        instance.AtDestruction([this](std::vector<std::string> &left) {
            left.insert(left.end(), open.size(), "a rate-smoothing queue");
            open.clear();
        });
    }

    std::map<uint32_t, Queue> open;
    // Raised before use, so the first queue is number 1 and 0 can mean a refusal.
    uint32_t last = 0;
};

Queue *Find(uint32_t number)
{
    Queues &queues = board::Here().Part<Queues>();
    const auto queue = queues.open.find(number);
    return queue == queues.open.end() ? nullptr : &queue->second;
}

}  // namespace

uint32_t Qmb_SmoothSpeed_Create(uint32_t memHandle, const QMB_SMOOTH_PARA *parameter)
{
    if (board::Refused("Qmb_SmoothSpeed_Create", memHandle)) {
        return 0;
    }
    Queues &queues = board::Here().Part<Queues>();
    queues.open[++queues.last] = {
        parameter->ctx, parameter->queueLength, parameter->itemsPerSchedule, parameter->speed, {}};
    return queues.last;
}

uint32_t Qmb_SmoothSpeed_AddRequest(uint32_t number, const QMB_SMOOTH_REQUEST *request)
{
    Queue *queue = Find(number);
    if (board::Refused("Qmb_SmoothSpeed_AddRequest", number) || queue == nullptr ||
        queue->waiting.size() >= queue->limit) {
        return 1;
    }
    const auto *bytes = static_cast<const uint8_t *>(request->message);
    queue->waiting.push_back({board::Bytes(bytes, bytes + request->length), request->send});
    return 0;
}

uint32_t Qmb_SmoothSpeed_GetCurReqNum(uint32_t number)
{
    const Queue *queue = Find(number);
    return queue == nullptr ? 0 : queue->waiting.size();
}

uint32_t Qmb_SmoothSpeed_GetCurSpeed(uint32_t number)
{
    const Queue *queue = Find(number);
    return queue == nullptr ? 0 : queue->speed;
}

void Qmb_SmoothSpeed_SetProcItemPerSch(uint32_t number, uint32_t items, uint32_t speed)
{
    if (Queue *queue = Find(number)) {
        queue->items = items;
        queue->speed = speed;
    }
}

void Qmb_SmoothSpeed_TimeDivisionProc(uint32_t number)
{
    const Queue *queue = Find(number);
    // The count is taken once: a callback that changes `items` affects the next release, not this
    // one.
    for (uint32_t left = queue == nullptr ? 0 : queue->items; left > 0; --left) {
        Queue *now = Find(number);  // a callback may end the queue
        if (now == nullptr || now->waiting.empty()) {
            return;
        }
        // Taken out before the call, since the callback may add requests or destroy the queue; the
        // local request keeps the message's bytes alive until it returns.
        const Request request = std::move(now->waiting.front());
        now->waiting.pop_front();
        request.send(request.message.data(), now->ctx);
    }
}

void Qmb_SmoothSpeed_Destroy(uint32_t number)
{
    board::Here().Part<Queues>().open.erase(number);
}
