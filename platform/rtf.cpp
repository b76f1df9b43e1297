/*
 * Brings pipe events to the callback the component registered. AnnouncePackets posts a call, and
 * Announce runs the callback if the pipe is open by then. While buffers remain it announces them
 * again, and the pipe's `announced` flag keeps a second such call from being posted while one
 * waits.
 */
#include "rtf.h"

#include "board.h"

namespace {

constexpr uint32_t BUFFERS_WAIT = 0;

struct PipeCallback {
    RTF_PIPE_PROC proc = nullptr;
};

/// One call of the component; another follows while it takes buffers and some are left.
void Announce(board::Instance &instance, uint32_t id, uint32_t event)
{
    board::Pipe *pipe = instance.FindPipe(id);
    const RTF_PIPE_PROC proc = instance.Part<PipeCallback>().proc;
    if (pipe == nullptr || proc == nullptr || pipe->state != board::Pipe::OPEN) {
        return;
    }
    const auto waiting = [&] { return instance.buffersWaiting ? instance.buffersWaiting(id) : 0; };
    if (event == BUFFERS_WAIT) {
        // Cleared before the callback, so that buffers arriving during it can be announced anew.
        pipe->announced = false;
    }
    const size_t before = waiting();
    proc(id, 0, event, instance.Context());
    const size_t after = waiting();
    if (event != BUFFERS_WAIT || after == 0) {
        return;
    }
    // From 8 buffers down to 3 is progress, and the next call follows at once. Without progress a
    // timer comes between, so that a component that takes none isn't called without pause.
    if (after < before) {
        instance.AnnouncePackets(id);
    } else {
        instance.StartTimer(1, false, [&instance, id] { instance.AnnouncePackets(id); });
    }
}

}  // namespace

uint32_t RTF_PipeMsgProcessFuncRegister(uint32_t cid, RTF_PIPE_PROC proc)
{
    if (board::Refused("RTF_PipeMsgProcessFuncRegister")) {
        return 1;
    }
    board::Here().Part<PipeCallback>().proc = proc;
    return 0;
}

void board::Instance::AnnouncePackets(uint32_t id, uint32_t event)
{
    Pipe *pipe = FindPipe(id);
    if (pipe == nullptr || (event == BUFFERS_WAIT && pipe->announced)) {
        return;
    }
    pipe->announced |= event == BUFFERS_WAIT;
    Post([this, id, event] { Announce(*this, id, event); });
}
