#pragma once

// The socket adapter as a test or a host program plays it. What leaves by a socket is in the Packets of mbuf_board.h.
//
//     auto &sockets = arp.Part<board::Sockets>();
//     sockets.SetLink(1, false);       // the raw link with handle 1 goes down
//     sockets.SetPath(0, 12, true);    // the path of VR 0 over pseudowire 12 comes up
//     sockets.answers = false;         // from now on links and paths change only when told so here

#include "board.h"
#include "sock.h"

namespace board {

/// The socket of a raw link, among the numbers of pipes.
constexpr uint32_t SOCKET_BIT = 0x80000000;
constexpr bool IsSocket(uint32_t pipe)
{
    return (pipe & SOCKET_BIT) != 0;
}

class Sockets {
public:
    explicit Sockets(Instance &instance);

    void SetLink(uint32_t handle, bool up);
    void SetPath(uint32_t vrId, uint32_t pseudowire, bool up);
    /// The adapter finished a switchover.
    void EndSwitch();
    bool answers = true;  // links and paths come up when asked for

    struct Link {
        uint32_t vrId;
        Bytes option;  // only the packet service has one
        bool up;
    };
    std::map<uint32_t, Link> links;  // by handle

    /// What the component asked of its paths so far.
    struct PathRequest {
        bool setUp;  // or withdraw
        uint32_t vrId, pseudowire;
        auto operator<=>(const PathRequest &) const = default;
    };
    std::vector<PathRequest> pathRequests;

    // ---- for the calls of sock.h

    void Start();
    void Report(uint32_t handle, bool up);
    void ReportPath(uint32_t vrId, uint32_t pseudowire, bool up);
    void Stop();

    QMB_SOCKADP_CALLBACKS callbacks{};
    QMB_SOCK_REG registration = nullptr;

private:
    /// Runs a report between messages, while somebody listens.
    void Post(std::function<void(ARP_COMP_CB *ctx)> report);

    Instance &instance;
    bool started = false;
};

}  // namespace board
