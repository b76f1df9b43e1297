#include <cstring>

#include "board.h"

namespace {

constexpr uint32_t NO_PIPE = 0xFFFFFFFF;
constexpr uint32_t USUAL_TOKENS = 5000;  // of a pipe whose tokens nobody set
constexpr uint32_t PIPE_CONTROL = 8;     // receive id

enum ControlType : uint8_t {
    OPEN_REQUEST = 1,
    CLOSE_REQUEST = 2,
    OPEN_RESPONSE = 3,
    CLOSE_RESPONSE = 4,
    OPEN_LOST = 6
};

/// Tells the component about a pipe. Requests have the service id and the pipe 4 bytes before responses.
void Control(board::Instance &instance, const board::Pipe &pipe, ControlType type, uint32_t result = 0)
{
    board::Message message{.sender = pipe.peer, .receiveId = PIPE_CONTROL, .bytes = board::Bytes(28)};
    const auto put = [&](size_t offset, uint32_t value) { std::memcpy(&message.bytes[offset], &value, sizeof value); };
    const size_t service = type == OPEN_REQUEST || type == CLOSE_REQUEST ? 12 : 16;
    message.bytes[0] = type;
    put(8, pipe.peer);
    put(service, pipe.service);
    put(service + 4, pipe.id);
    if (type == OPEN_RESPONSE) {
        put(24, result);
    }
    instance.Deliver(std::move(message));
}

board::Pipe &Add(board::Instance &instance, uint32_t peer, uint32_t service, bool byComponent)
{
    static uint32_t last = 0;
    const uint32_t id = ++last;
    return instance.Pipes()[id] = {
               .id = id, .peer = peer, .service = service, .byComponent = byComponent, .tokens = USUAL_TOKENS};
}

}  // namespace

namespace board {

uint32_t Instance::OpenPipe(uint32_t peer, uint32_t service)
{
    const Pipe &pipe = Add(*this, peer, service, false);
    Control(*this, pipe, OPEN_REQUEST);
    return pipe.id;
}

void Instance::ClosePipe(uint32_t id)
{
    if (const Pipe *pipe = FindPipe(id)) {
        Control(*this, *pipe, CLOSE_REQUEST);
    }
}

Pipe *Instance::FindPipe(uint32_t id)
{
    const auto pipe = pipes.find(id);
    return pipe == pipes.end() ? nullptr : &pipe->second;
}

}  // namespace board

uint32_t ZEL_PipeOpen(uint32_t pid, uint32_t partnerPid, uint32_t cid)
{
    board::Instance &instance = board::Here();
    const board::Endpoint *peer = instance.FindPeer(partnerPid);
    if (board::Refused("ZEL_PipeOpen", partnerPid) || peer == nullptr || !peer->IsThere()) {
        return NO_PIPE;
    }
    board::Pipe &pipe = Add(instance, partnerPid, cid, true);
    pipe.state = instance.refusesPipes ? board::Pipe::REFUSED : board::Pipe::OPEN;
    Control(instance, pipe, OPEN_RESPONSE, instance.refusesPipes);
    return pipe.id;
}

void ZEL_PipeOpenRsp(uint32_t id, uint32_t accept)
{
    board::Pipe *pipe = board::Here().FindPipe(id);
    if (pipe == nullptr || pipe->byComponent) {
        return;
    }
    if (pipe->state == board::Pipe::REQUESTED) {
        pipe->state = accept == 1 ? board::Pipe::OPEN : board::Pipe::REFUSED;
    } else if (pipe->state == board::Pipe::CLOSED && accept == 1) {
        Control(board::Here(), *pipe, OPEN_LOST);  // its peer went away meanwhile
    }
}

void ZEL_PipeTokenSet(uint32_t id, const ZEL_PIPE_TOKEN *token, uint32_t three)
{
    if (board::Pipe *pipe = board::Here().FindPipe(id)) {
        pipe->tokens = token->word[0];
    }
}

void ZEL_PipeCloseRsp(uint32_t id)
{
    if (board::Pipe *pipe = board::Here().FindPipe(id)) {
        pipe->state = board::Pipe::CLOSED;
    }
}

void ZEL_PipeCloseLocal(uint32_t id)
{
    board::Pipe *pipe = board::Here().FindPipe(id);
    if (pipe != nullptr && pipe->state != board::Pipe::CLOSED) {
        pipe->state = board::Pipe::CLOSED;
        Control(board::Here(), *pipe, CLOSE_RESPONSE);
    }
}

uint32_t ZEL_PipeLowPrioSchAreaSchNumUpdate(uint32_t cid, uint32_t area, uint32_t number)
{
    return board::Refused("ZEL_PipeLowPrioSchAreaSchNumUpdate") ? 1 : 0;
}
