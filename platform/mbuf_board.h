#pragma once

// Packets as a test lab or a host program hands them in and looks at them.
//
//     auto &packets = arp.Part<board::Packets>();
//     board::Packet &packet = packets.Receive(pipe);            // waits on the pipe; filled before anything else runs
//     packet.data = request;                                    // the ARP packet, without its Ethernet header
//     packet.Common().receiveIfIndex = 7;
//     packet.AddLink(0, 24, board::Record().Raw(4, sourceMac).Raw(10, destinationMac).U32(16, 7));
//     board::Run();
//     for (const board::Packet &reply : packets.TakeSent()) { reply.data; reply.Link(0).U32(16); }
//
// For speed: fill packets in place (assign() keeps their memory), and take what is sent from onSent, with recordsSent
// of the instance off.

#include <array>
#include <optional>

#include "mbuf.h"
#include "record.h"

namespace board {

/// The fields that are set by a call each.
struct PacketFields {
    uint32_t pipe = 0;  // or socket (sock_board.h) that a sent packet left by
    uint32_t flags = 0, flags2 = 0, vrId = 0;
    uint32_t protocol = 0, productProtocol = 0, direction = 0, priority = 0;
    uint32_t sendIfIndex = 0, receiveIfIndex = 0;
};

/// Control information by kind, all but the common one; absent when empty.
class ControlInfo {
public:
    static constexpr size_t KINDS = MBUF_INFO_SEND + 1;

    Record &operator[](size_t kind)
    {
        written |= 1U << kind;
        return records[kind];
    }
    const Record &operator[](size_t kind) const
    {
        return records[kind];
    }
    /// Null when there is none.
    const uint8_t *Find(size_t kind) const
    {
        const bool mayBeThere = kind < KINDS && (written >> kind & 1) != 0;
        return mayBeThere && !records[kind].empty() ? records[kind].data() : nullptr;
    }
    /// Forgets all and keeps the memory.
    void Clear();

private:
    std::array<Record, KINDS> records;
    uint32_t written = 0;  // a bit for each kind that may not be empty: most packets have two
};

struct Packet : PacketFields {
    Bytes data;
    std::optional<MBUF_COMMON_INFO> common;
    ControlInfo info;
    std::map<std::pair<uint32_t, uint32_t>, Record> tlvs;  // by group and type, from the head on
    Record diagnosisMark, socketControl;

    /// The common control information, zeroed when there was none.
    MBUF_COMMON_INFO &Common()
    {
        return common ? *common : common.emplace();
    }
    /// Adds a record to the link information, whose head it keeps right. Offsets count from the record's own head (kind
    /// and length), which is written here; `size` counts it too.
    Packet &AddLink(uint16_t kind, size_t size, Record record = {});
    /// The first record of this kind in the link information, with its head, or an empty one.
    Record Link(uint16_t kind) const;
    /// Forgets all and keeps the memory.
    void Clear();
};

class Packets {
public:
    explicit Packets(Instance &instance);
    ~Packets();

    /// A packet with empty common information that waits on a pipe for the component.
    Packet &Receive(uint32_t pipe);
    /// Takes out what left by pipe or socket, oldest first.
    std::vector<Packet> TakeSent();
    /// Runs inside the component's call, so it may hand the packet on but not call the component.
    std::function<void(const Packet &)> onSent;
    bool discards = false;  // the component is told to destroy what it receives unread

    // ---- for the calls of mbuf.h and sock.h

    /// Those of the running component.
    static Packets &Here();
    MBUF *New(size_t length, const char *file, uint32_t line);
    void Free(MBUF *buffer);
    /// Makes up to `*count` waiting buffers the component's.
    MBUF *TakeWaiting(uint32_t pipe, uint32_t *count, const char *file, uint32_t line);
    /// Notes a buffer as sent, and frees it.
    void Send(MBUF *buffer, uint32_t pipe);

private:
    struct Queue {
        MBUF *first = nullptr, *last = nullptr;
        size_t count = 0;
    };

    /// An empty one, not yet the component's.
    MBUF *Take();
    void Forget(std::vector<std::string> &left);

    Instance &instance;
    std::vector<std::unique_ptr<MBUF>> all;
    MBUF *spare = nullptr;  // the first of those that nobody uses
    size_t spareCount = 0;
    std::map<uint32_t, Queue> waiting;  // by pipe
    std::vector<Packet> sent;
};

}  // namespace board

struct MBUF : board::Packet {
    MBUF *next = nullptr;
    board::Packets *owner = nullptr;  // always set
    size_t place = 0;                 // among all of its owner's
    uint32_t token = 0;               // the pipe or socket that it may leave by
    board::Pipe *tokenOf = nullptr;   // the pipe that gets it back
    const char *file = nullptr;       // whose code has it now, and where; null while the component doesn't
    uint32_t line = 0;
};
