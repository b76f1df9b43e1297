/*
 * Plays the raw-socket adapter for one component. Its calls find the Sockets of the current
 * instance, change links, callbacks and path requests there, and get their answers later through
 * callbacks that Post hands to the instance. A test or host program drives the same state by
 * SetLink, SetPath and EndSwitch. Callbacks have to be registered before the posted start runs,
 * and links are reported only after it.
 */
#include "sock.h"

#include <algorithm>
#include <cstring>

#include "mbuf_board.h"
#include "sock_board.h"

namespace {

constexpr uint32_t FAILED = 1;
constexpr uint32_t SET_UP_PATH = 3;  // operation of an option

/// The adapter is the sockets' state under another name.
board::Sockets &Of(QMB_SOCKADP *adapter)
{
    // Undoes the cast of QMB_SockAdp_Get, so only a non-null pointer from there may come in.
    return *reinterpret_cast<board::Sockets *>(adapter);
}

}  // namespace

namespace board {

Sockets::Sockets(Instance &instance) : instance(instance)
{
    // The links are named before Stop clears them; afterwards nothing would be left to tell.
    instance.AtDestruction([this](std::vector<std::string> &left) {
        for (const auto &[handle, link] : links) {
            left.push_back("the raw link " + std::to_string(handle));
        }
        Stop();
    });
}

void Sockets::SetLink(uint32_t handle, bool up)
{
    Report(handle, up);
    Run();
}

void Sockets::SetPath(uint32_t vrId, uint32_t pseudowire, bool up)
{
    ReportPath(vrId, pseudowire, up);
    Run();
}

void Sockets::EndSwitch()
{
    Post([this](ARP_COMP_CB *ctx) { callbacks.switchEnd(ctx); });
    Run();
}

void Sockets::Start()
{
    // `started` changes when the report runs, not when it is posted. A link asked for earlier gets
    // no answer and has to be asked for again, which the start callback is for.
    Post([this](ARP_COMP_CB *ctx) {
        started = true;
        if (registration != nullptr) {
            registration(1, 1, 1);
        }
        callbacks.start(ctx);
    });
}

void Sockets::Report(uint32_t handle, bool up)
{
    // The link is looked up when the report runs, so one closed in the meantime is passed over.
    // `up` is set before the callback, so that QMB_SockAdp_GetSockInfo already succeeds inside it.
    Post([this, handle, up](ARP_COMP_CB *ctx) {
        const auto link = links.find(handle);
        if (started && link != links.end()) {
            link->second.up = up;
            (up ? callbacks.up : callbacks.down)(handle, ctx);
        }
    });
}

void Sockets::ReportPath(uint32_t vrId, uint32_t pseudowire, bool up)
{
    // Unlike a link, a path is reported whether or not the start has run.
    Post([this, vrId, pseudowire, up](ARP_COMP_CB *ctx) {
        const uint32_t path[6] = {0, 0, 0, vrId, 0, pseudowire};
        callbacks.notifyPath(0, path, up, ctx);
    });
}

void Sockets::Stop()
{
    // Empty callbacks also silence reports already posted, as Post tests them late. The path
    // requests stay readable.
    links.clear();
    callbacks = {};
    registration = nullptr;
    started = false;
}

void Sockets::Post(std::function<void(ARP_COMP_CB *ctx)> report)
{
    // The test belongs inside the posted function: callbacks may be registered or cleared between
    // posting and running.
    instance.Post([this, report = std::move(report)] {
        if (callbacks.start != nullptr) {
            report(instance.Context());
        }
    });
}

}  // namespace board

// ---- buffers

uint32_t SOCK_MBufAlloc_fl(const SOCK_INFO *info, uint32_t memHandle, uint32_t length, MBUF **buffer, const char *file,
                           uint32_t line)
{
    *buffer = nullptr;
    if (board::Refused("SOCK_MBufAlloc_fl", memHandle)) {
        return FAILED;
    }
    *buffer = board::Packets::Here().New(length, file, line);
    return 0;
}

uint32_t SOCK_SetMbufCtlInfo_fl(MBUF *buffer, const SOCK_MBUF_CTL *block, uint32_t length, const char *file,
                                uint32_t line)
{
    if (board::Refused("SOCK_SetMbufCtlInfo_fl")) {
        return FAILED;
    }
    const auto *bytes = reinterpret_cast<const uint8_t *>(block);
    // Copies no more than the block holds: a length of 100 gives 72 bytes, a length of 20 just the
    // five leading words.
    buffer->socketControl.assign(bytes, bytes + std::min<size_t>(length, sizeof *block));
    return 0;
}

void SOCK_AppRegisterWithTlv(uintptr_t word2, uintptr_t word3, const void *tlv, uint32_t length) {}

// ---- the adapter

QMB_SOCKADP *QMB_SockAdp_Get(ARP_COMP_CB *ctx)
{
    return board::Refused("QMB_SockAdp_Get") ? nullptr
                                             : reinterpret_cast<QMB_SOCKADP *>(&board::Here().Part<board::Sockets>());
}

void QMB_SockAdp_RegInfo(QMB_SOCKADP *adapter, const QMB_SOCKADP_CALLBACKS *callbacks, uint32_t memHandle)
{
    Of(adapter).callbacks = *callbacks;
}

void QMB_SockAdp_RegSockRegFunc(QMB_SOCKADP *adapter, QMB_SOCK_REG proc)
{
    Of(adapter).registration = proc;
}

void QMB_SockAdp_StartWork(QMB_SOCKADP *adapter, uint16_t wait)
{
    Of(adapter).Start();
}

void QMB_SockAdp_NewBackup(QMB_SOCKADP *adapter) {}

void QMB_SockAdp_BackupReady(QMB_SOCKADP *adapter) {}

void QMB_SockAdp_CreateRawLink(QMB_SOCKADP *adapter, uint32_t handle, const QMB_RAWLINK *link)
{
    const auto *option = static_cast<const uint8_t *>(link->option);
    // Asking twice replaces the entry, and `up`, which is left out here, becomes false until the
    // next report. A null option gives empty bytes whatever its length says.
    Of(adapter).links[handle] = {link->vrId,
                                 board::Bytes(option, option + (option == nullptr ? 0 : link->optionLength))};
    if (Of(adapter).answers) {
        Of(adapter).Report(handle, true);
    }
}

void QMB_SockAdp_Close(QMB_SOCKADP *adapter, uint32_t handle)
{
    Of(adapter).links.erase(handle);
}

uint32_t QMB_SockAdp_GetSockInfo(QMB_SOCKADP *adapter, uint32_t handle, SOCK_INFO *info)
{
    const auto link = Of(adapter).links.find(handle);
    // A link that is not up has no socket yet, and `info` stays untouched. Otherwise handle 5
    // gives socket 0x80000005, which IsSocket tells from a pipe.
    if (board::Refused("QMB_SockAdp_GetSockInfo", handle) || link == Of(adapter).links.end() || !link->second.up) {
        return FAILED;
    }
    *info = {board::SOCKET_BIT | handle, link->second.vrId};
    return 0;
}

uint32_t QMB_SockAdp_SetOpt(QMB_SOCKADP *adapter, uint32_t handle, const void *option, uint32_t length)
{
    // Words beyond a short option read as 0: of 40 bytes, words 0 to 9 are filled and the
    // pseudowire in word 11 is 0.
    uint32_t words[12]{};
    std::memcpy(words, option, std::min<size_t>(length, sizeof words));
    if (board::Refused("QMB_SockAdp_SetOpt", handle)) {
        return FAILED;
    }
    const bool setUp = words[7] == SET_UP_PATH;
    if (board::Here().recordsSent) {
        Of(adapter).pathRequests.push_back({setUp, words[9], words[11]});
    }
    // A withdrawal is recorded but not answered.
    if (setUp && Of(adapter).answers) {
        Of(adapter).ReportPath(words[9], words[11], true);
    }
    return 0;
}

void QMB_SockAdp_DeInit(QMB_SOCKADP *adapter)
{
    Of(adapter).Stop();
}
